/*
 * Declares board effects that show a skeletal or Animator animation. They share one pattern:
 * serialized fields name the target and the candidate animations, and AnimationLogic picks one and
 * lasts until it is done or its target is gone.
 */
#pragma once

#include "boardview/core/BoardEffect.h"
#include "engine/animation/Animator.h"
#include "engine/animation/SkeletalRenderer.h"

namespace DunmereGameBoard {

struct AnimNameAtHitPoint {
  // Compared for equality, not as a threshold: with entries for 1 and 3, a piece at 2 plays
  // nothing.
  std::int32_t hitPoints = 0;
  std::string animName, tapAnimation;
  void fields(engine::Fields& f) {
    f("hitPoints", hitPoints), f("animName", animName), f("tapAnimation", tapAnimation);
  }
};

// Ignores the effect's parameters and plays the same animation each time.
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

// Draws anew on each play, so the same animation can come up twice in a row.
class BoardSkeletalRandomEffect final : public BoardEffect {
 public:
  struct AnimNameWithRandomWeight {
    // Relative to the sum of all weights, which needn't be 1: weights 1 and 3 give chances of 25%
    // and 75%.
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
  // Played on layer 0 and taken as finished at 99% of its normalized time.
  std::string animationToPlay;

 protected:
  Step AnimationLogic(EffectParameters) override;
};

}  // namespace DunmereGameBoard
