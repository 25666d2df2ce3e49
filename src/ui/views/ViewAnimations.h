/*
 * Brings together the parts that sit on views and the objects that play them. CanvasViewAnimation
 * collects the ViewAnimator and IViewAnimation parts under a view's root when the view comes or
 * goes, and ViewFocusAnimatorController does so with ViewFocusAnimator when the stack changes. An
 * EventTriggerAnimator plays nothing itself: it raises an event, which
 * EventTriggerAnimatorController passes to its player. ViewAnimationQuerying joins the state of a
 * focus player and a view animation into one answer.
 */
#pragma once

#include "engine/canvas/Pointer.h"
#include "ui/animations/GameObjectAnimations.h"
#include "ui/views/CanvasViews.h"

// How views come and go, and what they do when another covers them.
namespace QuellarModules::CanvasViews {

using GameObjectAnimations::GameObjectAnimator;
using GameObjectAnimations::IGameObjectAnimationPlayer;
using GameObjectAnimations::IGameObjectAnimationPlayerFactory;

// The appearance and disappearance of one part of a view.
class ViewAnimator final : public Component {
 public:
  void fields(engine::Fields& f) override { f("fadeIn", FadeIn), f("fadeOut", FadeOut); }
  // Either may be left empty; that direction then plays nothing for this part.
  Ref<GameObjectAnimator> FadeIn, FadeOut;
};
// The same, written in code.
class IViewAnimation {
 public:
  virtual Step AnimateIn() = 0;
  virtual Step AnimateOut() = 0;

 protected:
  // Keeps anyone from deleting a part through this interface; implementers are components, which
  // belong to their objects.
  ~IViewAnimation() = default;
};

// What one part of a view plays when the view is covered, and when it is free again.
class ViewFocusAnimator final : public Component {
 public:
  void fields(engine::Fields& f) override { f("exit", Exit), f("enter", Enter); }
  Ref<GameObjectAnimator> Exit, Enter;
};
// On a view's root: for the focus of the others it is not there.
class SupressViewFocusAnimations final : public Component {};
// The view answers only when the view above it was the top one.
class ViewFocusAnimationsOnlyWhenTopView final : public Component {};

class EventTriggerAnimator : public Component {
 public:
  // The animator must not be null, because the controller's listener reads its target at once.
  // TouchAnimator therefore tests its own before calling.
  void StartAnimation(GameObjectAnimator* animator) { AnimationStarted(animator); }
  engine::Event<GameObjectAnimator*> AnimationStarted;
};
class TouchAnimator final : public EventTriggerAnimator,
                            public engine::IPointerDown,
                            public engine::IPointerUp {
 public:
  void fields(engine::Fields& f) override { f("downAnimator", downAnimator), f("upAnimator", upAnimator); }
  void pointerDown(engine::PointerEvent&) override {
    if (downAnimator) StartAnimation(downAnimator.get());
  }
  // DisabledMultiTouchInputModule sends this to the object that took the press, even if the
  // pointer has left it, so the up animation still follows the down one.
  void pointerUp(engine::PointerEvent&) override {
    if (upAnimator) StartAnimation(upAnimator.get());
  }
  Ref<GameObjectAnimator> downAnimator, upAnimator;
};

class CanvasViewAnimation final : public ICanvasViewAnimation {
 public:
  explicit CanvasViewAnimation(IGameObjectAnimationPlayerFactory& playerFactory) : players_(playerFactory) {}
  Step AnimateIn(IView* view) override {
    // In and out differ only in the two member pointers: which animator of a part is played, and
    // which method of the coded animations is called.
    return Animate(view, &ViewAnimator::FadeIn, &IViewAnimation::AnimateIn);
  }
  Step AnimateOut(IView* view) override {
    return Animate(view, &ViewAnimator::FadeOut, &IViewAnimation::AnimateOut);
  }
  bool IsAnimating() const { return animatingCounter_ > 0; }

 private:
  using Choice = Ref<GameObjectAnimator> ViewAnimator::*;
  Step Animate(IView* view, Choice choice, Step (IViewAnimation::*written)());
  Step Play(Ref<Object> root, Choice choice);
  IGameObjectAnimationPlayerFactory& players_;
  // A count and not a flag, since one view may come while another goes: IsAnimating stays true
  // until both have finished. Play raises and lowers it.
  std::int32_t animatingCounter_ = 0;
};

class IViewFocusAnimatorController {
 public:
  virtual ~IViewFocusAnimatorController() = default;
  virtual void StartEnterAnimationsForView(IView* view) = 0;
  virtual void StartExitAnimationsForView(IView* view) = 0;
  virtual void DisableNextPushAndPop() = 0;  // the next push and the next pop play nothing
};
class ViewFocusAnimatorController final : public IViewFocusAnimatorController {
 public:
  ViewFocusAnimatorController(IViewStack& viewStack, IViewStackEvents& events,
                              IGameObjectAnimationPlayer& animationPlayer);
  // Plays on the given view itself: unlike a push or pop, it neither looks for the view below nor
  // stops the opposite animation, and it leaves the disabling flags alone.
  void StartEnterAnimationsForView(IView* view) override { Play(view, &ViewFocusAnimator::Enter); }
  void StartExitAnimationsForView(IView* view) override { Play(view, &ViewFocusAnimator::Exit); }
  // Two flags, since each is used up by its own event: after a push alone, the next pop still
  // plays nothing, however much later it comes.
  void DisableNextPushAndPop() override { disableNextPush_ = disableNextPop_ = true; }

 private:
  using Choice = Ref<GameObjectAnimator> ViewFocusAnimator::*;
  void Pushed(IView* view);
  void Popped(IView* view);
  IView* ViewBelow(const IView* view) const;
  void Play(IView* view, Choice choice);
  void Stop(IView* view, Choice choice);
  IViewStack& viewStack_;
  // Shared by all views, so an animation started by a push can be stopped by a later pop.
  IGameObjectAnimationPlayer& player_;
  bool disableNextPush_ = false, disableNextPop_ = false;
  engine::ScopedToken pushed_, popped_;
};

class EventTriggerAnimatorController final : public ComponentLifecycleHandler<EventTriggerAnimator> {
 public:
  explicit EventTriggerAnimatorController(IGameObjectAnimationPlayer& player)
      : ComponentLifecycleHandler(InitializationTiming::Creation), player_(player) {}
  void InitializeComponent(EventTriggerAnimator* component) override {
    // The listener captures this controller, which therefore has to live as long as a component
    // can raise the event.
    component->AnimationStarted.add(
        [this](GameObjectAnimator* animator) { player_.Play(animator->Target(), animator->Animation()); });
  }

 private:
  IGameObjectAnimationPlayer& player_;
};

class IViewAnimationQuerying {
 public:
  virtual ~IViewAnimationQuerying() = default;
  virtual bool AreAnimationsRunning() const = 0;
};
class ViewAnimationQuerying final : public IViewAnimationQuerying {
 public:
  // Sees the focus animations only if it is given the same player that ViewFocusAnimatorController
  // plays on; the players that CanvasViewAnimation makes for itself are covered by its counter.
  ViewAnimationQuerying(const IGameObjectAnimationPlayer& focusPlayer, const CanvasViewAnimation& animation)
      : focus_(focusPlayer), animation_(animation) {}
  bool AreAnimationsRunning() const override { return animation_.IsAnimating() || focus_.AnyRunning(); }

 private:
  const IGameObjectAnimationPlayer& focus_;
  const CanvasViewAnimation& animation_;
};

}  // namespace QuellarModules::CanvasViews
