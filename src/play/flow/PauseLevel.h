/*
 * Carries the wish for a pause from a button to the running level. A click does not pause anything
 * itself: the controller makes a flow and keeps it until the level asks, takes it over and runs
 * it. The flow then reports through its result whether to resume or to leave.
 */
#pragma once

#include <memory>

#include "foundation/fibers/Step.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

// The board's side of a pause: a button that asks for one, and the level that looks for it once a frame.
namespace DunmereGameBoard::PlayLevel {

enum class PauseFlowResult : std::int32_t { Resume = 0, ExitLevel = 1 };

class IPauseFlow {
 public:
  virtual ~IPauseFlow() = default;
  virtual Step Run(EnumeratorResult<PauseFlowResult> result) = 0;
};
class IPauseFlowFactory {
 public:
  virtual ~IPauseFlowFactory() = default;
  virtual std::unique_ptr<IPauseFlow> Create() = 0;
};
class IPauseFlowRetriever {
 public:
  virtual ~IPauseFlowRetriever() = default;
  // Hands out the flow that was asked for, once.
  virtual bool TryGetAndConsumeFlow(std::unique_ptr<IPauseFlow>& pauseFlow) = 0;
};

class IPauseMenuButton {
 public:
  engine::Event<> Clicked;

 protected:
  // Protected, so a button can't be deleted through this interface.
  ~IPauseMenuButton() = default;
};
class PauseMenuButton final : public Component, public IPauseMenuButton {
 public:
  void InvokeClick() { Clicked(); }
};

class PauseMenuController final : public IPauseFlowRetriever,
                                  public ComponentLifecycleHandler<IPauseMenuButton> {
 public:
  explicit PauseMenuController(IPauseFlowFactory& pauseFlowFactory)
      : ComponentLifecycleHandler(InitializationTiming::Creation), factory_(pauseFlowFactory) {}
  void InitializeComponent(IPauseMenuButton* button) override {
    // The handler holds this, so the controller has to outlive the button's clicks.
    button->Clicked.add([this] {
      // Further clicks change nothing while a flow is waiting.
      if (!nextPauseFlow_) nextPauseFlow_ = factory_.Create();
    });
  }
  bool TryGetAndConsumeFlow(std::unique_ptr<IPauseFlow>& pauseFlow) override {
    // The move leaves the member null, so the next call returns false until there is another
    // click.
    pauseFlow = std::move(nextPauseFlow_);
    return pauseFlow != nullptr;
  }

 private:
  IPauseFlowFactory& factory_;
  std::unique_ptr<IPauseFlow> nextPauseFlow_;
};

struct PauseLevelSystem {
  std::unique_ptr<IPauseFlowRetriever> pauseFlowRetriever;
  static PauseLevelSystem Build(IPauseFlowFactory* pauseFlowFactory);
};

}  // namespace DunmereGameBoard::PlayLevel
