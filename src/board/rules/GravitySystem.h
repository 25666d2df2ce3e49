/*
 * Offers a board's gravity to other systems, in a working form and in one that does nothing. The
 * working form keeps the filters and modifiers itself and hands questions about falls and blocked
 * cells to helpers, which exist only once Start has run. Boards with other rules of falling
 * override the factory methods, which Build calls each time it makes the helpers anew.
 */
#pragma once

#include "board/rules/GravitySearch.h"

namespace DunmereGameBoard {

// Makes pieces fall: finds on every tick which may move on, and steps those that fall.
class GravitySystem : public ISystem, public ITickableSystem, public IGravitySystem {
 public:
  GravitySystem(GameBoardBase& gameBoard, const IGravityDirection& gravityDirection);

  void Start() override;
  void Tick() override;

  // May be asked before Start: without a fall logic the answer is that nothing falls.
  bool AnyFalling() const override { return fallLogic_ && fallLogic_->AnyFalling(); }
  const IGravityCellsFilter& GravityCellsFilter() const override { return filters_; }
  void RegisterGravityCellsFilter(const IGravityCellsFilter* filter) override {
    filters_.RegisterGravityCellsFilter(filter);
  }
  GravityFallLogic* FallLogic() const override { return fallLogic_; }
  // Call it only after Start, which sets blocks_ through Build.
  void BlockCellForSeconds(Coord at, float seconds) override { blocks_->BlockCellForSeconds(at, seconds); }
  bool IsCellOccupiedByFall(const Cell* cell) const override {
    return fallLogic_->IsCellOccupiedByFall(cell);
  }
  bool IsCellGravityBlocked(const Cell* cell) const override { return blocks_->IsCellGravityBlocked(cell); }
  bool AnyCellGravityBlocked() const override { return blocks_ && blocks_->Any(); }
  // The default searcher holds a reference to this vector, so a modifier added after Build reaches
  // it without a rebuild.
  void AddGravityModifier(IGravityModifier* modifier) override { modifiers_.push_back(modifier); }
  const IGravityDirection& GravityDirection() const { return direction_; }

 protected:
  // Boards with other falls replace these.
  virtual GravityFallDetector* CreateGravityFallDetector(const std::vector<Cell*>& sortedCells,
                                                         GravityDestinationSearcher& searcher,
                                                         GravityFallLogic& fallLogic,
                                                         const GravityBlockerTracker& blockers);
  // Build calls this once spawner_ is set and passes the result to CreateDestinationSearcher. An
  // override must not return null, as Build dereferences the pointer at once.
  virtual IDiagonalGravityRules* CreateDiagonalGravityRules();
  virtual GravityDestinationSearcher* CreateDestinationSearcher(TimedCellGravityBlocks& blocks,
                                                                const IDiagonalGravityRules& diagonal);

  GameBoardBase& gameBoard_;
  const IGravityDirection& direction_;
  ISpawnerSystem* spawner_ = nullptr;
  GravityCellFilters filters_;
  std::vector<IGravityModifier*> modifiers_;

 private:
  void Build();

  const GravitySystemSettings& settings_;
  TimedCellGravityBlocks* blocks_ = nullptr;
  GravityBlockerTracker* blockers_ = nullptr;
  GravityFallLogic* fallLogic_ = nullptr;
  GravityDestinationSearcher* destinations_ = nullptr;
  GravityFallDetector* detector_ = nullptr;
  std::uint64_t quietSince_ = 0;  // the board's changes when nothing could fall
};

// For a board on which nothing falls.
class DisabledGravitySystem final : public ISystem, public ITickableSystem, public IGravitySystem {
 public:
  void Tick() override {}
  bool AnyFalling() const override { return false; }
  const IGravityCellsFilter& GravityCellsFilter() const override { return filters_; }
  void RegisterGravityCellsFilter(const IGravityCellsFilter*) override {}
  // Null for good here, so a caller that may meet either system has to check before use.
  GravityFallLogic* FallLogic() const override { return nullptr; }
  void BlockCellForSeconds(Coord, float) override {}
  bool IsCellOccupiedByFall(const Cell*) const override { return false; }
  bool IsCellGravityBlocked(const Cell*) const override { return false; }
  bool AnyCellGravityBlocked() const override { return false; }
  void AddGravityModifier(IGravityModifier*) override {}

 private:
  // Stays empty, since registering does nothing; it gives GravityCellsFilter an object to refer
  // to.
  GravityCellFilters filters_;
};

}  // namespace DunmereGameBoard
