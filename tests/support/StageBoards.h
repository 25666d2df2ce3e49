/*
 * Chooses the board factory by the stage type of the document and lets it create the board.
 * Factories and registry are built on the first call and shared by later ones.
 */
#pragma once

#include "board/factory/BattleGameBoardFactory.h"
#include "board/factory/PvpGameBoardFactory.h"
#include "board/factory/StageTypes.h"

// A board as the game makes it for this kind of stage; still without the level.
inline std::unique_ptr<DunmereGameBoard::GameBoard> makeBoard(std::int32_t seed,
                                                              const BoardEngine::LevelData& document,
                                                              DunmereGameBoard::MovesTracker& moves) {
  using namespace DunmereGameBoard;
  // Static, because the registry holds mere pointers to the factories and lasts until the program
  // ends.
  static CollectGoalGameBoardFactory collectGoal;
  static Battles::BattleGameBoardFactory battle;
  static PvpGameBoardFactory duel;
  static const auto factories = [] {
    StageTypeRegistry<IGameBoardFactory> all;
    all.Register<CollectGoalStageType>(&collectGoal);
    all.Register<BattleStageType>(&battle);
    all.Register<PvpStageType>(&duel);
    return all;
  }();
  // Null for a type that is not registered above, which becomes an error before the pointer is
  // used.
  IGameBoardFactory* factory = factories.TryGetObject(document);
  if (!factory) throw engine::Error("There is no such kind of stage");
  return factory->CreateGameBoard(seed, document, moves);
}
