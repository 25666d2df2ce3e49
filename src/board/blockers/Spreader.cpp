/*
 * Lays a tile in the bottom layer of cells and lets pieces carry it on through a SpreadPayload
 * state. The constructor subscribes to hits, attacked cells, combos, new pieces, moves and
 * clusters about to be cleared; the handlers lead to AddSpreadToCell, which lays a tile, or
 * AddSpreadState, which marks a piece. TransferBetweenAttackerAndCell works both ways, so a piece
 * on a tile can pick the payload up and lay tiles where it strikes. The goal logic counts the
 * tiles against the number of cells.
 */
#include "board/blockers/Spreader.h"

#include <algorithm>

#include "board/blockers/Cages.h"
#include "board/kernel/Health.h"
#include "board/powers/PowerComboSystem.h"
#include "board/rules/Goals.h"
#include "board/rules/GravityFallLogic.h"
#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {

TYPE(SpreaderSystemSetup)
TYPE(SpreadPayload)

namespace {
constexpr auto bottom = static_cast<std::int32_t>(BoardLayer::Bottom);
}

SpreaderSystem::SpreaderSystem(GameBoard& board, AttackSystem& attackSystem,
                               PowerComboSystem& powerComboSystem, MatchingSystem& matchingSystem)
    : pieces_(board.Pieces), cells_(board.Cells) {
  auto* setup = board.Setup.Get<SpreaderSystemSetup>();
  definition_ = setup ? board.PieceDefinitionDatabase.Get(setup->spreadingPieceDefinition) : nullptr;
  // Without settings or a known definition no handler is added, so no event of the board sets off
  // any spreading.
  if (!definition_) return;
  attackSystem.PieceHit.add([this](const HitInfo& hit) { AttackSystemOnPieceHit(hit); });
  attackSystem.CellAttacked.add([this](const CellAttackInfo& attack) { CellAttacked(attack); });
  powerComboSystem.ComboStarted.add(
      [this](const PowerComboSystem::ComboEventInfo& info) { ComboStarted(info.Logic, info.Input); });
  board.Pieces.PieceAdded.add([this](Piece* piece) { PiecesOnPieceCreated(piece); });
  board.Input.MadeMove.add([this](const SwapInputInfo& swap) { InputOnMadeMove(swap); });
  matchingSystem.WillClearCluster.add(
      [this](std::vector<Coord>& coords) { MatchingSystemOnWillClearCluster(coords); });
}

// --- questions --------------------------------------------------------------------------------------------

bool SpreaderSystem::HasSpreadInACell(const Cell* cell) const {
  const Piece* tile = cell ? cell->GetPiece(bottom) : nullptr;
  // Compared by address, so only the very definition fetched in the constructor counts. With no
  // definition_ the answer is false.
  return tile && &tile->Definition() == definition_;
}
bool SpreaderSystem::HasSpreadInACell(const std::vector<Cell*>& cells) const {
  return std::any_of(cells.begin(), cells.end(), [this](Cell* cell) { return HasSpreadInACell(cell); });
}
std::vector<Cell*> SpreaderSystem::GetValidCells(const std::vector<Coord>& coords) const {
  std::vector<Cell*> valid;
  for (Coord c : coords)
    if (Cell* cell = cells_.Get(c, OnlyEnabledCells)) valid.push_back(cell);
  return valid;
}

// --- spreading --------------------------------------------------------------------------------------------

void SpreaderSystem::AddSpreadToCell(const Cell* cell) {
  // Any piece in the bottom layer keeps the tile out, so a second call for the same cell adds
  // nothing. A null cell is skipped, which lets callers pass on a failed lookup.
  if (definition_ && cell && !cell->GetPiece(bottom)) pieces_.CreatePieceAt(definition_->id, cell->coord);
}
void SpreaderSystem::AddSpreadToCells(const std::vector<Cell*>& cells) {
  for (Cell* cell : cells) AddSpreadToCell(cell);
}
void SpreaderSystem::AddSpreadState(Piece* piece) {
  piece->States.AddState<SpreadPayload>();
}
void SpreaderSystem::TransferFromAttacker(const Piece* attacker, Piece* victim) {
  if (HasSpreadPayload(attacker)) AddSpreadState(victim);
}
void SpreaderSystem::TransferBetweenAttackerAndCell(Piece* attacker, const Cell* cell) {
  if (!cell) return;
  // The attacker must not be null. A carrier lays a tile in an uncovered cell; a piece without the
  // payload takes it up only from the cell it stands in, so striking a covered cell from elsewhere
  // gives it nothing.
  bool carries = HasSpreadPayload(attacker), covered = HasSpreadInACell(cell);
  if (carries && !covered)
    AddSpreadToCell(cell);
  else if (!carries && covered && attacker->GetCell() == cell)
    AddSpreadState(attacker);
}

// --- what carries it on -----------------------------------------------------------------------------------

void SpreaderSystem::MatchingSystemOnWillClearCluster(const std::vector<Coord>& coords) {
  std::vector<Cell*> cells = GetValidCells(coords);
  // One covered cell is enough: in a match of three with one tile, the other two cells are offered
  // theirs.
  if (HasSpreadInACell(cells)) AddSpreadToCells(cells);
}

void SpreaderSystem::InputOnMadeMove(const SwapInputInfo& swap) {
  if (swap.SingleCellClick()) return;
  Cell* from = cells_.Get(swap.From, OnlyEnabledCells);
  Cell* to = cells_.Get(swap.To, OnlyEnabledCells);
  // Works one way: a covered From cell with a power in it spreads to To, while a covered To cell
  // does nothing for From.
  if (from && to && from->HasComponentInAnyLayer<Power>() && HasSpreadInACell(from)) AddSpreadToCell(to);
}

void SpreaderSystem::PiecesOnPieceCreated(Piece* piece) {
  // The layer test also keeps out the spreading tile itself, which would otherwise find its own
  // cell covered and be given the payload.
  if (piece->Definition().boardLayer == BoardLayers::Main)
    TransferBetweenAttackerAndCell(piece, piece->GetCell());
}

// A piece in the cell is dealt with when it is hit, unless it is only just falling in; a tapped one strikes
// its own cell.
void SpreaderSystem::CellAttacked(const CellAttackInfo& info) {
  Cell* cell = cells_.Get(info.at, OnlyEnabledCells);
  if (!cell) return;
  Piece* attacker = info.attacker;
  // An empty cell, or one whose piece is still falling, keeps the real attacker. A settled piece
  // that accepts the click becomes the attacker itself; any other settled piece leaves null, and
  // nothing is transferred here.
  if (Piece* main = cell->GetPiece(); main && !main->Busyness.Get<GravityBusyState>())
    attacker = info.hitType == HitType::Click && Accepts(main->Definition().hitFlags, HitType::Click)
                   ? main
                   : nullptr;
  if (attacker) TransferBetweenAttackerAndCell(attacker, cell);
}

// Only a hit that breaks the piece gets through to its cell.
void SpreaderSystem::AttackSystemOnPieceHit(const HitInfo& hitInfo) {
  Piece *attacker = hitInfo.attackInfo.attacker, *piece = hitInfo.piece;
  if (!attacker) return;
  auto* health = piece->States.GetStateImplementing<IHealthState>();
  // The damage is subtracted here, so the hit points must be those from before the hit. With 2
  // points, a damage of 1 leaves 1 and stops here; a damage of 2 leaves 0 and goes on.
  if (!health || health->GetHitPoints() - hitInfo.damage > 0) return;
  std::int32_t layer = piece->Definition().boardLayer;
  if (layer != BoardLayers::Main &&
      !(layer == static_cast<std::int32_t>(BoardLayer::Attachments) && piece->GetComponent<Cage>()))
    return;
  // The order matters when an attacker without the payload strikes the covered cell it stands in:
  // it picks the payload up first, and the next call can then hand it to the victim.
  TransferBetweenAttackerAndCell(attacker, cells_.Get(hitInfo.attackInfo.at, OnlyEnabledCells));
  TransferFromAttacker(attacker, piece);
}

void SpreaderSystem::ComboStarted(IComboLogic* logic, const ComboLogicInput& input) {
  const Cell *from = input.PieceFrom->GetCell(), *to = input.PieceTo->GetCell();
  // A tile under either piece or at the origin is enough to cover all three places and mark both
  // pieces.
  if (!HasSpreadInACell(from) && !HasSpreadInACell(to) && !HasSpreadCoord(input.Origin)) return;
  // Logics without a rocket state give null here. The heads are marked one by one, because the
  // marks on the two combined pieces are not passed on to them.
  auto* rockets = dynamic_cast<IComboLogicWithRocketState*>(logic);
  if (ActiveRocketState* state = rockets ? rockets->RocketState() : nullptr)
    for (RocketHead* head : state->heads) AddSpreadState(head);
  AddSpreadToCell(from);
  AddSpreadToCell(to);
  AddSpreadState(input.PieceFrom);
  AddSpreadState(input.PieceTo);
  AddSpreadToCell(input.Origin);
}

// --- its goal: the whole board ----------------------------------------------------------------------------

namespace {

class SpreaderGoalLogic final : public IGoalData {
 public:
  SpreaderGoalLogic(Pieces& pieces, const Cells& cells, const LevelGoal& goal)
      : levelGoal_(goal), spreadList_(pieces, [this](const Piece* p) { return IsMatch(p); }) {
    // Collecting means laying a tile here, so PieceCollected goes with an added tile. A removed
    // one lowers the count and can open the goal again.
    spreadList_.Added.add([this](Piece* piece) {
      GoalStateChanged();
      PieceCollected(piece);
    });
    spreadList_.Removed.add([this](Piece*) { GoalStateChanged(); });
    // Counted once, when the goal is made. With 81 cells and 60 tiles, 21 are left.
    numCells_ = static_cast<std::int32_t>(cells.List(AllCells).size());
  }
  const std::string& PieceId() const override { return levelGoal_.PieceId; }
  MatchColors Colors() const override { return levelGoal_.Colors; }
  std::int32_t GoalAmountLeft() const override { return numCells_ - spreadList_.Count(); }
  bool IsGoalComplete() const override { return spreadList_.Count() >= numCells_; }
  bool IsMatch(std::string_view id, MatchColors colors) const override {
    return id == levelGoal_.PieceId && colors == levelGoal_.Colors;
  }
  bool CellContributesTowardsActiveGoal(const Cell* cell) const override {
    // A cell contributes while it holds no matching tile. Starting from IsGoalComplete makes the
    // answer false for every cell once the goal is reached.
    bool covered = IsGoalComplete();
    cell->IteratePieces([&](Piece* piece) { covered |= IsMatch(piece); });
    return !covered;
  }

 private:
  bool IsMatch(const Piece* piece) const {
    return IsMatch(piece->Definition().id, ColorableState::TryGetColour(piece));
  }
  // Declared before spreadList_ so that it is filled in first: the list's test reads its id and
  // colours.
  const LevelGoal levelGoal_;
  PieceTrackingList spreadList_;
  std::int32_t numCells_ = 0;
};

class SpreaderGoalLogicFactory final : public IGoalLogicFactory {
 public:
  std::string_view ID() const override { return "Spread"; }
  IGoalData* CreateGoalDataFromDefinition(const LevelGoal& assetGoal, GameBoard& gameBoard) const override {
    return gameBoard.Make<SpreaderGoalLogic>(gameBoard.Pieces, gameBoard.Cells, assetGoal);
  }
};
TYPE(SpreaderGoalLogicFactory)

}  // namespace
}  // namespace DunmereGameBoard
