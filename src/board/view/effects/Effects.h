#pragma once

#include "board/view/effects/BoardEffect.h"
#include "engine/animation/Animator.h"
#include "engine/animation/SkeletalRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/render/Light2D.h"

namespace DunmereGameBoard {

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
    BoardParticleEffect::fields(f), f("coloredParticles", coloredParticles), f("colors", colors);
  }
  std::vector<Ref<engine::ParticleSystem>> coloredParticles;
  std::vector<ColorInfo> colors;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;
};

// A blast that lights up what is around it.
class BombEffect final : public BoardParticleEffect {
 public:
  void fields(engine::Fields& f) override {
    BoardParticleEffect::fields(f), f("light", light), f("lightCurve", lightCurve);
  }
  Ref<engine::Light2D> light;
  Curve lightCurve;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;
};

struct AnimNameAtHitPoint {
  std::int32_t hitPoints = 0;
  std::string animName, tapAnimation;
  void fields(engine::Fields& f) {
    f("hitPoints", hitPoints), f("animName", animName), f("tapAnimation", tapAnimation);
  }
};

class BoardSkeletalEffect final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override { f("skeletal", skeletal), f("animName", animName); }
  Ref<engine::SkeletalRenderer> skeletal;
  std::string animName;

 protected:
  Step AnimationLogic(EffectParameters) override;
};
// One animation for each number of hit points left.
class BoardSkeletalHitEffect final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override { f("skeletal", skeletal), f("hitPointAnims", hitPointAnims); }
  Ref<engine::SkeletalRenderer> skeletal;
  std::vector<AnimNameAtHitPoint> hitPointAnims;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;
};
class BoardSkeletalRandomEffect final : public BoardEffect {
 public:
  struct AnimNameWithRandomWeight {
    float weight = 0;
    std::string animName;
    void fields(engine::Fields& f) { f("weight", weight), f("animName", animName); }
  };
  void fields(engine::Fields& f) override { f("skeletal", skeletal), f("randomAnims", randomAnims); }
  Ref<engine::SkeletalRenderer> skeletal;
  std::vector<AnimNameWithRandomWeight> randomAnims;

 protected:
  Step AnimationLogic(EffectParameters) override;
};

class BoardAnimatorEffect final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override { f("animator", animator), f("animationToPlay", animationToPlay); }
  Ref<engine::Animator> animator;
  std::string animationToPlay;

 protected:
  Step AnimationLogic(EffectParameters) override;
};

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

// Lets the animations of a piece spawn effects at a point of it.
class PlayEffect final : public Component {
 public:
  void Play(const BoardEffect* effectTemplate);
  Vec3 GetVisualPieceLocalPosition(Vec3 localPosition);

 private:
  VisualComponent* Visual();
  VisualComponent* visualComponent_ = nullptr;
};

// The carpet in the reveal: one look for a single layer, another for more.
class CarpetBoardRevealEffect final : public Component {
 public:
  void fields(engine::Fields& f) override { f("sprite1HP", sprite1HP), f("spriteMultiHP", spriteMultiHP); }
  void SetHP(std::int32_t hp) { sprite1HP->setActive(hp < 2), spriteMultiHP->setActive(hp > 1); }
  Ref<Object> sprite1HP, spriteMultiHP;
};

}  // namespace DunmereGameBoard
