/*
 * Turns a match on a caged cell into a hit on the cage, and reports cages next to a power strike.
 * Both paths start from events subscribed in the CageSystem constructor, and both find cages
 * through CageAt.
 */
#include "board/blockers/Cages.h"

#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {

TYPE(Cage)

void Cage::PieceInitialized(Piece& piece) const {
  // Only power hits pass, which is why OnWillClearCluster strikes with that type although a match
  // is the cause.
  piece.InstallCustomHitFilter([](const HitInfo& hit) { return hit.attackInfo.hitType == HitType::Power; });
}

namespace {

Piece* CageAt(const Cell* cell) {
  Piece* piece = cell ? cell->GetPiece(CageSystem::CAGE_LAYER) : nullptr;
  return piece && piece->GetComponent<Cage>() ? piece : nullptr;
}

}  // namespace

CageSystem::CageSystem(Pieces& pieces, MatchingSystem& matchingSystem, AttackSystem& attackSystem)
    : cells_(pieces.Cells), attack_(attackSystem) {
  matchingSystem.WillClearCluster.add([this](std::vector<Coord>& coords) { OnWillClearCluster(coords); });
  attackSystem.CellAttacked.add([this](const CellAttackInfo& info) { AttackSystemOnCellAttacked(info); });
}

void CageSystem::AttackSystemOnCellAttacked(const CellAttackInfo& info) {
  if (info.hitType != HitType::Power || !cells_.HasCell(info.at, OnlyEnabledCells)) return;
  cells_.GetNeighbors(info.at, OnlyEnabledCells, [this](const Cell* cell) {
    if (Piece* cage = CageAt(cell)) OnNeibourShake(cage);
  });
}

void CageSystem::OnWillClearCluster(std::vector<Coord>& coordsToClear) {
  std::vector<Piece*> cages;
  // Runs backwards because erase shifts later entries: removing index 1 of 3 moves only index 2,
  // which was already visited. A coordinate taken out here is not cleared, so the piece beneath
  // stays.
  for (std::size_t i = coordsToClear.size(); i-- > 0;)
    if (Piece* cage = CageAt(cells_.Get(coordsToClear[i], OnlyEnabledCells))) {
      coordsToClear.erase(coordsToClear.begin() + static_cast<std::ptrdiff_t>(i));
      cages.push_back(cage);
    }
  if (cages.empty()) return;
  AttackScope* scope = attack_.CreateAttackScope(MatchColors::None);
  for (Piece* cage : cages) scope->DirectHit(cage, cage->GetCell()->coord, HitType::Power, nullptr);
}

}  // namespace DunmereGameBoard
