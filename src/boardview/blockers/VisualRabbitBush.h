/*
 * Declares a bush view built from two skeletons, each with its own set of animation names exposed
 * through fields(). Callers choose between a fish that is there already and one that is just
 * arriving; where the front has variants, one is picked at random inside.
 */
#pragma once

#include "boardview/effects/BoardParticleEffect.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Anemone: two halves, with room for a fish between them.
class VisualRabbitBush final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("hitEffectPrefab", hitEffectPrefab), f("frontSkeletal", FrontSkeletal), f("backSkeletal", BackSkeletal);
    f("frontIdleWithFish", frontIdleWithFish), f("frontIdleWithFishAlternate", frontIdleWithFishAlternate),
        f("backIdleWithFish", backIdleWithFish);
    f("frontIdleNoFish", frontIdleNoFish), f("backIdleNoFish", backIdleNoFish);
    f("frontFishArrives", frontFishArrives), f("backFishArrives", backFishArrives);
    f("frontFishEnters", frontFishEnters), f("backFishEnters", backFishEnters);
    f("frontDestroyed", frontDestroyed);
  }
  void OnInitialized() override;
  void PlayIdleAnimationWithFishAtRandomStartingPoint();
  void PlayFishArrivedAnimation();

  Asset<BoardParticleEffect> hitEffectPrefab;
  // The arriving figure reads the world z of both and moves from the back one towards the front
  // one.
  Ref<engine::SkeletalRenderer> FrontSkeletal, BackSkeletal;
  std::string frontIdleWithFish, frontIdleWithFishAlternate, backIdleWithFish;
  std::string frontIdleNoFish, backIdleNoFish;
  // One is picked for each arrival, so at least one is needed.
  std::vector<std::string> frontFishArrives;
  std::string backFishArrives, frontFishEnters, backFishEnters, frontDestroyed;

 private:
  const std::string& GetFrontIdleAnimationWithFish() const;
  const std::string& GetFrontFishArrivesAnimationName() const;
  void OnPieceWasHit();
};

}  // namespace DunmereGameBoard
