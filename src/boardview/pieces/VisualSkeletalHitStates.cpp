/*
 * Plays the animation that belongs to the piece's current hit points, at the start and after each
 * hit, and another one for an invalid tap if it is named.
 */
#include "boardview/pieces/VisualSkeletalHitStates.h"

#include <algorithm>

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

TYPE(VisualSkeletalHitStates)

void VisualSkeletalHitStates::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { ShowHitPoints(); });
  ShowHitPoints();
}

const AnimNameAtHitPoint* VisualSkeletalHitStates::Current() const {
  auto* health = Piece().States.GetStateImplementing<IHealthState>();
  if (!health) return nullptr;
  // Only an exact number matches: with entries for 1 and 2, a piece with 3 hit points gets null
  // and its figure keeps what it was playing.
  auto found = std::ranges::find(animationNames, health->GetHitPoints(), &AnimNameAtHitPoint::hitPoints);
  return found == animationNames.end() ? nullptr : &*found;
}

void VisualSkeletalHitStates::ShowHitPoints() {
  if (auto* entry = Current())
    SkeletalAnimationExtensions::PlayAnimation(*skeletal, 0, entry->animName, false, true);
}

void VisualSkeletalHitStates::VisualizeInvalidTap() {
  if (auto* entry = Current(); entry && !entry->tapAnimation.empty())
    SkeletalAnimationExtensions::PlayAnimation(*skeletal, 0, entry->tapAnimation, false);
}

}  // namespace DunmereGameBoard
