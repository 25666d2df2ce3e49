/*
 * Lets a boss replace pieces of the board with a piece of another kind. LoadLevelData first checks
 * that the kind exists. Strike then winds up, chooses its pieces, announces them, waits again and
 * replaces those that still qualify. The weights do two jobs: a piece whose id is not listed can't
 * be replaced, and among the listed ones the heaviest go first.
 */
#include "board/battles/CreatePieceAbility.h"

#include <fmt/format.h>

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/kernel/Health.h"
#include "foundation/collections/CollectionExtensions.h"

namespace DunmereGameBoard {

TYPE(CreatePieceAbilityState, JsonId{"CreatePieceAbilityState"})
TYPE(CreatePieceAbility)

void CreatePieceAbilityState::Initialized() {
  auto* own = piece->GetComponent<CreatePieceAbility>();
  // Only fills a gap: an interval that the state already has stays.
  if (own && !AttackInterval) AttackInterval = own->attackInterval;
}

const CreatePieceAbility::TargetWeight* CreatePieceAbility::WeightOf(std::string_view id) const {
  auto found = std::ranges::find(targetWeights, id, &TargetWeight::pieceId);
  return found == targetWeights.end() ? nullptr : &*found;
}

// Found out in the middle of an attack, the chosen piece would be gone already.
void CreatePieceAbilitySystem::LoadLevelData(const LevelData&) {
  const PieceDefinitions& definitions = gameBoard_.PieceDefinitionDatabase;
  for (const BattleStage& stage : battleTargetSystem_.BattleWorld()->Stages)
    for (const PieceData& target : stage.BattleTargetPieces) {
      auto* ability = definitions.TryGet(target.Id)->GetComponent<CreatePieceAbility>();
      if (ability && !definitions.TryGet(ability->createPieceId))
        throw engine::Error(fmt::format("\"{}\" can't create \"{}\": there is no such piece", target.Id,
                                        ability->createPieceId));
    }
}

namespace {

bool CanBeReplaced(const Piece* piece, const CreatePieceAbility& ability) {
  // The cell is tested first, as callers read its coordinate once this has returned true.
  return piece->GetCell() && !piece->IsBusy() && ability.CanIdBeAttacked(piece->Definition().id);
}

}  // namespace

std::vector<Piece*> CreatePieceAbilitySystem::ChoosePieces(const CreatePieceAbility& ability,
                                                           const CreatePieceAbilityState& state) {
  std::vector<Piece*> candidates = gameBoard_.Pieces.IteratePieces(OnlyEnabledCells), chosen;
  std::erase_if(candidates, [&](const Piece* piece) {
    return !CanBeReplaced(piece, ability) ||
           (!state.ValidCells.empty() && !std::ranges::count(state.ValidCells, piece->GetCell()->coord));
  });
  // Ends early when the candidates run out, so fewer than AttackCount may be chosen.
  while (static_cast<std::int32_t>(chosen.size()) < state.AttackCount && !candidates.empty()) {
    std::vector<Piece*> shuffled = candidates;
    // max_element takes the first of equals, so shuffling makes ties random. With weights 5, 5 and
    // 2 and an AttackCount of 2, both fives are chosen, in random order.
    CollectionExtensions::Shuffle(shuffled, random_);
    chosen.push_back(*std::ranges::max_element(
        shuffled, {}, [&](const Piece* piece) { return ability.WeightOf(piece->Definition().id)->weight; }));
    std::erase(candidates, chosen.back());
  }
  return chosen;
}

Step CreatePieceAbilitySystem::Strike(Piece* boss) {
  const auto& ability = *boss->GetComponent<CreatePieceAbility>();
  auto& state = *boss->States.GetState<CreatePieceAbilityState>();
  state.SetAttackNextTurn(false);
  state.Started();
  co_yield BoardTime::Wait(ability.delayBeforeCreating);
  // Chosen only after the wind-up, so the board as it is by then counts.
  const std::vector<Piece*> chosen = ChoosePieces(ability, state);
  if (chosen.empty()) co_return;
  state.PiecesCreated(chosen);
  co_yield BoardTime::Wait(ability.createDuration);
  for (Piece* piece : chosen) {
    // The chosen pieces are not locked during createDuration, so each is tested again; one that
    // became busy is skipped and nothing takes its place.
    if (!CanBeReplaced(piece, ability)) continue;
    // Read before the piece is removed; a piece that has moved since is replaced where it is now.
    const Coord at = piece->GetCell()->coord;
    gameBoard_.Pieces.Remove(piece);
    gameBoard_.Pieces.CreatePieceAt(ability.createPieceId, at, [](Piece* created) {
      // The new piece starts with one hit point, whatever its definition gives it.
      if (auto* health = created->States.GetState<HealthState>()) health->SetHitPoints(1);
    });
  }
  WarnAgain(boss);
}

}  // namespace DunmereGameBoard
