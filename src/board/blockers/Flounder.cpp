#include "board/blockers/Flounder.h"

namespace DunmereGameBoard {

TYPE(Flounder)

void Flounder::PieceInitialized(Piece&) const {}

}  // namespace DunmereGameBoard
