/*
 * Brings down a connected wall once one of its pieces starts to die. Each wall piece gets a death
 * listener, which collects the connected pieces of the same index and runs a timed sequence that
 * kills them one by one.
 */
#include "board/blockers/CrumblingWall.h"

#include <algorithm>

#include "board/kernel/BoardTime.h"

namespace DunmereGameBoard {

TYPE(CrumblingWallState, JsonId{"CrumblingWallState"})
TYPE(CrumblingWall)

void CrumblingWallSystem::Start() {
  pieces_.PieceAdded.add([this](Piece* piece) { HandlePiece(piece); });
  // Pieces placed before the subscription raised no event for it, so they are picked up here.
  for (Piece* piece : pieces_.IteratePieces(OnlyEnabledCells)) HandlePiece(piece);
}

// The board counts as unstable until the wall is gone.
void CrumblingWallSystem::HandlePiece(Piece* piece) {
  if (piece->GetComponent<CrumblingWall>())
    piece->DeathSequenceStarted.add(
        [this, piece] { piece->Board().RunLogic(DestroyPiecesOverTime(FindAllConnectedWallPieces(piece))); });
}

bool CrumblingWallSystem::ShouldNeighborBeConnected(const Piece* startingPiece, const Piece* neighborPiece) {
  return neighborPiece->GetComponent<CrumblingWall>() &&
         neighborPiece->States.GetState<CrumblingWallState>()->Index ==
             startingPiece->States.GetState<CrumblingWallState>()->Index;
}

std::vector<Piece*> CrumblingWallSystem::FindAllConnectedWallPieces(Piece* startingPiece) const {
  std::vector<Piece*> wall{startingPiece};
  // The list is also the queue: pieces found are appended and searched in turn, so with A beside B
  // and B beside C, A leads to C. The loop uses an index because push_back can invalidate
  // iterators.
  for (std::size_t i = 0; i < wall.size(); ++i) {
    const Cell* cell = wall[i]->GetCell();
    if (!cell) continue;
    pieces_.Cells.GetNeighbors(cell->coord, OnlyEnabledCells, [&](const Cell* neighbour) {
      Piece* piece = neighbour->GetPiece();
      if (piece && ShouldNeighborBeConnected(startingPiece, piece) &&
          std::find(wall.begin(), wall.end(), piece) == wall.end())
        wall.push_back(piece);
    });
  }
  return wall;
}

// The list is taken by value because the coroutine goes on after its caller has returned.
Step CrumblingWallSystem::DestroyPiecesOverTime(std::vector<Piece*> pieces) {
  co_yield nullptr;
  // Each piece that goes starts a round of its own; one that finds all of them going already ends early.
  auto stands = [](const Piece* piece) { return !piece->IsDying(); };
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    if (std::none_of(pieces.begin() + static_cast<std::ptrdiff_t>(i), pieces.end(), stands)) co_return;
    if (stands(pieces[i])) pieces[i]->Die();
    co_yield BoardTime::Wait(0.1f);
  }
}

}  // namespace DunmereGameBoard
