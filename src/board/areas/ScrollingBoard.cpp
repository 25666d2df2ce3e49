/*
 * Moves the pieces of a board one cell at a time towards one edge while new ones enter at the
 * opposite edge. ScrollingBoardSystem::Tick gathers time in scrollTimer_, and each whole unit runs
 * a ScrollStep: check the fail edge, shift the pieces, shift the gravity blocks, spawn into the
 * freed line. The gravity classes add a second kind of fall, one cell back against the scrolling.
 * All three systems read the same level record, so LoadLevelData must come before Start and before
 * the gravity objects are created.
 */
#include "board/areas/ScrollingBoard.h"

#include <algorithm>
#include <cstdlib>

#include "board/kernel/BoardTime.h"
#include "board/powers/Magic.h"
#include "board/powers/Seeker.h"
#include "board/rules/StabilityMonitoringSystem.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(ScrollingLevelFeatureData, JsonId{"ScrollingLevelFeatureData"})
TYPE(ScrollingBoardTargetEvaluator)

Coord ScrollingLevelFeatureData::DirectionCoord() const {
  switch (Direction) {
    case ScrollingDirection::Up:
      return Coord::Up;
    case ScrollingDirection::Left:
      return Coord::Left;
    case ScrollingDirection::Right:
      return Coord::Right;
  }
  return Coord::Down;
}

namespace {

const ScrollingLevelFeatureData& RecordOf(const LevelData& levelData) {
  auto* record = levelData.GetData<ScrollingLevelFeatureData>();
  // Three systems load through here and later use the record without a null check. They keep its
  // address, so the level data must outlive them.
  if (!record) throw engine::Error("No ScrollingLevelFeatureData in level data");
  return *record;
}

}  // namespace

// --- gravity ----------------------------------------------------------------------------------------------

bool ScrollingBoardGravityDestinationSearcher::TryFindDestination(Piece* piece, bool allowSideways,
                                                                  Coord& target) {
  // Ordinary gravity has the first say. The scrolling fall is tried here only for a piece that is
  // already falling; for one at rest DetectFalls starts it.
  return GravityDestinationSearcher::TryFindDestination(piece, allowSideways, target) ||
         (piece->Busyness.Get<GravityBusyState>() && TryFindScrollingDestination(piece, target));
}

bool ScrollingBoardGravityDestinationSearcher::TryFindScrollingDestination(const Piece* piece,
                                                                           Coord& target) const {
  const Cell* cell = piece->GetCell();
  if (!cell) {
    target = Coord::Zero;
    return false;
  }
  target = cell->coord;
  const Cell* next = cells_.FindNextCell(cell, -scrollDirection_, OnlyEnabledCells);
  if (!next || HasCellThatCanFallAbove(next) || !GravityUtility::CanFallIntoCell(next, filter_)) return false;
  // Set before the block test, so target names the hole even when a timed block makes the answer
  // false.
  target = next->coord;
  return !blocks_.IsCellGravityBlocked(next);
}

// Whether some piece higher up will come down, over an empty cell between.
bool ScrollingBoardGravityDestinationSearcher::HasCellThatCanFallAbove(const Cell* cell) const {
  // Read upward, piece, empty, piece gives true if the last one is gravitable; two pieces with no
  // gap give false. A piece that is not gravitable does not end the walk.
  bool passedEmpty = false;
  while ((cell = cells_.FindNextCell(cell, Coord::Up, OnlyEnabledCells))) {
    const Piece* piece = cell->GetPiece();
    if (passedEmpty && piece && GravityUtility::IsGravitablePiece(piece)) return true;
    passedEmpty |= !piece;
  }
  return false;
}

void ScrollingBoardGravityFallDetector::DetectFalls(GravityPriority priority) {
  for (Cell* cell : SortedCells) {
    Piece* piece = cell->GetPiece();
    Coord target;
    if (piece && PieceCanFall(piece) && piece->GetComponent<Gravity>()->priority == priority &&
        scrolling_.TryFindScrollingDestination(piece, target))
      fallLogic_.StartFallLogic(piece, cell->coord, target, nullptr);
  }
  GravityFallDetector::DetectFalls(priority);
}

void ScrollingBoardGravitySystem::LoadLevelData(const LevelData& levelData) {
  featureData_ = &RecordOf(levelData);
}

GravityFallDetector* ScrollingBoardGravitySystem::CreateGravityFallDetector(
    const std::vector<Cell*>& sortedCells, GravityDestinationSearcher&, GravityFallLogic& fallLogic,
    const GravityBlockerTracker& blockers) {
  // Passes searcher_ and not the parameter, since the detector needs the derived type.
  // CreateDestinationSearcher must therefore have run first.
  return gameBoard_.Make<ScrollingBoardGravityFallDetector>(gameBoard_, sortedCells, *searcher_, fallLogic,
                                                            blockers, direction_);
}
IDiagonalGravityRules* ScrollingBoardGravitySystem::CreateDiagonalGravityRules() {
  if (featureData_->AllowDiagonalGravity) return GravitySystem::CreateDiagonalGravityRules();
  return gameBoard_.Make<DisabledDiagonalGravityRules>();
}
GravityDestinationSearcher* ScrollingBoardGravitySystem::CreateDestinationSearcher(
    TimedCellGravityBlocks& blocks, const IDiagonalGravityRules& diagonal) {
  blocks_ = &blocks;
  return searcher_ = gameBoard_.Make<ScrollingBoardGravityDestinationSearcher>(
             gameBoard_.Cells, blocks, modifiers_, filters_, diagonal, direction_,
             featureData_->DirectionCoord());
}

// --- spawning ---------------------------------------------------------------------------------------------

void ScrollingBoardSpawnSystem::LoadLevelData(const LevelData& levelData) {
  featureData_ = &RecordOf(levelData);
  BaseSpawnerSystem::LoadLevelData(levelData);
}

std::vector<Point> ScrollingBoardSpawnSystem::BuildSpawnMaskPoints() const {
  std::vector<Point> points;
  for (const Cell* cell : SpawnPoints()) points.emplace_back(cell->coord.x, cell->coord.y);
  return points;
}

bool ScrollingBoardSpawnSystem::CanCellBeSpawnPoint(const Cell* cell) const {
  // Looks against the scrolling: for Up, a cell with no cell below it is a spawn point.
  return !gameBoard_.Cells.FindNextCell(cell, -featureData_->DirectionCoord(), AllCells);
}

void ScrollingBoardSpawnSystem::OnPieceSpawned(Piece* piece) {
  // With this mark OffsetPieces carries the piece like an idle one. It stays until
  // ClearNewPieceBusyStates takes it off.
  piece->Busyness.Set(gameBoard_.Make<ScrollingSpawnBusyState>());
}

void ScrollingBoardSpawnSystem::InitializeSpawningRules(std::vector<ISpawningRules*>& rules,
                                                        IGoalsTracker& goalsTracker) {
  BaseSpawnerSystem::InitializeSpawningRules(rules, goalsTracker);
  // Replaces the first rule, so the base class must have added at least one; the rest keep their
  // order.
  rules.front() =
      gameBoard_.Make<PreDeterminedSpawns>(Configuration(), gameBoard_, -featureData_->DirectionCoord());
}

// --- the scrolling ----------------------------------------------------------------------------------------

ScrollingBoardSystem::ScrollingBoardSystem(GameBoard& gameBoard) : gameBoard_(gameBoard) {
  gameBoard.GameboardPausing.Paused.add([this] { ScrollingEnabled = false; });
  gameBoard.GameboardPausing.Unpaused.add([this] { ScrollingEnabled = true; });
}

void ScrollingBoardSystem::LoadLevelData(const LevelData& levelData) {
  featureData_ = &RecordOf(levelData);
  scrollingSpeed_ = featureData_->MinSpeed;
  scrollDirection_ = featureData_->DirectionCoord();
  hints_ = gameBoard_.GetSystem<HintSystem>();
  hints_->ExpectNewPieces(true);
  SetupZones();
}

void ScrollingBoardSystem::Start() {
  Cells& cells = gameBoard_.Cells;
  gameBoard_.GetSystem<IGoalsTracker>()->RegisterExternalGoalTracker(this);
  matching_ = gameBoard_.GetSystem<MatchingSystem>();
  spawner_ = gameBoard_.GetSystem<ScrollingBoardSpawnSystem>();
  // Subscribed before TriggerSpawn, so that the first spawned line is noted too.
  gameBoard_.Pieces.PieceAdded.add([this](Piece* piece) { newSpawnedPieces_.push_back(piece); });
  scrollTimer_ = 0;
  SortCells();
  gameBoard_.GetSystem<StabilityMonitoringSystem>()->BoardBecameUnstable.add([this] {
    scrollingBlocked_ = false;
    stateDirty_ = true;
  });

  originalBoardSize_ = {cells.Columns(), cells.Rows()};
  ScrollingDirection direction = Direction();
  // Left needs a hidden column past the right end and Up a hidden row; Right uses column 0 and
  // adds nothing. A 7 by 9 board becomes 7 by 10 for Up and 8 by 9 for Left.
  cells.Resize(cells.Columns() + (direction == ScrollingDirection::Left),
               cells.Rows() + (direction == ScrollingDirection::Up));
  cells.IterateLocations(OnlyEnabledCells, [&cells](Coord at) {
    if (!cells.GetAll(at)) cells.CreateCell(at);
  });
  SortCells();
  // For Up and Right the hidden line is row or column 0, where pieces may already stand, so they
  // move on one cell.
  if (direction != ScrollingDirection::Left) OffsetPieces(scrollDirection_);
  cells.InvokeEnabledCellsChanged();
  TriggerSpawn();
  CalculateState();
  // The zones depend on originalBoardSize_ and on the resized board, which the call during loading
  // did not have yet.
  SetupZones();
}

void ScrollingBoardSystem::SortCells() {
  sortedCells_ = gameBoard_.Cells.List(AllCells);
  // For Up the highest row comes first, for Left column 0, for Right the highest column.
  // OffsetPieces relies on this order to find the cell ahead already vacated.
  auto before = [direction = Direction()](const Cell* a, const Cell* b) {
    Coord p = a->coord, q = b->coord;
    switch (direction) {
      case ScrollingDirection::Up:
        return p.y != q.y ? p.y > q.y : p.x < q.x;
      case ScrollingDirection::Left:
        return p.x != q.x ? p.x < q.x : p.y > q.y;
      case ScrollingDirection::Right:
        return p.x != q.x ? p.x > q.x : p.y > q.y;
    }
    return false;
  };
  std::stable_sort(sortedCells_.begin(), sortedCells_.end(), before);
}

void ScrollingBoardSystem::Tick() {
  if (!ScrollingEnabled) return;
  if (std::exchange(stateDirty_, false)) CalculateState();
  if (!scrollingBlocked_) {
    float step = BoardTime::DeltaTime();
    scrollTimer_ += scrollingSpeed_ * step;
    scrollingSpeed_ = std::min(scrollingSpeed_ + featureData_->Acceleration * step, featureData_->MaxSpeed);
    // A long frame may take several steps. The test is strict because a blocked step sets the
    // timer to exactly 1, which must end the loop.
    while (scrollTimer_ > 1) {
      scrollTimer_ -= 1;
      ScrollStep();
    }
  }
  ClearNewPieceBusyStates();
  hints_->ExpectNewPieces(!scrollingBlocked_);
}

void ScrollingBoardSystem::ScrollStep() {
  if (CalculateState()) {
    scrollingBlocked_ = true;
    // Holds the board drawn a full cell ahead. Once it is unblocked, the timer passes 1 again and
    // the step is retried without a visible jump.
    scrollTimer_ = 1;
  } else {
    ++steps_;
    OffsetPieces(scrollDirection_);
    gameBoard_.GetSystem<ScrollingBoardGravitySystem>()->MoveBlocks(scrollDirection_);
    TriggerSpawn();
  }
}

bool ScrollingBoardSystem::CalculateState() {
  bool nearEdge = false;
  highestPieceHeight_ = 0;
  for (const Cell* cell : sortedCells_)
    if (cell->HasPieceInMainLayer()) {
      highestPieceHeight_ = std::max(highestPieceHeight_, GetScrollHeight(cell->coord));
      // On rows 0 to 9 scrolling Up, a piece in row 8 looks at row 10, finds no cell and blocks;
      // one in row 7 finds row 9.
      nearEdge |= !gameBoard_.Cells.GetAll(cell->coord + scrollDirection_ * 2);
    }
  return nearEdge;
}

// From the fail edge back, so that a whole line advances in one pass.
void ScrollingBoardSystem::OffsetPieces(Coord offset) {
  for (Cell* cell : sortedCells_) {
    Piece* piece = cell->GetPiece();
    Cell* next = piece ? gameBoard_.Cells.FindNextCell(cell, offset, AllCells) : nullptr;
    // The order of the tests matters: HandleMovedPieceBusyState changes the state it finds, so it
    // may run only when the cell ahead exists and is free.
    if (next && !next->HasPieceInMainLayer() && HandleMovedPieceBusyState(piece)) piece->SetCell(next);
  }
}

// Takes what a piece is doing along with the board; false when the piece itself must stay.
bool ScrollingBoardSystem::HandleMovedPieceBusyState(Piece* piece) const {
  const PieceBusyness& busyness = piece->Busyness;
  if (!busyness.IsBusy() || busyness.Get<ScrollingSpawnBusyState>()) return true;
  if (auto* falling = busyness.Get<GravityBusyState>()) {
    // The shift is scrollDirection_ and not the offset given to OffsetPieces, so both must be the
    // same, as they are in its two calls.
    falling->comingFrom = falling->comingFrom + scrollDirection_;
    falling->destination = falling->destination + scrollDirection_;
  } else if (auto* merging = busyness.Get<MergeBusyState>()) {
    merging->from = merging->from + scrollDirection_;
    merging->to = merging->to + scrollDirection_;
    // The end points travel with the board although the piece keeps its cell.
    return false;
  } else if (busyness.Get<SimpleMatchBusyState>()) {
    return false;
  } else if (auto* magic = busyness.Get<ActivatedMagicState>()) {
    magic->origin = magic->origin + scrollDirection_;
  } else if (auto* seeker = busyness.Get<ActivatedSeekerState>()) {
    seeker->position += scrollDirection_.ToVector2();
  } else {
    engine::logWarning("Scrolling board Moved busy piece: " + busyness.GetBusyReason());
  }
  return true;
}

void ScrollingBoardSystem::ClearNewPieceBusyStates() {
  constexpr float unlockSpawnedPieceRatio = 0.3f;
  // At 0.25 cells a second a new piece waits 1.2 seconds after its step. While scrolling is
  // blocked the timer is 1, so waiting pieces are still unlocked.
  if (scrollTimer_ < unlockSpawnedPieceRatio) return;
  // Emptied first, so pieces added while the loop runs go into a new list and are not lost.
  std::vector<Piece*> unlocked = std::exchange(newSpawnedPieces_, {});
  for (std::size_t i = unlocked.size(); i-- > 0;)
    if (unlocked[i]->GetCell() && unlocked[i]->Busyness.Get<ScrollingSpawnBusyState>()) {
      unlocked[i]->Busyness.Clear<ScrollingSpawnBusyState>();
      matching_->LookAgain();
    }
}

bool ScrollingBoardSystem::HasClearedEnoughToWin() const {
  if (!CanWinByClearing()) return true;
  // With a goal of 3 lines and the highest piece at 3, a timer of 0.3 gives 2.9 and wins, while
  // 0.5 gives 3.1 and does not.
  return scrollTimer_ + static_cast<float>(highestPieceHeight_) - 0.4f <=
         static_cast<float>(featureData_->ClearGoalSize);
}

engine::Vec3 ScrollingBoardSystem::ScrollAreaCentre() const {
  // For Up on a 7 by 9 board the sum is (6, 10), so the centre is (3, 5): the middle of columns 0
  // to 6 and of rows 1 to 9.
  const Coord across(std::abs(scrollDirection_.y), std::abs(scrollDirection_.x));
  return (originalBoardSize_ + scrollDirection_ - across).ToVector3() * 0.5f;
}

std::int32_t ScrollingBoardSystem::GetScrollHeight(Coord coord) const {
  switch (Direction()) {
    case ScrollingDirection::Up:
      return coord.y;
    case ScrollingDirection::Left:
      // Mirrored: with 8 columns, column 7 gives 1, column 0 gives 8 and the hidden column 8 gives
      // 0.
      return originalBoardSize_.x - coord.x;
    case ScrollingDirection::Right:
      return coord.x;
  }
  return 0;
}

bool ScrollingBoardSystem::IsLocationVisible(Coord at) const {
  switch (Direction()) {
    case ScrollingDirection::Up:
      return at.y >= 1;
    case ScrollingDirection::Left:
      return at.x < originalBoardSize_.x;
    case ScrollingDirection::Right:
      return at.x >= 1;
  }
  return false;
}

float ScrollingBoardSystem::GetNormalizedDistanceFromFailZone() const {
  std::int32_t size = Direction() == ScrollingDirection::Up ? originalBoardSize_.y : originalBoardSize_.x;
  // A height of 6 on 9 rows leaves a distance of about 0.33. A size of 0, as before Start, counts
  // as full and gives 0.
  float height = size > 0 ? static_cast<float>(highestPieceHeight_) / static_cast<float>(size) : 1;
  return height < 0 ? 1 : 1 - std::min(height, 1.0f);
}

void ScrollingBoardSystem::SetupZones() {
  std::int32_t columns = gameBoard_.Cells.Columns(), rows = gameBoard_.Cells.Rows(),
               goal = featureData_->ClearGoalSize;
  switch (Direction()) {
    case ScrollingDirection::Up:
      // Top and Right lie one past the last cell: a goal of 3 covers rows 1 to 3, without the
      // hidden row 0. The win zones of Left and Right do include their hidden column.
      winZone_ = {.Top = goal + 1, .Bottom = 1, .Left = 0, .Right = originalBoardSize_.x};
      failZone_ = {.Top = rows, .Bottom = rows - 1, .Left = 0, .Right = originalBoardSize_.x};
      break;
    case ScrollingDirection::Left:
      winZone_ = {.Top = rows, .Bottom = 0, .Left = originalBoardSize_.x - goal, .Right = columns};
      failZone_ = {.Top = rows, .Bottom = 0, .Left = 0, .Right = 1};
      break;
    case ScrollingDirection::Right:
      winZone_ = {.Top = rows, .Bottom = 0, .Left = 0, .Right = goal + 1};
      failZone_ = {.Top = rows, .Bottom = 0, .Left = columns - 1, .Right = columns};
      break;
  }
}

}  // namespace DunmereGameBoard
