/*
 * Gives uncoloured pieces a colour as the board starts. Start() makes one rule per colour group,
 * gathers the pieces that have no colour yet and tries the colours of each piece's rule in turn
 * until one leaves it outside a formation. Pieces of the groups after the first are coloured
 * before those of group 0, and a group 0 piece for which nothing fits goes to BreakFormation().
 * LoadLevelData() must have found a configuration before Start(), and the assigner and the pool
 * are initialised before the first piece is coloured.
 */
#include "board/rules/ColorAssignment.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(ColorGroupEntry, JsonId{"ColorGroupEntry"})
TYPE(ColorGroup, JsonId{"ColorGroup"})
TYPE(ColorGroupCollection, JsonId{"ColorGroupCollection"})
TYPE(ColorGroupConfiguration, JsonId{"CGroupC"})
TYPE(ColorGroupState, JsonId{"RandomColorGroupState"})

namespace {

// The pointers lead into group.Entries, so they hold only while the group lives and its entries
// stay where they are.
std::vector<const ColorGroupEntry*> EntriesOf(const ColorGroup& group) {
  std::vector<const ColorGroupEntry*> entries;
  for (const ColorGroupEntry& e : group.Entries) entries.push_back(&e);
  return entries;
}

// All colours of the group, in a weighted random order.
class RandomColorGroupRule final : public IColorGroupRule {
 public:
  // The group is kept by reference and read again at each GetOrderedPool(), so it has to outlive
  // the rule.
  RandomColorGroupRule(const ColorGroup& group, IRandom& random) : group_(group), random_(random) {}
  std::vector<MatchColors> GetOrderedPool() override {
    std::vector<MatchColors> pool;
    // Draws without replacement: a picked entry leaves the list, so three entries take three
    // rounds and each is used once. Every call draws a new order.
    for (auto left = EntriesOf(group_); !left.empty();) {
      const ColorGroupEntry* picked = PickByWeight(left, random_);
      // Comparing the class first is what makes the static_cast valid. An entry without such a
      // state uses up its round and adds no colour.
      for (const auto& state : picked->PieceStates)
        if (state && state->stateClass == ColorableState::Class())
          pool.push_back(static_cast<const ColorableState&>(*state).colors);
      std::erase(left, picked);
    }
    return pool;
  }

 private:
  const ColorGroup& group_;
  IRandom& random_;
};

// One colour for the whole level.
class SameRandomColorGroupRule final : public IColorGroupRule {
 public:
  // The draw happens here and not in GetOrderedPool(), so all pieces of the group are offered the
  // same colour. An empty group leaves the pool empty, and its pieces then stay uncoloured.
  SameRandomColorGroupRule(const ColorGroup& group, IRandom& random) {
    auto entries = EntriesOf(group);
    if (entries.empty()) {
      engine::logError("A colour group of the level has no colours");
      return;
    }
    if (auto* colour = FindState<ColorableState>(PickByWeight(entries, random)->PieceStates))
      pool_ = {colour->colors};
  }
  std::vector<MatchColors> GetOrderedPool() override { return pool_; }

 private:
  std::vector<MatchColors> pool_;
};

IStateWithAssignableColour* ColourOf(const Piece* piece) {
  return piece->States.GetStateImplementing<IStateWithAssignableColour>();
}

}  // namespace

IColorGroupRule* ColorGroupRuleFactory::CreateRuleForColorGroup(const ColorGroup& group) const {
  // Both enumerators return, so the throw is reached only by a value outside the enum.
  switch (group.ColorGroupType) {
    case ColorGroupType::Random:
      return board_.Make<RandomColorGroupRule>(group, random_);
    case ColorGroupType::SameRandomColor:
      return board_.Make<SameRandomColorGroupRule>(group, random_);
  }
  throw engine::ArgumentError("colorGroupType is out of range");
}

// --- pools ----------------------------------------------------------------------------------------------

namespace {

// Adds a colour once, however many entries make it, and also skips those already in the pool. How
// often a spawner makes a colour is therefore lost here.
void AddColoursOf(const Spawner& spawner, std::vector<MatchColors>& pool) {
  for (const SpawnerEntry& entry : spawner.Entries) {
    MatchColors colour = entry.Colour();
    if (colour != MatchColors::None && std::find(pool.begin(), pool.end(), colour) == pool.end())
      pool.push_back(colour);
  }
}

}  // namespace

// With fewer than two colours there is no alternative to fall back on, so those of all spawners
// are added. A pool {A} with spawners that make A and B becomes {A, B}.
void RandomMatchColorsPool::Validate(std::vector<MatchColors>& pool) const {
  if (pool.size() >= 2) return;
  for (const Spawner& spawner : spawner_.Configuration().SpawnerCollection.All) AddColoursOf(spawner, pool);
}

void RandomMatchColorsPool::Initialize() {
  pool_.clear();
  for (const Spawner& spawner : spawner_.Configuration().SpawnerCollection.All) AddColoursOf(spawner, pool_);
}

std::vector<MatchColors> RandomMatchColorsPool::GetPool(const Piece* piece) const {
  std::vector<MatchColors> pool = pool_;
  auto* colorable = piece->GetComponent<Colorable>();
  // Such a piece draws from the spawner that affects its cell. If none does, the pool stays empty
  // at this point and Validate() fills it from all spawners.
  if (colorable && colorable->isRandomColorAffectedBySpawners && piece->GetCell()) {
    pool.clear();
    if (const Spawner* spawner = spawner_.GetSpawnerAffectingCoord(piece->GetCell()->coord))
      AddColoursOf(*spawner, pool);
  }
  Validate(pool);
  return pool;
}

// --- assigning ------------------------------------------------------------------------------------------

bool RandomColorAssigner::CanPieceTakeRandomColor(const Piece* piece) {
  // A piece without the component passes; whether it can hold a colour at all is left to
  // ColourOf().
  auto* colorable = piece->GetComponent<Colorable>();
  return !colorable || colorable->canTakeRandomColour;
}

bool RandomColorAssigner::MakesFormation(const Piece* piece) const {
  return FormationChecking::IsPiecePartOfFormation(piece, settings_.formations, *neighbours_);
}

bool RandomColorAssigner::TryAssignRandomColor(Piece* piece) {
  return CanPieceTakeRandomColor(piece) && TryAssignColorFromPool(piece, pool_.GetPool(piece));
}

// The pool is taken by value because rejected colours are struck from it. On false the piece keeps
// the last colour tried, which still makes a formation.
bool RandomColorAssigner::TryAssignColorFromPool(Piece* piece, std::vector<MatchColors> pool) {
  IStateWithAssignableColour* state = ColourOf(piece);
  if (!state) return false;
  for (;;) {
    MatchColors colour = MatchColorsUtility::RandomColor(pool, random_);
    // The colour has to be on the piece before the check, since MakesFormation() judges the piece
    // as it stands on the board.
    state->SetColors(colour);
    if (!MakesFormation(piece)) return true;
    std::erase(pool, colour);
    if (pool.empty()) return false;
  }
}

// The order decides: the first colour without a formation wins. On false the last one tried stays
// on the piece, while an empty pool leaves its colour untouched.
bool RandomColorAssigner::TryAssignColorFromOrderedPool(Piece* piece,
                                                        const std::vector<MatchColors>& orderedPool) {
  IStateWithAssignableColour* state = ColourOf(piece);
  if (!state) return false;
  for (MatchColors colour : orderedPool) {
    state->SetColors(colour);
    if (!MakesFormation(piece)) return true;
  }
  return false;
}

// --- the system -----------------------------------------------------------------------------------------

RandomMatchColorsAssignmentSystem::RandomMatchColorsAssignmentSystem(GameBoard& gameBoard,
                                                                     ISpawnerSystem& spawner,
                                                                     const ColorGroupRuleFactory& rules)
    : gameBoard_(gameBoard),
      rules_(rules),
      random_(*gameBoard.CreateRandom()),
      pool_(spawner),
      assigner_(gameBoard, random_, pool_) {}

void RandomMatchColorsAssignmentSystem::LoadLevelData(const LevelData& levelData) {
  // Only a pointer is kept, and the rules refer to the groups behind it, so the configuration has
  // to live on after this call.
  configuration_ = levelData.GetData<ColorGroupConfiguration>();
}

std::size_t RandomMatchColorsAssignmentSystem::GroupOf(const Piece* piece) const {
  auto* state = piece->States.GetState<ColorGroupState>();
  if (!state) return 0;
  // With three groups the IDs 0 to 2 are valid; 3 and -1 throw.
  if (state->GroupID < 0 ||
      static_cast<std::size_t>(state->GroupID) >= configuration_->ColorGroupCollection.All.size())
    throw engine::Error(fmt::format("No Color Group for groupID: {0}", state->GroupID));
  return static_cast<std::size_t>(state->GroupID);
}

void RandomMatchColorsAssignmentSystem::Start() {
  // Past this check group 0 exists, so rules[0] is there for the pieces that name no group.
  if (!configuration_ || configuration_->ColorGroupCollection.All.empty())
    throw engine::Error("The level has neither colours nor a CGroupC");
  assigner_.Initialize();
  pool_.Initialize();
  std::vector<IColorGroupRule*> rules;
  for (const ColorGroup& group : configuration_->ColorGroupCollection.All)
    rules.push_back(rules_.CreateRuleForColorGroup(group));

  // All pieces are gathered before the first is coloured, so the test for None sees the level as
  // it was loaded.
  std::vector<std::pair<Piece*, std::size_t>> custom, standard;
  // Also in rooms and areas that open later: without a colour all their pieces would match one another.
  gameBoard_.Cells.Iterate(AllCells, [&](Cell* cell) {
    cell->IteratePieces([&](Piece* piece) {
      IStateWithAssignableColour* colour = ColourOf(piece);
      if (!colour || colour->GetColors() != MatchColors::None ||
          !RandomColorAssigner::CanPieceTakeRandomColor(piece))
        return;
      std::size_t group = GroupOf(piece);
      (group == 0 ? standard : custom).emplace_back(piece, group);
    });
  });
  // The result is not used: a piece of these groups keeps its last colour even if that makes a
  // formation. Coming first, they are already coloured when the standard pieces are checked
  // against them.
  for (auto [piece, group] : custom)
    assigner_.TryAssignColorFromOrderedPool(piece, rules[group]->GetOrderedPool());
  for (auto [piece, group] : standard)
    if (!assigner_.TryAssignColorFromOrderedPool(piece, rules[group]->GetOrderedPool()))
      BreakFormation(piece, [this](const Piece* p) { return GroupOf(p) == 0; });
}

// No colour of its own avoids a match: it takes its left neighbour's, and that one another.
void RandomMatchColorsAssignmentSystem::BreakFormation(
    Piece* piece, const std::function<bool(const Piece*)>& canBeChanged) {
  if (!RandomColorAssigner::CanPieceTakeRandomColor(piece)) return;
  Piece* left = gameBoard_.Pieces.GetMainPieceAt(piece->GetCell()->coord + Coord::Left, AllCells);
  // Nothing changes at the left edge, beside a piece of another group, or where either piece has
  // no state to hold a colour.
  if (!left || !canBeChanged(left) || !ColourOf(left) || !ColourOf(piece)) return;
  // Has to come before the neighbour is redrawn, as it reads the colour that one has now. The
  // neighbour's new colour comes from the spawner pool and not from its group's rule.
  ColourOf(piece)->SetColors(ColourOf(left)->GetColors());
  assigner_.TryAssignRandomColor(left);
}

}  // namespace DunmereGameBoard
