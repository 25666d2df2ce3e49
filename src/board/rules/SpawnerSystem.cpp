/*
 * Keeps the spawn points filled. Loading a level builds the list of rules, Start finds the spawn
 * points, and each tick offers every empty one to the rules in turn until one makes a piece. The
 * points are found again whenever the enabled cells change. Subclasses decide which cells qualify
 * and when a point may be used; the top spawner bases both on gravity.
 */
#include "board/rules/SpawnerSystem.h"

#include <algorithm>

#include "board/rules/Goals.h"
#include "board/rules/Gravity.h"

namespace DunmereGameBoard {

BaseSpawnerSystem::BaseSpawnerSystem(GameBoard& gameBoard, const IGravityDirection& gravityDirection)
    : gameBoard_(gameBoard),
      gravityDirection_(gravityDirection),
      settings_(SettingsOf<SpawningSettings>(gameBoard)) {}

void BaseSpawnerSystem::LoadLevelData(const LevelData& levelData) {
  configuration_ = levelData.GetData<SpawningConfiguration>();
  // An empty configuration instead of null lets the rules and Configuration() dereference it
  // without a check.
  if (!configuration_)
    configuration_ = gameBoard_.Make<SpawningConfiguration>();  // a level that never refills
  InitializeSpawningRules(rules_, *gameBoard_.GetSystem<IGoalsTracker>());
}

void BaseSpawnerSystem::InitializeSpawningRules(std::vector<ISpawningRules*>& rules,
                                                IGoalsTracker& goalsTracker) {
  // The order matters, as TrySpawnAt stops at the first rule that makes a piece: the fixed queue
  // is used up for a column before the spawners serve it.
  rules = {gameBoard_.Make<PreDeterminedSpawns>(*configuration_, gameBoard_, Coord::Up),
           gameBoard_.Make<TopSpawnersSpawningRules>(gameBoard_, goalsTracker, settings_, *configuration_,
                                                     *gameBoard_.Make<StandardSpawningRulesOverrider>())};
}

void BaseSpawnerSystem::Start() {
  gameBoard_.Cells.EnabledCellsChanged.add([this] { RebuildSpawnPoints(); });
  RebuildSpawnPoints();
}

void BaseSpawnerSystem::RebuildSpawnPoints() {
  const Cells& cells = gameBoard_.Cells;
  spawnPoints_.clear();
  // One flag per cell, indexed by x + y * columns: on a board 5 wide, cell (2, 3) has index 17.
  isSpawnPoint_.assign(static_cast<std::size_t>(cells.Columns()) * static_cast<std::size_t>(cells.Rows()),
                       false);
  cells.Iterate(AllCells, [&](Cell* cell) {
    if (!CanCellBeSpawnPoint(cell)) return;
    spawnPoints_.push_back(cell);
    isSpawnPoint_[static_cast<std::size_t>(cell->coord.x + cell->coord.y * cells.Columns())] = true;
  });
}

bool BaseSpawnerSystem::IsSpawnPoint(const Cell* cell) const {
  return cell &&
         isSpawnPoint_[static_cast<std::size_t>(cell->coord.x + cell->coord.y * gameBoard_.Cells.Columns())];
}

void BaseSpawnerSystem::Tick() {
  if (!SpawningDisabled) SpawnWhereFree();
}

void BaseSpawnerSystem::SpawnWhereFree() {
  // Nearly all hold a piece: a look is quicker than a virtual call.
  for (std::size_t i = 0; i < spawnPoints_.size() && numToSpawn_ >= 1; ++i)
    if (Cell* cell = spawnPoints_[i];
        !cell->HasPieceInMainLayer() && ShouldTryToSpawnAt(cell) && TrySpawnAt(cell))
      --numToSpawn_;
}

Piece* BaseSpawnerSystem::TrySpawnAt(Cell* at) {
  for (ISpawningRules* rules : rules_)
    if (Piece* piece = rules->TrySpawnAt(at)) {
      OnPieceSpawned(piece);
      return piece;
    }
  return nullptr;
}

// Gives the place one step before each spawn point, where new pieces come from: for direction (0,
// -1), point (3, 8) yields (3, 9).
std::vector<Point> BaseSpawnerSystem::BuildSpawnMaskPoints() const {
  std::vector<Point> points;
  for (const Cell* cell : spawnPoints_) {
    Coord at = cell->coord - SpawnDirection();
    points.emplace_back(at.x, at.y);
  }
  return points;
}

const Spawner* BaseSpawnerSystem::GetSpawnerAffectingCoord(Coord cellCoord) const {
  const Cells& cells = gameBoard_.Cells;
  if (!cells.HasCell(cellCoord, OnlyEnabledCells)) return nullptr;
  // Walks against gravity to the edge of the board. Disabled cells are passed over rather than
  // ending the walk, so a gap does not hide a spawner beyond it.
  for (Coord at = cellCoord; cells.IsInBounds(at); at = at - gravityDirection_.Direction()) {
    if (!cells.HasCell(at, OnlyEnabledCells)) continue;
    for (const Spawner& spawner : configuration_->SpawnerCollection.All)
      if (std::find(spawner.SpawnCoords.begin(), spawner.SpawnCoords.end(), at) != spawner.SpawnCoords.end())
        return &spawner;
  }
  return nullptr;
}

// --- spawning at the top --------------------------------------------------------------------------------

void TopSpawnerSystem::Start() {
  // Has to be set first: the base Start looks for spawn points at once, and that calls
  // CanCellBeSpawnPoint, which uses gravity_.
  gravity_ = gameBoard_.GetSystem<IGravitySystem>();
  BaseSpawnerSystem::Start();
}

// The first cell of a column: nothing enabled stands right on it, and nothing further up can feed it.
bool TopSpawnerSystem::CanCellBeSpawnPoint(const Cell* cell) const {
  if (!gravity_->GravityCellsFilter().CanCellBeUsedForGravity(cell) ||
      cell->Traits.HasImplementation<ICellTraitBlockSpawning>())
    return false;
  Coord up = -DirectionOf(cell, gravityDirection_);
  if (cell->GetNeighbor(up, OnlyEnabledCells)) return false;
  const Cell* above = gameBoard_.Cells.FindNextCell(cell, up, AllCells);
  // A cell further up would feed this one across the gap, unless it blocks gravity downwards; then
  // the column starts anew here.
  return !above || above->Traits.Has<CellTraitBlockDownwardsGravity>();
}

bool TopSpawnerSystem::ShouldTryToSpawnAt(const Cell* cell) const {
  return !cell->HasPieceInMainLayer() && !gravity_->IsCellGravityBlocked(cell) &&
         !gravity_->IsCellOccupiedByFall(cell);
}

void TopSpawnerSystem::OnPieceSpawned(Piece* piece) {
  piece->States.AddState<TopSpawnState>();
}

}  // namespace DunmereGameBoard
