#pragma once

#include "ui/screens/FullscreenTransition.h"

namespace Dunmere::MainLevels {

// Gives the level the whole screen, and takes it away again. What has to happen while the screen is covered
// is passed in.
class IMainFlowTransitionController {
 public:
  virtual ~IMainFlowTransitionController() = default;
  virtual Step TransitionIn(Step transitionInCode) = 0;
  virtual Step TransitionOut(Step transitionOutCode) = 0;  // nothing when no level has the screen
  virtual Step TransitionInAndOut(Step transitionCode) = 0;
  virtual void SetNextTransitionView(QuellarModules::ViewFramework::IOverlayView* overlayView) = 0;
  virtual void SetNextTransition(std::shared_ptr<IFullScreenTransition> transition) = 0;
};

// Whatever fails while the screen is covered is thrown only when it is clear again.
class MainFlowTransitionController final : public IMainFlowTransitionController,
                                           public IFullScreenOwner,
                                           public std::enable_shared_from_this<MainFlowTransitionController> {
 public:
  MainFlowTransitionController(IFullScreenStack& fullScreenStack, IFullscreenTransitionController& transition,
                               IFullscreenTransitionViewFactory& transitionViews)
      : fullScreenStack_(fullScreenStack), transition_(transition), transitionViews_(transitionViews) {}
  Step TransitionIn(Step transitionInCode) override;
  Step TransitionOut(Step transitionOutCode) override;
  Step TransitionInAndOut(Step transitionCode) override;
  void SetNextTransitionView(QuellarModules::ViewFramework::IOverlayView* overlayView) override {
    SetNextTransition(transitionViews_.CreateView(overlayView));
  }
  void SetNextTransition(std::shared_ptr<IFullScreenTransition> transition) override {
    transition_.SetNextTransition(std::move(transition));
  }
  Step ScreenAcquired() override { return RunCovered(std::exchange(transitionInCode_, {})); }
  Step ScreenLost() override { return RunCovered(std::exchange(transitionOutCode_, {})); }

 private:
  bool IsOnTop() const { return fullScreenStack_.Top().get() == this; }
  Step RunCovered(Step code);
  void ThrowFailure();

  IFullScreenStack& fullScreenStack_;
  IFullscreenTransitionController& transition_;
  IFullscreenTransitionViewFactory& transitionViews_;
  Step transitionInCode_, transitionOutCode_;
  EnumeratorResult<std::exception_ptr> failure_;
};

}  // namespace Dunmere::MainLevels
