/*
 * Plays levels through simulated touches and checks what board, views and rewards make of them.
 * LevelOnScreen has the common helpers: frames are stepped until idle() holds, play() turns a move
 * into a touch, and playToTheEnd() repeats both until a result view shows. PausedLevel runs the
 * level flow itself, with a container and fibers of its own. Boards are mostly brought into the
 * wanted state directly, by taking moves away or forcing goals, and the frames that follow show
 * the effect. The last test watches memory while random touches wander between home and levels.
 */
#include <cstdio>
#include <random>
#include <set>

#include "board/areas/ScrollingBoard.h"
#include "board/battles/BattleTargets.h"
#include "board/battles/Padlocks.h"
#include "board/battles/SqueezeGameBoardAbility.h"
#include "board/kernel/AttackSystem.h"
#include "board/rules/Goals.h"
#include "boardview/blockers/VisualRock.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualPiece.h"
#include "engine/scene/Scene.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/world/map/MapCamera.h"
#include "play/flow/PlayLevelFlow.h"
#include "play/mainlevels/MainLevelRewards.h"
#include "play/stages/CollectGoals.h"
#include "play/stages/Interface.h"
#include "player/account/Account.h"
#include "player/progress/MainProgression.h"
#include "support/BareTargets.h"
#include "support/Game.h"
#include "support/HomeScreen.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"
#include "support/Memory.h"
#include "support/OneLevel.h"
#include "support/StageBoards.h"
#include "support/TextBoard.h"
#include "ui/localization/LocalizationRuntime.h"
#include "ui/views/ViewFramework.h"

using namespace DunmereGameBoard;
using engine::Vec2;

// Levels on screen, from the first touch to the result.
namespace {

class LevelOnScreen : public testing::Test {
 protected:
  static engine::App::Options options(int level) {
    engine::App::Options o;
    o.scene = "PlayTest";
    o.level = level;
    // The fixed seed lets a failing test be run again with the same random numbers.
    o.seed = 3;
    return o;
  }
  static VisualBoard* visuals() { return levelscreen::visuals(); }
  static GameBoard* board() { return levelscreen::board(); }
  // Empty while a level is played.
  static std::string result() {
    // The result is read from the views in the scene, so it appears only once such a view exists,
    // not when the last goal is met.
    auto shown = [](const char* view) { return engine::Scene::current().find(view) != nullptr; };
    return shown("LevelCompleteView") ? "Won" : shown("OutOfMovesView") ? "Out of moves" : "";
  }
  // A result counts as idle too; otherwise waiting for the next move would run into its time limit
  // once the level is over.
  static bool idle() { return !result().empty() || levelscreen::idle(); }
  // A move from a cell to itself becomes a tap, any other a drag. The board must be on screen, as
  // its view turns the cells into screen positions.
  static void play(Game& game, const SwapInputInfo& move) {
    Vec2 from = visuals()->BoardPosToScreenPos(move.From.ToVector2()),
         to = visuals()->BoardPosToScreenPos(move.To.ToVector2());
    if (move.From == move.To)
      game.tap(from);
    else
      game.drag(from, to, 2);
  }
  // The path is relative, so the tests have to run from the directory that holds build.
  static std::string levelText(const std::string& name) {
    return engine::resources::readFile("build/content/streaming/Levels/leveldatabase.assetbundle/" + name +
                                       ".level.json");
  }
  // Always the move that clears most, until the level is over.
  static std::string playToTheEnd(Game& game) {
    for (int moves = 0; moves < 200; ++moves) {
      // The message of a wait that timed out is returned as the result, so a comparison with "Won"
      // fails and shows it.
      if (auto ended = game.runUntil(idle, 1200); !ended) return ended.message();
      if (!result().empty()) return result();
      auto valid = play::validMoves(*board());
      // The maximum of an empty list can't be dereferenced. Such a round waits half a second
      // instead, and still counts towards the 200.
      if (valid.empty()) {
        game.step(30);
        continue;
      }
      play(game, std::ranges::max_element(valid, {}, &play::Move::value)->info);
      // A touch that was taken sets the board in motion at once. If it is still idle, the loop
      // would only repeat the same move.
      EXPECT_FALSE(idle()) << "the move was not taken";
    }
    return "no end after 200 moves";
  }
};

TEST_F(LevelOnScreen, IsPlayedByTouchToItsResultAndTheNextFollows) {
  Game game(options(1));
  ASSERT_TRUE(game.runUntil(idle));
  const int moves = board()->MovesTracker.CurrentMoves();
  const std::size_t pieces = board()->Pieces.PiecesList().size();
  ASSERT_EQ(playToTheEnd(game), "Won");
  // The result shows while pieces may still be falling; their number is only comparable once the
  // board has come to rest.
  ASSERT_TRUE(game.runUntil([] { return board()->Stability()->IsBoardStable(); }, 900));
  EXPECT_LT(board()->MovesTracker.CurrentMoves(), moves);
  EXPECT_EQ(board()->Pieces.PiecesList().size(), pieces);
  for (const Piece* piece : board()->Pieces.PiecesList())
    EXPECT_TRUE(visuals()->GetVisualPiece(piece)) << piece->Definition().id;

  // A Ref turns empty when its object is destroyed, so it tells when the old level is really gone.
  const engine::Ref<VisualBoard> first = visuals();
  ASSERT_TRUE(game.runUntil([&] { return !first && result().empty(); }));
  ASSERT_TRUE(levelscreen::enter(game));
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), play::document(2)->GetData<LevelBasicData>()->Moves);
}

// Loses the same level twice, once at 60 and once at 120 frames a second, and measures how long
// the player is told about it.
TEST_F(LevelOnScreen, ALostLevelIsPlayedAgain) {
  Game game(options(2));
  ASSERT_TRUE(levelscreen::enter(game));
  const int moves = board()->MovesTracker.CurrentMoves();
  std::vector<double> toldFor;  // seconds, on two displays
  for (int rate : {60, 120}) {
    const engine::Ref<VisualBoard> first = visuals();
    // The level has only just begun, so this takes exactly all its moves.
    board()->MovesTracker.AddMoves(-moves);
    ASSERT_TRUE(game.runUntil([] { return result() == "Out of moves"; }));
    toldFor.push_back(0);
    // Adds up seconds, not frames: 120 frames are 2 seconds on the first display and 1 on the
    // second. The limit of 5 keeps a view that never closes from hanging the test.
    for (; !result().empty() && toldFor.back() < 5; toldFor.back() += 1.0 / rate)
      engine::App::current().frame(1.0 / rate);
    for (const char* button :
         {"ContinueViewCollectGoal/Board/Close", "PreAttemptViewCollectGoal/Board/Play"}) {
      ASSERT_TRUE(game.runUntil([&] { return game.object(button) != nullptr; }));
      game.step(40);
      game.tap(button);
    }
    // Entering too early would find the old level, which has no moves left.
    ASSERT_TRUE(game.runUntil([&] { return !first; }));
    ASSERT_TRUE(levelscreen::enter(game));
    EXPECT_EQ(board()->MovesTracker.CurrentMoves(), moves);
  }
  // A view that counted frames would be gone in half the time on the faster display.
  EXPECT_NEAR(toldFor[1], toldFor[0], 0.1);
}

// The screen hands moves on and changes nothing else: what it recorded gives the same board without it, step
// by step.
TEST_F(LevelOnScreen, ARecordingGivesTheSameBoardWithoutAScreen) {
  for (const char* level : {"Level033", "Level089", "Battle001", "Duel001"}) {
    SCOPED_TRACE(level);
    // The board as drawn at each of its frames. It is declared before the game, whose callback
    // writes into it, so that it outlives it.
    std::map<int, std::string> seen;
    Game game(options(play::place(level)));
    game.afterFrame = [&] {
      if (board()) seen[board()->FrameCount()] = drawBoard(*board());
    };
    ASSERT_TRUE(levelscreen::enter(game));
    for (int move = 0; move < 4; ++move) {
      ASSERT_TRUE(game.runUntil([] { return idle() && !play::validMoves(*board()).empty(); }, 1200));
      const auto valid = play::validMoves(*board());
      play(game, std::ranges::max_element(valid, {}, &play::Move::value)->info);
    }
    // The consequences of the last move are compared too, so they need time to play out.
    game.step(120);

    const auto recording = LevelRecordingParser::TryParseRecording(LevelRecorder::GetCurrentRecording());
    ASSERT_TRUE(recording);
    EXPECT_EQ(recording->Steps.size(), 4u);
    MovesTracker moves(99);
    // Built from the recorded seed and level data alone, without anything of the screen.
    auto again = makeBoard(recording->Seed, *recording->LevelData, moves);
    again->LoadBoard(recording->LevelData);
    again->Start();
    LevelRecordingPlayer player(*again, recording, nullptr);
    Fiber fiber;
    fiber.Start(player.Run());
    for (; again->FrameCount() <= board()->FrameCount(); again->Tick()) {
      // The order matters: the recorded input for this frame goes in first, then the boards are
      // compared, and only then does the loop tick on. Frames that the screen never showed are
      // skipped.
      fiber.Step();
      if (seen.contains(again->FrameCount()))
        ASSERT_EQ(drawBoard(*again), seen[again->FrameCount()]) << "after " << again->FrameCount();
    }
  }
}

// The flow itself, with a pause that is asked for as soon as the attempt runs.
class PausedLevel : public LevelOnScreen, public PlayLevel::IPauseFlowRetriever {
 protected:
  struct Flow final : PlayLevel::IPauseFlow {
    explicit Flow(PausedLevel& t) : test(t) {}
    Step Run(EnumeratorResult<PlayLevel::PauseFlowResult> result) override {
      // Noted while the pause is running, since the board goes on again afterwards and the test
      // couldn't see it any more.
      test.paused = board()->GameboardPausing.IsPaused();
      // Lets a step go by before the answer, so that the pause takes some time.
      co_yield nullptr;
      result.set(test.choice);
    }
    PausedLevel& test;
  };
  PausedLevel() {
    Dunmere::BootStrapping::Boot::Configure(container);
    // Must be set before the flow factory is resolved below, so that the flow asks this fixture
    // for its pause.
    container.Configuration.ForAll().WhenInjecting<PlayLevel::IPauseFlowRetriever>().UseObject(
        static_cast<PlayLevel::IPauseFlowRetriever*>(this));
    // These three are resolved only to have them built; the results aren't needed here.
    container.Resolve<QuellarModules::Localization::ILocalizationRuntime>();
    container.Resolve<QuellarModules::CanvasViews::IInputController>();
    container.Resolve<CollectGoals::CollectGoalSystem>();
    // A copy, so that the flow works on a document of its own.
    auto document = std::make_shared<LevelData>(*play::document(1));
    flow = container.Resolve<PlayLevel::IPlayLevelFlowFactory>()->Create(
        {.Level = document, .CompletedFlow = [this] { return Complete(); }}, result);
    fibers.Run(flow->Run());
  }
  bool TryGetAndConsumeFlow(std::unique_ptr<PlayLevel::IPauseFlow>& pause) override {
    // Only the first question gets a pause. The counter goes on, and a value above 10 shows that
    // the flow kept asking after it.
    if (asked++) return false;
    pause = std::make_unique<Flow>(*this);
    return true;
  }
  Step Complete() {
    completed = true;
    co_return;
  }

  // Members are destroyed from the bottom up: the fibers go before the flow they run, the flow
  // before the result it writes to, and the game last.
  Game game;
  DIContainer container;
  EnumeratorResult<play::LevelAttemptState> result;
  std::unique_ptr<PlayLevel::IPlayLevelFlow> flow;
  FiberRunner fibers;
  PlayLevel::PauseFlowResult choice = PlayLevel::PauseFlowResult::Resume;
  int asked = 0;
  bool paused = false, completed = false;
};

TEST_F(PausedLevel, GoesOnAfterwardsAndEndsWithItsCompletion) {
  ASSERT_TRUE(game.runUntil([&] { return levelscreen::idle() && asked > 10; }));
  EXPECT_TRUE(paused);
  EXPECT_FALSE(board()->GameboardPausing.IsPaused());
  // Forces the win, as only the end of the flow matters here, not the way to it.
  board()->GetSystem<IGoalsTracker>()->ForceGoalsComplete();
  ASSERT_TRUE(game.runUntil([&] { return fibers.IsDone(); }));
  EXPECT_TRUE(completed);
  EXPECT_EQ(result.value(), play::LevelAttemptState::CompletedGoals);
  // Cleaning up is a step of its own, which the caller has to run after the result is known.
  fibers.Run(flow->CleanUp());
  game.step(2);
  EXPECT_FALSE(visuals());
}

TEST_F(PausedLevel, CanBeLeft) {
  // The flow has already been started by the constructor, but the choice is only read when the
  // pause gives its answer.
  choice = PlayLevel::PauseFlowResult::ExitLevel;
  ASSERT_TRUE(game.runUntil([&] { return levelscreen::idle() || fibers.IsDone(); }));
  ASSERT_TRUE(game.runUntil([&] { return fibers.IsDone(); }));
  EXPECT_EQ(result.value(), play::LevelAttemptState::Quitted);
  // Leaving ends the flow without its completion, and the board must not stay paused.
  EXPECT_FALSE(completed);
  EXPECT_FALSE(board()->GameboardPausing.IsPaused());
}

// A continue that was bought: the same stage goes on with the moves it was given.
TEST_F(PausedLevel, GoesOnAfterItRanOutOfMoves) {
  ASSERT_TRUE(game.runUntil([&] { return levelscreen::idle() && asked > 10; }));
  // Kept to show below that the second run goes on with this very board and doesn't build a new
  // one.
  GameBoard* stage = board();
  stage->MovesTracker.AddMoves(-stage->MovesTracker.CurrentMoves());
  ASSERT_TRUE(game.runUntil([&] { return fibers.IsDone(); }));
  EXPECT_EQ(result.value(), play::LevelAttemptState::OutOfMoves);
  // The moves come before the flow is run again; with none left it would find itself out of moves
  // once more. CleanUp isn't called in between, as the stage has to stay.
  stage->MovesTracker.AddMoves(5);
  fibers.Run(flow->Run());
  game.step(60);
  EXPECT_EQ(board(), stage);
  EXPECT_EQ(result.value(), play::LevelAttemptState::Running);
}

TEST_F(LevelOnScreen, ItsViewOutlivesAnAttemptThatFailedToStart) {
  Game game(options(1));
  ASSERT_TRUE(levelscreen::enter(game));
  auto* view = visuals()->object()->getAbove<PlayLevel::PlayLevelView>();
  // Makes a second attempt inside the view of the running one and drops it at once, as happens
  // when a start fails.
  VisualLevelAttemptFactory(visuals()->PerformanceTierProvider())
      .Create(view->object()->rect(), view->boardLocation.get(), visuals()->BoardCamera(), visuals()->Level())
      .reset();
  // The new size makes the view lay itself out again, after the attempt is gone. There is nothing
  // to compare: the test passes if the frame runs through.
  engine::App::current().resize(800, 1000);
  game.step();
}

TEST_F(LevelOnScreen, StagesFollowOneAnotherWithTheMovesThatAreLeft) {
  Game game;
  DIContainer container;
  Dunmere::BootStrapping::Boot::Configure(container);
  container.Resolve<QuellarModules::CanvasViews::IInputController>();
  container.Resolve<CollectGoals::CollectGoalSystem>();
  auto document = std::make_shared<LevelData>(*play::document(1));
  auto stages = std::make_shared<play::LevelStagesData>();
  // Level 1 gets the content of level 2 as a further stage.
  stages->Stages.push_back({std::make_shared<LevelData>(*play::document(2))});
  document->SetData(stages);
  auto* reward = container.Resolve<IMainLevelRewardModel>();
  const auto& unpaid = *container.Resolve<Dunmere::MainLevels::UnpaidLevel>();
  // The 7 is the number under which the win is booked, and which unpaid shows below.
  Dunmere::MainLevels::MainLevelAftermathController pays(
      7, *container.Resolve<Dunmere::MainLevels::UnpaidLevel>(), *reward,
      *container.Resolve<Dunmere::MainLevels::IAssetModel>());
  EnumeratorResult<play::LevelAttemptState> result;
  auto flow = container.Resolve<PlayLevel::IPlayLevelFlowFactory>()->Create(
      {.Level = document, .AftermathResponder = &pays}, result);
  FiberRunner fibers;
  fibers.Run(flow->Run());
  ASSERT_TRUE(game.runUntil(idle));
  GameBoard* first = board();
  // Two moves fewer than at the start, so that a second stage which began with its full number
  // would be noticed.
  first->MovesTracker.AddMoves(-2);
  const int left = first->MovesTracker.CurrentMoves();
  auto* bonus = first->Make<BonusRewardProviderSystem>(*first->Make<BareTargets>(*first));
  first->AddSystem(bonus)->AddReward(700);
  first->GetSystem<IGoalsTracker>()->ForceGoalsComplete();
  // Both are needed: the board may change before the flow reports that the attempt is running
  // again.
  ASSERT_TRUE(
      game.runUntil([&] { return board() != first && result.value() == play::LevelAttemptState::Running; }));
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), left);
  EXPECT_TRUE(flow->Attempt()->CurrentStage()->StageInformation().IsLastStage());
  game.step(60);
  auto* progress =
      visuals()->object()->getAbove<PlayLevel::PlayLevelView>()->object()->getBelow<StageWidget>();
  EXPECT_EQ(progress->secondCircleMask->offsetMax().x, 0) << "the second circle is whole";
  // Nothing may be booked between stages, or a player who then loses would be paid for the level.
  EXPECT_EQ(unpaid.Number(), 0) << "one stage more";
  board()->GetSystem<IGoalsTracker>()->ForceGoalsComplete();
  game.step(2);
  EXPECT_EQ(unpaid.Number(), 7) << "won at once";
  // The 700 added to the bonus of the first stage are among these 800, so they have survived the
  // change of boards.
  EXPECT_EQ(unpaid.Coins(), 800) << "with the coins of the first stage";
  ASSERT_TRUE(game.runUntil([&] { return unpaid.Coins() > 800; }));
  // The moves left over are turned into coins one after another. The tap cuts the show short but
  // may not cost any coins, which the check against 800 + left makes sure of.
  game.tap({540, 900});  // enough of the fireworks
  ASSERT_TRUE(game.runUntil([&] { return fibers.IsDone(); }));
  EXPECT_EQ(result.value(), play::LevelAttemptState::CompletedGoals);
  EXPECT_GE(unpaid.Coins(), 800 + left) << "with all moves left over";
  EXPECT_EQ(reward->Amount(), unpaid.Coins());
}

// The tide lifts the touched piece into another cell before the finger leaves it.
TEST_F(LevelOnScreen, AFingerKeepsItsPieceWhileTheBoardRises) {
  Game game(options(play::place("Level089")));
  ASSERT_TRUE(levelscreen::enter(game));
  const auto* scrolling = board()->GetSystem<ScrollingBoardSystem>();
  int swaps = 0;
  // Valid or not, a swap shows that the finger still held a piece, so both events count.
  board()->Input.MadeMove.add([&](const SwapInputInfo&) { ++swaps; });
  board()->Input.InvalidSwap.add([&](const SwapInputInfo&) { ++swaps; });
  // The first round only holds the piece and lets go, the second also drags it.
  for (const bool moves : {false, true}) {
    // Waits until the board has nearly risen by a whole cell, so that the lift comes while the
    // finger is down, within the 60 frames allowed below.
    ASSERT_TRUE(game.runUntil([&] { return idle() && scrolling->VisualOffset().y > 0.9f; }));
    const auto valid = play::validMoves(*board());
    ASSERT_FALSE(valid.empty());
    const SwapInputInfo& move = valid.front().info;
    const Vec2 from = visuals()->BoardPosToScreenPos(move.From.ToVector2()),
               to = visuals()->BoardPosToScreenPos(move.To.ToVector2());
    const Coord carried = scrolling->CarriedSoFar();
    game.press(from);
    ASSERT_TRUE(game.runUntil([&] { return scrolling->CarriedSoFar() != carried; }, 60));
    game.step(30);
    if (moves) game.move(to);
    game.step(2);
    game.release();
    game.step(30);
    // The count is never reset: 0 after the round without a drag, 1 after the one with it.
    EXPECT_EQ(swaps, moves);
  }
  EXPECT_EQ(board()->MovesTracker.CurrentMoves(), 24);
}

TEST_F(LevelOnScreen, WhoHasCollectedAllLearnsThatPiecesStandAboveTheFloats) {
  Game game(options(play::place("Level091")));
  ASSERT_TRUE(levelscreen::enter(game));
  const auto* scrolling = board()->GetSystem<ScrollingBoardSystem>();
  // The same piece is collected again and again until the goal is full, so a single match on the
  // board is enough for each goal.
  for (IGoalData* goal : board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->CollectGoals())
    for (Piece* piece : board()->Pieces.PiecesList())
      while (goal->IsMatch(piece->Definition().id, ColorableState::TryGetColour(piece)) &&
             !goal->IsGoalComplete())
        board()->Pieces.CollectForGoal(piece);
  // All goals are met and the level is still not won, which is the case the offer has to explain.
  EXPECT_FALSE(scrolling->HasClearedEnoughToWin());
  // Takes away all moves that are left, to bring up the offer to continue.
  board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves());
  const std::string offer = "ContinueViewCollectGoal/Board/";
  ASSERT_TRUE(game.runUntil([&] { return game.object(offer + "Task"); }, 1200));
  EXPECT_EQ(game.object(offer + "Task")->get<engine::Text>()->text(), "The rest must go below the floats!");
  EXPECT_FALSE(scrolling->ScrollingEnabled) << "the board waits for the answer";
  game.step(60);
  game.tap(offer + "Continue");
  EXPECT_TRUE(game.runUntil([&] { return scrolling->ScrollingEnabled; }));
}

// The board gives way under the arm, and its pieces come out shuffled.
TEST_F(LevelOnScreen, AKrakenSqueezesTheBoard) {
  std::string text = levelText("Kraken002");
  const std::size_t first = text.find(R"({"sp":)");
  // Cuts from the first stage to the start of the last. With stages at 100, 400 and 900 it removes
  // 800 characters; with only one it removes none.
  text.erase(first, text.rfind(R"({"sp":)") - first);  // its last stage alone
  // Takes the place of the level list, so the game is started with level 1. It is declared before
  // the game and outlives it.
  const ::play::OneLevel level(text.c_str());
  Game game(options(1));
  ASSERT_TRUE(game.runUntil(idle, 1200));
  SqueezeGameBoardAbilityState* ability = nullptr;
  for (const auto* target : board()->GetSystem<BattleTargetSystem>()->BattleTargetPieces())
    if (auto* found = target->States.GetState<SqueezeGameBoardAbilityState>()) ability = found;
  ASSERT_TRUE(ability);
  // One turn short of the attack: with an interval of 3 this sets 2, and the next move sets it
  // off.
  ability->CurrentTurn = *ability->AttackInterval - 1;
  std::string before;
  // Drawn at the moment the attack starts, after the move itself, so that only what the squeeze
  // does can make the difference later.
  const auto token = ability->AttackStarted.add([&] { before = drawBoard(*board()); });
  play(game, play::validMoves(*board()).front().info);
  ASSERT_TRUE(game.runUntil([&] { return !before.empty(); }));
  // The squeeze shows in the scale of the parent, not of the board root itself.
  const Place* held = visuals()->BoardRoot()->parent();
  EXPECT_TRUE(game.runUntil([&] { return held->scale().x < 0.95f; }, 120));
  // The picture is only written if PICTURES names a directory; the test doesn't depend on it.
  if (const char* to = std::getenv("PICTURES")) game.picture(std::string(to) + "/squeeze.png");
  EXPECT_TRUE(game.runUntil([&] { return idle() && held->scale().x == 1; }));
  EXPECT_NE(drawBoard(*board()), before);
}

// It says how many there are, and keeps no level open.
TEST_F(LevelOnScreen, AGoalThatOnlyCountsCountsUp) {
  std::string text = levelText("Level004");
  const std::string_view goals = R"("gl":[)";
  // Goes in right behind the opening bracket, so it becomes the first goal, which front() relies
  // on below. The comma at its end needs another goal to follow.
  text.insert(text.find(goals) + goals.size(), R"({"id":"n","ci":true,"c":4},)");
  const ::play::OneLevel level(text.c_str());
  Game game(options(1));
  ASSERT_TRUE(game.runUntil(idle, 1200));
  IGoalData& gathered = *board()->GetSystem<IGoalsTracker>()->CollectGoals().front();
  VisualGoalSlot* panel = nullptr;
  for (engine::Object* root : engine::Scene::current().roots())
    if (auto* slot = root->getBelow<VisualGoalSlot>()) panel = slot;
  ASSERT_TRUE(panel);
  EXPECT_EQ(panel->goalAmountLabel->text(), "0");
  for (int moves = 0; moves < 8; ++moves) {
    play(game, play::validMoves(*board()).front().info);
    ASSERT_TRUE(game.runUntil(idle, 1200));
    game.step(60);  // what it counts flies there
    // For this goal the amount left is what has been gathered so far, so it rises from 0 instead
    // of falling.
    EXPECT_EQ(panel->goalAmountLabel->text(), std::to_string(gathered.GoalAmountLeft()));
  }
  EXPECT_GT(gathered.GoalAmountLeft(), 0);
  // The added goal never has to be met, or the level couldn't be won.
  EXPECT_EQ(playToTheEnd(game), "Won");
}

// A piece of three layers, made of an ordinary one.
TEST_F(LevelOnScreen, ARockLosesItsLayersOneByOne) {
  Game game(options(1));
  ASSERT_TRUE(game.runUntil(idle));
  Piece* piece = board()->Pieces.GetMainPieceAt({3, 3}, OnlyEnabledCells);
  // As many hit points as layers, since each hit is to take one of them away.
  piece->States.GetState<HealthState>()->hitPoints = 3;
  VisualPiece* visual = visuals()->GetVisualPiece(piece);
  auto* rock = visual->object()->add<VisualRock>();
  rock->mode = VisualRock::Mode::Layered;
  for (int i = 0; i < 3; ++i) rock->hitStates.emplace_back(Object::create("Layer", visual->place()));
  // Called by hand, because the piece was already on screen before it was given a rock, and only
  // after the layers are in the list.
  rock->VisualPieceCreated(visual);
  auto layers = [&] {
    return std::ranges::count_if(rock->hitStates, [](auto& layer) { return layer->active(); });
  };
  EXPECT_EQ(layers(), 3);
  // No frame is stepped between hit and check: the layer has to vanish during the hit itself.
  board()->Attacking()->DirectHit({piece, 1, {}});
  EXPECT_EQ(layers(), 2);
}

// Pieces, goals and rooms of every level have their pictures and sounds.
TEST_F(LevelOnScreen, EveryLevelIsShownWithoutAComplaintLong) {
  for (int place = 1; place <= static_cast<int>(play::names().size()); ++place) {
    SCOPED_TRACE(place);
    Game game(options(place));
    levelscreen::forgoDynamicLessons();
    ASSERT_TRUE(levelscreen::enter(game));
    // Eight moves at most, and fewer if the level ends before.
    for (int moves = 0; moves < 8 && result().empty(); ++moves) {
      if (auto valid = play::validMoves(*board()); !valid.empty())
        play(game, std::ranges::max_element(valid, {}, &play::Move::value)->info);
      // Whether it came to rest in time is left open here; only the complaints in the log count.
      game.runUntil(idle, 1200);
    }
    // ADD_FAILURE doesn't stop the test, so all complaints of all levels are listed in one run.
    for (const Game::Line& line : game.log)
      if (play::isComplaint(line.type, line.text)) ADD_FAILURE() << line.text;
  }
}

// Somebody taps and swipes anywhere for hours, in a minute: in levels, battles and duels, of which one ends
// now and then, also in the middle of an attack, and at home between them.
TEST_F(HomeScreen, HoursOfRandomTouchesLeaveMemoryWhereItWasLong) {
  startAt(play::place("Level009") - 1);
  levelscreen::forgoDynamicLessons();
  ASSERT_TRUE(isHome());
  // Who has a name isn't asked for it on the way.
  auto* account = get<QuellarModules::AccountModule::IAccount>();
  Fiber naming;
  ASSERT_TRUE(game->runUntil(
      [&] {
        // Step gives false when no request is running, so the first round starts one, and each
        // that ends without a valid profile is followed by another.
        if (!naming.Step()) naming.Start(account->SetProfileInformation("Ahab", nullptr, {}));
        return account->HasValidProfile();
      },
      6000));
  naming.Terminate();  // half a request would keep all others waiting
  using levelscreen::board;
  // With a fixed seed the touches are drawn in the same order each time.
  std::mt19937 random(7);
  int won = 0;
  std::set<std::string> fought;  // the first target of each stage
  // From 0 to below - 1, so below must be greater than 0.
  auto pick = [&](int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); };
  // The least memory in use at home, in front of the town: other places need more or less.
  auto touch = [&](int minutes) {
    double least = 1e9;
    // Counted at 60 frames a second: 45 minutes are 162000 frames. The variable next counts rounds
    // downwards since a level was last ended.
    for (int frames = minutes * 3600, next = 0; frames > 0;) {
      Vec2 from{static_cast<float>(pick(1080)), static_cast<float>(pick(1850))};
      // Half of the swipes go sideways, half up or down, each 120 units long, and they may well
      // end outside the screen.
      Vec2 step = pick(2) ? Vec2{pick(2) ? 120.0f : -120.0f, 0} : Vec2{0, pick(2) ? 120.0f : -120.0f};
      // The way out of the shop is small, and the way into a level is what matters here.
      const char* door =
          pick(2) ? "ShopView/Panel/Close" : "MainView/ContentLocation/HomeTabContent/Interface/PlayLevel";
      if (pick(30) == 0 && game->object(door)) {
        from = Game::centreOf(door);
        game->tap(from);
      }
      // Three in four are swipes, the fourth is a tap.
      pick(4) ? game->drag(from, from + step, 2) : game->tap(from);
      // The log would otherwise grow over the hours and look like memory that was lost.
      game->log.clear();
      int pause = pick(30);
      game->step(pause);
      // The 5 is a flat share for the touches themselves, so the minutes are approximate.
      frames -= pause + 5;
      levelscreen::idle();  // cuts off a lesson, which would wait for the right touch
      const auto* battle = board() ? board()->GetSystem<BattleTargetSystem>() : nullptr;
      if (battle && !battle->BattleTargetPieces().empty())
        fought.insert(battle->BattleTargetPieces().front()->Definition().id);
      // Only measured with no board and a map camera, so that like is compared with like. If home
      // is never reached, the result stays at 1e9.
      if (!board() && get<Dunmere::Map::IMapCameraFactory>()->TryGetCurrentCamera())
        least = std::min(least, memoryInUse());
      // A level is ended in the 121st round at the earliest. The count also runs on at home, so a
      // level entered late may end right after it began.
      if (--next < -120 && board()) {
        next = 0;
        // Refilled each time, so that no lack of lives or boosters stops the touches.
        auto& inventory = *get<IInventoryService>();
        for (const char* item :
             {"Life", "BoosterRocket", "BoosterBomb", "BoosterMagic", "BoosterClearSingle"})
          inventory.Set(item, 5, std::nullopt);  // for an hour
        // One level in four is won, the others run out of moves.
        if (pick(4) == 0) {
          // There shall be levels all the time.
          const char* following[] = {"Level009", "Level010", "Battle001", "Duel001", "Kraken001", "Crab001"};
          // Two less, as the win forced below moves progress on by one: for place 10 it sets 8,
          // the win makes it 9, and place 10 is next.
          get<IMainProgressionModelWriter>()->SetProgress(play::place(following[pick(std::size(following))]) -
                                                          2);
          board()->GetSystem<IGoalsTracker>()->ForceGoalsComplete();
          ++won;
        } else
          board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves());
      }
    }
    return least;
  };
  touch(60);  // nearly everything is loaded once
  // The two spans are equally long and run one after the other, from left to right.
  const double before = touch(45), after = touch(45);
  std::printf("| %.1f MB at least in the second hour of touches, %.1f MB in the third\n", before, after);
  // Eight megabytes are allowed for noise; a leak in each level would add up to more over so many
  // of them.
  EXPECT_LT(after, before + 8);
  // Guards against a run that got stuck somewhere: memory would stay level then too, and prove
  // nothing.
  EXPECT_GT(won, 5) << "nothing was left to touch";
  EXPECT_GT(fought.size(), 3u);
}

}  // namespace
