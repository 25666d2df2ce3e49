#pragma once

#include "board/engine/LevelData.h"

namespace DunmereGameBoard {

// The targets of one stage of a battle.
struct BattleStage {
  std::vector<BoardEngine::PieceData> BattleTargetPieces;
  void fields(engine::Fields& f) { f("sp", BattleTargetPieces); }
};
// A level with one is a battle.
struct BattleData final : BoardEngine::LevelFeatureData {
  std::vector<BattleStage> Stages;
  void fields(engine::Fields& f) override { f("stages", Stages); }
};

}  // namespace DunmereGameBoard
