/*
 * Counts what happens during a level attempt by listening to its events. Each metrics class
 * subscribes to stage changes in its constructor and on a new stage hooks onto that stage, so
 * counts for power pieces, refused input and boosters run on across stages. Goal figures are
 * different: they are taken afresh when a stage begins. Callbacks capture the metrics object
 * itself, so it must stay at its address while events can still be raised.
 */
#include "play/stages/AttemptMetrics.h"

#include <numeric>

#include "board/powers/BoosterSystem.h"
#include "board/rules/MatchingSystem.h"
#include "foundation/json/JsonSerializer.h"
#include "play/boosters/Boosters.h"

namespace play {

namespace {

// Calls back for every stage of the attempt, as it becomes the present one.
template <class F>
void onEveryStage(ILevelAttempt& attempt, F handle) {
  // The handler isn't called here for a stage that is already present, so metrics must be built
  // before the first stage is set if they are to include it.
  attempt.CurrentStageChanged.add([&attempt, handle] {
    // There may be no present stage after a change; then the handler isn't called.
    if (ILevelStage* stage = attempt.CurrentStage()) handle(*stage);
  });
}

template <class Counts>
std::int32_t countOf(const Counts& counts, typename Counts::key_type key) {
  // Uses find because operator[] would add an entry, and GetUniqueCombos relies on the map holding
  // just the types that occurred.
  auto found = counts.find(key);
  return found == counts.end() ? 0 : found->second;
}
template <class Counts>
std::int32_t sumOf(const Counts& counts) {
  return std::accumulate(counts.begin(), counts.end(), 0,
                         [](std::int32_t sum, const auto& entry) { return sum + entry.second; });
}

bool isNormal(const Piece* piece) {
  return piece->Definition().id == "n";
}

}  // namespace

// --- power pieces -----------------------------------------------------------------------------------------

PowerPieceMetrics::PowerPieceMetrics(ILevelAttempt& attempt) {
  onEveryStage(attempt, [this](ILevelStage& stage) {
    if (auto* matching = stage.GameBoard().GetSystem<MatchingSystem>())
      matching->MergingIntoPowerPieceOfType.add(
          [this](const std::string& id) { ++mergedFromNormal_[PowerPieceTypeOf(id)]; });
    if (auto* combos = stage.GameBoard().GetSystem<PowerComboSystem>())
      combos->ComboStarted.add([this](const PowerComboSystem::ComboEventInfo& info) {
        // The first combo of a type creates its entry at 0 and raises it to 1, so the map's size
        // is the number of different types seen.
        ++combos_[PowerPieceComboTypeOf(info.Input.PieceFrom->Definition().id,
                                        info.Input.PieceTo->Definition().id)];
      });
  });
}
std::int32_t PowerPieceMetrics::GetPowerPiecesFromNormalMerge(PowerPieceType type) const {
  return countOf(mergedFromNormal_, type);
}
std::int32_t PowerPieceMetrics::GetPowerPieceCombos(PowerPieceComboType type) const {
  return countOf(combos_, type);
}
std::int32_t PowerPieceMetrics::GetTotalCountOfPiecesMergedAndCombos() const {
  return sumOf(mergedFromNormal_) + sumOf(combos_);
}
std::int32_t PowerPieceMetrics::GetTotalCountOfCombos() const {
  return sumOf(combos_);
}

// --- refused input ----------------------------------------------------------------------------------------

UserInputMetrics::UserInputMetrics(ILevelAttempt& attempt) {
  onEveryStage(attempt, [this](ILevelStage& stage) {
    DunmereGameBoard::GameBoard& board = stage.GameBoard();
    auto pieceAt = [&board](Coord at) {
      return board.Pieces.GetMainPieceAt(at, BoardEngine::OnlyEnabledCells);
    };
    board.Input.InvalidTap.add([this, pieceAt](Coord at) { CountTap(pieceAt(at)); });
    board.Input.InvalidSwap.add(
        [this, pieceAt](const SwapInputInfo& info) { CountSwap(pieceAt(info.From), pieceAt(info.To)); });
  });
}
void UserInputMetrics::CountTap(const Piece* piece) {
  // A tap where no piece is found isn't counted.
  if (piece) ++(isNormal(piece) ? tapsNormal_ : tapsOther_);
}
void UserInputMetrics::CountSwap(const Piece* from, const Piece* to) {
  if (!from || !to) return;
  // Kind comes before colour: a normal piece swapped with another kind goes to swapsOther_
  // whatever the colours, and two normal pieces are then compared by colour.
  if (!isNormal(from) || !isNormal(to))
    ++swapsOther_;
  else
    ++(ColorableState::TryGetColour(from) == ColorableState::TryGetColour(to) ? swapsSameColor_
                                                                              : swapsDifferentColor_);
}

// --- metrics of single kinds of stages --------------------------------------------------------------------

CustomLevelMetrics::CustomLevelMetrics(ILevelAttempt& attempt,
                                       const StageTypeRegistry<ICustomStageMetricsFactory>& factories) {
  onEveryStage(attempt, [this, &attempt, &factories](ILevelStage& stage) {
    // Stages whose type has no registered factory are left out, so stages_ can be shorter than the
    // list of stages played.
    if (auto* factory = factories.TryGetObject(*stage.Data()))
      stages_.push_back(factory->CreateMetrics(attempt, stage));
  });
}
std::optional<std::string> CustomLevelMetrics::GetMetricsAsString() const {
  if (stages_.empty()) return std::nullopt;
  MetricsData document;
  for (const auto& stage : stages_) document.Data.push_back(stage->CreateData());
  return JsonSerializer::Encode(document);
}

// --- all of an attempt ------------------------------------------------------------------------------------

LevelAttemptMetrics::LevelAttemptMetrics(ILevelAttempt& attempt, const PlayFlow::IBoosterModel& boosters,
                                         ICustomLevelMetricsFactory& customMetrics)
    : attempt_(attempt),
      boosters_(boosters),
      powerPieces_(attempt),
      userInput_(attempt),
      custom_(customMetrics.CreateCustomMetrics(attempt)) {
  onEveryStage(attempt, [this](ILevelStage& stage) { StageChanged(stage); });
}

// With goals of 10 and 5 the total becomes 15; if 6 are left later, GoalPiecesCollected gives 9.
// Booster counts aren't reset here, since they cover the whole attempt.
void LevelAttemptMetrics::StageChanged(ILevelStage& stage) {
  initialGoals_.clear();
  totalGoalPieces_ = 0;
  for (const IGoalData* goal : stage.GameboardGoals().GetRemainingGoals()) {
    initialGoals_.emplace_back(*goal);
    totalGoalPieces_ += goal->GoalAmountLeft();
  }
  if (auto* boosters = stage.GameBoard().GetSystem<BoosterSystem>())
    boosters->BoosterPlacementFlowStarted.add([this](const IBoosterLogic* booster) {
      if (booster) CountBooster(booster->Id());
    });
}
void LevelAttemptMetrics::CountBooster(std::string_view boosterId) {
  // An id unknown to the model is counted in neither total.
  if (auto definition = boosters_.GetBoosterDefinition(std::string(boosterId)))
    ++(definition->MetaData().preGame ? preGameBoostersUsed_ : ingameBoostersUsed_);
}

std::vector<IGoalData*> LevelAttemptMetrics::GetGoalsLeft() const {
  ILevelStage* stage = attempt_.CurrentStage();
  // Without a present stage the list is empty, and TotalGoalPiecesLeft then gives 0.
  return stage ? stage->GameboardGoals().GetRemainingGoals() : std::vector<IGoalData*>{};
}
std::int32_t LevelAttemptMetrics::TotalGoalPiecesLeft() const {
  std::int32_t left = 0;
  for (const IGoalData* goal : GetGoalsLeft()) left += goal->GoalAmountLeft();
  return left;
}

}  // namespace play
