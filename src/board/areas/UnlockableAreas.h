#pragma once

#include "board/kernel/GameBoard.h"
#include "board/powers/TargetEvaluation.h"
#include "board/rules/Goals.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

// A locked rectangle of cells, its edges included, and what opens it.
struct UnlockableAreaData {
  std::int32_t Top = 1, Bottom = 0, Left = 1, Right = 0;
  LevelGoal UnlockGoal;
  void fields(engine::Fields& f) {
    f("t", Top), f("b", Bottom), f("l", Left), f("r", Right), f("g", UnlockGoal);
  }
};
struct UnlockableAreasData final : LevelFeatureData {
  std::vector<UnlockableAreaData> Areas;
  void fields(engine::Fields& f) override { f("rs", Areas); }
};

// One area while it is locked. Made in the board's region, so what draws it may keep it.
class UnlockableArea final {
 public:
  explicit UnlockableArea(const UnlockableAreaData& data) : areaData_(data) {}
  void Initialize(IGoalsTracker& goalsTracker);
  void Tick();

  std::int32_t Top() const { return areaData_.Top; }
  std::int32_t Bottom() const { return areaData_.Bottom; }
  std::int32_t Left() const { return areaData_.Left; }
  std::int32_t Right() const { return areaData_.Right; }
  bool Contains(Coord c) const { return Left() <= c.x && c.x <= Right() && Bottom() <= c.y && c.y <= Top(); }
  bool GoalComplete() const { return goalComplete_; }
  bool IsUnlocked() const { return goalComplete_ && UnlockAnimation >= 1; }
  IGoalData* Goal() const { return goal_; }
  engine::Vec3 Size() const;       // in cells
  engine::Vec3 TopCenter() const;  // in the middle of the top row
  engine::Vec2 GetCentre() const;
  engine::Vec2 GetSize() const;  // between the middles of the outer cells

  float UnlockAnimation = 0;  // 0 to 1

 private:
  const UnlockableAreaData areaData_;
  IGoalData* goal_ = nullptr;
  bool goalComplete_ = false;
  float unlockDelay_ = 1;
};

// Keeps areas closed until their own goals are met, then lets their cells join the board.
class UnlockableAreasSystem final : public ISystem,
                                    public ITickableSystem,
                                    public ILevelDataLoadingSystem,
                                    public IDisabledCellPredicate,
                                    public IGravityCellsFilter,
                                    public IGoalClassifier,
                                    public IGoalConsumer {
 public:
  UnlockableAreasSystem(GameBoard& gameBoard, IGravitySystem& gravitySystem, IGoalsTracker& goalsTracker);
  void LoadLevelData(const LevelData& levelData) override;
  void SetAreas(const UnlockableAreasData* data);
  void Start() override;
  void Tick() override;

  bool IsCellDisabled(const Cell* cell) const override { return cell && IsLocationDisabled(cell->coord); }
  bool IsLocationDisabled(Coord c) const override;
  bool CanCellBeUsedForGravity(const Cell* cell) const override { return !IsLocationDisabled(cell->coord); }
  bool IsGoalPiece(const Piece* piece) const override;  // for an area that still waits
  bool PieceHitForGoal(Piece* piece) override;
  const std::vector<UnlockableArea*>& IterateAreas() const { return areas_; }

 private:
  GameBoard& gameBoard_;
  IGravitySystem& gravitySystem_;
  IGoalsTracker& goalsTracker_;
  std::vector<UnlockableArea*> areas_;
};

}  // namespace DunmereGameBoard
