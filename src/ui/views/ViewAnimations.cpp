/*
 * Plays views coming and going, and the answer of a view to being covered or freed.
 * CanvasViewAnimation runs the authored animators beside the animations written in code.
 * ViewFocusAnimatorController hears of pushes and pops, looks for the view beneath, stops its
 * opposite animation and starts the fitting one.
 */
#include "ui/views/ViewAnimations.h"

#include "foundation/fibers/FiberHelper.h"

namespace QuellarModules::CanvasViews {

TYPE(ViewAnimator)
TYPE(ViewFocusAnimator)
TYPE(SupressViewFocusAnimations)
TYPE(ViewFocusAnimationsOnlyWhenTopView)
TYPE(EventTriggerAnimator, engine::attributes::needs<LifecycleBroadcaster>())
TYPE(TouchAnimator, engine::attributes::needs<LifecycleBroadcaster>())

// Ends with the view's object, whatever still plays.
Step CanvasViewAnimation::Animate(IView* view, Choice choice, Step (IViewAnimation::*written)()) {
  const Ref<Object> root = view->gameObject();
  // Play is always the first entry, so a size of 1 means that the view has no animation written in
  // code.
  std::vector<Step> all{Play(root, choice)};
  for (auto* animation : root->getAllBelow<IViewAnimation>()) all.push_back((animation->*written)());
  // Without anything to play it costs no frame.
  Step playing = all.size() == 1 ? all.front() : FiberHelper::RunParallel(std::move(all));
  return FiberHelper::RunWhile(std::move(playing), [root] { return static_cast<bool>(root); });
}
Step CanvasViewAnimation::Play(Ref<Object> root, Choice choice) {
  ++animatingCounter_;
  // Registered before the early return below, so that way out lowers the counter as well.
  co_yield Fiber::OnExit{[this] { --animatingCounter_; }};
  if (!root) co_return;
  // A player of its own, so the loop waits for this view's animators and no others.
  auto player = players_.CreatePlayer();
  for (auto* part : root->getAllBelow<ViewAnimator>())
    if (GameObjectAnimator* animator = (part->*choice).get())
      player->Play(animator->Target(), animator->Animation());
  while (player->AnyRunning()) {
    player->Step();
    co_yield nullptr;
  }
}

// --- focus -----------------------------------------------------------------------------------------------

ViewFocusAnimatorController::ViewFocusAnimatorController(IViewStack& viewStack, IViewStackEvents& events,
                                                         IGameObjectAnimationPlayer& animationPlayer)
    : viewStack_(viewStack), player_(animationPlayer) {
  pushed_ = events.ViewWillShow.add([this](IView* view) { Pushed(view); });
  popped_ = events.ViewWillHide.add([this](IView* view) { Popped(view); });
}

void ViewFocusAnimatorController::Pushed(IView* view) {
  // The flag is taken first, so a push uses it up even if the view is suppressed anyway.
  if (std::exchange(disableNextPush_, false) || view->gameObject()->get<SupressViewFocusAnimations>()) return;
  if (IView* below = ViewBelow(view)) {
    Stop(below, &ViewFocusAnimator::Enter);
    Play(below, &ViewFocusAnimator::Exit);
  }
}
void ViewFocusAnimatorController::Popped(IView* view) {
  if (std::exchange(disableNextPop_, false) || view->gameObject()->get<SupressViewFocusAnimations>()) return;
  IView* below = ViewBelow(view);
  if (!below ||
      (viewStack_.TopView() != view && below->gameObject()->getBelow<ViewFocusAnimationsOnlyWhenTopView>()))
    return;
  Stop(below, &ViewFocusAnimator::Exit);
  Play(below, &ViewFocusAnimator::Enter);
}

// Walks the views in stack order and skips suppressed ones: with A, a suppressed B and C, the view
// below C is A. If the view is not in the stack, the last unsuppressed one is the answer; null
// means that there is none.
IView* ViewFocusAnimatorController::ViewBelow(const IView* view) const {
  IView* last = nullptr;
  for (IView* other : viewStack_.Views()) {
    if (other->gameObject()->get<SupressViewFocusAnimations>()) continue;
    if (other == view) return last;
    last = other;
  }
  return last;
}
void ViewFocusAnimatorController::Play(IView* view, Choice choice) {
  for (auto* part : view->gameObject()->getAllBelow<ViewFocusAnimator>())
    if (GameObjectAnimator* animator = (part->*choice).get())
      player_.Play(animator->Target(), animator->Animation());
}
void ViewFocusAnimatorController::Stop(IView* view, Choice choice) {
  for (auto* part : view->gameObject()->getAllBelow<ViewFocusAnimator>())
    if (GameObjectAnimator* animator = (part->*choice).get()) player_.Stop(animator->Target());
}

}  // namespace QuellarModules::CanvasViews
