/*
 * Eases a health bar towards new values and sums up a run of hits. Reflect starts two fibers: one
 * moves the bar, the other waits out the cool-down and then shows the total damage. Both are
 * stepped by Redraw, which frame() calls while either is running, and they share the percentages
 * that Redraw turns into anchors.
 */
#include "boardview/battles/BattleTargetHealthBar.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Environment.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(BattleTargetHealthBar)

void BattleTargetHealthBar::fields(engine::Fields& f) {
  f("containerRect", containerRect), f("barRect", barRect), f("damageRect", damageRect);
  f("damageImage", damageImage), f("label", label), f("coolDownTime", coolDownTime);
  f("damageVisibilityPrecentage", damageVisibilityPrecentage), f("moveCurve", moveCurve);
  f("damageFadeCurve", damageFadeCurve), f("fadeInCurve", fadeInCurve);
  f("damageAnimator", damageAnimator), f("damageLabel", damageLabel), f("damagePivot", damagePivot);
  f("damageAnimation", damageAnimation), f("damageLeftOverlap", damageLeftOverlap);
}

float BattleTargetHealthBar::Share(std::int32_t health, std::int32_t maxHealth) {
  return maxHealth > 0 ? static_cast<float>(health) / static_cast<float>(maxHealth) : 0;
}

void BattleTargetHealthBar::Reflect(std::int32_t health, std::int32_t maxHealth) {
  if (std::exchange(firstTime_, false)) {
    SetImmediate(health, maxHealth);
  } else {
    // Set before the fiber's first step, as DoDamage would end at once with no time left. During a
    // run this merely prolongs it.
    coolDown_ = coolDownTime;
    if (coolDownFiber_.IsTerminated()) {
      coolDownFiber_.Start(DoDamage(maxHealth));
      coolDownFiber_.Step();
    }
    // Starts from where the bar stands now, so a hit in the middle of a movement causes no jump.
    movementFiber_.Start(MoveBar(currentHealthPercentage_, Share(health, maxHealth), maxHealth));
    movementFiber_.Step();
  }
  // Has to come last: the first step of DoDamage reads the old value as the health before the run.
  currentHealth_ = health;
}

void BattleTargetHealthBar::SetImmediate(std::int32_t health, std::int32_t maxHealth) {
  currentHealthPercentage_ = currentDamagePercentage_ = Share(health, maxHealth);
  Redraw();
  damagePivot->object()->setActive(false);
  RefreshHealthLabel(health);
}

// One run of hits. Each starts the cool-down anew.
Step BattleTargetHealthBar::DoDamage(std::int32_t initialMaxHealth) {
  const std::int32_t before = currentHealth_;
  currentDamagePercentage_ = Share(before, initialMaxHealth);
  fadeInProgress_ = 0;
  for (bool shown = false; coolDown_ > 0; co_yield nullptr) {
    const float passed = engine::environment().delta;
    // The fade-in clock stands still until the bar has moved far enough from the strip's end.
    if (shown)
      fadeInProgress_ += passed;
    else
      shown = std::abs(currentHealthPercentage_ - currentDamagePercentage_) > damageVisibilityPrecentage;
    coolDown_ -= passed;
  }
  // By now currentHealth_ holds the latest value: going from 100 to 80 and then 65 gives 35. A run
  // that healed on balance shows no number.
  const std::int32_t damage = before - currentHealth_;
  if (damage <= 0) co_return;
  damagePivot->object()->setActive(true);
  damageLabel->setText(std::to_string(damage));
  damageAnimator->play(damageAnimation, 0);
}

Step BattleTargetHealthBar::MoveBar(float start, float target, std::int32_t maxHealth) {
  // The lambda outlives this call, so it must copy the parameters. From 1 to 0.5 with a maximum of
  // 200, a t of 0.25 gives 0.875 and the label 175.
  return FiberAnimation::Animate(0, moveCurve, [=, this](float t) {
    currentHealthPercentage_ = start + (target - start) * t;
    RefreshHealthLabel(
        static_cast<std::int32_t>(std::nearbyint(currentHealthPercentage_ * static_cast<float>(maxHealth))));
  });
}

void BattleTargetHealthBar::RefreshHealthLabel(std::int32_t health) {
  label->setText(std::to_string(std::max(health, 0)));
}

void BattleTargetHealthBar::frame() {
  // Checked before Redraw steps the fibers, so the frame in which the last one ends is still
  // drawn.
  if (coolDownFiber_.IsTerminated() && movementFiber_.IsTerminated()) return;  // nothing has changed
  Redraw();
}

// A number that was cut off on its way would stand there for the next boss.
void BattleTargetHealthBar::enabledChanged(bool on) {
  if (!on && damagePivot) damagePivot->object()->setActive(false);
}

void BattleTargetHealthBar::Redraw() {
  if (!coolDownFiber_.IsTerminated()) coolDownFiber_.Step();
  if (!movementFiber_.IsTerminated()) movementFiber_.Step();
  // With 0.2 of 0.5 seconds left, the fade curve is read at 0.6.
  damageImage->setAlpha(fadeInCurve.evaluate(fadeInProgress_) *
                        damageFadeCurve.evaluate(1 - (coolDownTime > 0 ? coolDown_ / coolDownTime : 0)));
  barRect->setAnchors(barRect->anchorMin(), {currentHealthPercentage_, 1});
  const float width = containerRect->sizeDelta().x;
  // Turns the overlap into a share of the width: 4 of 200 moves the left edge from 0.6 to 0.58.
  damageRect->setAnchors({currentHealthPercentage_ - (width > 0 ? damageLeftOverlap / width : 0), 0},
                         {currentDamagePercentage_, 1});
  damagePivot->setPosition(damageRect->position());
}

}  // namespace DunmereGameBoard
