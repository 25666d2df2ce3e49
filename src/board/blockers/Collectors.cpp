#include "board/blockers/Collectors.h"

namespace DunmereGameBoard {

TYPE(EndlessCollector)
TYPE(LimitedCollector)

void EndlessCollector::PieceInitialized(Piece& piece) const {
  piece.WasHit.add([](const HitInfo& hit) { hit.piece->Board().Pieces.CollectForGoal(hit.piece); });
}

}  // namespace DunmereGameBoard
