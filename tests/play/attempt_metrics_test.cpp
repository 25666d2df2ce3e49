/*
 * Checks the numbers kept about an attempt at a level: refused input, power pieces and their
 * combos, boosters, goals and custom data for each stage. The fixture builds an attempt from the
 * container and stands in for the booster model and, in one test, for the factory of custom
 * metrics. Entering a stage creates its board and makes it the current one; the tests then report
 * events on that board's systems by hand and read the totals from the attempt. No moves are
 * played.
 */
#include "play/stages/AttemptMetrics.h"

#include "board/powers/BoosterSystem.h"
#include "board/rules/MatchingSystem.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "play/boosters/Boosters.h"
#include "support/Game.h"
#include "support/LevelPlay.h"

using namespace DunmereGameBoard;
using BoardEngine::Coord;

namespace {

struct HealthData final : play::CustomStageMetricsData {
  std::int32_t Health = 0;
  // The text given here is the key under which the value appears in the JSON checked at the end.
  void fields(engine::Fields& f) override { f("Health", Health); }
};
// This id, and not the name of the struct, is what the JSON carries as "_type_".
TYPE(HealthData, JsonId{"HealthMetrics"})

// An attempt without a screen, by a player who has a hammer for the level and a bomb before it.
class AttemptMetrics : public testing::Test,
                       public PlayFlow::IBoosterModel,
                       public play::ICustomStageMetricsFactory {
 protected:
  // The boosters differ only in the preGame flag, which decides whether a use counts as one before
  // the level or one within it.
  struct Booster final : PlayFlow::IBoosterDefinition {
    explicit Booster(bool preGame) { data.preGame = preGame; }
    const PlayFlow::BoosterMetaData& MetaData() const override { return data; }
    std::int32_t GetAmountInInventory() const override { return 1; }
    bool HasFreeToken() const override { return false; }
    bool TrySpendFreeToken(const std::string&) override { return false; }
    bool HasUnlimited() const override { return false; }
    bool IsUnlocked() const override { return true; }
    PlayFlow::BoosterMetaData data;
  };
  const PlayFlow::BoosterDefinitionList& Boosters() const override { return boosters; }
  // Two ids are known, the bomb as a booster before the level and the single clear as one within
  // it. Any other gives null, which the metrics have to bear.
  std::shared_ptr<IBoosterDefinition> GetBoosterDefinition(const PlayFlow::InventoryItem& id) const override {
    if (id == PlayFlow::InventoryItem::BoosterBomb) return std::make_shared<Booster>(true);
    if (id == PlayFlow::InventoryItem::BoosterClearSingle) return std::make_shared<Booster>(false);
    return nullptr;
  }
  // The model is asked for amounts and consumption too, but the counts tested here do not rest on
  // them.
  std::int32_t GetAmountInInventory(const PlayFlow::InventoryItem&) const override { return 0; }
  void ConsumeBooster(const PlayFlow::InventoryItem&, std::int32_t, const std::string&) override {}
  std::unique_ptr<play::ICustomStageMetrics> CreateMetrics(play::ILevelAttempt&,
                                                           play::ILevelStage& stage) override {
    struct Metrics final : play::ICustomStageMetrics {
      std::shared_ptr<play::CustomStageMetricsData> CreateData() override {
        auto data = std::make_shared<HealthData>();
        data->Health = health;
        return data;
      }
      std::int32_t health = 0;
    };
    auto made = std::make_unique<Metrics>();
    // The value tells the stages apart: index 0 gives 1 and index 1 gives 2. It is fixed when the
    // metrics are made and copied into each data object they create.
    made->health = stage.StageInformation().CurrentStageIndex + 1;
    return made;
  }

  // The game's own configuration comes first and the fixture's booster model is bound after it.
  // Boards and runners are registered for the stage type before any stage is created, because the
  // stage factory has to find them.
  AttemptMetrics() {
    Dunmere::BootStrapping::Boot::Configure(container);
    container.Configuration.ForAll().WhenInjecting<PlayFlow::IBoosterModel>().UseObject(
        static_cast<PlayFlow::IBoosterModel*>(this));
    container.Resolve<StageTypeRegistry<IGameBoardFactory>>()->Register<CollectGoalStageType>(&boards);
    container.Resolve<StageTypeRegistry<play::ILevelStageAttemptRunnerFactory>>()
        ->Register<CollectGoalStageType>(&runners);
    // The level is a copy, so the document it comes from stays as it is.
    level = std::make_shared<BoardEngine::LevelData>(*play::document(2));
    attempt = container.Resolve<play::LevelAttemptFactory>()->CreateAttempt(level);
  }
  // The attempt gets only a plain pointer, so the stages are owned here. Earlier ones are kept as
  // well, which keeps a board returned before usable after the next stage is entered.
  GameBoard& enterStage(std::int32_t index) {
    stages.push_back(container.Resolve<play::LevelStageFactory>()->Create(*attempt, level, {index, 2}));
    attempt->SetCurrentStage(stages.back().get());
    return stages.back()->GameBoard();
  }

  Game game;
  DIContainer container;
  PlayFlow::BoosterDefinitionList boosters;
  CollectGoalGameBoardFactory boards;
  play::CollectGoalLevelStageAttemptRunnerFactory runners;
  std::shared_ptr<BoardEngine::LevelData> level;
  std::unique_ptr<play::ILevelAttempt> attempt;
  std::vector<std::unique_ptr<play::ILevelStage>> stages;
};

TEST_F(AttemptMetrics, CountWhatTheBoardRefusesAndWhatIsFired) {
  const play::ILevelAttemptMetrics& metrics = attempt->AttemptMetrics();
  // Before any stage is entered the metrics must already answer, with nothing in them.
  EXPECT_EQ(metrics.TotalGoalPiecesLeft(), 0);
  EXPECT_TRUE(metrics.GetGoalsLeft().empty());
  GameBoard& board = enterStage(0);

  // Puts a piece of known kind and colour on a cell, removing what the level had there. The colour
  // is set only if the piece can have one, so the power pieces may be put without it.
  auto put = [&](const char* id, Coord at, MatchColors colors = MatchColors::None) {
    if (Piece* there = board.Pieces.GetMainPieceAt(at, BoardEngine::OnlyEnabledCells))
      board.Pieces.Remove(there);
    Piece* piece = board.Pieces.CreatePieceAt(id, at);
    if (auto* colour = piece->States.GetState<ColorableState>()) colour->SetColors(colors);
    return piece;
  };
  // The last coordinate lies outside the board, for input that hits no piece.
  const Coord red{0, 0}, alsoRed{1, 0}, blue{2, 0}, rocket{3, 0}, magic{4, 0}, upright{5, 0}, nowhere{-1, 0};
  put("n", red, MatchColors::Red);
  put("n", alsoRed, MatchColors::Red);
  put("n", blue, MatchColors::Blue);
  Piece *h = put("h", rocket), *m = put("m", magic), *v = put("v", upright);
  // The tap on red counts as one on a normal piece, the two on the rocket as others, and the one
  // outside the board as neither.
  for (Coord at : {red, rocket, rocket, nowhere}) board.Input.InvalidTap(at);
  // In order: one swap of the same colour, two of different colours, one with a power piece, and
  // one that leads off the board and is not counted.
  for (SwapInputInfo swap :
       {SwapInputInfo{red, alsoRed}, {red, blue}, {blue, red}, {red, rocket}, {red, nowhere}})
    board.Input.InvalidSwap(swap);
  const play::IUserInputMetrics& input = metrics.UserInput();
  EXPECT_EQ(input.InvalidTapsNormalPieces(), 1);
  EXPECT_EQ(input.InvalidTapsOtherPieces(), 2);
  EXPECT_EQ(input.InvalidSwapsNormalSameColor(), 1);
  EXPECT_EQ(input.InvalidSwapsNormalDifferentColor(), 2);
  EXPECT_EQ(input.InvalidSwapsIncludingOtherPieces(), 1);

  // "v" and "h" both count as rockets, which makes 2. "s" is neither a rocket nor a bomb, but it
  // still counts in the total of pieces merged.
  for (const char* id : {"v", "h", "s"}) board.GetSystem<MatchingSystem>()->MergingIntoPowerPieceOfType(id);
  Piece* plain = board.Pieces.GetMainPieceAt(red, BoardEngine::OnlyEnabledCells);
  // The order within a pair does not matter, so the first two are the same combo. The third joins
  // two rockets. The last has a plain piece in it and is of no known type, but counts among the
  // unique ones, 3, and in the total, 4. With the three merges that makes 7.
  for (auto [from, to] : {std::pair{h, m}, {m, h}, {h, v}, {plain, h}})
    board.GetSystem<PowerComboSystem>()->ComboStarted({nullptr, ComboLogicInput{from, to, {}, {}}});
  const play::IPowerPieceMetrics& powers = metrics.PowerPieces();
  EXPECT_EQ(powers.GetPowerPiecesFromNormalMerge(PowerPieceType::Rocket), 2);
  EXPECT_EQ(powers.GetPowerPiecesFromNormalMerge(PowerPieceType::Bomb), 0);
  EXPECT_EQ(powers.GetPowerPieceCombos(PowerPieceComboType::Magic2Rocket), 2);
  EXPECT_EQ(powers.GetPowerPieceCombos(PowerPieceComboType::Rocket2Rocket), 1);
  EXPECT_EQ(powers.GetUniqueCombos(), 3) << "the unknown one too";
  EXPECT_EQ(powers.GetTotalCountOfCombos(), 4);
  EXPECT_EQ(powers.GetTotalCountOfPiecesMergedAndCombos(), 7);

  // The bomb counts once before the level and the single clear twice within it. The last two ids
  // have no definition and count nowhere.
  for (const char* id : {"BoosterBomb", "BoosterClearSingle", "BoosterClearSingle", "BoosterShuffle", "?"})
    board.GetSystem<BoosterSystem>()->InvokeBoosterPlacementFlowStarted(id);
  EXPECT_EQ(metrics.PreGameBoostersUsed(), 1);
  EXPECT_EQ(metrics.IngameBoostersUsed(), 2);
}

TEST_F(AttemptMetrics, FollowTheAttemptFromStageToStage) {
  const play::ILevelAttemptMetrics& metrics = attempt->AttemptMetrics();
  EXPECT_EQ(metrics.CustomLevelMetrics().GetMetricsAsString(), std::nullopt);
  // Registered before the first stage is entered, so both stages get custom metrics. Until then
  // there is no text at all, rather than an empty list.
  container.Resolve<StageTypeRegistry<play::ICustomStageMetricsFactory>>()->Register<CollectGoalStageType>(
      this);
  GameBoard& first = enterStage(0);
  const std::int32_t pieces = metrics.TotalGoalPieces();
  // The sums below would prove nothing on a stage without goal pieces, so the test stops here if
  // there are none.
  ASSERT_GT(pieces, 0);
  EXPECT_EQ(metrics.InitialGoals().size(), 2u);
  Piece* wanted = first.Pieces.GetMainPieceAt({0, 0}, BoardEngine::OnlyEnabledCells);
  // The piece is given the first goal's colour, so that reporting it as collected is sure to count
  // for a goal.
  wanted->States.GetState<ColorableState>()->SetColors(metrics.InitialGoals()[0].Colors());
  first.Pieces.PieceCollectedForGoal(wanted);
  EXPECT_EQ(metrics.GoalPiecesCollected(), 1);
  // One piece has been collected, yet the amounts still add up to the full number: the initial
  // goals keep what they began with.
  EXPECT_EQ(metrics.InitialGoals()[0].GoalAmountLeft() + metrics.InitialGoals()[1].GoalAmountLeft(), pieces);
  enterStage(1);
  EXPECT_EQ(metrics.GoalPiecesCollected(), 0) << "only those of the present stage count";
  // The custom data keeps both stages in the order they were entered, unlike the collected pieces,
  // which start again from 0.
  EXPECT_EQ(metrics.CustomLevelMetrics().GetMetricsAsString(),
            R"({"Data":[{"_type_":"HealthMetrics","Health":1},{"_type_":"HealthMetrics","Health":2}]})");
}

}  // namespace
