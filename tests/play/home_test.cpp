/*
 * Checks the home screen through touches, object paths and the services behind it: when it comes,
 * how its tabs change, how it bears hasty fingers and what outlasts a restart. Buttons and
 * contents are found by the paths that buttonOf and contentOf put together. Progress is read back
 * from the play button, which names the level after those already won, so a progress of 4 reads as
 * level 5.
 */
#include <gmock/gmock.h>

#include "board/rules/Goals.h"
#include "boardview/core/Feedback.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/animation/SkeletalRenderer.h"
#include "engine/scene/Scene.h"
#include "foundation/console/Console.h"
#include "meta/economy/chests/Chests.h"
#include "play/mainlevels/MainLevels.h"
#include "support/HomeScreen.h"
#include "support/LevelPlay.h"

namespace {

// In the order of the buttons from left to right, which a test below checks. Each name is also a
// part of the paths, so it must match the names in the scene.
const char* const tabs[] = {"Shop", "Ranking", "Home", "Teams", "Settings"};
std::string buttonOf(const std::string& tab) {
  return "MainView/TabBar/Buttons/" + tab + "TabButton";
}
std::string contentOf(const std::string& tab) {
  return "MainView/ContentLocation/" + tab + "TabContent";
}

class Home : public HomeScreen {
 protected:
  // Gives an empty string when the button or its text is missing, so that a comparison fails
  // instead of the test crashing.
  std::string playLabel() {
    auto* place = game->object(contentOf("Home") + "/Interface/PlayLevel");
    auto* label = place ? place->getBelow<engine::Text>() : nullptr;
    return label ? label->text() : "";
  }
  // Needs a board, so a level must have been entered.
  void win() { levelscreen::board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete(); }
};

TEST_F(Home, ComesAfterTheFirstLevelAndAtEveryLaterStart) {
  start();
  ASSERT_TRUE(levelscreen::enter(*game)) << "without a touch";
  EXPECT_FALSE(get<IMainLevelStarter>()->TryStartLevel()) << "the game has started one";
  EXPECT_FALSE(game->object("MainView"));
  win();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(playLabel(), "Level 2");
  // Set before the restart, because the game takes its language at the start.
  engine::device::facts().locale = [] { return engine::device::Locale{"fr", ""}; };
  restart();
  EXPECT_TRUE(isHome());
  // The ordinary locale is back before the label is read, and the label is still French: a running
  // game keeps the language it began with.
  engine::device::facts().locale = [] { return engine::device::Locale{}; };
  EXPECT_EQ(playLabel(), "Niveau 2");
}

// Progress from another phone, just when the first level is about to begin.
TEST_F(Home, ComesAlsoToSomebodyWhoIsNoLongerNew) {
  start();
  ASSERT_TRUE(game->runUntil([] { return Dunmere::BootStrapping::Boot::Container() != nullptr; }));
  get<IMainProgressionModelWriter>()->SetProgress(4);
  ASSERT_TRUE(isHome());
  EXPECT_EQ(playLabel(), "Level 5");
}

TEST_F(Home, ShowsEachTabToTheFinger) {
  startAt(4);
  ASSERT_TRUE(isHome());
  for (int i = 1; i < 5; ++i)
    EXPECT_LT(Game::centreOf(buttonOf(tabs[i - 1])).x, Game::centreOf(buttonOf(tabs[i])).x);
  std::string shown = "Home";
  // Home comes last so that it is built anew, and the label checked after the loop belongs to the
  // new content.
  for (const char* tab : {"Shop", "Ranking", "Teams", "Settings", "Home"}) {
    // The reference turns false when its object is destroyed. Below it shows first that a tap on
    // the chosen tab builds nothing new, then that another tab removes the old content instead of
    // hiding it.
    const engine::Ref<engine::Object> before = game->object(contentOf(shown));
    game->tap(buttonOf(shown));
    game->step(2);
    EXPECT_EQ(game->object(contentOf(shown)), before.get()) << "the chosen one stays";
    game->tap(buttonOf(tab));
    game->step(30);
    EXPECT_FALSE(before);
    EXPECT_TRUE(game->object(contentOf(tab))) << tab;
    EXPECT_EQ(game->object("MainView/ContentLocation")->place()->childCount(), 1);
    shown = tab;
  }
  EXPECT_EQ(playLabel(), "Level 5");
  // The label follows progress while it is on screen, without a change of tab.
  get<IMainProgressionModelWriter>()->SetProgress(6);
  game->step(2);
  EXPECT_EQ(playLabel(), "Level 7");
}

// Fast fingers: pressed again and again, also while the screen goes dark.
TEST_F(Home, StartsOneLevelForManyPresses) {
  startAt(1);
  ASSERT_TRUE(isHome());
  // Both points are taken beforehand, because the buttons may be gone while the presses go on.
  const engine::Vec2 play = Game::centreOf(contentOf("Home") + "/Interface/PlayLevel");
  const engine::Vec2 shop = Game::centreOf(buttonOf("Shop"));
  for (int i = 0; i < 20; ++i) {
    game->tap(play);
    // A press on another tab follows each press on play, so the start of the level also has to
    // withstand a change of tab.
    game->tap(shop);
  }
  ASSERT_TRUE(levelscreen::enter(*game));
  EXPECT_FALSE(game->object("MainView"));
  EXPECT_FALSE(get<IMainLevelStarter>()->TryStartLevel());
  win();
  ASSERT_TRUE(isHome());
  // From level 2 to level 3: one win, counted once.
  EXPECT_EQ(playLabel(), "Level 3");
}

TEST_F(Home, IsThereAgainWhenThePopUpOfALevelIsClosed) {
  startAt(1);
  ASSERT_TRUE(isHome());
  const std::string popUp = "PreAttemptViewCollectGoal/Board";
  // The second round shows that closing the pop-up left the home screen able to open it again.
  for (int i = 0; i < 2; ++i) {
    game->tap(contentOf("Home") + "/Interface/PlayLevel");
    ASSERT_TRUE(game->runUntil([&] { return game->object(popUp) != nullptr; }));
    game->step(40);
    game->tap(popUp + "/Close");
    ASSERT_TRUE(game->runUntil([&] { return game->object(popUp) == nullptr; }));
    game->step(2);
  }
  game->tap(buttonOf("Settings"));
  game->step(2);
  EXPECT_TRUE(game->object(contentOf("Settings")));
}

// What stood for the next level is gone, and nobody is told of the end twice.
TEST_F(Home, StaysOpenWhenTheLastLevelIsWon) {
  // Progress counts levels won, so the number of names means that all are won. With 50 names the
  // game would start at 49 and be set to 50.
  const auto last = static_cast<std::int32_t>(play::names().size());
  startAt(last - 1);
  ASSERT_TRUE(isHome());
  get<IMainProgressionModelWriter>()->SetProgress(last);
  get<IChestsModel>()->SyncProgression();
  ASSERT_TRUE(game->runUntil([this] { return shown("OutOfContentView"); }));
  game->step(60);
  game->tap("OutOfContentView/Board/Reset");
  game->step(60);
  get<IChestsModel>()->SyncProgression();  // as after each exchange with the cloud
  game->step(10);
  EXPECT_FALSE(game->object("OutOfContentView"));
  EXPECT_TRUE(shown("MainView"));
  // A chest may remain among the roots, but then it has to be fully transparent.
  for (engine::Object* root : engine::Scene::current().roots())
    if (root->name().starts_with("Chest"))
      EXPECT_EQ(root->getBelow<engine::SkeletalRenderer>()->color.a, 0) << root->name();
}

// The pop-up that offers another try shows what the last one has cost.
TEST_F(Home, ALostLifeIsSeen) {
  startAt(12);
  levelscreen::forgoDynamicLessons();
  ASSERT_TRUE(isHome());
  const std::string popUp = "PreAttemptViewCollectGoal", heart = popUp + "/Board/LostLife/Heart";
  get<IMainLevelStarter>()->TryStartLevel();
  ASSERT_TRUE(game->runUntil([&] { return shown(popUp) != nullptr; }));
  EXPECT_FALSE(shown(heart)) << "nothing is lost yet";
  ASSERT_TRUE(levelscreen::enter(*game));
  // Adds the negative of what is left: with 20 moves it adds -20 and leaves 0, which loses the
  // level.
  levelscreen::board()->MovesTracker.AddMoves(-levelscreen::board()->MovesTracker.CurrentMoves());
  ASSERT_TRUE(game->runUntil([&] { return shown("ContinueViewCollectGoal") != nullptr; }, 1200));
  game->step(60);
  game->tap("ContinueViewCollectGoal/Board/Close");
  ASSERT_TRUE(game->runUntil([&] { return shown(heart) != nullptr; }, 1200));
  EXPECT_TRUE(game->object("ContinueViewCollectGoal")) << "the level doesn't flash up between the two";
  // Looks the text up anew at each call, so it needs the heart to be there.
  auto count = [&] { return game->object(heart + "/Count")->get<engine::Text>()->text(); };
  // The pop-up opens with the old number and counts down before the player's eyes, so both values
  // are checked, a second apart.
  EXPECT_EQ(count(), "5");
  game->step(60);
  EXPECT_EQ(count(), "4");
}

TEST_F(Home, KeepsTheSwitchesOfTheSettings) {
  startAt(1);
  ASSERT_TRUE(isHome());
  // In the order sound effects, music, vibration; the expected triples below follow it.
  auto isOn = [this] {
    auto& audio = *get<DunmereGameBoard::IAudioSettings>();
    return std::array{audio.IsAllowedToPlaySoundEffects(), audio.IsAllowedToPlayMusic(),
                      get<DunmereGameBoard::IHapticFeedbackSettings>()->IsEnabled()};
  };
  auto row = [](const char* name) { return contentOf("Settings") + "/Panel/" + name; };
  game->tap(buttonOf("Settings"));
  game->step(2);
  EXPECT_THAT(isOn(), testing::ElementsAre(true, true, true));
  game->tap(row("Music"));
  game->step(2);
  EXPECT_THAT(isOn(), testing::ElementsAre(true, false, true));
  game->tap(row("Sound"));
  game->tap(row("Vibration"));
  // Music was switched off above and comes on again here. The mixed result differs from the three
  // that are on at the start, so after the restart it can only come from what was saved.
  game->tap(row("Music"));
  game->step(2);
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_THAT(isOn(), testing::ElementsAre(false, true, false));
  game->tap(buttonOf("Settings"));
  game->step(2);
  // Each switch has one object for on and one for off, and the rows must show what was saved, not
  // only the services.
  EXPECT_FALSE(game->object(row("Sound") + "/Switch/On")->active());
  EXPECT_TRUE(game->object(row("Sound") + "/Switch/Off")->active());
  EXPECT_TRUE(game->object(row("Music") + "/Switch/On")->active());
}

// A developer copies a player's settings from one console into another.
TEST_F(Home, ShowsAPlayerWhoseSettingsWerePrinted) {
  startAt(4);
  ASSERT_TRUE(isHome());
  auto& console = QuellarModules::RuntimeConsole::Console();
  console.Execute("UserSettings.SettingsToString");
  // The last entry of the log is what the command has printed, so it must be read before anything
  // else is logged.
  const std::string printed = game->log.back().text;
  // Moves progress away from the printed 4, so that a restored value can be told from an untouched
  // one.
  get<IMainProgressionModelWriter>()->SetProgress(7);
  // Without quotes the text is refused, and the refusal must leave progress at 7.
  EXPECT_THROW(console.Execute("UserSettings.RestoreFromString " + printed), engine::ArgumentError);
  EXPECT_EQ(get<IMainProgressionModel>()->Progress(), 7);
  console.Execute("UserSettings.RestoreFromString '" + printed + "'");
  EXPECT_EQ(get<IMainProgressionModel>()->Progress(), 4);
}

}  // namespace
