#pragma once

#include "board/kernel/LevelData.h"

namespace DunmereGameBoard {

// One entry of an attack table.
struct PvpEnemyAttack {
  float Weight = 1;  // its chance beside the others'
  std::int32_t Count = 3;
  void fields(engine::Fields& f) { f("weight", Weight), f("count", Count); }
};

// A level with one is a duel.
struct PvpLevelData final : BoardEngine::LevelFeatureData, BoardEngine::IPieceDataCollection {
  bool IsActive = false;
  std::int32_t PlayerHealth = 200, EnemyHealth = 200;
  std::vector<PvpEnemyAttack> EnemyAttacks{{1, 3}}, PowerAttacks{{1, 0}};
  std::vector<BoardEngine::PieceData> Pieces;  // further targets, on the enemy's half
  std::vector<BoardEngine::PieceData>& GetPieces() override { return Pieces; }
  void fields(engine::Fields& f) override {
    f("a", IsActive), f("ph", PlayerHealth), f("eh", EnemyHealth), f("ea", EnemyAttacks);
    f("pa", PowerAttacks), f("pi", Pieces);
  }
};

}  // namespace DunmereGameBoard
