/*
 * These tests run scripted lessons on a text board and compare what they draw with a one-line
 * record. `Taught` writes the steps into a level document, mends it and hands the lesson to
 * `SwapTutorialSystem` together with a `LessonVisuals` that notes each call as text. A test then
 * alternates between `Shows`, which ticks the board and returns what is new, and input or booster
 * calls that move the lesson on. `Ends` closes most scenarios by checking that the board is the
 * player's again. The last test plays real levels over many seeds instead.
 */
#include <gmock/gmock.h>

#include "board/battles/BattleTargets.h"
#include "board/factory/BattleGameBoardFactory.h"
#include "board/levels/LevelMending.h"
#include "board/levels/LevelRecording.h"
#include "board/powers/BoosterSystem.h"
#include "board/rules/HintSystem.h"
#include "support/LessonVisuals.h"
#include "support/LevelPlay.h"
#include "support/LogCatcher.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;
using testing::HasSubstr;

namespace {

// One match with the pieces at (2,4) and (3,4), and a seeker beside it.
constexpr std::string_view oneMatch = "RRGRBsPBY\nGPYBGBGPG\nYBPGYGBYB\nGBYPBPYGP\nPYBGPYGBY\n";

// A board with a lesson: what stands in the list "steps" of its document.
struct Taught : TextBoard {
  // The base class builds its board from the options before the lesson is added to them. The
  // lesson therefore exists only in the second document made here, and reaches the board through
  // SetTutorial.
  explicit Taught(const std::string& steps, Options options = {}, bool mended = true)
      : TextBoard(oneMatch, options) {
    // The text starts with a comma because it is appended to records that may already be there.
    // Doubled braces are how fmt writes a single one.
    options.records +=
        fmt::format(R"(,"TutorialDefinition":{{"_type_":"TutorialDefinition","steps":[{}]}})", steps);
    document = Document(oneMatch, options);
    // Mending has to come before the lesson is handed over, since it changes the document from
    // which the lesson is read. With `mended` false the tutorial system gets the steps as they
    // were written.
    if (mended) MendLevel(*document, board->PieceDefinitionDatabase);
    Lessons().SetTutorial(document->GetData<TutorialDefinition>(), visuals);
  }
  SwapTutorialSystem& Lessons() { return *board->GetSystem<SwapTutorialSystem>(); }
  BoosterSystem& Boosters() { return *board->GetSystem<BoosterSystem>(); }
  bool Hints() { return board->GetSystem<IHintSystem>()->Enabled; }
  // What has been shown since the last time.
  std::string Shows(int ticks = 40) {
    // Emptied before the ticks, so an expected text holds only what these ticks brought and ""
    // means that nothing changed.
    visuals.shown.clear();
    Step(ticks);
    return visuals.shown;
  }
  // Steps until the lesson is over, at most 1200 times, so a lesson that hangs fails the test
  // instead of blocking it. Being over is not enough: input must work, hints must be on again and
  // no white list may be left behind.
  bool Ends() {
    for (int i = 0; i < 1200 && Lessons().HasActiveTutorial(); ++i) Step();
    return !Lessons().HasActiveTutorial() && board->Input.IsBoardInteractable() && Hints() &&
           board->Input.InputWhiteList().empty();
  }

  std::shared_ptr<BoardEngine::LevelData> document;
  LessonVisuals visuals;
};

// Makes the JSON of one step; `members` is raw JSON without its outer braces. For example,
// "Dialog" with "txt":"2" gives {"_type_":"TutorialStepDialog","txt":"2"}. Several steps are
// joined with commas by the caller.
std::string step(const std::string& kind, const std::string& members) {
  return fmt::format(R"({{"_type_":"TutorialStep{}",{}}})", kind, members);
}

}  // namespace

TEST(BoardLesson, ASwapEndsWithTheMoveThatItAsksFor) {
  // `foc` and `inp` are separate: only (3,4) is left out of the dark, while the hand moves between
  // both cells and the white list allows both.
  Taught board(step("Swap", R"("txt":"Swap!","foc":[{"x":3,"y":4}],"inp":[{"x":2,"y":4},{"x":3,"y":4}])"));
  EXPECT_EQ(board.Shows(), "begin hand0(2,4)(3,4) dark(3,4)[] 'Swap!'");
  EXPECT_FALSE(board.Hints());
  // Equal coordinates stand for a tap. The seeker could be tapped in ordinary play, so this shows
  // that the lesson is what forbids it.
  EXPECT_FALSE(board.board->Input.IsInputAllowed({{5, 4}, {5, 4}})) << "the seeker";
  EXPECT_FALSE(board.board->Input.IsInputAllowed({{5, 4}, {6, 4}}));
  EXPECT_EQ(board.Shows(300), "") << "it waits";
  // The top row starts RRGR, so exchanging x=2 and x=3 gives RRR at x=0 to 2, a legal move.
  ASSERT_TRUE(board.Swap({2, 4}, {3, 4}));
  EXPECT_EQ(board.Shows(), "-hand dark[] -dialog -dark");
  EXPECT_TRUE(board.Ends());
}

TEST(BoardLesson, EachStepHasItsEnd) {
  Taught tap(step("TapPiece", R"("inp":[{"x":5,"y":4}])"));
  EXPECT_EQ(tap.Shows(), "begin hand0(5,4) dark[]");
  // A tap beside the asked cell must neither end the step nor draw anything.
  tap.board->Input.HandleInput({{0, 0}, {0, 0}});
  EXPECT_EQ(tap.Shows(), "");
  tap.Tap({5, 4});
  EXPECT_TRUE(tap.Ends());

  Taught dialog(step("Dialog", R"("txt":"Look!","hl":["Moves"],"delay":0.5)") + "," +
                step("Dialog", R"("txt":"2")"));
  // With a delay of 0.5 the first 20 ticks only begin the step; the text has to come within the 30
  // after them.
  EXPECT_EQ(dialog.Shows(20), "begin");
  EXPECT_EQ(dialog.Shows(30), "dark[Moves] 'Look!'");
  EXPECT_TRUE(dialog.visuals.asksToDismiss);
  EXPECT_FALSE(dialog.board->Input.IsBoardInteractable());
  dialog.visuals.Dismiss();
  // The first dialog is taken down completely before the second begins. The second names nothing
  // to highlight, so its list is empty.
  EXPECT_EQ(dialog.Shows(60), "-hand dark[] -dialog -dark begin dark[] '2'");
  dialog.visuals.Dismiss();
  EXPECT_TRUE(dialog.Ends());

  Taught card(step("IntroducePiece", R"("h":"Crate","pid":"x")"));
  EXPECT_EQ(card.Shows(), "card Crate piece:x");
  card.visuals.Dismiss();
  EXPECT_EQ(card.Shows(), "-card");
  EXPECT_TRUE(card.Ends());

  // The board needs a goal of its own here, because the step highlights the goal by its id: "n"
  // becomes Goaln.
  Taught goals(step("Goals", R"("txt":"Collect!")"), {.goals = R"({"id":"n","pg":5,"c":1})"});
  EXPECT_EQ(goals.Shows(), "begin dark[Goaln,GoalsArea] 'Collect!'");
  EXPECT_FALSE(goals.board->Input.IsBoardInteractable());
  goals.Lessons().End();  // cut off
  EXPECT_TRUE(goals.Ends());
}

// A booster lesson advances by events of the booster system, in this order: flow started,
// placement started, booster triggered. Each takes down part of what was drawn before and may put
// up the next part.
TEST(BoardLesson, ABoosterIsLentAloneForOneUse) {
  Taught board(step("Booster", R"("bid":"BoosterClearSingle","rp":true,"txt":"Tap!","foc":[{"x":4,"y":4}],)"
                               R"("inp":[{"x":4,"y":4}])"));
  EXPECT_EQ(board.Shows(),
            "begin dark[BoosterClearSingle] 'Tap!' arrow:BoosterClearSingle press:BoosterClearSingle");
  // While the lesson runs its booster costs nothing and the others are locked; both must be undone
  // at the end, which the last lines of this half check.
  EXPECT_TRUE(board.Boosters().IsBoosterFree("BoosterClearSingle"));
  EXPECT_FALSE(board.Boosters().IsBoosterAllowed("BoosterShuffle"));
  board.Boosters().InvokeBoosterFlowStarted();
  EXPECT_EQ(board.Shows(), "-dark");
  board.Boosters().InvokeBoosterPlacementFlowStarted("BoosterClearSingle");
  EXPECT_EQ(board.Shows(), "-dialog -arrow hand1(4,4) dark(4,4)[BoosterClearSingle]");
  // The white list narrows to the target cell once placement has started.
  EXPECT_THAT(board.board->Input.InputWhiteList(), testing::ElementsAre(BoardEngine::Coord(4, 4)));
  board.Boosters().TriggerBooster("BoosterClearSingle", {4, 4});
  EXPECT_EQ(board.Shows(), "-dark -press:BoosterClearSingle");
  EXPECT_TRUE(board.Ends());
  EXPECT_FALSE(board.Boosters().IsBoosterFree("BoosterClearSingle"));
  EXPECT_TRUE(board.Boosters().IsBoosterAllowed("BoosterShuffle"));

  // This booster needs no target, so the flow goes from its start straight to the trigger, without
  // a placement phase and with a default coordinate.
  Taught whirl(step("Booster", R"("bid":"BoosterShuffle")"));
  whirl.Step(40);
  whirl.Boosters().InvokeBoosterFlowStarted();
  EXPECT_EQ(whirl.Shows(), "-dialog -arrow -dark");
  whirl.Boosters().TriggerBooster("BoosterShuffle", {});
  EXPECT_TRUE(whirl.Ends());
}

TEST(BoardLesson, MayBeCutOffAtAnyMoment) {
  // Five kinds of step are each cut off after 1, 4, 7 and so on up to 37 ticks, which makes 65
  // fresh boards. The range covers the delay, the drawing and the waiting of a step.
  for (const std::string& steps :
       {step("Swap", R"("txt":"Swap!","delay":0.2,"inp":[{"x":2,"y":4},{"x":3,"y":4}])"),
        step("Dialog", R"("txt":"Look!")"), step("Goals", R"("txt":"Collect!")"),
        step("IntroducePiece", R"("pid":"x")"), step("Booster", R"("bid":"BoosterClearSingle")")})
    for (int ticks = 1; ticks < 40; ticks += 3) {
      SCOPED_TRACE(fmt::format("{} after {}", steps, ticks));
      Taught board(steps);
      board.Step(ticks);
      board.Lessons().End();
      EXPECT_TRUE(board.Ends());
      // Checked for every kind, though only the booster step lends anything: a loan must not
      // outlive its lesson.
      EXPECT_FALSE(board.Boosters().IsBoosterFree("BoosterClearSingle"));
    }
}

// Each is told in one line, and the level is the player's.
TEST(BoardLesson, OneThatCantBeTaughtIsLeftOut) {
  // Each case pairs a step with a part of the message expected for it. The board has five rows, so
  // y=90 is outside; exchanging P and Y at (0,0) and (1,0) lines up no three; and the last case
  // runs on a board without battles.
  const std::pair<std::string, std::string> cases[] = {
      {step("Swap", R"("inp":[{"x":3,"y":4},{"x":3,"y":90}])"), "beside the board"},
      {step("Swap", R"("inp":[{"x":0,"y":0},{"x":1,"y":0}])"), "allow no move"},
      {step("TapPiece", R"("inp":[{"x":0,"y":0}])"), "allow no move"},
      {step("Booster", R"("bid":"Kraken")"), "requires a booster be selected"},
      {step("BattleAttacker", R"("pieceId":"smalljelly")"), "needs BattleTargetSystem"},
  };
  for (const auto& [steps, told] : cases) {
    SCOPED_TRACE(steps);
    // Has to exist before the board, because mending and SetTutorial already run in the
    // constructor of `Taught`.
    LogCatcher log;
    Taught board(steps);
    EXPECT_TRUE(board.Ends());
    // Errors and warnings are added up, so a step that is reported by both the mending and the
    // tutorial system would fail here.
    EXPECT_EQ(log.count(engine::LogType::Error) + log.count(engine::LogType::Warning), 1);
    EXPECT_TRUE(log.has(told));
    EXPECT_TRUE(board.Swap({2, 4}, {3, 4}));
  }
  // Left unmended, so the tutorial system itself meets the far coordinate. The distance from 3 to
  // -2147483647 is 2147483650, which is more than a 32-bit int holds.
  Taught farAway(step("Swap", R"("inp":[{"x":3,"y":4},{"x":-2147483647,"y":4}])"), {}, false);
  EXPECT_TRUE(farAway.Ends());
}

TEST(BoardLesson, AnAttackerIsPointedOutOneMoveBeforeItStrikes) {
  Battles::BattleGameBoardFactory battles;
  TextBoard::Options options{
      .spawner = true,
      .records = R"(,"Battle":{"_type_":"Battle","stages":[{"sp":[{"x":3,"y":1,"id":"smalljelly"}]}]})",
      .factory = &battles};
  // In the first run the attacker lives and the lesson appears after the third move. In the second
  // it dies after two moves, and the lesson has to end without having shown anything.
  for (bool survives : {true, false}) {
    Taught board(step("BattleAttacker", R"("pieceId":"smalljelly","txt":"Mind!")"), options);
    EXPECT_EQ(board.Shows(), "clear");
    // A lesson that is still waiting for its moment leaves the player's hints alone.
    EXPECT_TRUE(board.Hints());
    for (int move = 1; move <= 3; ++move) {  // it strikes every fourth
      ASSERT_TRUE(board.Lessons().HasActiveTutorial());
      ASSERT_EQ(board.Shows(), "");
      if (!survives && move == 3)
        board.board->GetSystem<BattleTargetSystem>()->BattleTargetPieces()[0]->Die();
      // Looked up anew in each round, because the move before has changed the board.
      const auto moves = play::validMoves(*board.board);
      ASSERT_FALSE(moves.empty());
      if (survives || move < 3) board.board->Input.HandleInput(moves[0].info);
      // The third move is left running, so what the lesson draws falls into the ticks that
      // Shows(600) records.
      if (move < 3) ASSERT_TRUE(board.Settle());
    }
    if (survives) {
      EXPECT_EQ(board.Shows(600), "begin dark[smalljelly] 'Mind!'");
      board.visuals.Dismiss();
      EXPECT_EQ(board.Shows(), "clear dark[]");
    }
    EXPECT_TRUE(board.Ends());
  }
}

// With every seed the first move makes the piece that the lesson tells of.
TEST(BoardLesson, OfEachLevelMakesWhatItPromises) {
  // `makes` is a set of one-letter piece ids: "vh" is fulfilled by a v or by an h.
  const struct {
    int level;
    const char* makes;  // one of these
  } cases[] = {{3, "vh"}, {5, "b"}, {6, "s"}, {8, "m"}};
  engine::Environment quiet;
  quiet.log = [](auto, auto, auto) {};
  for (const auto& [number, makes] : cases) {
    const auto document = play::document(number);
    for (int seed = 1; seed <= 200; ++seed) {
      SCOPED_TRACE(fmt::format("level {}, seed {}", number, seed));
      // Makes `quiet` the current environment for this round. That is why `tick` counts up the
      // frame number of `quiet` before each board tick.
      engine::Environment::Use use(quiet);
      MovesTracker moves(20);
      auto board = CollectGoalGameBoardFactory().CreateGameBoard(seed, *document, moves);
      board->LoadBoard(document);
      board->Start();
      LessonVisuals visuals;
      auto& lessons = *board->GetSystem<SwapTutorialSystem>();
      auto& boosters = *board->GetSystem<BoosterSystem>();
      lessons.SetTutorial(document->GetData<TutorialDefinition>(), visuals);
      auto tick = [&] {
        ++quiet.frameNumber;
        board->Tick();
      };
      // Searches the whole board for a piece whose id occurs in `makes`.
      auto made = [&] {
        return std::ranges::any_of(board->Pieces.PiecesList(), [&](const Piece* piece) {
          return std::string_view(makes).find(piece->Definition().id) != std::string_view::npos;
        });
      };
      // The white list is the sign that the lesson now asks for something. If none comes within
      // 120 ticks, the assertion below fails.
      for (int i = 0; i < 120 && board->Input.InputWhiteList().empty(); ++i) tick();
      const std::vector<Coord> asked = board->Input.InputWhiteList();
      // The promised piece must not be there beforehand, or finding it later would prove nothing.
      ASSERT_FALSE(asked.empty() || made());
      for (int i = 0; i < 30; ++i) tick();
      // One asked cell means a booster lesson, which is led through its three events; two cells
      // mean a swap.
      if (asked.size() == 1) {
        boosters.InvokeBoosterFlowStarted();
        tick();
        boosters.InvokeBoosterPlacementFlowStarted("BoosterClearSingle");
        tick();
        tick();
        boosters.TriggerBooster("BoosterClearSingle", asked[0]);
      } else {
        ASSERT_TRUE(board->Input.IsInputAllowed({asked[0], asked[1]}));
        ASSERT_TRUE(TryMakeMove(*board, {asked[0], asked[1]}));
      }
      // Looks after every tick and stops at the first find, since a piece could be used up again
      // by a later cascade.
      for (int i = 0; i < 300 && !made(); ++i) tick();
      ASSERT_TRUE(made()) << drawBoard(*board);
    }
  }
}
