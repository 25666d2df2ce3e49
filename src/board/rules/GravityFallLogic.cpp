/*
 * Carries pieces that have started to fall from cell to cell until the searcher finds no further
 * destination. StartFallLogic puts the piece into its target cell at once, and the busy state
 * tracks how far it has really come. Tick steps each fall, which then moves on or lands. A cell
 * just left looks empty, so a reservation covers it until the piece is far enough away.
 */
#include "board/rules/GravityFallLogic.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"
#include "board/rules/GravitySearch.h"
#include "board/rules/PortalSystem.h"

namespace DunmereGameBoard {

GravityFallLogic::GravityFallLogic(GameBoardBase& board, const std::vector<Cell*>& sortedCells,
                                   TimedCellGravityBlocks& blocks, GravityDestinationSearcher& searcher,
                                   const GravitySystemSettings& settings)
    : board_(board), sortedCells_(sortedCells), blocks_(blocks), searcher_(searcher), settings_(settings) {
  // A piece taken off the board in mid-fall must leave the list too, or Tick would go on stepping
  // it.
  removed_ =
      board.Pieces.PieceRemoved.add([this](Piece* piece) { Drop(piece->Busyness.Get<GravityBusyState>()); });
}

// What a portal has swallowed falls out of the board, whatever cell lies below it.
Cell* GravityFallLogic::CellFor(const Piece* piece, Coord at) const {
  return piece->States.HasState<PortalEntryState>() ? nullptr : board_.Cells.GetAll(at);
}

void GravityFallLogic::StartFallLogic(Piece* piece, Coord from, Coord target, const GravityBusyState* behind,
                                      float startingSpeed) {
  piece->States.RemoveState<TopSpawnState>();
  auto* fall = piece->Busyness.Set(board_.Make<GravityBusyState>(piece, from, target));
  fall->acceleration = settings_.acceleration;
  // A piece ahead at speed 6 with an inheritance of 0.5 gives 3. A starting speed of 0 counts as
  // given; only a negative one falls back to the settings.
  fall->currentSpeed = behind              ? behind->currentSpeed * settings_.newPieceSpeedInheritance
                       : startingSpeed < 0 ? settings_.startSpeed
                                           : startingSpeed;
  falls_.push_back(fall);
  piece->SetCell(CellFor(piece, target));
  blocks_.BlockCellForSeconds(from, settings_.stackedPieceFallDelay);
}

void GravityFallLogic::Tick() {
  if (falls_.empty()) return;
  for (Cell* cell : sortedCells_) {
    const Piece* piece = cell->GetPiece();
    auto* fall = piece ? piece->Busyness.Get<GravityBusyState>() : nullptr;
    // A piece can fill several cells, so it is stepped only at the one it names as its own.
    if (fall && piece->GetCell() == cell) StepFall(*fall);
  }
  std::vector<GravityBusyState*> detached;  // those dropping out of the board through a portal
  for (GravityBusyState* fall : falls_)
    if (!fall->piece_->GetCell()) detached.push_back(fall);
  // Landing removes entries from falls_, so the loop runs over a copy and checks that each fall is
  // still listed.
  for (GravityBusyState* fall : detached)
    if (std::find(falls_.begin(), falls_.end(), fall) != falls_.end()) StepFall(*fall);
}

void GravityFallLogic::StepFall(GravityBusyState& fall) {
  Piece* piece = fall.piece_;
  float before = fall.currentPositionNormalized, step = BoardTime::DeltaTime();
  fall.currentPositionNormalized += fall.currentSpeed * step;
  fall.currentSpeed = std::min(fall.currentSpeed + fall.acceleration * step, settings_.maxSpeed);
  float gap = settings_.newPieceFallGap;
  if (before < gap && fall.currentPositionNormalized >= gap) fall.holdsReservation_ = false;

  // A fast piece can cross several cells in one step: from 0.5 at speed 9 with a step of 0.2 it
  // reaches 2.3, passes two borders and is left at 0.3. Each border needs a new destination.
  while (fall.currentPositionNormalized >= 1) {
    Coord next;
    auto* gravity = piece->GetComponent<Gravity>();
    if (!searcher_.TryFindDestination(piece, !gravity || gravity->allowDiagonal, next))
      return Land(fall, false);
    // Reached only if the piece could have gone on. With no destination it lands normally, and
    // Land still raises WasForceStopped.
    if (fall.forceStopAtNextCoord) {
      piece->SetCell(CellFor(piece, fall.destination));
      return Land(fall, true);
    }
    fall.currentPositionNormalized -= 1;
    if (Cell* cell = piece->GetCell()) fall.comingFrom = cell->coord;
    fall.destination = next;
    piece->SetCell(CellFor(piece, next));
    fall.reserved_ = fall.comingFrom;
    fall.holdsReservation_ = fall.currentPositionNormalized < gap;
  }
}

// A handler may take the piece off the board: it ends here all the same.
void GravityFallLogic::Land(GravityBusyState& fall, bool forced) {
  fall.piece_->States.AddState<GravityState>()->LandingFrame = board_.FrameCount();
  // Handlers run while the piece is still busy, with its landing frame already set.
  if (!forced) PieceLanded(fall.piece_);
  fall.piece_->Busyness.Clear<GravityBusyState>();
  if (fall.forceStopAtNextCoord) fall.WasForceStopped(&fall);
  Drop(&fall);
}

void GravityFallLogic::Drop(const GravityBusyState* fall) {
  // A second call for the same fall finds nothing and adds no change, so Land may follow a
  // removal.
  if (std::erase(falls_, fall)) ++board_.Cells.Changes;
}

bool GravityFallLogic::IsCellOccupiedByFall(const Cell* cell) const {
  return cell && std::any_of(falls_.begin(), falls_.end(), [cell](const GravityBusyState* f) {
           return f->holdsReservation_ && f->reserved_ == cell->coord;
         });
}

}  // namespace DunmereGameBoard
