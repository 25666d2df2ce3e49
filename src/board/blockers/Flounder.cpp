/*
 * Ties the death of a flounder to the carpets over it. FlounderSystem makes a checker for each
 * flounder it handles, and the Removed event of each carpet shortens the checker's list until the
 * last one makes the flounder die. The installed death sequence then holds gravity over its cells,
 * attacks the matchable pieces there and waits.
 */
#include "board/blockers/Flounder.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/rules/Carpets.h"
#include "board/rules/Clusters.h"

namespace DunmereGameBoard {

TYPE(Flounder)

void Flounder::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence(
      [](Piece* dying) { return dying->Board().GetSystem<FlounderSystem>()->StartDeathSequence(dying); });
}

FlounderCoverRemovedChecker::FlounderCoverRemovedChecker(Piece* flounderPiece,
                                                         std::vector<Piece*> piecesCoveringIt)
    : FlounderPiece(flounderPiece), piecesCoveringIt_(std::move(piecesCoveringIt)) {
  for (Piece* piece : piecesCoveringIt_) piece->Removed.add([this, piece] { OnPieceCoveringRemoved(piece); });
}

bool FlounderCoverRemovedChecker::IsPieceCoveringFlounder(const Piece* piece) const {
  return std::find(piecesCoveringIt_.begin(), piecesCoveringIt_.end(), piece) != piecesCoveringIt_.end();
}

void FlounderCoverRemovedChecker::OnPieceCoveringRemoved(Piece* piece) {
  // Fires only when this call took out the last entry, so a checker that began with no carpets
  // never fires.
  if (std::erase(piecesCoveringIt_, piece) && piecesCoveringIt_.empty()) AllPiecesCoveringWereRemoved();
}

void FlounderSystem::Start() {
  pieces_.PieceAdded.add([this](Piece* piece) { HandlePiece(piece); });
  for (Piece* piece : pieces_.IteratePieces(OnlyEnabledCells)) HandlePiece(piece);
}

// The carpets are gathered once, here, so they must already lie in place; one laid later is not
// waited for.
void FlounderSystem::HandlePiece(Piece* piece) {
  if (!piece->GetComponent<Flounder>() || !piece->GetCell()) return;
  std::vector<Piece*> covering;
  for (Coord offset : piece->CellOccupancy()->IterateCoords()) {
    Piece* cover =
        pieces_.GetPieceAt(piece->GetCell()->coord + offset, layerThatCanCoverFlounder, OnlyEnabledCells);
    // A carpet can cover several of the flounder's cells but must be listed once, as it is removed
    // once.
    if (cover && cover->GetComponent<Carpet>() &&
        std::find(covering.begin(), covering.end(), cover) == covering.end())
      covering.push_back(cover);
  }
  auto* checker = piece->Board().Make<FlounderCoverRemovedChecker>(piece, std::move(covering));
  flounderCheckers_.push_back(checker);
  checker->AllPiecesCoveringWereRemoved.add([this, checker] {
    // Taken off the list before the death starts, so that IsPieceCoveringFlounder no longer asks
    // this checker. Only the pointer is erased, which matters because the checker's own event is
    // still running.
    std::erase(flounderCheckers_, checker);
    checker->FlounderPiece->Die();
  });
}

bool FlounderSystem::IsPieceCoveringFlounder(const Piece* piece) const {
  return std::any_of(flounderCheckers_.begin(), flounderCheckers_.end(),
                     [&](const auto* checker) { return checker->IsPieceCoveringFlounder(piece); });
}

Step FlounderSystem::StartDeathSequence(Piece* flounder) {
  std::vector<Piece*> lyingOnIt;
  if (const Cell* cell = flounder->GetCell())
    for (Coord offset : flounder->CellOccupancy()->IterateCoords()) {
      const Coord at = cell->coord + offset;
      gravitySystem_.BlockCellForSeconds(at, 0.25f);
      Piece* piece = pieces_.GetMainPieceAt(at, OnlyEnabledCells);
      if (piece && piece->GetComponent<Matchable>()) lyingOnIt.push_back(piece);
    }
  AttackScope* scope = attackSystem_.CreateAttackScope(MatchColors::None);
  // The targets were gathered before the first attack; whether a piece is busy is read just before
  // its own turn.
  for (const Piece* piece : lyingOnIt)
    if (!piece->IsBusy()) scope->AttackCell(piece->GetCell()->coord, HitType::None, nullptr);
  co_yield BoardTime::Wait(DELAY_BEFORE_ANIMATING_COLLECTION);
}

}  // namespace DunmereGameBoard
