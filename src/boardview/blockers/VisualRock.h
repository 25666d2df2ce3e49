#pragma once

#include "board/kernel/Health.h"
#include "boardview/core/BoardEffect.h"
#include "engine/animation/Animator.h"
#include "engine/canvas/Text.h"

namespace DunmereGameBoard {

// Crate, leaf, stone, boulder, sandbag and reef wall: show hit points as a row of objects; each that goes
// leaves an effect.
class VisualRock final : public VisualComponent {
 public:
  enum class Mode : std::int32_t { Single = 0, Layered = 1 };  // only the present one shows, or all up to it
  void fields(engine::Fields& f) override {
    f("hitEffect", hitEffect), f("destroyEffect", destroyEffect), f("hitStates", hitStates),
        f("hitStateRemovalEffects", hitStateRemovalEffects);
    f("shakePivot", shakePivot), f("mode", mode), f("shakeAmount", shakeAmount);
  }
  void OnInitialized() override;
  void frame() override {
    if (!animFiber_.IsTerminated()) animFiber_.Step();
  }
  Asset<BoardEffect> hitEffect, destroyEffect;
  std::vector<Ref<Object>> hitStates;  // for 1 hit point, 2, and so on
  std::vector<Asset<BoardEffect>> hitStateRemovalEffects;
  Ref<Place> shakePivot;
  Mode mode = Mode::Single;
  float shakeAmount = 0.15f;

 private:
  void ReflectState(bool fromHit);
  void PieceOnWasHit();
  IHealthState* pieceHealth_ = nullptr;
  Fiber animFiber_;
};

ENUM(VisualRock::Mode, Single, Layered)

}  // namespace DunmereGameBoard
