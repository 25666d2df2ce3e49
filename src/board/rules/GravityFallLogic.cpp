#include "board/rules/GravityFallLogic.h"

#include <algorithm>

#include "board/engine/BoardTime.h"
#include "board/rules/GravitySearch.h"
#include "board/rules/PortalSystem.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

GravityFallLogic::GravityFallLogic(GameBoardBase& board, const std::vector<Cell*>& sortedCells, TimedCellGravityBlocks& blocks,
                                   GravityDestinationSearcher& searcher, const GravitySystemSettings& settings)
    : board_(board), sortedCells_(sortedCells), blocks_(blocks), searcher_(searcher), settings_(settings) {
  removed_ = board.Pieces.PieceRemoved.add([this](Piece* piece) { Drop(piece); });
}

// What a portal has swallowed falls out of the board, whatever cell lies below it.
Cell* GravityFallLogic::CellFor(const Piece* piece, Coord at) const {
  return piece->States.HasState<PortalEntryState>() ? nullptr : board_.Cells.GetAll(at);
}

void GravityFallLogic::StartFallLogic(Piece* piece, Coord from, Coord target, const GravityBusyState* behind, float startingSpeed) {
  piece->States.RemoveState<TopSpawnState>();
  auto* state = piece->Busyness.Set(board_.Make<GravityBusyState>());
  state->comingFrom = from;
  state->destination = target;
  state->acceleration = settings_.acceleration;
  state->currentSpeed = behind ? behind->currentSpeed * settings_.newPieceSpeedInheritance
                               : startingSpeed < 0 ? settings_.startSpeed : startingSpeed;
  Drop(piece);
  Fall* fall = board_.Make<Fall>(piece, state, from);
  piece->States.AddState<GravityState>()->fall = fall;
  falls_.push_back(fall);
  piece->SetCell(CellFor(piece, target));
  blocks_.BlockCellForSeconds(from, settings_.stackedPieceFallDelay);
}

void GravityFallLogic::Tick() {
  if (falls_.empty()) return;
  for (Cell* cell : sortedCells_) {
    Piece* piece = cell->GetPiece();
    if (!piece || !piece->IsBusy() || piece->GetCell() != cell) continue;
    auto* state = piece->States.GetState<GravityState>();
    if (state && state->fall) StepFall(state->fall);
  }
  std::vector<Fall*> detached;  // those dropping out of the board through a portal
  for (Fall* fall : falls_)
    if (!fall->piece->GetCell()) detached.push_back(fall);
  for (Fall* fall : detached)
    if (std::find(falls_.begin(), falls_.end(), fall) != falls_.end()) StepFall(fall);
}

void GravityFallLogic::StepFall(Fall* fall) {
  Piece* piece = fall->piece;
  GravityBusyState& state = *fall->state;
  float before = state.currentPositionNormalized, step = BoardTime::DeltaTime();
  state.currentPositionNormalized += state.currentSpeed * step;
  state.currentSpeed = std::min(state.currentSpeed + state.acceleration * step, settings_.maxSpeed);
  float gap = settings_.newPieceFallGap;
  if (before < gap && state.currentPositionNormalized >= gap) fall->holdsReservation = false;

  while (state.currentPositionNormalized >= 1) {
    Coord next;
    auto* gravity = piece->GetComponent<Gravity>();
    bool found = searcher_.TryFindDestination(piece, !gravity || gravity->allowDiagonal, next);
    if (!found || state.forceStopAtNextCoord) {
      if (found) piece->SetCell(CellFor(piece, state.destination));
      return Land(fall, found);
    }
    state.currentPositionNormalized -= 1;
    if (Cell* cell = piece->GetCell()) state.comingFrom = cell->coord;
    state.destination = next;
    piece->SetCell(CellFor(piece, next));
    fall->reserved = state.comingFrom;
    fall->holdsReservation = state.currentPositionNormalized < gap;
  }
}

// Stopped on its way, or at an end that it would have come to anyway: only that is a landing for others.
void GravityFallLogic::Land(Fall* fall, bool stopped) {
  Piece* piece = fall->piece;
  GravityBusyState* state = fall->state;
  piece->States.GetState<GravityState>()->LandingFrame = engine::environment().frameNumber;
  if (!stopped) PieceLanded(piece);
  if (piece->Busyness.Get<GravityBusyState>() == state) piece->Busyness.Clear<GravityBusyState>();
  if (state->forceStopAtNextCoord) state->WasForceStopped(state);
  auto* gravity = piece->States.GetState<GravityState>();
  if (gravity && gravity->fall == fall) Drop(piece);
}

void GravityFallLogic::Drop(Piece* piece) {
  auto* state = piece->States.GetState<GravityState>();
  if (!state || !state->fall || state->fall->piece != piece) return;
  std::erase(falls_, std::exchange(state->fall, nullptr));
  ++board_.Cells.Changes;
}

bool GravityFallLogic::IsCellOccupiedByFall(const Cell* cell) const {
  return cell && std::any_of(falls_.begin(), falls_.end(),
                             [cell](const Fall* f) { return f->holdsReservation && f->reserved == cell->coord; });
}

}  // namespace DunmereGameBoard
