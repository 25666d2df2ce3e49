/*
 * Declares the film player, the events it raises and the wiring that brings the two together. The
 * handler gives each injectable component the invoker when it is created; the player then raises
 * the events around its preparation and around each step, and listeners subscribe through the base
 * interface, which has no means of raising them. The player's steps are data filled in through
 * fields(), while its progress lives in a single fiber that frame() advances. The film begins when
 * the sea scene reports its board.
 */
#pragma once

#include "boardview/stage/Marinescape.h"
#include "engine/video/VideoPlayer.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace DunmereGameBoard {
class BoardRootAligner;
}

// The film with which a new player's first level begins.
namespace Dunmere::MainLevels {

class IIntroPlayerEvents {
 public:
  virtual ~IIntroPlayerEvents() = default;
  engine::Event<> IntroPrepareStarted, IntroPrepareEnded;
  engine::Event<std::int32_t> IntroStepStarted, IntroStepEnded;  // steps count from 0
};
// Adds the raising of the events to the listening side, so that a class given just
// IIntroPlayerEvents can subscribe but not invoke.
class IIntroPlayerEventsInvoker : public IIntroPlayerEvents {
 public:
  virtual void InvokeIntroPrepareStarted() = 0;
  virtual void InvokeIntroPrepareEnded() = 0;
  virtual void InvokeIntroStepStarted(std::int32_t index) = 0;
  virtual void InvokeIntroStepEnded(std::int32_t index) = 0;
};
class IntroPlayerEvents final : public IIntroPlayerEventsInvoker {
 public:
  void InvokeIntroPrepareStarted() override { IntroPrepareStarted(); }
  void InvokeIntroPrepareEnded() override { IntroPrepareEnded(); }
  void InvokeIntroStepStarted(std::int32_t index) override { IntroStepStarted(index); }
  void InvokeIntroStepEnded(std::int32_t index) override { IntroStepEnded(index); }
};

class IIntroPlayerEventsInjectable {
 public:
  virtual void InjectEvents(IIntroPlayerEventsInvoker* events) = 0;

 protected:
  // Protected and not virtual: a component can't be deleted through this interface, which doesn't
  // own it.
  ~IIntroPlayerEventsInjectable() = default;
};

// Plays clips by turns with moves on the board. Stands in the sea scene of the first level.
class IntroPlayer final : public engine::Component,
                          public DunmereGameBoard::IVisualMarinescapeListener,
                          public IIntroPlayerEventsInjectable {
 public:
  using Video = engine::Ref<engine::VideoPlayer>;
  struct IntroStep {
    void fields(engine::Fields& f) {
      f("video", video), f("video_looping", video_looping), f("videoPath", videoPath),
          f("videoLoopingPath", videoLoopingPath);
      f("waitForMove", waitForMove), f("waitForLoopPoint", waitForLoopPoint),
          f("boardMaxScale", boardMaxScale), f("boardLocation", boardLocation), f("topUI", topUI);
    }
    Video video, video_looping;               // full-screen; then behind the board
    std::string videoPath, videoLoopingPath;  // of clips to load into them
    // waitForLoopPoint has an effect just in a step that also has waitForMove and a looping clip;
    // PlayStep() returns earlier otherwise.
    bool waitForMove = false, waitForLoopPoint = false;
    // Handed to the aligner together with the location. If boardLocation is empty, this value is
    // not used.
    float boardMaxScale = 1;
    engine::Ref<engine::RectPlace> boardLocation;  // where the board shows after the clip
    std::string topUI;                             // the interface above it, by its id
  };
  void fields(engine::Fields& f) override {
    f("steps", steps), f("graceTime", graceTime), f("battleArena", battleArena), f("background", background),
        f("videoBackground", videoBackground);
  }
  void MarinescapeInitialized(DunmereGameBoard::VisualBoard& visualBoard) override;
  void InjectEvents(IIntroPlayerEventsInvoker* events) override { events_ = events; }
  // The fiber goes first: if it hides the board in this frame, the input is held off in the same
  // frame. As this repeats each frame while the board is hidden, other code that enables the input
  // is overruled.
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
    if (hidesBoard_) KeepInputOff();
  }

  std::vector<IntroStep> steps;
  float graceTime = 0.5f;  // seconds to look at a move
  engine::Ref<engine::Object> battleArena, background, videoBackground;

 private:
  void SetGameBoardVisible(bool visible);
  void KeepInputOff();  // whatever turned it on meanwhile, like the board's reveal
  void PlaceBoard(const IntroStep& step);
  Step Play();
  Step Prepare();
  // Taken by value, here and in PlayStep(): the coroutine keeps its own copy of the step while it
  // is suspended.
  Step PrepareStep(IntroStep step);
  Step PlayStep(IntroStep step);
  Step WaitForMove();

  Fiber fiber_;
  // False until Prepare() first hides the board, so the input is left alone before that.
  bool hidesBoard_ = false;
  engine::Ref<DunmereGameBoard::VisualBoard> visualBoard_;
  engine::Ref<DunmereGameBoard::BoardRootAligner> aligner_;
  // Not owned. May be null, in which case the film plays without raising events.
  IIntroPlayerEventsInvoker* events_ = nullptr;
  engine::ScopedToken boardChanged_;
};

class IntroPlayerEventsInjectableHandler final
    : public ComponentLifecycleHandler<IIntroPlayerEventsInjectable> {
 public:
  explicit IntroPlayerEventsInjectableHandler(IIntroPlayerEventsInvoker& events)
      : ComponentLifecycleHandler(InitializationTiming::Creation), events_(events) {}
  void InitializeComponent(IIntroPlayerEventsInjectable* component) override {
    component->InjectEvents(&events_);
  }

 private:
  IIntroPlayerEventsInvoker& events_;
};

struct IntroPlayerSystem {
  std::unique_ptr<IIntroPlayerEvents> introPlayerEvents;
  // Refers to the events above, so it is declared after them and destroyed before them.
  std::unique_ptr<IntroPlayerEventsInjectableHandler> injectableHandler;
  static IntroPlayerSystem Build();
};

}  // namespace Dunmere::MainLevels
