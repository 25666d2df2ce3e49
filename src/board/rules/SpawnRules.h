#pragma once

#include <map>

#include "board/kernel/GameBoard.h"
#include "board/rules/ISpawnerSystem.h"

namespace DunmereGameBoard {

class IGoalsTracker;

class RandomMatchColorsAssignmentSystem;

// A piece type named in settings.
struct AdditionalTopSpawner {
  std::string piece;
  MatchColors colour = MatchColors::None;
  std::int32_t numPieceBeforeEnabling = 0;
  void fields(engine::Fields& f) {
    f("piece", piece), f("colour", colour), f("numPieceBeforeEnabling", numPieceBeforeEnabling);
  }
};

class SpawningSettings final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override {
    f("canSpawnAfterGoalsComplete", canSpawnAfterGoalsComplete);
    f("additionalTopSpawnersAfterLevelComplete", additionalTopSpawnersAfterLevelComplete);
  }
  bool CanPieceSpawnAfterGoalsComplete(std::string_view id) const;
  std::vector<std::string> canSpawnAfterGoalsComplete;
  std::vector<AdditionalTopSpawner> additionalTopSpawnersAfterLevelComplete;  // no rule receives them yet
};

// Counts the pieces of a board by type.
class PieceCountTracker {
 public:
  explicit PieceCountTracker(Pieces& pieces);
  std::int32_t NumberOfPiecesWithId(std::string_view pieceId) const;
  void AddToPieceCount(const std::string& pieceId, std::int32_t toAdd) { counts_[pieceId] += toAdd; }

 private:
  std::map<std::string, std::int32_t, std::less<>> counts_;
};

// Makes a piece in a cell, or leaves it to the next rule.
class ISpawningRules {
 public:
  virtual ~ISpawningRules() = default;
  virtual Piece* TrySpawnAt(Cell* at) = 0;
};

// Lifts standard restrictions of spawning.
class IStandardSpawningRulesOverrider {
 public:
  virtual ~IStandardSpawningRulesOverrider() = default;
  virtual bool IgnoreStopWhenGoalReachedRules() const { return false; }
  virtual bool IgnoreCompletedAllGoalRules() const { return false; }
  virtual bool IgnoreStopWhenEnoughOnBoard() const { return false; }
  virtual bool IgnoreAdditionalTopSpawnersAfterLevelComplete() const { return false; }
};
class StandardSpawningRulesOverrider final : public IStandardSpawningRulesOverrider {};

// The level's queue of pieces, each spawned once in its column.
class PreDeterminedSpawns final : public ISpawningRules {
 public:
  PreDeterminedSpawns(const SpawningConfiguration& configuration, GameBoard& gameBoard, Coord spawnDirection);
  Piece* TrySpawnAt(Cell* at) override;

 private:
  GameBoard& gameBoard_;
  Coord direction_;
  std::vector<const PieceData*> waiting_;
};

class SpawnCounters {
 public:
  SpawnCounters(GameBoard& gameBoard, IGoalsTracker& goalsTracker);
  void OnSpawnedPiece(const SpawnerEntry& entry);
  std::int32_t GetSpawnCount(const SpawnerEntry& entry) const;
  std::int32_t GetSpawnCountThisTurn(const SpawnerEntry& entry) const;
  std::int32_t PiecesSpawnedThisTurn = 0, TotalSpawnedSinceCompletingGoals = 0;

 private:
  IGoalsTracker& goalsTracker_;
  std::map<const SpawnerEntry*, std::int32_t> total_, thisTurn_;  // only looked up
};

// Chooses what a spawn point makes next.
class ISpawnRule {
 public:
  virtual ~ISpawnRule() = default;
  virtual const SpawnerEntry* GetSpawnerEntryToSpawn(const Cell* at) = 0;
};

struct SpawnSurroundings {
  GameBoard& gameBoard;
  const IStandardSpawningRulesOverrider& overrider;
  SpawnCounters& counters;
  IGoalsTracker& goalsTracker;
  PieceCountTracker& pieceCounts;
  const SpawningSettings& settings;
  const SpawningConfiguration& configuration;
  IRandom& random;  // shared by all random spawners of the board
};

class SpawnRuleFactory {
 public:
  explicit SpawnRuleFactory(const SpawnSurroundings& surroundings) : around_(surroundings) {}
  ISpawnRule* CreateSpawnRuleForSpawner(const Spawner& spawner) const;

 private:
  ISpawnRule* Create(const Spawner& spawner, bool asFallback) const;
  SpawnSurroundings around_;
};

// The level's spawners: each spawn point has a rule of its own.
class TopSpawnersSpawningRules final : public ISpawningRules {
 public:
  TopSpawnersSpawningRules(GameBoard& gameBoard, IGoalsTracker& goalsTracker,
                           const SpawningSettings& settings, const SpawningConfiguration& configuration,
                           const IStandardSpawningRulesOverrider& overrider);
  Piece* TrySpawnAt(Cell* at) override;

 private:
  GameBoard& gameBoard_;
  SpawnCounters* counters_;
  std::vector<std::pair<Coord, ISpawnRule*>> rules_;
};

}  // namespace DunmereGameBoard
