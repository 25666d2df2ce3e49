#pragma once

#include "board/kernel/GameBoard.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

class IGoalsTracker;

// A room of a level: a rectangle of cells, its edges included.
struct LevelRegion {
  std::int32_t Top = 1, Bottom = 0, Left = 0, Right = 1;
  bool AllowGravityWhenInactive = false;  // pieces fall on through it while another room is played
  bool DarkenWhenInactive = true;

  bool Contains(Coord c) const { return Left <= c.x && c.x <= Right && Bottom <= c.y && c.y <= Top; }
  engine::Vec2 GetRegionCentre() const {
    return {static_cast<float>(Right - Left) * 0.5f + static_cast<float>(Left),
            static_cast<float>(Bottom - Top) * 0.5f + static_cast<float>(Top)};
  }
  // Between the middles of the outer cells: one column is 0 wide.
  engine::Vec2 GetSize() const {
    return {static_cast<float>(Right - Left), static_cast<float>(Top - Bottom)};
  }
  void fields(engine::Fields& f) {
    f("t", Top), f("b", Bottom), f("l", Left), f("r", Right), f("g", AllowGravityWhenInactive),
        f("d", DarkenWhenInactive);
  }
};
struct LevelRegions final : LevelFeatureData {
  std::vector<LevelRegion> Regions;  // in the order in which they are played
  void fields(engine::Fields& f) override { f("rs", Regions); }
};

// Plays a level room after room: only the cells of the active one are enabled, and the next one opens when
// nothing in it can serve a goal any more.
class LevelRegionSystem final : public ISystem,
                                public ITickableSystem,
                                public ILevelDataLoadingSystem,
                                public IDisabledCellPredicate,
                                public IGravityCellsFilter {
 public:
  LevelRegionSystem(GameBoard& gameBoard, IGravitySystem& gravitySystem)
      : gameBoard_(gameBoard), gravitySystem_(gravitySystem) {}
  void LoadLevelData(const LevelData& levelData) override;
  void SetRegions(const LevelRegions* regions);
  void Start() override;
  void Tick() override;

  std::int32_t NumRegions() const { return static_cast<std::int32_t>(regions_.size()); }
  // None without regions.
  const LevelRegion* ActiveRegion() const {
    return regions_.empty() ? nullptr : &regions_[static_cast<std::size_t>(currentRegion_)];
  }
  const LevelRegion* LastRegion() const { return regions_.empty() ? nullptr : &regions_.back(); }
  const std::vector<LevelRegion>& IterateRegions() const { return regions_; }
  bool IsInActiveRegion(Coord c) const { return regions_.empty() || ActiveRegion()->Contains(c); }
  bool IsCellDisabled(const Cell* cell) const override { return !cell || !IsInActiveRegion(cell->coord); }
  bool IsLocationDisabled(Coord c) const override { return !IsInActiveRegion(c); }
  bool CanCellBeUsedForGravity(const Cell* cell) const override;
  void AdvanceRegion();
  engine::Vec2 GetLargestRegionBounds() const;

  engine::Event<const LevelRegion&> ActiveRegionChanged;

 private:
  bool CanActiveCellContributeToAnyGoals() const;
  void ClearGravityBlockingPiecesCurrentRegion();
  void RebuildGravityFilter();

  GameBoard& gameBoard_;
  IGravitySystem& gravitySystem_;
  IGoalsTracker* goalsTracker_ = nullptr;
  IBoardStability* stability_ = nullptr;
  std::vector<LevelRegion> regions_;
  std::int32_t currentRegion_ = -1;
  std::vector<bool> gravityEnabledCells_;  // by column + row * columns
  // While neither the board nor a goal has changed, a room that served a goal still does.
  std::uint64_t changesWhenAsked_ = ~std::uint64_t{0};
};

}  // namespace DunmereGameBoard
