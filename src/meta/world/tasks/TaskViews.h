/*
 * Declares the components that show tasks: the view in which one is chosen, the badges that count
 * them, and the cards that announce new ones. Views and buttons pass clicks on as events and take
 * their content through refresh calls, so the code that drives them needs only the interfaces.
 * Fields are listed by name in fields(), and the methods rely on those references being set,
 * except where they test them. Components with a fiber terminate it in destroyed(), since its
 * steps use their members.
 */
#pragma once

#include "engine/animation/ClipPlayer.h"
#include "engine/canvas/Text.h"
#include "engine/math/Curve.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/resources/Asset.h"
#include "meta/world/tasks/Tasks.h"
#include "ui/screens/ViewButton.h"

namespace QuellarModules::Tasks {

using engine::ClipPlayer;
using engine::Object;
using engine::RectPlace;
using engine::Ref;

class ITaskProgressBar {
 public:
  // Takes a share and not a percentage: 1 is a full bar.
  virtual void SetProgress(float progress) = 0;

 protected:
  // Protected and not virtual, so deleting a component through this interface does not compile;
  // its lifetime belongs to the engine.
  ~ITaskProgressBar() = default;
};
class TaskProgressBar final : public engine::Component, public ITaskProgressBar {
 public:
  void fields(Fields& f) override {
    f("containerRect", containerRect), f("barRect", barRect), f("label", label);
  }
  void SetProgress(float progress) override;
  Ref<RectPlace> containerRect, barRect;
  Ref<engine::Text> label;
};

class ChooseTaskView final : public engine::Component, public IChooseTaskView {
 public:
  void fields(Fields& f) override {
    f("taskArea", taskArea), f("taskProgressBar", taskProgressBar), f("dismissedButton", dismissedButton);
  }
  Object* gameObject() const override { return object(); }
  // Hands out the button's own event, so a listener hears the button directly and the view has
  // nothing to forward.
  Event<>& Dismissed() override { return dismissedButton.Clicked(); }
  // Parents the button to the same area that ClearTasks empties, so a button added here needs no
  // separate removal.
  void AddButton(IChooseTaskButton* button) override { button->SetParent(taskArea.get()); }
  void ClearTasks() override;
  void SetProgress(float progress) override { taskProgressBar->SetProgress(progress); }
  void DismissClicked() override { dismissedButton.InvokeClick(); }
  Ref<RectPlace> taskArea;
  Ref<TaskProgressBar> taskProgressBar;
  ViewButton dismissedButton;
};
// Both events live inside the view's buttons, so the references returned are good only as long as
// the view is.
class NotEnoughCurrencyView final : public engine::Component, public INotEnoughCurrencyView {
 public:
  void fields(Fields& f) override { f("closeButton", closeButton), f("playButton", playButton); }
  Object* gameObject() const override { return object(); }
  Event<>& CloseClicked() override { return closeButton.Clicked(); }
  Event<>& PlayClicked() override { return playButton.Clicked(); }
  ViewButton closeButton, playButton;
};
class ChooseTaskButton final : public engine::Component, public IChooseTaskButton {
 public:
  void fields(Fields& f) override { f("cost", cost), f("title", title); }
  Object* gameObject() const override { return object(); }
  void SetParent(Place* transform) override;
  void RefreshUI(std::int32_t index, const IStoryTaskData& task, std::int32_t taskCost) override;
  void SetActive(bool active) override { object()->setActive(active); }
  // Raises the event inherited from IChooseTaskButton; it is also registered by name for callers
  // without the C++ type.
  void InvokeClicked() { Clicked(); }
  // Either label may be left unset, and RefreshUI then skips it.
  Ref<engine::Text> cost, title;
};
class LastCompletedTaskButton final : public engine::Component, public ILastCompletedTaskButton {
 public:
  void fields(Fields& f) override { f("animationPlayer", animationPlayer); }
  void created() override;
  Step AnimateOut() override;
  // Removes the whole object with everything on it, not just this component.
  void Destroy() override { engine::destroy(object()); }
  // Must be set before created() runs, which uses it without a test.
  Ref<ClipPlayer> animationPlayer;
};

class ITaskButton {
 public:
  Event<> Clicked;

 protected:
  ~ITaskButton() = default;
};
class TaskButton final : public engine::Component, public ITaskButton {
 public:
  void InvokeClicked() { Clicked(); }
};

// --- badges ----------------------------------------------------------------------------------------------

class IActiveTaskCountWidget {
 public:
  Event<> Changed;
  virtual void RefreshUI(std::int32_t activeTaskCount) = 0;

 protected:
  ~IActiveTaskCountWidget() = default;
};
class ActiveTaskCountWidget final : public engine::Component, public IActiveTaskCountWidget {
 public:
  void fields(Fields& f) override {
    f("locationId", locationId), f("label", label), f("visualRoot", visualRoot);
  }
  void RefreshUI(std::int32_t activeTaskCount) override;
  std::string locationId;
  Ref<engine::Text> label;
  Ref<Object> visualRoot;
};

// The mode decides more than the condition: with PulseWhenNoTasksAvailable, a refresh leaves label
// and visibility alone. The numbers are written out so that a new entry does not shift them.
enum class PulseMode : std::int32_t { PulseWhenTasksAvailable = 0, PulseWhenNoTasksAvailable = 1 };
ENUM(PulseMode, PulseWhenTasksAvailable, PulseWhenNoTasksAvailable)
class IAffordableTaskCountWidget {
 public:
  virtual void RefreshUI(const AffordableTaskCountWidgetProviderContext& context) = 0;

 protected:
  ~IAffordableTaskCountWidget() = default;
};
class AffordableTaskCountWidget final : public engine::Component, public IAffordableTaskCountWidget {
 public:
  void fields(Fields& f) override {
    f("label", label), f("visualRoot", visualRoot), f("scalePulseRoot", scalePulseRoot),
        f("pulseMode", pulseMode), f("scalePulseAnimation", scalePulseAnimation);
  }
  // ScalePulse reads the curve from this component, so the fiber must not outlive it.
  void destroyed() override { StopScalePulse(); }
  void RefreshUI(const AffordableTaskCountWidgetProviderContext& context) override;
  void StopScalePulse() { Fiber::TerminateIfAble(scalePulseFiber_); }
  Ref<engine::Text> label;
  // Without scalePulseRoot there is no pulse; visualRoot is only used together with label, and if
  // one is missing neither is updated.
  Ref<Object> visualRoot, scalePulseRoot;
  Tasks::PulseMode pulseMode = PulseMode::PulseWhenTasksAvailable;
  // Its values are factors on the resting scale, so 1 leaves the size as it was.
  engine::Curve scalePulseAnimation;

 private:
  void Pulse(bool on);
  Step ScalePulse();
  // One fiber, made with the component and reused for each pulse, so StopScalePulse always has the
  // right one to end.
  std::shared_ptr<Fiber> scalePulseFiber_ = Fiber::Create();
};

// --- new tasks fly in ------------------------------------------------------------------------------------

class ITaskButtonAnimator {
 public:
  // Hides the badge until Stopped shows it again, so each call needs its counterpart.
  virtual void Started() = 0;
  virtual void Stopped() = 0;

 protected:
  ~ITaskButtonAnimator() = default;
};
class TaskButtonAnimator final : public engine::Component, public ITaskButtonAnimator {
 public:
  void fields(Fields& f) override {
    f("animation", animation), f("badge", badge), f("newTasksHit", newTasksHit),
        f("newTasksEnd", newTasksEnd), f("hitEffect", hitEffect);
  }
  // Read before any clip of this component has played; later clips are cut off back to this scale.
  void created() override { defaultScale_ = object()->place()->scale(); }
  void destroyed() override { Fiber::TerminateIfAble(hit_); }
  void Started() override { badge->setActive(false); }
  void Stopped() override;
  void Hit();
  Ref<ClipPlayer> animation;
  Ref<Object> badge;
  Asset<engine::AnimationClip> newTasksHit, newTasksEnd;
  // Optional, unlike animation and badge, which are used without a test.
  Ref<engine::ParticleSystem> hitEffect;

 private:
  void Play(const Asset<engine::AnimationClip>& clip);
  Step PlayHit();
  engine::Vec3 defaultScale_;
  std::shared_ptr<Fiber> hit_ = Fiber::Create();
};
class NewTaskCard final : public engine::Component, public INewTaskCard {
 public:
  void fields(Fields& f) override { f("animator", animator), f("fadeIn", fadeIn), f("fadeOut", fadeOut); }
  // Ignores the task, so this kind of card looks the same for each one.
  void Initialize(const IStoryTaskData*) override {}
  Step Animate(float delay) override;
  void Destroy() override { engine::destroy(object()); }
  void Hit();  // the card reaches the task button
  // May be unset: PlayClip then ends at once, but the card still appears after its delay.
  Ref<ClipPlayer> animator;
  Asset<engine::AnimationClip> fadeIn, fadeOut;

 private:
  Step PlayClip(Asset<engine::AnimationClip> clip);
};
class INewTaskAnimator {
 public:
  Event<> Focused, Unfocused;

 protected:
  ~INewTaskAnimator() = default;
};
// Makes the cards and raises the focus events, but does not move anything itself: the delays, the
// curve and the target are settings for the code that runs the flight.
class NewTaskAnimator final : public engine::Component, public INewTaskAnimator {
 public:
  void fields(Fields& f) override {
    // Stored as "template", which cannot be a member name because it is a C++ keyword.
    f("template", cardTemplate), f("cardHolder", cardHolder), f("targetPosition", targetPosition),
        f("offsetDelay", offsetDelay), f("lingerDuration", lingerDuration), f("startDelay", startDelay),
        f("hitAnimatorDelay", hitAnimatorDelay), f("movementCurve", movementCurve),
        f("taskButtonAnimator", taskButtonAnimator);
  }
  void InvokeFocused() { Focused(); }
  void InvokeUnfocused() { Unfocused(); }
  // The card is created under cardHolder and takes this object's layer. The caller gets a plain
  // pointer and removes the card with Destroy().
  INewTaskCard* CreateTaskCard();
  Asset<NewTaskCard> cardTemplate;
  // cardHolder has to sit below this component, because a card finds its animator by searching
  // upwards.
  Ref<Place> cardHolder, targetPosition;
  float offsetDelay = 0, lingerDuration = 0, startDelay = 0, hitAnimatorDelay = 0;
  engine::Curve movementCurve;
  // If unset, the hit of a card has no effect.
  Ref<TaskButtonAnimator> taskButtonAnimator;
};

}  // namespace QuellarModules::Tasks
