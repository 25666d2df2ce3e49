#pragma once

#include "board/engine/LevelData.h"
#include "board/engine/PieceDefinition.h"

namespace DunmereGameBoard {

// The file that a level was read from, for messages.
std::string SourceOf(const BoardEngine::LevelData& level);
void SetSource(const std::shared_ptr<const BoardEngine::LevelData>& level, std::string source);

// Leaves out of a level what no board could play, such as pieces that do not exist. Each mistake is told in
// one line that names the file.
void MendLevel(BoardEngine::LevelData& level, const BoardEngine::IPieceDefinitionDatabase& pieces);

}  // namespace DunmereGameBoard
