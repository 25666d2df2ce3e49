#pragma once

#include "board/kernel/Health.h"
#include "boardview/battles/BattleTargetHealthBar.h"
#include "boardview/battles/BattleVisualSystem.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

// Urchin and all other targets of battles: keeps the health bar up to date.
class VisualBattleTarget final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("healthBar", healthBar); }
  void OnInitialized() override;
  Ref<BattleTargetHealthBar> healthBar;

 private:
  void Refresh();
  const IHealthState* health_ = nullptr;
  std::int32_t maxHealth_ = 0;
};

// Lets a target glide to its new place.
class VisualBattleTargetMovement final : public Component, public IVisualBattleTargetMovement {
 public:
  void fields(engine::Fields& f) override { f("movementCurve", movementCurve); }
  void BattleTargetMovementChanged(Vec3 newLocalPosition) override;
  void frame() override {
    if (!movementFiber_.IsTerminated()) movementFiber_.Step();
  }
  Curve movementCurve;

 private:
  Fiber movementFiber_;
};

// Draws a picture as large as its rectangle.
class SpriteRendererRect final : public Component {
 public:
  void enabledChanged(bool on) override {
    if (on) {
      rect_ = object()->rect();
      renderer_ = object()->get<engine::SpriteRenderer>();
    }
  }
  void late() override {
    if (rect_ && renderer_) renderer_->drawnSize = rect_->size();
  }

 private:
  RectPlace* rect_ = nullptr;
  engine::SpriteRenderer* renderer_ = nullptr;
};

}  // namespace DunmereGameBoard
