/*
 * Lays carpets around a piece as it dies, and passes a seeker's strike on a falling piece to the
 * carpet under it. DeathSequence visits each offset, renews a carpet of the same type or creates a
 * new one, and hands both to SetupPiece with one common origin.
 */
#include "board/blockers/CarpetSpawner.h"

#include "board/kernel/Health.h"
#include "board/rules/Carpets.h"
#include "board/rules/Clusters.h"
#include "board/rules/GravityFallLogic.h"
#include "board/rules/HitFilters.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {

TYPE(CarpetSpawner)
TYPE(CarpetAttackRule)

void CarpetSpawner::PieceInitialized(Piece& piece) const {
  piece.InstallDeathSequence([this](Piece* dying) { return DeathSequence(dying); });
}

engine::Vec2 CarpetSpawner::CalculateSpawnOrigin(const Piece* piece) const {
  engine::Vec2 sum;
  for (Coord offset : spawnAtCoords) sum = sum + offset.ToVector2();
  // The mean offset plus the piece's cell: offsets (0,0), (1,0) and (2,0) around cell (4,5) give
  // (5,5). The list must not be empty, which DeathSequence checks first.
  return sum / static_cast<float>(spawnAtCoords.size()) + piece->GetCell()->coord.ToVector2();
}

void CarpetSpawner::SetupPiece(Piece* newPiece, engine::Vec2 spawningOrigin) const {
  if (auto* health = newPiece->States.GetState<HealthState>(); health && pieceToSpawnHitPoints > 0)
    health->SetHitPoints(pieceToSpawnHitPoints);
  if (auto* carpet = newPiece->States.GetState<CarpetState>()) {
    carpet->DistanceFromSpawnSource = length(newPiece->GetCell()->coord.ToVector2() - spawningOrigin);
    carpet->IsRuntimeSpawnedCarpet = true;
  }
}

Step CarpetSpawner::DeathSequence(Piece* piece) const {
  GameBoardBase& board = piece->Board();
  const PieceDefinition* carpet = board.Pieces.Definitions.Get(carpetPieceDefinition);
  if (!piece->GetCell()) co_return;
  const Coord from = piece->GetCell()->coord;
  // Comes before the carpet checks, so gravity is held back even if there is nothing to lay.
  if (blockGravity > 0) board.GetSystem<IGravitySystem>()->BlockCellForSeconds(from, blockGravity);
  if (!carpet || spawnAtCoords.empty()) co_return;
  const engine::Vec2 origin = CalculateSpawnOrigin(piece);
  for (Coord offset : spawnAtCoords) {
    const Coord at = from + offset;
    Cell* cell = board.Cells.Get(at, OnlyEnabledCells);
    if (!cell) continue;
    if (Piece* there = cell->GetPiece(carpet->boardLayer)) {
      // A carpet of the same type stays and is only set up again, without counting for a goal.
      if (&there->Definition() == carpet) {
        SetupPiece(there, origin);
        continue;
      }
      // Any other piece on that layer is counted before it is removed and makes room.
      board.Pieces.CollectForGoal(there);
      board.Pieces.Remove(there);
    }
    const Piece* main = cell->GetPiece();
    const LayerBlocker* blocker = main ? main->GetComponent<LayerBlocker>() : nullptr;
    // A main piece that blocks the carpet's layer keeps its cell free of a new carpet.
    if (blocker && blocker->BlockLayer() == carpet->boardLayer) continue;
    board.Pieces.CreatePieceAt(carpet->id, at, nullptr, [&](Piece* made) { SetupPiece(made, origin); });
  }
}

void CarpetAttackRule::Handle(Piece* seekerPiece, Coord coord, AttackScope* attackScope) const {
  const Cell* cell = seekerPiece->Board().Cells.Get(coord, OnlyEnabledCells);
  if (!cell || cell->HasPieceAboveMainLayer()) return;
  const Piece* falling = cell->GetPiece();
  // Only a matchable piece in the middle of a fall qualifies.
  if (!falling || !falling->GetComponent<Matchable>() || !falling->Busyness.Get<GravityBusyState>()) return;
  Piece* carpet = cell->GetPiece(static_cast<std::int32_t>(BoardLayer::Bottom));
  if (carpet && carpet->GetComponent<Carpet>())
    attackScope->DirectHit(carpet, carpet->GetCell()->coord, HitType::Power, seekerPiece);
}

}  // namespace DunmereGameBoard
