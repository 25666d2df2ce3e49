/*
 * Lets a boss take one piece off the board, a power piece if there is one. Strike chooses the
 * piece, locks it, announces it through AttackStarted, waits, removes it and then calls WarnAgain.
 */
#include "board/battles/ClearPowerPieceAbility.h"

#include <algorithm>
#include <limits>

#include "board/kernel/BoardTime.h"

namespace DunmereGameBoard {

TYPE(ClearPowerPieceAbilityState, JsonId{"ClearPowerPieceAbilityState"})
TYPE(ClearPowerPieceAbility)

void ClearPowerPieceAbilityState::Initialized() {
  auto* own = piece->GetComponent<ClearPowerPieceAbility>();
  // An interval that the state already has stays; the definition only fills a gap.
  if (own && !AttackInterval) AttackInterval = own->attackInterval;
}

std::int32_t ClearPowerPieceAbility::WeightOf(const Piece* powerPiece) const {
  auto found = std::ranges::find(targetWeights, powerPiece->Definition().id, &TargetWeight::pieceId);
  return found == targetWeights.end() ? std::numeric_limits<std::int32_t>::max() : found->weight;
}

Piece* ClearPowerPieceAbilitySystem::ChoosePiece(const ClearPowerPieceAbility& ability) {
  std::vector<Piece*> powers, normal;
  for (Piece* piece : gameBoard_.Pieces.IteratePieces(OnlyEnabledCells)) {
    if (piece->IsBusy()) continue;
    if (piece->GetComponent<Power>()) powers.push_back(piece);
    if (piece->Definition().id == "n") normal.push_back(piece);
  }
  if (!powers.empty())
    return *std::ranges::max_element(powers, {}, [&](const Piece* piece) { return ability.WeightOf(piece); });
  if (normal.empty()) return nullptr;
  return normal[static_cast<std::size_t>(random_.Range(0, static_cast<std::int32_t>(normal.size())))];
}

Step ClearPowerPieceAbilitySystem::Strike(Piece* boss) {
  const auto& ability = *boss->GetComponent<ClearPowerPieceAbility>();
  auto& state = *boss->States.GetState<ClearPowerPieceAbilityState>();
  Piece* piece = ChoosePiece(ability);
  // Leaves before the attack flag is cleared, so a strike without a piece changes nothing.
  if (!piece) co_return;
  state.SetAttackNextTurn(false);
  // Locked before the wait, because the same pointer is removed after it.
  piece->Busyness.TryAcquireLock(&hold_);
  state.AttackStarted(piece);
  co_yield BoardTime::Wait(ability.durationBeforeClearing);
  gameBoard_.Pieces.Remove(piece);
  WarnAgain(boss);
}

}  // namespace DunmereGameBoard
