/*
 * Passes pieces from source cells to destinations that share their id. A piece is not moved but
 * doubled: a copy starts falling into the exit while the original is sent one cell further down
 * and removed when it lands. The links between cells are built on first use and rebuilt after the
 * enabled cells change, so a Link pointer must not be kept across calls.
 */
#include "board/rules/PortalSystem.h"

#include <algorithm>

#include "board/rules/GravityFallLogic.h"

namespace DunmereGameBoard {

TYPE(CellTraitPortal, JsonId{"CTPTL"})
TYPE(PortalEntryState)
TYPE(PortalExitState)

PortalSystem::PortalSystem(GameBoard& gameBoard, IGravitySystem& gravitySystem)
    : gameBoard_(gameBoard), gravity_(gravitySystem), random_(*gameBoard.CreateRandom()) {
  gravity_.PieceLanded.add([this](Piece* piece) { OnPieceLanded(piece); });
  gameBoard.Cells.EnabledCellsChanged.add([this] { portalsMapReady_ = false; });
}

// Gravity asks its modifiers for every piece: only a board with portals needs this one.
void PortalSystem::LoadLevelData(const LevelData&) {
  bool any = false;
  gameBoard_.Cells.Iterate(AllCells, [&any](const Cell* cell) { return any = IsPortal(cell); });
  if (any) gravity_.AddGravityModifier(this);
}

PortalSystem::Link* PortalSystem::FindLink(std::int32_t id) {
  auto link = std::find_if(links_.begin(), links_.end(), [id](const Link& l) { return l.id == id; });
  return link == links_.end() ? nullptr : &*link;
}

void PortalSystem::BuildPortalMap() {
  if (portalsMapReady_) return;
  portalsMapReady_ = true;
  links_.clear();
  std::vector<std::int32_t> destinationIds, sourceIds;
  gameBoard_.Cells.Iterate(OnlyEnabledCells, [&](Cell* cell) {
    auto* portal = cell->Traits.Get<CellTraitPortal>();
    if (!portal) return;
    Link* link = FindLink(portal->PortalId);
    // Adding a link may move the others in memory, so this pointer is used only within the current
    // cell's turn; the shuffles below look their links up again.
    if (!link) link = &links_.emplace_back(Link{portal->PortalId, {}, {}, 0});
    auto& list = portal->Type == PortalType::Source ? link->sources : link->destinations;
    if (list.empty())
      (portal->Type == PortalType::Source ? sourceIds : destinationIds).push_back(portal->PortalId);
    list.push_back(cell);
  });
  // Ids are shuffled in the order in which they were met, destinations before sources, so the
  // draws follow the order of the cells.
  for (std::int32_t id : destinationIds) ShuffleUtility::Shuffle(FindLink(id)->destinations, random_);
  for (std::int32_t id : sourceIds) ShuffleUtility::Shuffle(FindLink(id)->sources, random_);
}

PortalSystem::Link* PortalSystem::LinkFrom(const Cell* source) {
  auto* portal = source ? source->Traits.Get<CellTraitPortal>() : nullptr;
  if (!portal || portal->Type != PortalType::Source) return nullptr;
  BuildPortalMap();
  Link* link = FindLink(portal->PortalId);
  return link && !link->destinations.empty() ? link : nullptr;
}

bool PortalSystem::TryFindDestination(Piece* piece, Coord& destination) {
  Cell* cell = piece->GetCell();
  Link* link = LinkFrom(cell);
  if (!link) return false;
  auto* falling = piece->Busyness.Get<GravityBusyState>();
  if (falling && falling->forceStopAtNextCoord)
    return false;  // it stays here: a copy would be a second piece
  destination = cell->coord;
  for (Cell* exit : link->destinations) {
    if (!GravityUtility::CanFallIntoCell(exit, gravity_.GravityCellsFilter())) continue;
    // Asked only once a free exit is found, because a yes uses up the source's turn.
    if (!CanSourceBeUsed(cell, *link)) return false;
    Piece* copy = gameBoard_.Pieces.ClonePieceAt(piece, exit->coord, [&](Piece* clone) {
      clone->States.AddState<PortalExitState>();
      PortalUsed(exit->coord, true);
    });
    // Marked after the cloning, so the copy does not get this state and vanish on landing.
    piece->States.AddState<PortalEntryState>();
    destination = cell->coord + Coord::Down;
    float speed = falling ? falling->currentSpeed : -1;
    gravity_.FallLogic()->StartFallLogic(copy, exit->coord + Coord::Up, exit->coord, nullptr, speed);
    // Reordering the list being iterated is harmless only because the loop is left at once.
    ShuffleUtility::Shuffle(link->destinations, random_);
    return true;
  }
  return false;
}

bool PortalSystem::TryFindNextCells(const Cell* from, std::vector<Cell*>& next) {
  Link* link = LinkFrom(from);
  if (link) next = link->destinations;
  return link != nullptr;
}

// Sources that share an id take turns; another may pass a piece only while the one whose turn it is has none.
bool PortalSystem::CanSourceBeUsed(const Cell* from, Link& link) {
  // With sources A and B and A's turn, B may pass a piece only while A is empty, and the turn
  // stays with A. When A passes one the turn goes to B; when B then does, the order is drawn anew.
  if (from->IsDisabled()) return false;
  if (link.sources.size() <= 1) return true;
  const Cell* first = link.sources[link.nextSource];
  if (from != first) return !first->HasPieceInMainLayer();
  if (++link.nextSource == link.sources.size()) {
    ShuffleUtility::Shuffle(link.sources, random_);
    link.nextSource = 0;
  }
  return true;
}

void PortalSystem::OnPieceLanded(Piece* piece) {
  if (piece->States.HasState<PortalEntryState>()) {
    if (auto* fall = piece->Busyness.Get<GravityBusyState>()) PortalUsed(fall->comingFrom, false);
    gameBoard_.Pieces.Remove(piece);
  }
  // The copy has arrived and counts for goals again.
  piece->States.RemoveState<PortalExitState>();
}

}  // namespace DunmereGameBoard
