#include "board/blockers/Cages.h"

#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {

TYPE(Cage)

void Cage::PieceInitialized(Piece& piece) const {
  piece.InstallCustomHitFilter([](const HitInfo& hit) { return hit.attackInfo.hitType == HitType::Power; });
}

}  // namespace DunmereGameBoard
