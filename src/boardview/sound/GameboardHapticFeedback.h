/*
 * Connects the game board to the device's vibration. GameboardHapticFeedback reacts to the board
 * but gets its output from outside: HapticFeedbackLifecycleHandler calls Inject on components with
 * the feedback it was built with. HapticFeedbackSystem owns that handler together with the
 * decorator and the device behind it.
 */
#pragma once

#include "boardview/core/Feedback.h"
#include "boardview/core/VisualSystem.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace DunmereGameBoard {

// The device's own vibration.
struct DeviceHapticFeedback final : IHapticFeedback {
  void StartHapticFeedback(HapticFeedbackType type) override { engine::haptics::start(type); }
  bool IsDeviceSupported() const override { return engine::haptics::supported(); }
};

class GameboardHapticFeedback final : public VisualSystem,
                                      public IHapticFeedbackContainer,
                                      public IHapticFeedbackComponent {
 public:
  void fields(engine::Fields& f) override {
    f("invalidSwapAndTap", invalidSwapAndTap), f("clearCluster", clearCluster),
        f("mergeIntoPowerPiece", mergeIntoPowerPiece);
    f("normalPieceDefinition", normalPieceDefinition);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  // Null until Inject has been called.
  IHapticFeedback* GetHapticFeedback() override { return feedback_; }
  void Inject(IHapticFeedback& feedback) override { feedback_ = &feedback; }
  HapticFeedbackType invalidSwapAndTap = HapticFeedbackType::Error, clearCluster = HapticFeedbackType::Light,
                     mergeIntoPowerPiece = HapticFeedbackType::Medium;
  std::string normalPieceDefinition;

 private:
  // Not owned; whoever injects it must keep it alive as long as events can arrive.
  IHapticFeedback* feedback_ = nullptr;
};

class HapticFeedbackLifecycleHandler final : public ComponentLifecycleHandler<IHapticFeedbackComponent> {
 public:
  // Keeps a reference, so the feedback must outlive this handler.
  explicit HapticFeedbackLifecycleHandler(IHapticFeedback& feedback)
      : ComponentLifecycleHandler(InitializationTiming::Creation), feedback_(feedback) {}
  void InitializeComponent(IHapticFeedbackComponent* component) override { component->Inject(feedback_); }

 private:
  IHapticFeedback& feedback_;
};

// Members are destroyed from the last to the first, so the handler goes before the decorator it
// refers to. Build fills them by position, so a new order here must be matched there.
struct HapticFeedbackSystem {
  std::unique_ptr<HapticFeedbackDecorator> hapticFeedback;
  std::unique_ptr<DeviceHapticFeedback> device;
  std::unique_ptr<HapticFeedbackLifecycleHandler> handler;
  static HapticFeedbackSystem Build(IHapticFeedbackSettings* settings);
};

}  // namespace DunmereGameBoard
