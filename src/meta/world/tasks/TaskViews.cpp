/*
 * Fills the task widgets with text and numbers, and plays their clips and fibers. Refresh calls
 * write straight to labels and visibility, while the pulse, the fade of a card and the hit run as
 * steps over many frames. A hit travels from the card up the hierarchy to the NewTaskAnimator, and
 * from there to the TaskButtonAnimator, which replays its clip. Steps that wait keep Ref handles
 * in locals, because the object can be destroyed before they resume.
 */
#include "meta/world/tasks/TaskViews.h"

#include <cmath>

#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "ui/localization/L.h"

namespace QuellarModules::Tasks {

using engine::attributes::method;
using engine::attributes::needs;

TYPE(TaskProgressBar, needs<LifecycleBroadcaster>())
TYPE(ChooseTaskView)
TYPE(NotEnoughCurrencyView)
TYPE(ChooseTaskButton, method("InvokeClicked", &ChooseTaskButton::InvokeClicked))
TYPE(LastCompletedTaskButton)
TYPE(TaskButton, needs<LifecycleBroadcaster>(), method("InvokeClicked", &TaskButton::InvokeClicked))
TYPE(ActiveTaskCountWidget, needs<LifecycleBroadcaster>())
TYPE(AffordableTaskCountWidget, needs<LifecycleBroadcaster>(),
     method("StopScalePulse", &AffordableTaskCountWidget::StopScalePulse))
TYPE(TaskButtonAnimator, method("Hit", &TaskButtonAnimator::Hit))
TYPE(NewTaskCard, method("Hit", &NewTaskCard::Hit))
TYPE(NewTaskAnimator, needs<LifecycleBroadcaster>(), method("InvokeFocused", &NewTaskAnimator::InvokeFocused),
     method("InvokeUnfocused", &NewTaskAnimator::InvokeUnfocused))

void TaskProgressBar::SetProgress(float progress) {
  // Only the right edge moves: 0.4 ends the bar at 40% of its parent's width.
  barRect->setAnchors(barRect->anchorMin(), {progress, 1});
  // Rounds to the nearest whole number, so 0.456 reads 46. The pattern is translated before it is
  // filled, which lets a language place the sign.
  label->setText(Localization::Fill(L::Get("{0}%"), {std::to_string(std::lround(double(progress) * 100))}));
}

void ChooseTaskView::ClearTasks() {
  // Goes by the hierarchy and not by a list of buttons, so objects that other code put into the
  // area go too.
  for (Place* child : taskArea->children()) engine::destroy(child->object());
}

void ChooseTaskButton::SetParent(Place* transform) {
  object()->place()->setParent(transform);
  object()->setLayer(transform->object()->layer(), true);
}
void ChooseTaskButton::RefreshUI(std::int32_t index, const IStoryTaskData& task, std::int32_t taskCost) {
  object()->setName(std::to_string(index));
  // Zero and negative costs both read as free; a button without a cost label skips this.
  if (cost) cost->setText(taskCost > 0 ? std::to_string(taskCost) : L::Get("Free"));
  if (title) title->setText(L::Get(task.Title));
}

void LastCompletedTaskButton::created() {
  // Sampling between play and stop puts the object into the clip's opening pose, where it stays
  // until AnimateOut.
  animationPlayer->play();
  animationPlayer->sample();
  animationPlayer->stop();
}
Step LastCompletedTaskButton::AnimateOut() {
  const Ref<ClipPlayer> player = animationPlayer;
  player->play();
  while (player && player->playing()) co_yield nullptr;
}

void ActiveTaskCountWidget::RefreshUI(std::int32_t count) {
  visualRoot->setActive(count > 0);
  label->setText(std::to_string(count));
}

void AffordableTaskCountWidget::RefreshUI(const AffordableTaskCountWidgetProviderContext& context) {
  // Returns before the label is touched: in this mode an amount of 0 pulses and 1 stops the pulse.
  if (pulseMode == PulseMode::PulseWhenNoTasksAvailable) return Pulse(context.Amount < 1);
  if (visualRoot && label) {
    visualRoot->setActive(context.Amount > 0);
    label->setText(std::to_string(context.Amount));
  }
  Pulse(context.Amount > 0);
}
void AffordableTaskCountWidget::Pulse(bool on) {
  if (!scalePulseRoot) return;
  if (!on)
    StopScalePulse();
  else
    scalePulseFiber_->Start(ScalePulse());
}
Step AffordableTaskCountWidget::ScalePulse() {
  const Ref<Place> root(scalePulseRoot->place());
  const engine::Vec3 scale = root->scale();
  // Puts the resting scale back when the fiber ends, so the next pulse does not take a half-pulsed
  // scale as its base.
  co_yield Fiber::OnExit{[root, scale] {
    if (root) root->setScale(scale);
  }};
  while (root)
    co_yield FiberAnimation::Animate(0, scalePulseAnimation, [root, scale](float v) {
      // Multiplies the resting scale and not the current one, so rounds do not add up: scale 2 at
      // curve value 1.1 gives 2.2 every time.
      if (root) root->setScale(scale * v);
    });
}

void TaskButtonAnimator::Play(const Asset<engine::AnimationClip>& clip) {
  if (!clip) return;
  // Clips are known by name, so a second clip with the same name would play the first one.
  if (!animation->has(clip->name)) animation->add(clip.get(), clip->name);
  animation->play(clip->name);
}
void TaskButtonAnimator::Stopped() {
  if (!object() || object()->dying()) return;
  if (animation->playing()) object()->place()->setScale(defaultScale_);
  badge->setActive(true);
  Play(newTasksEnd);
}
void TaskButtonAnimator::Hit() {
  hit_->Start(PlayHit());
}
Step TaskButtonAnimator::PlayHit() {
  // Must come before stop(), after which playing() could no longer tell that a clip was cut off in
  // mid-scale.
  if (animation->playing()) object()->place()->setScale(defaultScale_);
  if (hitEffect) hitEffect->play();
  animation->stop();
  co_yield nullptr;
  Play(newTasksHit);
}

// Takes the clip by value, since a reference could dangle while the step waits.
Step NewTaskCard::PlayClip(Asset<engine::AnimationClip> clip) {
  const Ref<ClipPlayer> player = animator;
  if (!clip || !player) co_return;
  if (!player->has(clip->name)) player->add(clip.get(), clip->name);
  player->play(clip->name);
  while (player && player->playing()) co_yield nullptr;
}
Step NewTaskCard::Animate(float delay) {
  const Ref<Object> card(object());
  card->setActive(false);
  co_yield FiberHelper::Wait(delay);
  if (!card) co_return;
  card->setActive(true);
  co_yield PlayClip(fadeIn);
  // The card is tested first because fadeOut is a member of a component that may be gone by now.
  if (card) co_yield PlayClip(fadeOut);
}
void NewTaskCard::Hit() {
  auto* from = object()->getAbove<NewTaskAnimator>();
  if (from && from->taskButtonAnimator) from->taskButtonAnimator->Hit();
}
INewTaskCard* NewTaskAnimator::CreateTaskCard() {
  NewTaskCard* card = engine::instantiate(cardTemplate.get(), cardHolder.get());
  card->object()->setLayer(object()->layer(), true);
  return card;
}

}  // namespace QuellarModules::Tasks
