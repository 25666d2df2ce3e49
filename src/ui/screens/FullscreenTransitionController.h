/*
 * Declares the covers used between two screen owners and the set that builds them together. The
 * controller implements the same interface as the covers it forwards to, so callers need not know
 * which one is in use. The built set owns the plain dip, an overlay cover is held by shared
 * pointer, and the view stack is borrowed.
 */
#pragma once

#include "engine/scene/Object.h"
#include "ui/screens/FullscreenTransition.h"
#include "ui/views/ViewStack.h"

// Black over everything, from 0 (clear) to 1.
class FullscreenDipper final : public engine::Component {
 public:
  void frame() override;
  void enabledChanged(bool on) override;
  // Starts opaque, so it has to be set before the component is enabled for a fade from clear.
  float alpha = 1;
};

// Dips the screen to black and back.
class SimpleTransition final : public IFullScreenTransition {
 public:
  static constexpr float Duration = 0.2f;
  SimpleTransition();
  ~SimpleTransition() override;
  Step TransitionOut() override;
  Step TransitionIn() override;

 private:
  // Static and given the dipper by value: a running fade holds its own reference and reads nothing
  // of the transition object.
  static Step Fade(Ref<FullscreenDipper> dipper, float from, float to);
  Ref<FullscreenDipper> dipper_;
};

// Chooses what covers the screen: something set for the next change, or the plain dip.
class FullscreenTransitionController final : public IFullscreenTransitionController {
 public:
  explicit FullscreenTransitionController(IFullScreenTransition& baseTransition)
      : baseTransition_(baseTransition) {}
  void SetNextTransition(std::shared_ptr<IFullScreenTransition> next) override {
    nextTransition_ = std::move(next);
  }
  Step TransitionOut() override;
  Step TransitionIn() override;

 private:
  IFullScreenTransition& baseTransition_;
  // Empty means the plain dip.
  std::shared_ptr<IFullScreenTransition> nextTransition_;
};

// An overlay that covers the screen already.
class FullscreenTransitionView final : public IFullScreenTransition {
 public:
  FullscreenTransitionView(QuellarModules::ViewFramework::IViewStack& viewStack,
                           QuellarModules::ViewFramework::IOverlayView* overlayView);
  Step TransitionOut() override;
  Step TransitionIn() override;

 private:
  QuellarModules::ViewFramework::IViewStack& viewStack_;
  QuellarModules::ViewFramework::IOverlayView* overlayView_;
  // Tells whether the overlay still exists; the raw pointer above cannot.
  Ref<engine::Object> object_;
};

class FullscreenTransitionViewFactory final : public IFullscreenTransitionViewFactory {
 public:
  explicit FullscreenTransitionViewFactory(QuellarModules::ViewFramework::IViewStack& viewStack)
      : viewStack_(viewStack) {}
  std::shared_ptr<IFullScreenTransition> CreateView(
      QuellarModules::ViewFramework::IOverlayView* overlayView) override {
    return std::make_shared<FullscreenTransitionView>(viewStack_, overlayView);
  }

 private:
  QuellarModules::ViewFramework::IViewStack& viewStack_;
};

struct FullscreenTransitionSystemBuilder {
  IFullScreenTransition* fullScreenTransition;  // before the plain one: the first of a kind is handed out
  // Declared before the controller, which refers to it: members are destroyed in reverse order, so
  // the controller goes first.
  std::unique_ptr<SimpleTransition> simpleTransition;
  std::unique_ptr<IFullscreenTransitionController> fullscreenTransitionController;
  std::unique_ptr<IFullscreenTransitionViewFactory> fullscreenTransitionViewFactory;
  static FullscreenTransitionSystemBuilder Build(QuellarModules::ViewFramework::IViewStack* viewStack);
};
