#pragma once

#include "boardview/core/VisualPiece.h"
#include "boardview/effects/BoardParticleEffect.h"

namespace DunmereGameBoard {

// A bullet in the colour of the piece that fired it. Its trail runs out after it is gone.
class VisualBullet final : public VisualComponent, public IVisualPieceDestructionHandler {
 public:
  struct ColorPivot {
    Ref<Object> pivot;
    MatchColors color = MatchColors::None;
    std::vector<Ref<engine::ParticleSystem>> particleSystems;
    void fields(engine::Fields& f) {
      f("pivot", pivot), f("color", color), f("particleSystems", particleSystems);
    }
  };
  void fields(engine::Fields& f) override { f("colorPivots", colorPivots), f("destroyDelay", destroyDelay); }
  void OnInitialized() override;
  void DoDestroy() override;

  std::vector<ColorPivot> colorPivots;
  float destroyDelay = 0;  // seconds

 private:
  const ColorPivot* activeColorPivot_ = nullptr;
};

// The splash where a bullet strikes, in its colour.
class VisualBulletHitEffect final : public BoardEffect {
 public:
  struct ColorPivot {
    Ref<engine::ParticleSystem> particleSystem;
    MatchColors color = MatchColors::None;
    void fields(engine::Fields& f) { f("particleSystem", particleSystem), f("color", color); }
  };
  void fields(engine::Fields& f) override { f("colorPivots", colorPivots); }
  std::vector<ColorPivot> colorPivots;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;
};

}  // namespace DunmereGameBoard
