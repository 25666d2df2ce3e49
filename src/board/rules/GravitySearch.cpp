/*
 * Decides which resting pieces start to fall, where to, and in what order cells are looked at. The
 * sorter ranks usable cells by their depth below the spawn points, and the detector walks that
 * list, passing over cells without room nearby. For the others the searcher picks a target:
 * modifiers first, then straight down, then a slide that the diagonal rules allow. Accepted falls
 * go to the fall logic, which asks the searcher again at each cell border. The detector keeps its
 * counts by place in the sorted list, so that list must be complete first.
 */
#include "board/rules/GravitySearch.h"

#include <algorithm>
#include <limits>

#include "board/kernel/GameBoard.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

// --- diagonal falls -------------------------------------------------------------------------------------

bool DiagonalGravityRules::CanFallDiagonallyIntoCell(const Cell* target, const Cell* fallingFrom) const {
  auto refusesSlides = [](const Cell* cell) {
    auto* trait = cell->Traits.GetImplementation<ICellTraitBlockDiagonalFallsBelow>();
    return trait && !trait->AllowsDiagonalFallsUnderThis();
  };
  if (!GravityUtility::CanFallIntoCell(target, filter_) || refusesSlides(target) ||
      spawner_.IsSpawnPoint(target))
    return false;
  // Climbs from the target to learn whether its own column can fill it. A piece with Gravity or a
  // spawn point up there refuses the slide. With a fixed piece two cells up and nothing between,
  // the slide is allowed unless that piece's own blocker objects. Reaching an unusable cell or the
  // edge allows it too.
  Coord up = -direction_.Direction();
  for (const Cell* above = cells_.FindNextCell(target, up, AllCells);
       above && filter_.CanCellBeUsedForGravity(above); above = cells_.FindNextCell(above, up, AllCells)) {
    // Must come before the look at the piece: one held in place may have Gravity as well, yet it
    // won't come down.
    if (above->Traits.Has<CellTraitBlockDownwardsGravity>() || GravityUtility::HasGravityBlocker(above))
      return true;
    if (refusesSlides(above)) return false;
    if (const Piece* piece = above->GetPiece()) {
      if (GravityUtility::IsGravitablePiece(piece)) return false;
      auto* blocker = piece->FindComponentImplementing<IDiagonalGravityBlocker>();
      return !blocker || !blocker->ShouldBlockDiagonalGravity(target, piece, fallingFrom);
    }
    if (spawner_.IsSpawnPoint(above)) return false;
  }
  return true;
}

// --- destinations ---------------------------------------------------------------------------------------

bool GravityDestinationSearcher::TryFindDestination(Piece* piece, bool allowSideways, Coord& target) {
  // The first modifier that answers decides alone; neither the normal rules nor the timed blocks
  // are asked then.
  for (IGravityModifier* modifier : modifiers_)
    if (modifier->TryFindDestination(piece, target)) return true;
  if (!TryFindDestinationStepOne(piece, allowSideways, target)) return false;
  if (!blocks_.IsCellGravityBlocked(cells_.GetAll(target))) return true;
  // A different column means that a slide was found but is shut for now. The target is filled in
  // even so, and callers must go by the result.
  refusedSlide_ |= target.x != piece->GetCell()->coord.x;
  return false;
}

bool GravityDestinationSearcher::TryFindDestinationStepOne(Piece* piece, bool allowSideways, Coord& target) {
  const Cell* cell = piece->GetCell();
  if (!cell) {
    target = Coord::Zero;
    return false;
  }
  target = cell->coord;
  Coord down = DirectionOf(cell, direction_);
  if (const Cell* below = TryFallDown(cell, down)) {
    target = below->coord;
    return true;
  }
  if (!allowSideways || !(down == direction_.Direction())) return false;

  const Cell *left = cells_.GetAll(cell->coord + down + Coord::Left),
             *right = cells_.GetAll(cell->coord + down + Coord::Right);
  auto isEmpty = [](const Cell* side) { return side && !side->HasPieceInMainLayer(); };
  if (!isEmpty(left) && !isEmpty(right)) return false;
  const Cell* below = cells_.GetAll(cell->coord + down);
  if (below && below->HasPieceInMainLayer() && filter_.CanCellBeUsedForGravity(below) &&
      below->GetPiece()->Busyness.Get<GravityBusyState>())
    return false;  // the column below has yet to settle
  auto canSlideInto = [&](const Cell* side) {
    return isEmpty(side) && diagonal_.CanFallDiagonallyIntoCell(side, cell) && !side->IsDisabled();
  };
  // Each cell remembers which side to try first: right if unlisted, left if listed. Every slide
  // flips this, whichever side it took. With both sides open, one piece goes right and the next
  // left.
  auto known = std::find(leftNext_.begin(), leftNext_.end(), cell);
  bool leftFirst = known != leftNext_.end();
  const Cell *first = leftFirst ? left : right, *second = leftFirst ? right : left;
  const Cell* side = canSlideInto(first) ? first : canSlideInto(second) ? second : nullptr;
  if (!side) return false;
  if (leftFirst)
    leftNext_.erase(known);
  else
    leftNext_.push_back(cell);
  target = side->coord;
  return true;
}

Cell* GravityDestinationSearcher::TryFallDown(const Cell* from, Coord down) const {
  if (from->Traits.Has<CellTraitBlockDownwardsGravity>()) return nullptr;
  // Only a place without a cell is jumped. A cell that is there but closed or filled stops the
  // straight fall.
  Cell* below = cells_.GetAll(from->coord + down);
  if (!below) below = cells_.FindNextCell(from, down, OnlyEnabledCells);  // over a hole
  return GravityUtility::CanFallIntoCell(below, filter_) ? below : nullptr;
}

// Modifiers aside, this follows gravity without regard to pieces, slides or holes, for the depth
// walk. The list must come in empty, since the result is read from its contents.
bool GravityDestinationSearcher::TryFindNextCells(const Cell* from, std::vector<Cell*>& next) const {
  for (IGravityModifier* modifier : modifiers_)
    if (modifier->TryFindNextCells(from, next)) return true;
  if (from->Traits.Has<CellTraitBlockDownwardsGravity>()) return false;
  Cell* below = cells_.GetAll(from->coord + DirectionOf(from, direction_));
  if (filter_.CanCellBeUsedForGravity(below)) next.push_back(below);
  return !next.empty();
}

// --- blockers -------------------------------------------------------------------------------------------

GravityBlockerTracker::GravityBlockerTracker(Pieces& pieces) {
  pieces.Cells.Iterate(AllCells, [this](Cell* cell) {
    if (GravityUtility::HasGravityBlocker(cell)) cells_.push_back(cell);
  });
  // A large one frees all of its cells.
  pieces.PieceRemoved.add([this](Piece* removed) {
    // The removed piece is left out by hand, as it may still stand in the cell when the event
    // comes. A cell with another blocker stays listed.
    std::erase_if(cells_, [removed](const Cell* cell) {
      bool another = false;
      cell->IteratePieces([&](Piece* p) { another |= p != removed && p->GetComponent<GravityBlocker>(); });
      return !another;
    });
  });
}

bool GravityBlockerTracker::DoesCellHaveGravityBlocker(const Cell* cell) const {
  return std::find(cells_.begin(), cells_.end(), cell) != cells_.end();
}

// --- detection ------------------------------------------------------------------------------------------

GravityFallDetector::GravityFallDetector(GameBoardBase& board, const std::vector<Cell*>& sortedCells,
                                         GravityDestinationSearcher& searcher, GravityFallLogic& fallLogic,
                                         const GravityBlockerTracker& blockers,
                                         const IGravityDirection& direction)
    : board_(board),
      SortedCells(sortedCells),
      searcher_(searcher),
      fallLogic_(fallLogic),
      blockers_(blockers),
      direction_(direction) {
  const Cells& cells = board.Cells;
  // Sized before pointers into it are handed out; growing it later would leave them dangling.
  room_.resize(sortedCells.size());
  std::vector<Room*> roomAt(static_cast<std::size_t>(cells.Columns()) *
                            static_cast<std::size_t>(cells.Rows()));
  auto roomOf = [&](const Cell* cell) -> Room*& {
    return roomAt[static_cast<std::size_t>(cell->coord.x + cell->coord.y * cells.Columns())];
  };
  for (std::size_t i = 0; i < sortedCells.size(); ++i) roomOf(sortedCells[i]) = &room_[i];
  cells.Iterate(AllCells, [&](const Cell* cell) {
    Surroundings& around = around_.emplace_back(Surroundings{cell});
    around.own = roomOf(cell);
    // Sides are named from the neighbour's view: if the other cell has the greater y, this one is
    // below it. One empty cell thus raises the below count of the cell above it and of that cell's
    // left and right neighbours.
    auto add = [&](const Cell* other, Coord way) {
      Room* room = other ? roomOf(other) : nullptr;
      if (!room) return;
      std::uint8_t& side = way.y > 0 ? room->below : way.y < 0 ? room->above : room->beside;
      around.room[around.count++] = &side;
      ++side;  // until a piece is found in the cell
    };
    for (Coord way : {Coord::Down, Coord::Up, Coord::Left, Coord::Right})
      add(cells.FindNextCell(cell, way, AllCells), way);
    for (Coord way : {Coord::Down, Coord::Up})
      for (Coord side : {Coord::Left, Coord::Right}) add(cells.GetAll(cell->coord + way + side), way);
  });
  auto look = [this](const Piece* piece) {
    auto* gravity = piece->GetComponent<Gravity>();
    anyLow_ |= gravity && gravity->priority == GravityPriority::Low;
  };
  for (const Piece* piece : board.Pieces.PiecesList()) look(piece);
  added_ = board.Pieces.PieceAdded.add(look);
}

bool GravityFallDetector::PieceCanFall(const Piece* piece) const {
  return !piece->IsBusy() && GravityUtility::IsGravitablePiece(piece) && piece->GetCell() &&
         !piece->States.HasState<SwappedState>() && !blockers_.DoesCellHaveGravityBlocker(piece->GetCell());
}

void GravityFallDetector::FindRoom() {
  if (std::exchange(roomKnownAt_, board_.Cells.PiecesChanged) == board_.Cells.PiecesChanged) return;
  for (Surroundings& around : around_) {
    const Piece* piece = around.cell->GetPiece();
    if (piece == around.piece) continue;
    // Counts move only when a cell turns from empty to filled or back; one piece replacing another
    // leaves them. They start as if all cells were empty, so the first call takes off the filled
    // ones.
    if (!piece || !around.piece)
      for (std::size_t i = 0; i < around.count; ++i) *around.room[i] += piece ? -1 : 1;
    around.piece = piece;
    if (around.own) around.own->justSpawned = piece && piece->States.HasState<TopSpawnState>();
  }
}

bool GravityFallDetector::HasRoom(std::size_t place) const {
  const Room& room = room_[place];
  // A quick way to say no before the full search; a yes is no promise, as the empty neighbour may
  // be closed. A fresh piece passes without room.
  if (!(room.below | room.above | room.beside | room.justSpawned)) return false;
  if (room.justSpawned) return true;
  const std::int32_t way = DirectionOf(SortedCells[place], direction_).y;
  return way < 0 ? room.below : way > 0 ? room.above : room.beside;
}

void GravityFallDetector::DetectFalls(GravityPriority priority) {
  if (priority == GravityPriority::Low && !anyLow_) return;
  FindRoom();
  // A modifier may send a piece anywhere, so counts of nearby cells can't rule a fall out.
  const bool anywhere = searcher_.HasModifier();
  for (std::size_t i = 0; i < SortedCells.size(); ++i) {
    if (!anywhere && !HasRoom(i)) continue;
    Piece* piece = SortedCells[i]->GetPiece();
    auto* gravity = piece ? piece->GetComponent<Gravity>() : nullptr;
    if (!gravity || gravity->priority != priority || !PieceCanFall(piece)) continue;
    room_[i].justSpawned = false;
    DetectFall(piece);
    // The piece may just have left its cell. Deeper cells come first, so the one above can see the
    // gap in this same pass, though a timed block may still hold it.
    FindRoom();
  }
}

void GravityFallDetector::DetectFall(Piece* piece) {
  Coord target;
  const Cell* cell = piece->GetCell();
  Coord from = cell->coord;
  if (searcher_.TryFindDestination(piece, piece->GetComponent<Gravity>()->allowDiagonal, target)) {
    fallLogic_.StartFallLogic(piece, from, target, nullptr);
  } else if (piece->States.HasState<TopSpawnState>()) {
    // It can't move on yet: it slides into its spawn cell behind what falls below.
    Coord down = DirectionOf(cell, direction_);
    const Cell* next = board_.Cells.FindNextCell(cell, down, OnlyEnabledCells);
    // With down as (0, -1) and a spawn cell at (3, 8), the fall runs from (3, 9) to (3, 8), the
    // cell the piece is already in. If nothing falls ahead, it starts at the settings' speed.
    fallLogic_.StartFallLogic(piece, from - down, from, TryFindGravityBusyStateAtOrBelow(next));
  }
}

// The first piece met settles the answer: if it isn't falling the result is null, even when one
// further down is. Missing and disabled cells are passed over.
const GravityBusyState* GravityFallDetector::TryFindGravityBusyStateAtOrBelow(const Cell* target) const {
  Coord down = direction_.Direction();
  while (target) {
    if (const Piece* piece = target->GetPiece()) return piece->Busyness.Get<GravityBusyState>();
    if (target->Traits.Has<CellTraitBlockDownwardsGravity>()) return nullptr;
    const Cell* next = nullptr;
    for (Coord at = target->coord + down; board_.Cells.IsInBounds(at) && !next; at = at + down)
      next = board_.Cells.Get(at, OnlyEnabledCells);
    target = next;
  }
  return nullptr;
}

// --- the order of cells ---------------------------------------------------------------------------------

namespace GravityCellSorter {

std::vector<Cell*> SortCells(Cells& cells, const GravityDestinationSearcher& searcher,
                             ISpawnerSystem& spawner, const IGravityCellsFilter& filter) {
  auto index = [&](const Cell* cell) {
    return static_cast<std::size_t>(cell->coord.x + cell->coord.y * cells.Columns());
  };
  std::vector<int> depth(static_cast<std::size_t>(cells.Columns()) * static_cast<std::size_t>(cells.Rows()),
                         0);
  std::vector<bool> seen(depth.size(), false);
  std::vector<Cell*> usable;
  cells.Iterate(AllCells, [&](Cell* cell) {
    if (!filter.CanCellBeUsedForGravity(cell)) return;
    usable.push_back(cell);
  });
  // A cell's depth is the length of the longest path without a loop from any spawn point.
  struct Walk {
    const GravityDestinationSearcher& searcher;
    decltype(index)& indexOf;
    std::vector<int>& depth;
    std::vector<bool>& seen;
    // The seen marks cover just the path being walked, so paths may cross, but meeting a cell
    // twice on one path is a loop, logged and cut off there. A cell reached at 2 from one spawn
    // point and then at 5 from another is walked again and ends at 5. As depth starts at 0, the
    // test for at > 0 lets a walk leave its spawn point.
    void go(const Cell* cell, int at) {
      std::size_t i = indexOf(cell);
      if (seen[i]) return engine::logError("Looping gravity rules detected");
      // A path that is no longer than one before it can make nothing below any deeper.
      if (at > 0 && depth[i] >= at) return;
      depth[i] = std::max(depth[i], at);
      seen[i] = true;
      std::vector<Cell*> onward;
      if (searcher.TryFindNextCells(cell, onward))
        for (const Cell* c : onward) go(c, at + 1);
      seen[i] = false;
    }
  } walk{searcher, index, depth, seen};
  for (const Cell* cell : usable)
    if (spawner.IsSpawnPoint(cell)) walk.go(cell, 0);
  // Deepest first, so pieces ahead move before those behind. A column fed at (2, 3) and ending at
  // (2, 0) gets depths 0 to 3 and is visited from (2, 0) up. Cells that no spawn point feeds keep
  // 0 and come late.
  std::stable_sort(usable.begin(), usable.end(), [&](const Cell* a, const Cell* b) {
    int da = depth[index(a)], db = depth[index(b)];
    return da != db ? da > db : a->coord.x < b->coord.x;
  });
  return usable;
}

}  // namespace GravityCellSorter
}  // namespace DunmereGameBoard
