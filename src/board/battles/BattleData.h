#pragma once

#include "board/kernel/LevelData.h"

namespace DunmereGameBoard {

// The targets of one stage of a battle.
struct BattleStage final : BoardEngine::IPieceDataCollection {
  std::vector<BoardEngine::PieceData> BattleTargetPieces;
  std::vector<BoardEngine::PieceData>& GetPieces() override { return BattleTargetPieces; }
  void fields(engine::Fields& f) { f("sp", BattleTargetPieces); }
};

// What stands above the board, stage after stage.
struct IBattleWorld {
  std::vector<BattleStage> Stages;

 protected:
  ~IBattleWorld() = default;
};

// A level with one is a battle.
struct BattleData final : BoardEngine::LevelFeatureData, IBattleWorld {
  void fields(engine::Fields& f) override { f("stages", Stages); }
};

// The number that a level asks for, or the most that a battle can bear; that is told.
std::int32_t WithinReason(std::int32_t number, std::string_view what);

class IBattleWorldFactory {
 public:
  // None for a level without one. It stays the factory's or the document's.
  virtual const IBattleWorld* Create(const BoardEngine::LevelData& levelData) = 0;

 protected:
  ~IBattleWorldFactory() = default;
};

class BattleDataWorldFactory final : public IBattleWorldFactory {
 public:
  const IBattleWorld* Create(const BoardEngine::LevelData& levelData) override {
    return levelData.GetData<BattleData>();
  }
};

}  // namespace DunmereGameBoard
