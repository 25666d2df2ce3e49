#pragma once

#include "boardview/core/BoardEffect.h"

namespace DunmereGameBoard {

// Shows a hit or a death of a piece with an effect.
class VisualPieceHitEffects : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("hitEffect", hitEffect), f("deathEffect", deathEffect),
        f("forceAlwaysDoHitEffect", forceAlwaysDoHitEffect);
  }
  void OnInitialized() override;
  Asset<BoardEffect> hitEffect, deathEffect;
  bool forceAlwaysDoHitEffect = false;

 protected:
  virtual bool TellsHealth() const { return true; }  // to the effects
};

// The same for plain particles, which only care for colours.
class VisualPieceHitParticles final : public VisualPieceHitEffects {
 public:
  void fields(engine::Fields& f) override {
    f("hitParticles", hitEffect), f("deathParticles", deathEffect),
        f("forceAlwaysDoHitParticles", forceAlwaysDoHitEffect);
  }

 protected:
  bool TellsHealth() const override { return false; }
};

}  // namespace DunmereGameBoard
