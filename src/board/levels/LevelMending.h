#pragma once

#include "board/kernel/LevelData.h"
#include "board/kernel/PieceDefinition.h"

namespace DunmereGameBoard {

// Leaves out of a level what no board could play, such as pieces that do not exist. Each mistake is told in
// one line that names the file.
void MendLevel(BoardEngine::LevelData& level, const BoardEngine::IPieceDefinitionDatabase& pieces);

}  // namespace DunmereGameBoard
