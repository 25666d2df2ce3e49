#include "board/blockers/CarpetSpawner.h"

namespace DunmereGameBoard {

TYPE(CarpetSpawner)
TYPE(CarpetAttackRule)

void CarpetSpawner::PieceInitialized(Piece&) const {}

void CarpetAttackRule::Handle(Piece*, Coord, AttackScope*) const {}

}  // namespace DunmereGameBoard
