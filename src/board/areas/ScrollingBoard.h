#pragma once

#include "board/kernel/CarriedWay.h"
#include "board/powers/TargetEvaluation.h"
#include "board/rules/Goals.h"
#include "board/rules/GravitySystem.h"
#include "board/rules/HintSystem.h"
#include "board/rules/MatchingSystem.h"
#include "board/rules/SpawnerSystem.h"

namespace DunmereGameBoard {

enum class ScrollingDirection : std::int32_t { Up = 0, Left = 1, Right = 2 };
ENUM(ScrollingDirection, Up, Left, Right)

struct ScrollingLevelFeatureData final : LevelFeatureData {
  std::int32_t ClearGoalSize =
      3;  // lines next to the entry edge in which all pieces must stand to win by clearing
  bool WinByClearing = false, AllowDiagonalGravity = true;
  ScrollingDirection Direction = ScrollingDirection::Up;
  float MinSpeed = 0.1f, MaxSpeed = 0.25f, Acceleration = 0.1f;  // cells and seconds
  Coord DirectionCoord() const;
  void fields(engine::Fields& f) override {
    f("wh", ClearGoalSize), f("wc", WinByClearing), f("dir", Direction), f("spd", MinSpeed),
        f("spdm", MaxSpeed);
    f("acc", Acceleration), f("dg", AllowDiagonalGravity);
  }
};

// A rectangle in cells.
struct ScrollingBoardGoalArea {
  std::int32_t Top = 1, Bottom = 0, Left = 1, Right = 0;
  engine::Vec2 Centre() const {
    return {static_cast<float>(Left + Right) / 2 - 0.5f, static_cast<float>(Top + Bottom) / 2 - 0.5f};
  }
  engine::Vec2 Size() const { return {static_cast<float>(Right - Left), static_cast<float>(Top - Bottom)}; }
};

// A new piece in the hidden line: neither matched nor moved by gravity yet.
class ScrollingSpawnBusyState final : public IBusyState, public IMatchClusterBlockingBusyState {};

// Tells which cells are drawn.
class IVisibleCellsFilter {
 public:
  virtual bool IsCellVisible(const Cell* cell) const = 0;

 protected:
  ~IVisibleCellsFilter() = default;
};

// --- gravity that also closes holes towards the entry edge -------------------------------------------------

class ScrollingBoardGravityDestinationSearcher final : public GravityDestinationSearcher {
 public:
  ScrollingBoardGravityDestinationSearcher(Cells& cells, TimedCellGravityBlocks& blocks,
                                           const std::vector<IGravityModifier*>& modifiers,
                                           const IGravityCellsFilter& filter,
                                           const IDiagonalGravityRules& diagonal,
                                           const IGravityDirection& direction, Coord scrollDirection)
      : GravityDestinationSearcher(cells, blocks, modifiers, filter, diagonal, direction),
        scrollDirection_(scrollDirection) {}
  bool TryFindDestination(Piece* piece, bool allowSideways, Coord& target) override;
  // One cell back against the scrolling.
  bool TryFindScrollingDestination(const Piece* piece, Coord& target) const;

 private:
  bool HasCellThatCanFallAbove(const Cell* cell) const;
  Coord scrollDirection_;
};

class ScrollingBoardGravityFallDetector final : public GravityFallDetector {
 public:
  ScrollingBoardGravityFallDetector(GameBoardBase& board, const std::vector<Cell*>& sortedCells,
                                    ScrollingBoardGravityDestinationSearcher& searcher,
                                    GravityFallLogic& fallLogic, const GravityBlockerTracker& blockers,
                                    const IGravityDirection& direction)
      : GravityFallDetector(board, sortedCells, searcher, fallLogic, blockers, direction),
        scrolling_(searcher) {}
  void DetectFalls(GravityPriority priority) override;

 private:
  ScrollingBoardGravityDestinationSearcher& scrolling_;
};

class ScrollingBoardGravitySystem final : public GravitySystem, public ILevelDataLoadingSystem {
 public:
  using GravitySystem::GravitySystem;
  void LoadLevelData(const LevelData& levelData) override;
  // What keeps a hole open stays with the pieces around it.
  void MoveBlocks(Coord by) { blocks_->Move(by); }

 private:
  GravityFallDetector* CreateGravityFallDetector(const std::vector<Cell*>& sortedCells,
                                                 GravityDestinationSearcher& searcher,
                                                 GravityFallLogic& fallLogic,
                                                 const GravityBlockerTracker& blockers) override;
  IDiagonalGravityRules* CreateDiagonalGravityRules() override;
  GravityDestinationSearcher* CreateDestinationSearcher(TimedCellGravityBlocks& blocks,
                                                        const IDiagonalGravityRules& diagonal) override;

  const ScrollingLevelFeatureData* featureData_ = nullptr;
  ScrollingBoardGravityDestinationSearcher* searcher_ = nullptr;
  TimedCellGravityBlocks* blocks_ = nullptr;
};

// Spawns in the hidden line at the entry edge, when the scrolling asks for it.
class ScrollingBoardSpawnSystem final : public BaseSpawnerSystem {
 public:
  using BaseSpawnerSystem::BaseSpawnerSystem;
  void LoadLevelData(const LevelData& levelData) override;
  void Tick() override {}  // new pieces come with a step of the scrolling, never in between
  std::vector<Point> BuildSpawnMaskPoints() const override;

 private:
  bool CanCellBeSpawnPoint(const Cell* cell) const override;
  Coord SpawnDirection() const override { return Coord::Up; }
  bool ShouldTryToSpawnAt(const Cell* cell) const override { return !cell->HasPieceInMainLayer(); }
  void OnPieceSpawned(Piece* piece) override;
  void InitializeSpawningRules(std::vector<ISpawningRules*>& rules, IGoalsTracker& goalsTracker) override;

  const ScrollingLevelFeatureData* featureData_ = nullptr;
};

// --- the scrolling -----------------------------------------------------------------------------------------

// Pushes the pieces of the board towards its fail edge, cell by cell, while new ones enter at the other edge.
class ScrollingBoardSystem final : public ISystem,
                                   public ITickableSystem,
                                   public ILevelDataLoadingSystem,
                                   public IExternalGoalTracker,
                                   public IVisibleCellsFilter,
                                   public BoardEngine::IPieceCarrier {
 public:
  explicit ScrollingBoardSystem(GameBoard& gameBoard);
  void LoadLevelData(const LevelData& levelData) override;
  void Start() override;
  void Tick() override;

  bool IsGoalComplete() const override { return HasClearedEnoughToWin(); }
  bool HasClearedEnoughToWin() const;
  bool CanWinByClearing() const { return featureData_ && featureData_->WinByClearing; }
  std::int32_t GetScrollHeight(Coord coord) const;  // grows towards the fail edge
  bool IsCellVisible(const Cell* cell) const override { return IsLocationVisible(cell->coord); }
  bool IsLocationVisible(Coord at) const;
  float GetNormalizedDistanceFromFailZone() const;
  engine::Vec3 ScrollAreaCentre() const;  // the middle of the cells that are seen
  Coord CarriedSoFar() const override { return scrollDirection_ * steps_; }

  std::int32_t HighestPieceHeight() const { return highestPieceHeight_; }
  float ScrollingSpeed() const { return scrollingSpeed_; }
  const ScrollingBoardGoalArea& WinZone() const { return winZone_; }
  const ScrollingBoardGoalArea& FailZone() const { return failZone_; }
  ScrollingDirection Direction() const {
    return featureData_ ? featureData_->Direction : ScrollingDirection::Up;
  }
  Coord OriginalBoardSize() const { return originalBoardSize_; }
  engine::Vec2 VisualOffset() const { return scrollDirection_.ToVector2() * scrollTimer_; }
  bool ScrollingBlocked() const { return scrollingBlocked_; }
  bool ScrollingEnabled = true;

 private:
  void SortCells();
  void ScrollStep();
  bool CalculateState();  // true when a piece stands within two lines of the fail edge
  void OffsetPieces(Coord offset);
  bool HandleMovedPieceBusyState(Piece* piece) const;
  void TriggerSpawn() { spawner_->SpawnWhereFree(); }
  void ClearNewPieceBusyStates();
  void SetupZones();

  GameBoard& gameBoard_;
  const ScrollingLevelFeatureData* featureData_ = nullptr;
  HintSystem* hints_ = nullptr;
  MatchingSystem* matching_ = nullptr;
  ScrollingBoardSpawnSystem* spawner_ = nullptr;
  Coord scrollDirection_ = Coord::Up, originalBoardSize_;
  float scrollTimer_ = 0, scrollingSpeed_ = 0;  // the part of the present step; cells a second
  bool scrollingBlocked_ = false, stateDirty_ = false;
  std::int32_t highestPieceHeight_ = 99, steps_ = 0;
  std::vector<Cell*> sortedCells_;  // nearest the fail edge first
  std::vector<Piece*> newSpawnedPieces_;
  ScrollingBoardGoalArea winZone_, failZone_;
};

// Draws homing attacks towards the fail edge.
class ScrollingBoardTargetEvaluator final : public Evaluator<ScrollingBoardTargetEvaluator> {
 public:
  void OnBoardStart(GameBoard& board, const std::vector<TargetEvaluator*>&) override {
    scrolling_ = board.GetSystem<ScrollingBoardSystem>();
  }
  std::int32_t EvaluateTarget(const Piece* piece, const IGoalClassifier&, const Piece*,
                              const Piece*) const override {
    return scrolling_ && piece->GetCell() ? scrolling_->GetScrollHeight(piece->GetCell()->coord) * baseValue
                                          : 0;
  }
  void fields(engine::Fields& f) override {
    TargetEvaluator::fields(f);
    f("baseValue", baseValue);
  }
  std::int32_t baseValue = 10;

 private:
  const ScrollingBoardSystem* scrolling_ = nullptr;
};

}  // namespace DunmereGameBoard
