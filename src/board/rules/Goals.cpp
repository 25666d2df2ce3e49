/*
 * Keeps the goals of a level and decides when they are met. SetupGoals() turns each LevelGoal into
 * a logic object and passes its events on through the tracker. Goals with a fixed amount count
 * down as OnPieceCollectedForGoal() offers them pieces, clear-all goals follow the pieces standing
 * on the board, and collect-item goals add up what is removed without holding the level open.
 * CompletedAllGoals() asks all of them.
 */
#include "board/rules/Goals.h"

#include <algorithm>

#include "board/kernel/GameBoard.h"
#include "board/kernel/Health.h"
#include "engine/types/Types.h"

namespace DunmereGameBoard {

void LevelGoal::fields(engine::Fields& f) {
  f("id", PieceId), f("pg", PieceGoal), f("ca", IsClearAllGoal), f("ci", IsCollectItemGoal), f("c", Colors);
}
void LevelGoals::fields(engine::Fields& f) {
  f("mm", FormerMaxMoves), f("gl", Goals), f("ub", FormerUnboxingMoves);
}
void PieceSpecificGoalLogic::fields(engine::Fields& f) {
  f("goalLogicType", goalLogicType);
}
void CollectItem::fields(engine::Fields& f) {
  f("collectAmount", collectAmount);
}

TYPE(LevelGoals, JsonId{"Goals"})
TYPE(LevelGoal, JsonId{"Goal"})
TYPE(PieceSpecificGoalLogic)
TYPE(CollectItem)
TYPE(PieceCollectedForGoalState)

PieceTrackingList::PieceTrackingList(Pieces& pieces, std::function<bool(const Piece*)> predicate) {
  // Pieces already on the board are taken in without raising Added.
  for (Piece* piece : pieces.PiecesList())
    if (predicate(piece)) list_.push_back(piece);
  // The handlers capture this, so the list must stay at its address for as long as the board can
  // raise these events.
  pieces.PieceAdded.add([this, predicate](Piece* piece) {
    if (!predicate(piece)) return;
    // Added to the list first, so a listener of Added already sees the new Count().
    list_.push_back(piece);
    Added(piece);
  });
  pieces.PieceRemoved.add([this](Piece* piece) {
    // Goes by the list and not by the predicate: a piece that has changed since it was added, in
    // colour for instance, still leaves and is reported.
    if (std::erase(list_, piece)) Removed(piece);
  });
}

// --- the standard goal logics ---------------------------------------------------------------------------

bool WaitsForRegion(const Piece* piece, const Cell* cell) {
  // True for a drop collectible whose way down exists but is not enabled yet: the cell below is
  // found among all cells and not among the enabled ones. At the bottom of the board there is no
  // cell below at all, and the answer is false.
  Cells& cells = piece->Board().Cells;
  return piece->FindComponentImplementing<IDropCollectible>() &&
         !cell->Traits.Has<CellTraitBlockDownwardsGravity>() &&
         !cells.HasCell(cell->coord + Coord::Down, OnlyEnabledCells) &&
         cells.HasCell(cell->coord + Coord::Down, AllCells);
}

namespace {

class NormalGoalLogicBase : public IGoalData {
 public:
  NormalGoalLogicBase(GameBoard& board, const LevelGoal& goal)
      : assetGoal(goal), spawners(board.Pieces, [id = goal.PieceId](const Piece* p) {
          // The ID is copied into the predicate, which stays in use after the goal passed in may
          // be gone.
          auto* spawner = p->FindComponentImplementing<ISpawnsGoalPieces>();
          return spawner && spawner->GoalPieceId() == id;
        }) {}
  const std::string& PieceId() const override { return assetGoal.PieceId; }
  MatchColors Colors() const override { return assetGoal.Colors; }
  // Having nothing left is not enough: a spawner of this piece that still stands keeps the goal
  // open.
  bool IsGoalComplete() const override { return GoalAmountLeft() < 1 && spawners.Count() == 0; }
  bool IsMatch(std::string_view id, MatchColors colors) const override {
    // The colour has to be equal, so None in a goal is no wildcard for coloured pieces.
    return id == assetGoal.PieceId && colors == assetGoal.Colors;
  }
  bool IsMatch(const Piece* piece) const {
    return IsMatch(piece->Definition().id, ColorableState::TryGetColour(piece));
  }
  bool CellContributesTowardsActiveGoal(const Cell* cell) const override {
    if (IsGoalComplete()) return false;
    // The first matching piece in the cell is the one judged; a cell whose piece waits for a
    // region does not contribute.
    Piece* match = nullptr;
    cell->IteratePieces([&](Piece* p) {
      if (!match && IsMatch(p)) match = p;
    });
    return match && !WaitsForRegion(match, cell);
  }

  LevelGoal assetGoal;
  PieceTrackingList spawners;  // as long as one stands, more can come
};

class NormalGoalLogicFixedAmount final : public NormalGoalLogicBase, public IGoalConsumer {
 public:
  NormalGoalLogicFixedAmount(GameBoard& board, const LevelGoal& goal)
      : NormalGoalLogicBase(board, goal), amountLeft(goal.PieceGoal) {}
  std::int32_t GoalAmountLeft() const override { return amountLeft; }
  bool PieceHitForGoal(Piece* piece) override {
    // Refusing a piece once the amount is used up lets the tracker offer it to the next goal.
    if (amountLeft <= 0 || !IsMatch(piece)) return false;
    // Lowered before the events, so listeners read the new amount.
    --amountLeft;
    GoalStateChanged();
    PieceCollected(piece);
    return true;
  }
  using NormalGoalLogicBase::IsMatch;
  std::int32_t amountLeft;
};

// Counts what leaves the board.
class NormalGoalLogicClearAll final : public NormalGoalLogicBase {
 public:
  // The list calls IsMatch() while it is being filled, which works because the base with assetGoal
  // is constructed before it.
  NormalGoalLogicClearAll(GameBoard& board, const LevelGoal& goal)
      : NormalGoalLogicBase(board, goal),
        clearAllList(board.Pieces, [this](const Piece* p) { return IsMatch(p); }) {
    // Decides about the events alone: pieces with such a state are still part of the list, and so
    // of GoalAmountLeft().
    auto counts = [](Piece* p) { return !p->States.GetStateImplementing<IGoalTrackingIgnoreState>(); };
    clearAllList.Added.add([this, counts](Piece* p) {
      if (counts(p)) {
        PieceAdded(p);
        GoalStateChanged();
      }
    });
    clearAllList.Removed.add([this, counts](Piece* p) {
      if (counts(p)) {
        PieceCollected(p);
        GoalStateChanged();
      }
    });
  }
  std::int32_t GoalAmountLeft() const override { return clearAllList.Count(); }
  PieceTrackingList clearAllList;
};

// Never keeps a stage open: counts what the player gathers.
class CollectItemGoalLogic final : public IGoalData {
 public:
  CollectItemGoalLogic(GameBoard& board, const LevelGoal& goal) : assetGoal(goal) {
    board.Pieces.PieceRemoved.add([this](Piece* p) {
      if (!IsMatch(p->Definition().id, ColorableState::TryGetColour(p))) return;
      auto* item = p->GetComponent<CollectItem>();
      // A piece with a collectAmount of 3 and one without the component make 4 together.
      amount += item ? item->collectAmount : 1;
      PieceCollected(p);
    });
  }
  const std::string& PieceId() const override { return assetGoal.PieceId; }
  MatchColors Colors() const override { return assetGoal.Colors; }
  // Counts upwards here: it is what has been gathered so far, not what remains.
  std::int32_t GoalAmountLeft() const override { return amount; }
  bool IsCollectItemGoal() const override { return true; }
  bool IsGoalComplete() const override { return true; }
  bool IsMatch(std::string_view id, MatchColors colors) const override {
    return id == assetGoal.PieceId && colors == assetGoal.Colors;
  }
  bool CellContributesTowardsActiveGoal(const Cell*) const override { return false; }
  LevelGoal assetGoal;
  std::int32_t amount = 0;
};

const IGoalLogicFactory* FactoryOf(std::string_view type) {
  // Built at the first call and kept for the rest of the program, so the plain pointers returned
  // stay valid.
  static const std::vector<std::shared_ptr<IGoalLogicFactory>> factories = [] {
    std::vector<std::shared_ptr<IGoalLogicFactory>> found;
    for (const engine::TypeEntry* t : engine::types::derivedFrom<IGoalLogicFactory>())
      found.push_back(engine::types::create<IGoalLogicFactory>(*t));
    return found;
  }();
  // An empty or unknown type gives null, and the caller goes on to the other kinds of logic.
  if (!type.empty())
    for (const auto& f : factories)
      if (f->ID() == type) return f.get();
  return nullptr;
}

}  // namespace

// --- the tracker ----------------------------------------------------------------------------------------

GoalsTracker::GoalsTracker(GameBoard& gameBoard) : gameBoard_(gameBoard) {
  gameBoard.Pieces.PieceCollectedForGoal.add([this](Piece* piece) { OnPieceCollectedForGoal(piece); });
}

void GoalsTracker::LoadLevelData(const LevelData& levelData) {
  // A level without this data adds no goals.
  if (auto* goals = levelData.GetData<LevelGoals>()) SetupGoals(*goals);
}

void GoalsTracker::SetupGoals(const LevelGoals& assetGoals) {
  // Goals are appended; those from an earlier call stay.
  for (const LevelGoal& asset : assetGoals.Goals) {
    IGoalData* goal = CreateGoalDataFromDefinition(asset);
    goal->PieceCollected.add([this, goal](Piece* piece) {
      // Pieces with Health are marked once, and before the event is passed on, so listeners of the
      // tracker find the mark in place.
      if (!piece->States.HasState<PieceCollectedForGoalState>() && piece->GetComponent<Health>())
        piece->States.AddState<PieceCollectedForGoalState>();
      PieceCollected(goal, piece);
    });
    goal->PieceAdded.add([this, goal](Piece* piece) { PieceAdded(goal, piece); });
    goalData_.push_back(goal);
  }
}

IGoalData* GoalsTracker::CreateGoalDataFromDefinition(const LevelGoal& goal) {
  const PieceDefinition* definition = gameBoard_.PieceDefinitionDatabase.Get(goal.PieceId);
  // The piece's own definition comes first: a factory named by it, then a component with custom
  // logic. A factory that is unknown or makes nothing falls through to the next choice.
  if (definition) {
    auto* named = definition->GetComponent<PieceSpecificGoalLogic>();
    const IGoalLogicFactory* factory = named ? FactoryOf(named->goalLogicType) : nullptr;
    if (IGoalData* made = factory ? factory->CreateGoalDataFromDefinition(goal, gameBoard_) : nullptr)
      return made;
    if (auto* own = definition->FindComponentImplementing<IPieceComponentWithCustomGoalLogic>())
      return own->CreateLogic(gameBoard_, goal);
  }
  // Checked before IsCollectItemGoal, so a goal with both flags becomes a clear-all goal.
  if (goal.IsClearAllGoal) {
    auto* own =
        definition ? definition->FindComponentImplementing<IPieceComponentWithClearAllLogic>() : nullptr;
    return own ? own->CreateLogic(gameBoard_, goal)
               : gameBoard_.Make<NormalGoalLogicClearAll>(gameBoard_, goal);
  }
  if (goal.IsCollectItemGoal) return gameBoard_.Make<CollectItemGoalLogic>(gameBoard_, goal);
  return gameBoard_.Make<NormalGoalLogicFixedAmount>(gameBoard_, goal);
}

void GoalsTracker::OnPieceCollectedForGoal(Piece* piece) {
  // A piece counts once, for the first taker. The loop goes by index, so consumers_ may grow
  // during a call without invalidating it.
  for (std::size_t i = 0; i < consumers_.size(); ++i)
    if (consumers_[i]->PieceHitForGoal(piece)) return;
  // Tried in the order of the level. With amounts of 1 and 5 for the same piece, the first piece
  // goes to the first goal and the next to the second. Logics that are no consumers are passed
  // over.
  for (IGoalData* goal : goalData_)
    if (auto* consumer = dynamic_cast<IGoalConsumer*>(goal); consumer && consumer->PieceHitForGoal(piece))
      return;
}

bool GoalsTracker::CompletedAllGoals() const {
  if (forced_) return true;
  // Empty lists count as complete, so a board with neither trackers nor goals is finished at once.
  return std::all_of(trackers_.begin(), trackers_.end(), [](auto* t) { return t->IsGoalComplete(); }) &&
         std::all_of(goalData_.begin(), goalData_.end(), [](auto* g) { return g->IsGoalComplete(); });
}

IGoalData* GoalsTracker::FindGoalData(std::string_view pieceId, MatchColors colors) const {
  // Gives the first match, whether complete or not.
  for (IGoalData* goal : goalData_)
    if (goal->IsMatch(pieceId, colors)) return goal;
  return nullptr;
}
IGoalData* GoalsTracker::FindGoalData(const Piece* piece) const {
  return piece ? FindGoalData(piece->Definition().id, ColorableState::TryGetColour(piece)) : nullptr;
}
bool GoalsTracker::HasActiveGoal(const Piece* piece) const {
  IGoalData* goal = FindGoalData(piece);
  // False also when no goal asks for the piece, so it is not the plain opposite of
  // IsGoalReached(), which is false in that case too.
  return goal && !goal->IsGoalComplete();
}
bool GoalsTracker::IsGoalReached(std::string_view pieceId, MatchColors colors) const {
  IGoalData* goal = FindGoalData(pieceId, colors);
  return goal && goal->IsGoalComplete();
}
bool GoalsTracker::CellContributesTowardsActiveGoal(const Cell* cell) const {
  return cell && std::any_of(goalData_.begin(), goalData_.end(),
                             [cell](IGoalData* g) { return g->CellContributesTowardsActiveGoal(cell); });
}

}  // namespace DunmereGameBoard
