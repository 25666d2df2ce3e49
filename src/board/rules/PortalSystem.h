#pragma once

#include "board/kernel/GameBoard.h"
#include "board/rules/Goals.h"
#include "board/rules/Gravity.h"

namespace DunmereGameBoard {

enum class PortalType : std::int32_t { Source = 0, Destination = 1 };
ENUM(PortalType, Source, Destination)

class CellTraitPortal final : public Trait<CellTraitPortal>,
                              public ICellTraitBlockSpawning,
                              public ICellTraitCollectorBlocker,
                              public ICellTraitBlockDiagonalFallsBelow {
 public:
  bool AllowsDiagonalFallsUnderThis() const override { return AllowDiagonalFallsUnderThis; }
  void fields(engine::Fields& f) override {
    f("t", Type), f("id", PortalId), f("allowDiag", AllowDiagonalFallsUnderThis);
  }
  PortalType Type = PortalType::Source;
  std::int32_t PortalId = 1;  // sources lead to the destinations with the same id
  bool AllowDiagonalFallsUnderThis = false;
};

// On a piece that a source has swallowed, and on its copy until that lands.
class PortalEntryState final : public State<PortalEntryState>, public IGoalTrackingIgnoreState {};
class PortalExitState final : public State<PortalExitState>, public IGoalTrackingIgnoreState {};

// Moves falling pieces from source cells to destinations.
class PortalSystem final : public ISystem, public ILevelDataLoadingSystem, public IGravityModifier {
 public:
  PortalSystem(GameBoard& gameBoard, IGravitySystem& gravitySystem);

  void LoadLevelData(const LevelData& levelData) override;
  static bool IsPortal(const Cell* cell) { return cell && cell->Traits.Has<CellTraitPortal>(); }
  bool TryFindDestination(Piece* piece, Coord& destination) override;
  bool TryFindNextCells(const Cell* from, std::vector<Cell*>& next) override;

  engine::Event<Coord, bool> PortalUsed;  // where, and whether something comes out

 private:
  struct Link {
    std::int32_t id;
    std::vector<Cell*> sources, destinations;
    std::size_t nextSource = 0;
  };
  void BuildPortalMap();
  Link* FindLink(std::int32_t id);
  Link* LinkFrom(const Cell* source);  // none when it is no source, or leads nowhere
  bool CanSourceBeUsed(const Cell* from, Link& link);
  void OnPieceLanded(Piece* piece);

  GameBoard& gameBoard_;
  IGravitySystem& gravity_;
  IRandom& random_;
  std::vector<Link> links_;  // in the order in which their ids were met
  bool portalsMapReady_ = false;
};

}  // namespace DunmereGameBoard
