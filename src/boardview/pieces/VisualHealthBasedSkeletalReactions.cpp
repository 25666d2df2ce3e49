/*
 * Chooses the names of the fall and hit animations by the hit points a piece has now. Both getters
 * search their own list through Find and fall back to the name of the base class.
 */
#include "boardview/pieces/VisualHealthBasedSkeletalReactions.h"

#include <algorithm>

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

TYPE(VisualHealthBasedSkeletalReactions)

const AnimNameAtHitPoint* VisualHealthBasedSkeletalReactions::Find(
    const std::vector<AnimNameAtHitPoint>& list) const {
  const auto* health = Piece().States.GetStateImplementing<IHealthState>();
  // Only an exact match counts: with entries for 3 and 1, a piece with 2 hit points gets the base
  // name, as does one without a health state. Of two entries with the same number the first wins.
  auto found = std::ranges::find_if(list, [&](const AnimNameAtHitPoint& reaction) {
    return health && reaction.hitPoints == health->GetHitPoints();
  });
  return found == list.end() ? nullptr : &*found;
}

std::string VisualHealthBasedSkeletalReactions::GetGravityAnimationName() const {
  const auto* reaction = Find(gravityHealthStateReactions);
  return reaction ? reaction->animName : VisualSkeletalReactions::GetGravityAnimationName();
}
std::string VisualHealthBasedSkeletalReactions::GetHitAnimationName() const {
  const auto* reaction = Find(hitHealthStateReactions);
  return reaction ? reaction->animName : VisualSkeletalReactions::GetHitAnimationName();
}

}  // namespace DunmereGameBoard
