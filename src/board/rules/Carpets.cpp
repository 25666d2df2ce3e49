/*
 * Strikes the carpet beneath a matchable main-layer piece when that piece is removed, each time
 * through an attack scope of its own.
 */
#include "board/rules/Carpets.h"

#include "board/rules/Clusters.h"

namespace DunmereGameBoard {

TYPE(CarpetState)
TYPE(Carpet)

CarpetAttackSystem::CarpetAttackSystem(Pieces& pieces, AttackSystem& attackSystem)
    : cells_(pieces.Cells), attack_(attackSystem) {
  pieces.PieceRemoved.add([this](Piece* piece) {
    if (piece->GetComponent<Matchable>() && piece->Definition().boardLayer == BoardLayers::Main)
      TryHitCell(piece->GetCell());
  });
}

void CarpetAttackSystem::TryHitCell(const Cell* cell) {
  // No cell, an empty bottom layer or a piece there without Carpet: nothing is hit.
  Piece* carpet = cell ? cell->GetPiece(static_cast<std::int32_t>(BoardLayer::Bottom)) : nullptr;
  if (carpet && carpet->GetComponent<Carpet>())
    attack_.CreateAttackScope(MatchColors::None)->DirectHit(carpet);
}

}  // namespace DunmereGameBoard
