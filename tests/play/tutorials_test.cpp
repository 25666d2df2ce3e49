/*
 * Plays the lessons of a new player with taps and drags and checks when one appears, what it lets
 * through and how it goes away. For lessons on the board, open leads from the home screen into a
 * level, teaches waits for the box to speak, the test makes a move or a tap, and ends waits until
 * the lesson views are gone and the board is idle. The later tests do the same for lessons laid
 * over the home screen and the view before a level, and look at how lit pieces share depth with
 * the scene.
 */
#include <gmock/gmock.h>

#include "board/powers/BoosterSystem.h"
#include "board/rules/HintSystem.h"
#include "board/tutorials/Tutorials.h"
#include "engine/scene/Scene.h"
#include "foundation/sound/SoundWhenShown.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/world/customisation/Customization.h"
#include "play/boosters/BoosterPanel.h"
#include "play/flow/PauseLevel.h"
#include "play/mainlevels/MainLevels.h"
#include "play/tutorials/DynamicTutorials.h"
#include "support/HomeScreen.h"
#include "support/LevelPlay.h"
#include "ui/localization/L.h"

namespace {

using BoardEngine::Coord;
using BoardEngine::OnlyEnabledCells;
using levelscreen::board;

// A new player's first levels.
class Lessons : public HomeScreen {
 protected:
  // Progress counts the levels won, so open(2) plays the third level, and a level's place minus 1
  // opens that very level. The way leads through the home screen, which the tests here expect for
  // a progress above 0.
  void open(std::int32_t progress) {
    startAt(progress);
    ASSERT_TRUE(isHome());
    game->step(30);
    game->tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
    ASSERT_TRUE(game->runUntil([this] { return game->object("PreAttemptViewCollectGoal/Board/Play"); }));
    game->step(40);
    game->tap("PreAttemptViewCollectGoal/Board/Play");
    ASSERT_TRUE(game->runUntil([] { return board() != nullptr; }, 1200));
  }
  // Waits for the box to say anything at all, then gives it 45 frames to settle before a picture
  // or a tap. The result is handed back, so a failure is reported at the line of the test that
  // asked.
  testing::AssertionResult teaches() {
    auto shown = game->runUntil([this] { return spoken() != ""; }, 1200);
    game->step(45);
    return shown;
  }
  // For a lesson that follows another: the old text may still stand in the box, and the form
  // without a text would be content with it at once.
  testing::AssertionResult teaches(const char* text) {
    auto shown = game->runUntil([&] { return says(text); }, 1200);
    game->step(45);
    return shown;
  }
  // The views being gone isn't enough, since pieces may still be falling; the board has to be idle
  // in the same frame.
  testing::AssertionResult ends() {
    return game->runUntil(
        [this] {
          return !game->object("TutorialView") && !game->object("TutorialIntroducePieceView") &&
                 levelscreen::idle();
        },
        1200);
  }
  // The sentence is the key of the localization table, so the comparison is with what the table
  // gives for it and not with the sentence itself.
  bool says(const char* text) { return spoken() == L::Get(text); }
  // A box that is missing or not active counts as silent. Without the second check, text left in a
  // hidden box would pass for a lesson.
  std::string spoken() {
    auto* box = game->object("TutorialView/DialogArea/Box");
    return box && box->activeInScene() ? box->getBelow<engine::Text>()->text() : "";
  }
  // Makes the gesture and nothing more. Whether the board took it as a move shows in moves().
  void swap(Coord a, Coord b) {
    game->drag(at(a), at(b));
    game->step(2);
  }
  std::string pieceAt(Coord cell) {
    const auto* piece = board()->Pieces.GetMainPieceAt(cell, OnlyEnabledCells);
    return piece ? piece->Definition().id : "";
  }
  // Gives the cell of the first piece with this id, or nothing if there is none on the enabled
  // cells.
  std::optional<Coord> find(const std::string& id) {
    for (auto* piece : board()->Pieces.IteratePieces(OnlyEnabledCells))
      if (piece->Definition().id == id) return piece->GetCell()->coord;
    return {};
  }
  // The booster buttons stand in the world that the board camera sees, so the place has to be
  // turned into pixels before it can be tapped. Menus of the interface are tapped by path instead.
  void tapHammer() {
    auto* panel = game->object("PlayLevelView")->getBelow<PlayFlow::InGameBoosterPanel>(true);
    const engine::Vec3 button = panel->GetButton("BoosterClearSingle")->worldPosition();
    game->tap(levelscreen::visuals()->BoardCamera()->worldToScreen(button).xy());
  }
  int moves() { return board()->MovesTracker.CurrentMoves(); }
};

TEST_F(Lessons, ARocketIsMadeAndThenTapped) {
  int rings = 0;
  engine::ScopedToken ring = DunmereGameBoard::SoundWhenShown::Appeared.add(
      [&](const auto& sound) { rings += sound.EffectName() == "lesson"; });
  open(2);
  ASSERT_TRUE(teaches());
  EXPECT_EQ(rings, 1);
  EXPECT_TRUE(says("Four in a row make a rocket."));
  picture("rocket");
  const int before = moves();
  // Two other swaps and the pause button are tried while the lesson stands. The unchanged move
  // count shows that no swap was taken, and the text still there shows that the lesson wasn't
  // driven away.
  swap({1, 1}, {1, 2});  // nothing but what it asks for
  swap({0, 5}, {1, 5});
  auto* pause = game->object("PlayLevelView")->getBelow<DunmereGameBoard::PlayLevel::PauseMenuButton>();
  ASSERT_TRUE(pause);
  game->tap(levelscreen::visuals()->BoardCamera()->worldToScreen(pause->place()->worldPosition()).xy());
  game->step(30);
  EXPECT_EQ(moves(), before);
  EXPECT_NE(spoken(), "");

  swap({4, 5}, {4, 4});
  EXPECT_TRUE(game->runUntil([&] { return moves() == before - 1; }, 60));
  const char* tapIt = "Tap the rocket: it clears its whole line.";
  ASSERT_TRUE(teaches(tapIt));
  picture("rocket-tap");
  // The rocket may have come out either way, so both ids are tried.
  const auto rocket = find("v") ? find("v") : find("h");
  ASSERT_TRUE(rocket);
  game->tap(at(*rocket));
  // The tap on the rocket costs a move as the swap did, which makes two less than at the start.
  EXPECT_TRUE(game->runUntil([&] { return moves() == before - 2; }, 60));
  EXPECT_TRUE(game->runUntil([&] { return !says(tapIt); }, 600));
}

TEST_F(Lessons, OneThatIsDueWaitsForThePauseMenu) {
  open(6);
  game->step(30);
  // The menu opens before the lesson has come. It must stay silent for the 120 frames under the
  // menu and appear after Resume, with the board itself running again.
  game->tap("PlayLevelView/Interface/CollectGoalUI/Pause");
  game->step(120);
  EXPECT_EQ(spoken(), "");
  game->tap("PauseLevelView/Board/Buttons/Resume");
  EXPECT_TRUE(teaches());
  EXPECT_FALSE(board()->GameboardPausing.IsPaused());
}

TEST_F(Lessons, TheGameMayBeClosedInTheMiddleOfOne) {
  // With 0 the game isn't expected to show the home screen, so no level is started by hand there.
  // The last value is the progress at which Level021 comes next.
  for (int progress : {0, 2, 5, play::place("Level021") - 1}) {
    SCOPED_TRACE(progress);
    startAt(progress);
    if (progress > 0) {
      ASSERT_TRUE(isHome());
      get<IMainLevelStarter>()->TryStartLevel();
    }
    ASSERT_TRUE(game->runUntil(
        [this] {
          // The tap is made inside the condition, because the view before the level comes at no
          // fixed frame and may not come at all.
          if (game->object("PreAttemptViewCollectGoal/Board/Play"))
            game->tap("PreAttemptViewCollectGoal/Board/Play");
          return game->object("TutorialView") || game->object("TutorialIntroducePieceView");
        },
        2400));
    // Twenty frames in, the lesson is under way when the game is torn down; the test then passes
    // if that and the next start go through.
    game->step(20);
    game.reset();
  }
  engine::App::Options options;  // straight into the level: the card goes before its lesson
  options.scene = "PlayTest";
  // This takes the place of the level itself, without the minus 1 that progress needs.
  options.level = play::place("Level021");
  options.seconds = 1;
  // The last round has already ended the fixture's game, so App::current() below means this one.
  Game level(options);
  EXPECT_TRUE(level.runUntil([&] { return level.object("TutorialIntroducePieceView"); }, 1200));
  EXPECT_EQ(engine::App::current().run(), 0);
}

TEST_F(Lessons, OneThatIsCutOffLeavesNoDarkness) {
  // Draws one picture and reads the counter right after it, because last holds the figures of the
  // latest drawing.
  auto drawCalls = [] {
    engine::Drawing::pixels(540, 960);
    return engine::Drawing::last.drawCalls;
  };
  open(2);
  ASSERT_TRUE(teaches());
  EXPECT_TRUE(engine::MaskPass::running);
  const int during = drawCalls();
  ASSERT_TRUE(game->runUntil([] { return levelscreen::idle(); }));  // cuts it off
  EXPECT_FALSE(engine::MaskPass::running);
  // The right side draws again now that the lesson is gone. The lesson may have cost at most eight
  // calls more: with 40 for the bare board, up to 48 would pass.
  EXPECT_LE(during, drawCalls() + 8);
}

// The hand shows a move again some time after a touch.
TEST_F(Lessons, TheBoardMayGoBeforeTheHand) {
  open(2);
  ASSERT_TRUE(teaches());
  // The touch starts the wait after which the hand would show the move again. The board's visuals
  // are destroyed meanwhile, and 120 frames give the hand time to reach for them.
  game->tap({10, 900});
  engine::destroy(levelscreen::visuals()->object());
  game->step(120);
  EXPECT_TRUE(game->object("TutorialView"));
}

TEST_F(Lessons, GoalsAndMovesAreShown) {
  open(1);
  ASSERT_TRUE(teaches());
  picture("goals");
  game->tap({500, 900});
  ASSERT_TRUE(teaches("Every swap costs a move."));
  picture("moves");
  game->tap({500, 900});
  ASSERT_TRUE(ends());
}

TEST_F(Lessons, AHammerIsLentForOneBlow) {
  open(5);
  DunmereGameBoard::DynamicTutorialsPersistence seen;  // whatever the blow lets fall together
  // Lessons marked as seen stay away, so the next one to speak can be the propeller's.
  for (const char* other : {"combo", "rocket-v", "rocket-h", "bomb"}) seen.MarkAsSeen(other);
  ASSERT_TRUE(teaches());
  picture("hammer");
  auto* panel = game->object("PlayLevelView")->getBelow<PlayFlow::InGameBoosterPanel>(true);
  const engine::Vec3 button = panel->GetButton("BoosterClearSingle")->worldPosition();
  game->tap(levelscreen::visuals()->BoardCamera()->worldToScreen(button).xy());
  game->step(60);
  picture("hammer-place");
  game->tap(at({4, 4}));
  // Waits for the moment when the blow has emptied the cell, so that the new piece can be put
  // there before another falls in.
  ASSERT_TRUE(game->runUntil([this] { return pieceAt({4, 4}).empty(); }, 900));
  board()->Pieces.CreatePieceAt("s", {4, 4});
  ASSERT_TRUE(teaches("Four in a square make a propeller. Tap it: it flies where you need it."));
  picture("propeller");
  // Looked up again, since the piece may have fallen from where it was put.
  game->tap(at(*find("s")));
  ASSERT_TRUE(ends());
}

TEST_F(Lessons, BoostersWaitWhileAMoveIsAskedFor) {
  open(7);
  const char* wheel = "Five in a row make a colour wheel.";
  ASSERT_TRUE(teaches(wheel));
  bool taken = false;
  board()->GetSystem<DunmereGameBoard::BoosterSystem>()->BoosterFlowStarted.add([&] { taken = true; });
  // With hammers in stock, a press that does nothing can't be explained by having none.
  get<IInventoryService>()->Set("BoosterClearSingle", 2, "");
  tapHammer();
  game->step(60);
  EXPECT_FALSE(taken);
  EXPECT_TRUE(says(wheel));
  ASSERT_TRUE(game->runUntil([] { return levelscreen::idle(); }));  // cuts it off
  // The same tap works once the lesson is gone, which shows that the first was held back by the
  // lesson and hadn't missed the button.
  tapHammer();
  game->step(60);
  EXPECT_TRUE(taken);
}

TEST_F(Lessons, ANewPieceIntroducesItself) {
  open(play::place("Level021") - 1);  // the first crate
  ASSERT_TRUE(game->runUntil([this] { return game->object("TutorialIntroducePieceView"); }, 1200));
  game->step(60);
  picture("card");
  game->tap({500, 1800});
  ASSERT_TRUE(ends());
}

// --- on screens -------------------------------------------------------------------------------------------

TEST_F(Lessons, TheFirstTaskIsPutBeforeThePlayer) {
  startAt(1, false);
  ASSERT_TRUE(game->runUntil([this] { return game->object("TutorialOverlayView"); }, 1200));
  game->step(45);
  picture("first-task");
  // These lead to a level, to another tab and to the shop. While the overlay stands, none of them
  // may open anything, and later even Close must not lead out of the task view.
  for (const char* other :
       {"ContentLocation/HomeTabContent/Interface/PlayLevel", "TabBar/Buttons/ShopTabButton", "Coins/Plus"}) {
    game->tap(std::string("MainView/") + other);
    game->step(30);
  }
  EXPECT_TRUE(game->object("MainView/ContentLocation/HomeTabContent"));
  EXPECT_FALSE(game->object("PreAttemptViewCollectGoal") || game->object("ShopView"));
  game->tap("MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton");
  ASSERT_TRUE(game->runUntil([this] { return game->object("ChooseTaskView"); }));
  game->step(60);
  picture("first-task-choice");
  game->tap("ChooseTaskView/Panel/Close");
  game->step(30);
  ASSERT_TRUE(game->object("ChooseTaskView"));
  game->tap("ChooseTaskView/Panel/Tasks/0");
  auto* town = get<QuellarModules::RemodraCustomization::ICustomizationModel>();
  EXPECT_TRUE(game->runUntil([&] { return town->TryGetVariation("lamp") == "lit"; }, 1200));
  // After a restart the lesson has to count as done and must not come a second time.
  restart();
  ASSERT_TRUE(isHome());
  game->step(30);
  EXPECT_FALSE(game->object("TutorialOverlayView"));
}

TEST_F(Lessons, TheFirstBoostersAreFree) {
  startAt(2, false);
  ASSERT_TRUE(isHome());
  // Progress moves on while the home screen is open, so the lesson must notice it without a
  // restart.
  get<IMainProgressionModelWriter>()->SetProgress(3);
  game->step(30);
  const std::string board = "PreAttemptViewCollectGoal/Board";
  game->tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
  ASSERT_TRUE(game->runUntil([this] { return game->object("TutorialOverlayView"); }));
  game->step(60);
  picture("first-boosters");
  // Neither way out may work before a booster has been chosen, so the view has to be there still.
  game->tap(board + "/Close");
  game->tap(board + "/Play");
  game->step(40);
  ASSERT_TRUE(game->object(board));
  game->tap(board + "/Boosters");  // the one in the middle
  ASSERT_TRUE(game->runUntil([this] { return !game->object("TutorialOverlayView"); }));
  game->step(5);
  picture("first-boosters-chosen");
  game->tap(board + "/Play");
  EXPECT_TRUE(teaches("Tap the bomb: it clears all around it.")) << "it came along";
}

TEST_F(Lessons, OneThatFailsLeavesEverythingPressable) {
  auto* lesson = engine::resources::load<QuellarModules::ViewTutorials::TutorialDefinition>(
      "ViewTutorials/Definitions/FirstBoosters");
  // The first step now asks for content under a name meant to match nothing. The definition is a
  // shared resource that outlives this game, so the old name is kept and put back at the end for
  // the tests that follow.
  const std::string content = std::exchange(lesson->steps.front().tutorialStepContentName, "nobody");
  startAt(3, false);
  ASSERT_TRUE(isHome());
  game->step(30);
  game->tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
  ASSERT_TRUE(game->runUntil([this] { return game->object("PreAttemptViewCollectGoal"); }));
  game->step(40);
  EXPECT_FALSE(game->object("TutorialOverlayView"));
  game->tap("PreAttemptViewCollectGoal/Board/Close");
  EXPECT_TRUE(game->runUntil([this] { return !game->object("PreAttemptViewCollectGoal"); }));
  lesson->steps.front().tutorialStepContentName = content;
}

TEST_F(Lessons, ALitPieceMayKeepTheDepthOfTheScene) {
  using namespace DunmereGameBoard::Tutorials;
  struct Lit final : ITutorialHighlightElementVisualPiece {
    bool Visible() const override { return visible; }
    bool PreserveDepth() const override { return true; }
    // The value changes before the signal, because a listener asks Visible() when it hears it.
    void show(bool on) {
      visible = on;
      VisibleChanged();
    }
    bool visible = false;
  } piece;
  startAt(12);
  ASSERT_TRUE(isHome());
  auto* cameras = get<QuellarModules::ViewFramework::IBaseViewCameraCollection>();
  TutorialHighlightElementVisualPieceController pieces(*cameras);
  pieces.InitializeComponent(&piece);
  ASSERT_TRUE(cameras->TopCamera());
  // Held by reference, so each check below sees the stack as it is at that moment, including
  // cameras that views add later.
  const auto& stack = cameras->TopCamera()->Camera()->stack;
  ASSERT_FALSE(stack.empty());
  // A camera that clears depth draws over the scene without regard to what stands in front.
  // Keeping the depth lets the lit piece be hidden by nearer things.
  EXPECT_TRUE(stack.front().clearsDepth);
  piece.show(true);
  EXPECT_FALSE(stack.front().clearsDepth);
  const std::size_t views = stack.size();
  game->step(30);
  game->tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
  // Waits until the new view's camera has joined the stack, as that is the moment when the setting
  // could be lost.
  ASSERT_TRUE(game->runUntil([&] { return stack.size() > views; }));
  EXPECT_FALSE(stack.front().clearsDepth);  // also when another view has come
  piece.show(false);
  EXPECT_TRUE(stack.front().clearsDepth);
  // The controller has to let go of the piece while both still exist.
  pieces.TeardownComponent(&piece);
}

}  // namespace
