/*
 * Checks what appears over the board: the percentage that decides when words are due, the words
 * themselves and the ripples in the water. The percentage is measured on hand-made goals without a
 * game, while the other tests enter a real level and change its goals, moves or water directly.
 * The game has to be stepped after a change before its words can be looked for.
 */
#include <gmock/gmock.h>

#include "boardview/core/GameObjectToggler.h"
#include "boardview/effects/VisualRippleSystem.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/Scene.h"
#include "play/stages/ProgressionEffects.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"

using namespace DunmereGameBoard;

// What shows over the board: words at certain points of a level, and ripples in the water.
namespace {

// A goal that accepts any piece and whose remaining amount the test sets directly; at 0 it is
// complete.
struct Goal final : IGoalData {
  const std::string& PieceId() const override { return id; }
  MatchColors Colors() const override { return MatchColors::None; }
  std::int32_t GoalAmountLeft() const override { return left; }
  bool IsGoalComplete() const override { return left == 0; }
  bool IsMatch(std::string_view, MatchColors) const override { return true; }
  bool CellContributesTowardsActiveGoal(const Cell*) const override { return true; }
  std::string id = "n";
  std::int32_t left = 0;
};
// Both goals are returned even when nothing is left of them. They are mutable because a const
// method has to hand out pointers that allow changes.
struct Goals final : IGameboardGoals {
  VisualGoalPiece* CreateVisualGoalPiece(const IGoalData&) override { return nullptr; }
  std::vector<IGoalData*> GetRemainingGoals() const override { return {&a, &b}; }
  std::int32_t GoalPiecesCollected() const override { return 0; }
  mutable Goal a, b;
};

TEST(ProgressionEffects, MeasureTheGoalsInPercent) {
  // The share collected, rounded to the nearest percent: 7 of 8 is 87.5 and becomes 88, 10 of 30
  // becomes 33. With nothing to collect the result is 100, not a division by zero.
  const struct {
    int all, left, progression;
  } cases[] = {{30, 15, 50}, {30, 20, 33}, {30, 29, 3}, {8, 1, 88}, {0, 0, 100}, {5, 5, 0}};
  for (const auto& c : cases) {
    Goals goals;
    // The total is split over two goals, 5 into 2 and 3, to show that their sum counts. It must be
    // set before the measurer is created, which takes it as the starting amount.
    goals.a.left = c.all / 2;
    goals.b.left = c.all - c.all / 2;
    ProgressionEffectMeasurer measurer(goals);
    int told = 0;
    measurer.ProgressionChanged.add([&] { ++told; });
    goals.a.left = 0;
    goals.b.left = c.left;
    // The new amounts are measured on this signal. It brings one notice even where nothing was
    // collected, as with 5 of 5.
    goals.b.PieceCollected(nullptr);
    EXPECT_EQ(measurer.Progression(), c.progression) << c.left << " of " << c.all;
    EXPECT_EQ(told, 1);
  }
}

class OverTheBoard : public testing::Test {
 protected:
  // Static because the game member is initialized with it before the fixture is complete. The
  // fixed seed gives the same board in each run.
  static engine::App::Options options() {
    engine::App::Options o;
    o.scene = "PlayTest";
    o.level = play::place(20);
    o.seed = 3;
    return o;
  }
  void SetUp() override {
    ASSERT_TRUE(levelscreen::enter(game));
    game.step(60);  // the pieces pop up before the attempt begins
    // Words are placed on the canvas that holds the board, not on the board itself, so the search
    // begins there.
    view = levelscreen::visuals()->object()->getAbove<engine::Canvas>()->object();
  }
  // The words of this kind that are to be seen, one after the other.
  std::string words(const std::string& name) {
    // Each text ends with a semicolon, so words shown twice would read "Halfway there!;Halfway
    // there!;". Inactive ones are passed over.
    std::string all;
    for (const Place* child : view->place()->children())
      if (child->object()->name() == name && child->object()->active())
        all += child->object()->getBelow<engine::Text>()->text() + ";";
    return all;
  }
  // Collects a share of what is still left, not of the whole: 0.4 and then 0.3 leave about 0.6 *
  // 0.7 = 0.42, which passes the halfway mark only with the second call.
  void collect(float share) {
    for (IGoalData* goal : levelscreen::board()->GetSystem<IGoalsTracker>()->CollectGoals()) {
      // Cut to a whole number: of 9 left, a share of 0.3 leaves 6.3, so 6.
      const auto left = static_cast<int>(static_cast<float>(goal->GoalAmountLeft()) * (1 - share));
      // Goes over the pieces repeatedly until the amount is reached, counting the same piece again
      // if need be, so each goal needs a matching piece on the board. The list is copied because a
      // hit may change it.
      while (goal->GoalAmountLeft() > left)
        for (Piece* piece : std::vector(levelscreen::board()->Pieces.PiecesList()))
          if (goal->GoalAmountLeft() > left &&
              goal->IsMatch(piece->Definition().id, ColorableState::TryGetColour(piece)))
            dynamic_cast<IGoalConsumer&>(*goal).PieceHitForGoal(piece);
    }
    game.step(3);
  }
  Game game{options()};
  Object* view = nullptr;
};

TEST_F(OverTheBoard, WordsComeOnceAndStayWhenTheBoardLeaves) {
  collect(0.4f);
  EXPECT_EQ(words("WordsMessage"), "");
  collect(0.3f);
  EXPECT_EQ(words("WordsMessage"), "Halfway there!;");

  auto& moves = levelscreen::board()->MovesTracker;
  // The count reaches 5 twice, but the words may come only once.
  moves.SetMoves(5);
  moves.SetMoves(4);
  moves.SetMoves(5);
  game.step(3);
  EXPECT_EQ(words("WordsMovesLeft"), "5 moves left!;");
  const Vec2 middle = levelscreen::visuals()->BoardPosToWorldPos({4, 4});
  Place* shown = view->place()->find("WordsMovesLeft");
  EXPECT_LT(engine::distance(shown->worldPosition().xy(), middle), 0.001f);

  collect(1);
  EXPECT_EQ(words("WordsStageComplete"), "Well done!;") << "another stage follows";
  // The position is compared after 30 more steps, while the finished board leaves: the words must
  // not travel with it.
  const Ref<Place> cheer = view->place()->find("WordsStageComplete");
  const Vec3 before = cheer->worldPosition();
  game.step(30);
  EXPECT_EQ(cheer->worldPosition(), before);
  // The next stage begins without words left over from the one before.
  ASSERT_TRUE(levelscreen::enter(game));
  EXPECT_EQ(words("WordsMessage") + words("WordsMovesLeft") + words("WordsStageComplete"), "");
  collect(1);
  EXPECT_EQ(words("WordsStageComplete"), "") << "the last stage";
}

// However high it is: in a room of a larger board, and below a boss.
TEST(LastMoves, AreToldJustAboveTheBoard) {
  // The two levels differ in how their boards lie on the screen, so a fixed height couldn't
  // satisfy both.
  for (const char* level : {"Level084", "Crab001"}) {
    engine::App::Options options;
    options.scene = "PlayTest";
    options.level = play::place(level);
    Game game{options};
    ASSERT_TRUE(levelscreen::enter(game));
    game.step(60);
    levelscreen::board()->MovesTracker.SetMoves(5);
    game.step(3);
    VisualBoard* board = levelscreen::visuals();
    const Place* words = board->object()->getAbove<engine::Canvas>()->place()->find("WordsMovesLeft/Words");
    ASSERT_TRUE(words);
    // Rows count from 0, so the number of rows is the position just above the top one: with 9 rows
    // the top is 8 and the words are at 9.
    const auto aboveTheTopRow = static_cast<float>(board->Board()->Cells.Rows());
    EXPECT_EQ(std::round(board->WorldPosToBoardPos(words->worldPosition().xy()).y), aboveTheTopRow) << level;
  }
}

TEST_F(OverTheBoard, RipplesRunThroughTheWaterAndDieAway) {
  VisualBoard& board = *levelscreen::visuals();
  auto& water = *board.object()->get<VisualRippleSystem>();
  auto& shown = *water.rippleWaterPlane->meshFilter;
  // Reads the simulation itself, whose grid is finer than the board's cells.
  auto height = [&](int x, int y) { return water.rippleWaterPlane->WaterSimulation()->Get(x, y); };
  EXPECT_FALSE(shown.enabled()) << "still water is not drawn";
  water.AddDrop(Vec3{board.BoardPosToWorldPos({4, 4})}, -1, 0.25f);
  EXPECT_TRUE(shown.enabled());
  // With 44 segments across, the drop in the board's middle lands on segment 22. It also presses
  // down 23 but not 24, so a height at 26 later can only come from a wave that has spread.
  EXPECT_EQ(water.rippleWaterPlane->WaterSimulation()->Segments().X, 44);
  EXPECT_EQ(height(22, 22), -1);
  EXPECT_EQ(height(23, 22), -1);
  EXPECT_EQ(height(24, 22), 0);
  game.step(10);
  EXPECT_NE(height(26, 22), 0);
  EXPECT_TRUE(game.runUntil([&] { return !shown.enabled(); }));
  EXPECT_TRUE(GameObjectTogglerRegistry::Instance().TryGetToggler("GrabPass")->Enabled());

  // Weak devices do without.
  struct LowTier final : IPerformanceTierProvider {
    PerformanceTier GetTier() const override { return PerformanceTier::Low; }
  } low;
  // Initialized again with its own root, camera and level, so that only the performance tier
  // differs.
  board.Initialize(std::make_unique<VisualBoardPool>(board.BoardRoot()), board.BoardCamera(), board.Level(),
                   low);
  // Has the ripple system take in the new tier; the drop below is then ignored.
  water.OnGameBoardChange(*board.Board(), board);
  EXPECT_FALSE(water.rippleWaterPlane->object()->active());
  water.AddDrop(Vec3{board.BoardPosToWorldPos({4, 4})}, -1, 0.25f);
  // An accepted drop would give -1. The tolerance allows for a faint rest of the earlier waves.
  EXPECT_NEAR(height(22, 22), 0, 0.01f);
}

}  // namespace
