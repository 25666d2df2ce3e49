/*
 * Animates a bush as a front and a back skeleton that change state together: empty, with a fish,
 * with a fish arriving, or destroyed. It starts out empty, and the two public Play methods switch
 * it to the states with a fish. A hit on its own piece plays the destruction.
 */
#include "boardview/blockers/VisualRabbitBush.h"

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(VisualRabbitBush)

using namespace SkeletalAnimationExtensions;

void VisualRabbitBush::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { OnPieceWasHit(); });
  PlayAnimationWithRandomStartPoint(*FrontSkeletal, frontIdleNoFish);
  PlayAnimationWithRandomStartPoint(*BackSkeletal, backIdleNoFish);
}

void VisualRabbitBush::PlayIdleAnimationWithFishAtRandomStartingPoint() {
  PlayAnimationWithRandomStartPoint(*FrontSkeletal, GetFrontIdleAnimationWithFish());
  PlayAnimationWithRandomStartPoint(*BackSkeletal, backIdleWithFish);
}

void VisualRabbitBush::PlayFishArrivedAnimation() {
  PlayAnimation(*FrontSkeletal, 0, frontFishEnters, false, true);
  AddAnimationInQueue(*FrontSkeletal, 0, GetFrontFishArrivesAnimationName(), false);
  // Only this last entry of the queue loops, so the bush goes from entering to arriving and then
  // stays idle with its fish.
  AddAnimationInQueue(*FrontSkeletal, 0, GetFrontIdleAnimationWithFish(), true, 0, true);
  PlayAnimation(*BackSkeletal, 0, backFishEnters, false, true);
  AddAnimationInQueue(*BackSkeletal, 0, backFishArrives, false);
  AddAnimationInQueue(*BackSkeletal, 0, backIdleWithFish, true, 0, true);
}

const std::string& VisualRabbitBush::GetFrontIdleAnimationWithFish() const {
  return engine::environment().random.range(0, 2) ? frontIdleWithFish : frontIdleWithFishAlternate;
}

const std::string& VisualRabbitBush::GetFrontFishArrivesAnimationName() const {
  const auto count = static_cast<std::int32_t>(frontFishArrives.size());
  return frontFishArrives.at(static_cast<std::size_t>(engine::environment().random.range(0, count)));
}

void VisualRabbitBush::OnPieceWasHit() {
  PlayAnimation(*FrontSkeletal, 0, frontDestroyed, false, true);
  // Only the front has an animation for the destruction, so the back is hidden.
  BackSkeletal->object()->setActive(false);
  // One unit less in z brings the effect in front of the bush.
  VisualBoard().Pool().SpawnEffectInstance(hitEffectPrefab.get(), place()->position() - Vec3{0, 0, 1},
                                           object()->layer());
}

}  // namespace DunmereGameBoard
