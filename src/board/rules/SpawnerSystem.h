/*
 * Declares the refilling of a board and its variant for the top. The base class owns the loop, the
 * spawn points and the rules, and calls the protected hooks for what depends on the kind of
 * spawner. LoadLevelData has to run before the first tick, since it sets the configuration and the
 * rules, and Start before IsSpawnPoint is asked.
 */
#pragma once

#include <limits>

#include "board/rules/IGravitySystem.h"
#include "board/rules/SpawnRules.h"

namespace DunmereGameBoard {

class IGoalsTracker;

// Refills the board at its spawn points, on every tick where one is free.
class BaseSpawnerSystem : public ISystem,
                          public ITickableSystem,
                          public ILevelDataLoadingSystem,
                          public ISpawnerSystem {
 public:
  BaseSpawnerSystem(GameBoard& gameBoard, const IGravityDirection& gravityDirection);

  void LoadLevelData(const LevelData& levelData) override;
  void Start() override;
  void Tick() override;

  // Valid only after LoadLevelData; before that the pointer is null.
  const SpawningConfiguration& Configuration() const override { return *configuration_; }
  bool IsSpawnPoint(const Cell* cell) const override;
  std::vector<Point> BuildSpawnMaskPoints() const override;
  const Spawner* GetSpawnerAffectingCoord(Coord cellCoord) const override;
  Piece* TrySpawnAt(Cell* at);
  void SpawnWhereFree();
  void CellsOnEnabledCellsChanged() { RebuildSpawnPoints(); }
  const std::vector<Cell*>& SpawnPoints() const { return spawnPoints_; }

 protected:
  // Called during the base Start, so an override needs its own data ready before it calls that.
  virtual bool CanCellBeSpawnPoint(const Cell* cell) const = 0;
  virtual Coord SpawnDirection() const = 0;  // in which new pieces move away from the spawn points
  virtual bool ShouldTryToSpawnAt(const Cell* cell) const = 0;
  virtual void OnPieceSpawned(Piece* piece) = 0;
  virtual void InitializeSpawningRules(std::vector<ISpawningRules*>& rules, IGoalsTracker& goalsTracker);

  GameBoard& gameBoard_;
  const IGravityDirection& gravityDirection_;
  const SpawningSettings& settings_;

 private:
  void RebuildSpawnPoints();

  const SpawningConfiguration* configuration_ = nullptr;
  std::vector<ISpawningRules*> rules_;
  std::vector<Cell*> spawnPoints_;
  std::vector<bool> isSpawnPoint_;
  // Lowered by one for each piece SpawnWhereFree makes, which stops below 1. Direct calls of
  // TrySpawnAt leave it alone.
  std::int32_t numToSpawn_ = std::numeric_limits<std::int32_t>::max();
};

// Spawns at the upper end of every column, so that new pieces fall in from above.
class TopSpawnerSystem final : public BaseSpawnerSystem {
 public:
  using BaseSpawnerSystem::BaseSpawnerSystem;
  void Start() override;

 private:
  bool CanCellBeSpawnPoint(const Cell* cell) const override;
  Coord SpawnDirection() const override { return gravityDirection_.Direction(); }
  bool ShouldTryToSpawnAt(const Cell* cell) const override;
  void OnPieceSpawned(Piece* piece) override;

  IGravitySystem* gravity_ = nullptr;
};

}  // namespace DunmereGameBoard
