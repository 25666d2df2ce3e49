#pragma once

#include "boardview/core/BoardEffect.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/render/Light2D.h"

namespace DunmereGameBoard {

class VisualRippleSystem;

// The longest start delay, duration and lifetime of a system and all below it.
float GetParticleDuration(const Ref<engine::ParticleSystem>& particles);

class BoardParticleEffect : public BoardEffect {
 public:
  void fields(engine::Fields& f) override { f("particles", particles); }
  void created() override {
    if (!particles) particles = object()->getBelow<engine::ParticleSystem>(true);
  }
  // Those that live in the world live on the board, and are as large as it shows them.
  Ref<engine::ParticleSystem> particles;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;
};

// Its particles take the colour of the piece they come from.
class BoardColorableParticles final : public BoardParticleEffect {
 public:
  struct ColorInfo {
    MatchColors matchColors = MatchColors::None;
    engine::Color color;
    void fields(engine::Fields& f) { f("matchColors", matchColors), f("color", color); }
  };
  void fields(engine::Fields& f) override {
    BoardParticleEffect::fields(f);
    f("coloredParticles", coloredParticles), f("colors", colors);
  }
  std::vector<Ref<engine::ParticleSystem>> coloredParticles;
  std::vector<ColorInfo> colors;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;
};

// A blast that lights up what is around it and stirs the water.
class BombEffect final : public BoardParticleEffect {
 public:
  void fields(engine::Fields& f) override {
    BoardParticleEffect::fields(f);
    f("light", light), f("lightCurve", lightCurve);
    f("rippleDelay", rippleDelay), f("rippleStrength", rippleStrength), f("rippleSize", rippleSize);
  }
  Ref<engine::Light2D> light;
  Curve lightCurve;
  float rippleDelay = 0, rippleStrength = 0, rippleSize = 0;  // seconds; depth and radius in cells

 protected:
  Step AnimationLogic(EffectParameters parameters) override;

 private:
  Step Ripple(Ref<VisualRippleSystem> ripples);
};

}  // namespace DunmereGameBoard
