/*
 * Chooses what a free cell receives. A level's fixed queue is matched by column or row, while each
 * listed spawn point has its own rule object that picks an entry by weight, from a list used once,
 * or in a cycle. The chosen entry becomes a piece whose creation callback counts it and gives it
 * its states. The weighted rule reads those counts, the goals and the board's pieces before it
 * allows an entry. Entries and queued pieces are held by address, so the configuration has to
 * outlive all of this and keep its lists unchanged.
 */
#include "board/rules/SpawnRules.h"

#include <fmt/format.h>

#include <algorithm>

#include "board/rules/ColorAssignment.h"
#include "board/rules/Goals.h"
#include "engine/core/Environment.h"
#include "foundation/random/Random.h"

namespace DunmereGameBoard {

TYPE(SpawnerEntry, JsonId{"SpawnSt"})
TYPE(Spawner, JsonId{"Spawner"})
TYPE(SpawnerCollection, JsonId{"SpawnerCollection"})
TYPE(SpawningConfiguration, JsonId{"SpawnC"})
TYPE(SpawningSettings)

bool SpawningSettings::CanPieceSpawnAfterGoalsComplete(std::string_view id) const {
  return std::find(canSpawnAfterGoalsComplete.begin(), canSpawnAfterGoalsComplete.end(), id) !=
         canSpawnAfterGoalsComplete.end();
}

// Counts the pieces already present, then follows the board's events, so the tracker can be made
// at any time. The handlers capture this, so the tracker has to live as long as the events can
// fire.
PieceCountTracker::PieceCountTracker(Pieces& pieces) {
  for (Piece* piece : pieces.PiecesList()) ++counts_[piece->Definition().id];
  pieces.PieceAdded.add([this](Piece* piece) { ++counts_[piece->Definition().id]; });
  pieces.PieceRemoved.add([this](Piece* piece) { --counts_[piece->Definition().id]; });
}

std::int32_t PieceCountTracker::NumberOfPiecesWithId(std::string_view pieceId) const {
  auto found = counts_.find(pieceId);
  return found == counts_.end() ? 0 : found->second;
}

namespace {

// Each piece receives its own copy, made in the region of its board, so pieces from one entry do
// not share state objects. Empty slots in the list are skipped.
void GiveStates(Piece& piece, const std::vector<std::shared_ptr<RuntimeState>>& states) {
  for (const auto& state : states)
    if (state) piece.States.OverwriteState(state->CreateCopy(piece.Board().Region));
}

}  // namespace

// --- pieces in a fixed order ----------------------------------------------------------------------------

PreDeterminedSpawns::PreDeterminedSpawns(const SpawningConfiguration& configuration, GameBoard& gameBoard,
                                         Coord spawnDirection)
    : gameBoard_(gameBoard), direction_(spawnDirection) {
  for (const PieceData& piece : configuration.PreDeterminedPieces) waiting_.push_back(&piece);
  // Sorts along the spawn direction only: with d.y > 0, rows 3, 1, 2 are served as 1, 2, 3, and
  // with d.y < 0 as 3, 2, 1. The sort is stable, so pieces with equal keys keep the order of the
  // level.
  std::stable_sort(waiting_.begin(), waiting_.end(),
                   [d = spawnDirection](const PieceData* a, const PieceData* b) {
                     if (d.y != 0) return d.y > 0 ? a->Y < b->Y : b->Y < a->Y;
                     return d.x > 0 ? a->X < b->X : b->X < a->X;
                   });
}

// Only the axis across the direction has to match: for a vertical direction, the first waiting
// piece with the cell's X is taken, whatever its Y. Null means that this line has run out, and the
// caller can ask its next rule.
Piece* PreDeterminedSpawns::TrySpawnAt(Cell* at) {
  auto next = std::find_if(waiting_.begin(), waiting_.end(), [&](const PieceData* p) {
    return direction_.y != 0 ? p->X == at->coord.x : p->Y == at->coord.y;
  });
  if (next == waiting_.end()) return nullptr;
  const PieceData& data = **next;
  // Erasing drops only the pointer; data still refers to the piece in the configuration. The piece
  // is used up here, whatever the creation below returns.
  waiting_.erase(next);
  return gameBoard_.Pieces.CreatePieceAt(data.Id, at->coord, nullptr, [&](Piece* piece) {
    GiveStates(*piece, data.States);
    // The colour is looked at after the states are given, because they may bring one. A random
    // colour is assigned only where it is still None.
    auto* colour = piece->States.GetState<ColorableState>();
    if (colour && colour->colors == MatchColors::None)
      gameBoard_.GetSystem<RandomMatchColorsAssignmentSystem>()->ColorAssigner().TryAssignRandomColor(piece);
  });
}

// --- counters -------------------------------------------------------------------------------------------

SpawnCounters::SpawnCounters(GameBoard& gameBoard, IGoalsTracker& goalsTracker)
    : goalsTracker_(goalsTracker) {
  // A player's move starts a new turn: the per-turn counts are dropped, while total_ runs on.
  gameBoard.Input.MadeMove.add([this](const SwapInputInfo&) {
    thisTurn_.clear();
    PiecesSpawnedThisTurn = 0;
  });
}

void SpawnCounters::OnSpawnedPiece(const SpawnerEntry& entry) {
  ++total_[&entry];
  ++thisTurn_[&entry];
  ++PiecesSpawnedThisTurn;
  if (goalsTracker_.CompletedAllGoals()) ++TotalSpawnedSinceCompletingGoals;
}
std::int32_t SpawnCounters::GetSpawnCount(const SpawnerEntry& entry) const {
  auto found = total_.find(&entry);
  return found == total_.end() ? 0 : found->second;
}
std::int32_t SpawnCounters::GetSpawnCountThisTurn(const SpawnerEntry& entry) const {
  auto found = thisTurn_.find(&entry);
  return found == thisTurn_.end() ? 0 : found->second;
}

// --- the kinds of spawners ------------------------------------------------------------------------------

namespace {

class RandomSpawnRule final : public ISpawnRule {
 public:
  RandomSpawnRule(const Spawner& spawner, const SpawnSurroundings& around)
      : spawner_(spawner), around_(around) {}

  // The list is built anew for each request, since caps, goals and the board change between
  // spawns. Keeping it as a member reuses its memory.
  const SpawnerEntry* GetSpawnerEntryToSpawn(const Cell* at) override {
    eligible_.clear();
    for (const SpawnerEntry& entry : spawner_.Entries)
      if (IsEligible(entry, at->coord)) eligible_.push_back(&entry);
    return PickByWeight(eligible_, around_.random);
  }

 private:
  bool IsEligible(const SpawnerEntry& entry, Coord at) {
    // An entry can be asked for on every tick; each reason is told once in a row.
    auto skip = [&](const char* reason) {
      // The exchange stores the new reason and yields the previous one, so a run of the same
      // reason is logged once. The reasons are compared as pointers, so each has to be a literal
      // from a single place.
      if (std::exchange(skipped_[&entry], reason) != reason)
        engine::logInfo(fmt::format("Skip Spawner {}{}", entry.PieceId, reason));
      return false;
    };
    const auto& disabled = entry.DisabledSpawnLocations;
    if (std::find(disabled.begin(), disabled.end(), at) != disabled.end()) return false;
    // A cap of 0 or less means no limit. With a cap of 2, the third request in a turn is refused.
    if (entry.PerMoveCap > 0 && around_.counters.GetSpawnCountThisTurn(entry) >= entry.PerMoveCap)
      return skip(" PerMoveCap is reached");
    // This counts every piece of the type on the board, whatever its colour and whichever rule
    // made it.
    if (entry.BoardCap > 0 && around_.pieceCounts.NumberOfPiecesWithId(entry.PieceId) >= entry.BoardCap)
      return skip(" BoardCap is reached");
    MatchColors colour = entry.Colour();
    if (entry.Mode == SpawnerMode::StopWhenGoalReached &&
        !around_.overrider.IgnoreStopWhenGoalReachedRules() &&
        around_.goalsTracker.IsGoalReached(entry.PieceId, colour))
      return skip(" Goal is reached");
    if (!around_.overrider.IgnoreCompletedAllGoalRules() && around_.goalsTracker.CompletedAllGoals() &&
        !around_.settings.CanPieceSpawnAfterGoalsComplete(entry.PieceId))
      return skip(" AllGoals block");
    if (entry.Mode != SpawnerMode::StopWhenEnoughOnBoard || around_.overrider.IgnoreStopWhenEnoughOnBoard())
      return true;
    IGoalData* goal = around_.goalsTracker.FindGoalData(entry.PieceId, colour);
    if (!goal) return true;
    std::int32_t onBoard = 0;
    // Counted piece by piece, because the tracker knows types but neither colours nor whether the
    // cell is enabled.
    for (Piece* piece : around_.gameBoard.Pieces.IteratePieces(OnlyEnabledCells))
      onBoard += piece->Definition().id == entry.PieceId && ColorableState::TryGetColour(piece) == colour;
    // With 5 still to collect and 4 on the board, one more may come; with 5 on the board, none.
    return onBoard < goal->GoalAmountLeft();
  }

  const Spawner& spawner_;
  // A copy, because the factory that passes it on is only a local of the constructor that builds
  // the rules.
  SpawnSurroundings around_;
  std::vector<const SpawnerEntry*> eligible_;
  std::map<const SpawnerEntry*, const char*> skipped_;  // and why, the last time
};

// Goes once through its list, then does as the first spawner of the level.
class SpawnOnceSpawnRule final : public ISpawnRule {
 public:
  SpawnOnceSpawnRule(const Spawner& spawner, ISpawnRule* first) : spawner_(spawner), afterwards_(first) {}
  // Weight is a number of repeats here, not a chance: weights 2, 0, 1 give the first entry twice,
  // skip the second and give the third once. After that each request goes to afterwards_, or
  // yields null if there is none.
  const SpawnerEntry* GetSpawnerEntryToSpawn(const Cell* at) override {
    while (left_ < 1 && next_ < spawner_.Entries.size()) left_ = spawner_.Entries[next_++].Weight;
    if (left_ < 1) return afterwards_ ? afterwards_->GetSpawnerEntryToSpawn(at) : nullptr;
    --left_;
    // next_ already points past the entry in use, hence the step back.
    return &spawner_.Entries[next_ - 1];
  }

 private:
  const Spawner& spawner_;
  ISpawnRule* afterwards_;
  std::size_t next_ = 0;
  std::int32_t left_ = 0;
};

// Its entries one after another, for ever; shuffled before each round, or only after the first.
class CycleSpawnRule final : public ISpawnRule {
 public:
  explicit CycleSpawnRule(const Spawner& spawner) : type_(spawner.SpawnerType) {
    for (const SpawnerEntry& entry : spawner.Entries) entries_.push_back(&entry);
    if (type_ == SpawnerType::ShuffleBefore) Shuffle();
  }
  const SpawnerEntry* GetSpawnerEntryToSpawn(const Cell*) override {
    if (entries_.empty()) return nullptr;
    // Taken before the step below, since a shuffle at the end of a round would put another entry
    // in this place. Weights play no part in a cycle.
    const SpawnerEntry* entry = entries_[next_];
    if (++next_ == entries_.size()) {
      next_ = 0;
      // ShuffleBefore and ShuffleAfter differ only in the first round, which the constructor
      // shuffles for ShuffleBefore alone; later rounds are shuffled for both.
      if (type_ != SpawnerType::Loop) Shuffle();
    }
    return entry;
  }

 private:
  void Shuffle() {
    QuellarModules::Random::EngineRandom random;  // not the board's: these rounds differ from play to play
    ShuffleUtility::Shuffle(entries_, random);
  }
  SpawnerType type_;
  std::vector<const SpawnerEntry*> entries_;
  std::size_t next_ = 0;
};

}  // namespace

ISpawnRule* SpawnRuleFactory::CreateSpawnRuleForSpawner(const Spawner& spawner) const {
  return Create(spawner, false);
}

ISpawnRule* SpawnRuleFactory::Create(const Spawner& spawner, bool asFallback) const {
  GameBoard& board = around_.gameBoard;
  switch (spawner.SpawnerType) {
    case SpawnerType::Random:
      return board.Make<RandomSpawnRule>(spawner, around_);
    case SpawnerType::Once:
      // The first spawner follows every once spawner; were it one itself, this would never end.
      if (asFallback) return nullptr;
      // The fallback is a fresh rule built from the first spawner, so its progress is separate
      // from the rules at that spawner's own points.
      return board.Make<SpawnOnceSpawnRule>(
          spawner, Create(around_.configuration.SpawnerCollection.All.front(), true));
    case SpawnerType::Loop:
    case SpawnerType::ShuffleBefore:
    case SpawnerType::ShuffleAfter:
      return board.Make<CycleSpawnRule>(spawner);
  }
  throw engine::ArgumentError("spawnerType is out of range");
}

TopSpawnersSpawningRules::TopSpawnersSpawningRules(GameBoard& gameBoard, IGoalsTracker& goalsTracker,
                                                   const SpawningSettings& settings,
                                                   const SpawningConfiguration& configuration,
                                                   const IStandardSpawningRulesOverrider& overrider)
    : gameBoard_(gameBoard), counters_(gameBoard.Make<SpawnCounters>(gameBoard, goalsTracker)) {
  // One set of counters, one piece tracker and one random source serve all rules made here, so
  // caps hold across spawn points.
  SpawnRuleFactory factory({gameBoard, overrider, *counters_, goalsTracker,
                            *gameBoard.Make<PieceCountTracker>(gameBoard.Pieces), settings, configuration,
                            *gameBoard.CreateRandom()});
  for (const Spawner& spawner : configuration.SpawnerCollection.All)
    for (Coord at : spawner.SpawnCoords) {
      // Made per point, not per spawner: a once spawner with 3 pieces and 2 points gives 3 at each
      // point.
      ISpawnRule* rule = factory.CreateSpawnRuleForSpawner(spawner);
      auto known = std::find_if(rules_.begin(), rules_.end(), [at](const auto& r) { return r.first == at; });
      if (known == rules_.end())
        rules_.emplace_back(at, rule);
      else
        known->second = rule;  // the last spawner to list a point serves it
    }
}

Piece* TopSpawnersSpawningRules::TrySpawnAt(Cell* at) {
  auto rule =
      std::find_if(rules_.begin(), rules_.end(), [at](const auto& r) { return r.first == at->coord; });
  // Asking moves a once or cycle rule on by one, so this should be called only when a piece is
  // really wanted. A point that no spawner lists yields null.
  const SpawnerEntry* entry = rule == rules_.end() ? nullptr : rule->second->GetSpawnerEntryToSpawn(at);
  if (!entry) return nullptr;
  return gameBoard_.Pieces.CreatePieceAt(entry->PieceId, at->coord, [&](Piece* piece) {
    counters_->OnSpawnedPiece(*entry);
    GiveStates(*piece, entry->PieceStates);
  });
}

}  // namespace DunmereGameBoard
