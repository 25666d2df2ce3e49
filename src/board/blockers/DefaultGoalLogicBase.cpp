/*
 * Matches pieces to a goal by id and colour, and decides whether a cell holds a piece that still
 * counts towards it.
 */
#include "board/blockers/DefaultGoalLogicBase.h"

namespace DunmereGameBoard {

bool DefaultGoalLogicBase::IsMatch(std::string_view pieceId, MatchColors colors) const {
  return pieceId == assetGoal.PieceId &&
         (assetGoal.Colors == MatchColors::None || assetGoal.Colors == colors);
}
bool DefaultGoalLogicBase::IsMatch(const Piece* piece) const {
  return IsMatch(piece->Definition().id, ColorableState::TryGetColour(piece));
}

bool DefaultGoalLogicBase::CellContributesTowardsActiveGoal(const Cell* cell) const {
  if (IsGoalComplete()) return false;
  const Piece* match = nullptr;
  // Only the first match in the cell is tested for its region; later ones are ignored.
  cell->IteratePieces([&](Piece* p) {
    if (!match && IsMatch(p)) match = p;
  });
  return match && !WaitsForRegion(match, cell);
}

}  // namespace DunmereGameBoard
