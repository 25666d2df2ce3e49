/*
 * Refuses attacks on a padlocked piece for as long as its state still requires keys, whatever the
 * attack is; the piece must have that state.
 */
#include "board/blockers/Padlocks.h"

namespace DunmereGameBoard {

TYPE(InvincibilityPadlockState, JsonId{"InvincibilityPadlockState"})
TYPE(InvincibilityPadlock)
TYPE(KeyProviderOnDeathState, JsonId{"KeyProviderOnDeathState"})
TYPE(KeyProviderOnDeath)
TYPE(BonusRewardProvider)

bool InvincibilityPadlock::IsAttackAllowed(const Piece* piece, const CellAttackInfo&) const {
  return !piece->States.GetState<InvincibilityPadlockState>()->StillRequiresKeys();
}

}  // namespace DunmereGameBoard
