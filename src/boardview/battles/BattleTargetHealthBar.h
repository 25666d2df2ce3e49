#pragma once

#include "engine/animation/Animator.h"
#include "engine/canvas/Text.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {

class IBattleTargetHealthBar {
 public:
  virtual void Reflect(std::int32_t health, std::int32_t maxHealth) = 0;

 protected:
  ~IBattleTargetHealthBar() = default;
};

// A bar that eases down after each hit. A light strip shows what a run of hits has taken, and a number tells
// it once they stop.
class BattleTargetHealthBar final : public Component, public IBattleTargetHealthBar {
 public:
  void fields(engine::Fields& f) override;
  void Reflect(std::int32_t health, std::int32_t maxHealth) override;  // the first time without easing
  void frame() override;
  void enabledChanged(bool on) override;

  engine::Ref<RectPlace> containerRect, barRect, damageRect;
  engine::Ref<engine::CanvasGroup> damageImage;
  engine::Ref<engine::Text> label;
  float coolDownTime = 0.5f;                 // seconds without a hit that end a run
  float damageVisibilityPrecentage = 0.05f;  // of the bar: shorter strips stay hidden
  engine::Curve moveCurve;
  engine::Curve damageFadeCurve;  // of the strip, over the cool-down
  engine::Curve fadeInCurve;      // of the strip, over the seconds since it shows
  engine::Ref<engine::Animator> damageAnimator;
  engine::Ref<engine::Text> damageLabel;
  engine::Ref<RectPlace> damagePivot;
  std::string damageAnimation;
  float damageLeftOverlap = 0;  // how far the strip reaches below the bar's end

 private:
  static float Share(std::int32_t health, std::int32_t maxHealth);
  void SetImmediate(std::int32_t health, std::int32_t maxHealth);
  Step DoDamage(std::int32_t initialMaxHealth);
  Step MoveBar(float start, float target, std::int32_t maxHealth);
  void RefreshHealthLabel(std::int32_t health);
  void Redraw();

  Fiber coolDownFiber_, movementFiber_;
  float coolDown_ = 0, fadeInProgress_ = 0;
  float currentHealthPercentage_ = 1, currentDamagePercentage_ = 1;
  std::int32_t currentHealth_ = 0;
  bool firstTime_ = true;
};

}  // namespace DunmereGameBoard
