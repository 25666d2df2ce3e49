/*
 * Keeps a ledger of what the player should own, frame by frame, and compares it with what the game
 * says. A hook after each frame updates the ledger and then, if the stored state changed, copies
 * the storage folder together with the ledger of that moment. At the end the game is started from
 * each copy and must arrive at exactly the ledger's amounts, neither less nor more. The books have
 * to be opened with keepBooks() before anything is earned or spent that they should cover.
 */
#include <gmock/gmock.h>

#include <list>
#include <map>

#include "board/rules/Goals.h"
#include "engine/canvas/Pointer.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/world/tasks/Tasks.h"
#include "play/mainlevels/MainLevels.h"
#include "player/progress/MainProgressionModel.h"
#include "player/progress/UnpaidLevel.h"
#include "service/LocalStore.h"
#include "support/HomeScreen.h"
#include "ui/tutorials/StepPresentation.h"

namespace {

using DunmereGameBoard::IGoalsTracker;
using engine::Object;
using levelscreen::board;

// What a player earns, buys and pays counts once, in whatever frame the game ends. A finger plays a stretch
// of the road, and the game is started again from each state in which it could have been left. With
// DUNMERE_LONG set these are all, without it those that differ in what is the player's.
class Seams : public HomeScreen {
 protected:
  static constexpr const char *play = "MainView/ContentLocation/HomeTabContent/Interface/PlayLevel",
                              *tasks =
                                  "MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton";
  using Purse = std::map<std::string, std::int32_t>;
  // A copy of the storage and what the player should own when the game starts from it.
  struct Moment {
    Folder folder;
    int frame;
    Purse owned;
  };

  Purse purse() {
    Purse own{
        {"levels", get<IMainProgressionModel>()->Progress()},
        {"tasks",
         std::ssize(get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree()->GetCompletedTasks())}};
    for (const char* item : {"Coin", "Amber", "Life", "BoosterBomb", "BoosterClearSingle"})
      own[item] = get<IInventoryService>()->GetAmount(item);
    return own;
  }

  // --- the ledger -----------------------------------------------------------------------------------------

  void keepBooks() {
    // Whatever the player owns now is taken as correct; only later changes are checked.
    ledger = last = purse();
    // The ledger is brought up to date before the copy, because the copy keeps it as the expected
    // result.
    game->afterFrame = [this] {
      ++frame;
      book();
      keepMoment();
    };
  }
  // What is spent is gone at once. What is earned is entered when it is due, not when the game hands it out.
  void book() {
    const Purse now = purse();
    // Only losses are taken over from the game: coins going from 2000 to 1100 take 900 off the
    // ledger. A gain is left out, so a reward paid twice shows up as a difference.
    for (const auto& [item, amount] : now) ledger[item] -= std::max(0, last[item] - amount);
    ledger["tasks"] = now.at("tasks");
    last = now;
    // A sale counts from the moment the store has it, even if the game has not handed out the
    // coins yet.
    for (; sales < service::LocalStore::read(folder.path()).sold.size(); ++sales) ledger["Coin"] += 1000;
    const int counter = get<IMainLevelRewardModel>()->Amount();
    // While a reward is awaited the counter is followed but not entered. Once it is due the whole
    // reward is entered a single time, and from the next frame on the counter's changes are added
    // again.
    if (due && due()) {
      for (const auto& [item, amount] : reward) ledger[item] += amount;
      due = nullptr;
    } else if (!due) {
      ledger["Coin"] += counter - counted;  // moves that are left over pay as they go off
    }
    counted = counter;
  }
  void keepMoment() {
    if (const std::string state = stored(); std::exchange(lastStored, state) == state) return;
    // What is still in memory has to reach the disk before the folder is copied.
    engine::storage::saveToDisk();
    // The ledger and not the purse is kept: a reward that is due but not yet paid must be paid
    // after the restart.
    moments.push_back({{}, frame, ledger});
    Folder::copy(folder.path(), moments.back().folder.path());
  }
  // To be called before the condition comes true, and while what the condition asks for exists,
  // since it is asked after each frame.
  void earns(Purse what, std::function<bool()> when) {
    reward = std::move(what);
    due = std::move(when);
  }
  static bool goalsAreReached() { return board()->GetSystem<IGoalsTracker>()->CompletedAllGoals(); }
  std::string stored() {
    if (std::getenv("DUNMERE_LONG")) {
      engine::storage::saveToDisk();
      return engine::resources::readFile(folder.path() + "/store.json") + std::to_string(sales);
    }
    // The number of sales is part of the state, because a purchase can be complete in the store
    // before the game's own entries change.
    std::string all = std::to_string(sales);
    for (const char* entry :
         {"UserSettingsManagerLocalPrivateUserSettings", "MainLevelsUnpaid",
          "QuellarModules.PurchasingPendingIAPPurchases", "QuellarModules.PurchasingCompletedIAPPurchases",
          "QuellarModules.InAppPurchase.DataCurrentActivePurchases"})
      all += QuellarPlayerPrefs::GetString(entry);
    return all;
  }
  void expectAllToCount() {
    EXPECT_EQ(purse(), ledger);
    expectNoComplaint();
    for (const Moment& moment : moments) {
      SCOPED_TRACE(moment.frame);
      // The running game must be gone before its folder is replaced, or it could write over the
      // copy. The new one has no hook, so the ledger and the moments stay as they are.
      game.reset();
      Folder::copy(moment.folder.path(), folder.path());
      start();
      EXPECT_TRUE(game->runUntil(
          [&] { return Dunmere::BootStrapping::Boot::Container() && purse() == moment.owned; }));
      // Playing on until something new waits gives a second payment the time to appear, so the
      // purse is compared once more afterwards.
      EXPECT_TRUE(goesOn());
      EXPECT_EQ(purse(), moment.owned);
      expectNoComplaint();
    }
  }
  // Nor a press that led nowhere, which is told too.
  void expectNoComplaint() {
    for (const Game::Line& line : game->log) EXPECT_EQ(line.type, engine::LogType::Plain) << line.text;
  }

  // --- the finger -----------------------------------------------------------------------------------------

  // A press would reach it.
  bool offers(const std::string& path) {
    // The press may hit a label or picture inside the button, so the search climbs from what was
    // hit to its parents until it meets the button. If something else lies in front, it ends at
    // null.
    const Object* wanted = shown(path);
    const Object* found = wanted ? engine::pointer::hit(Game::centreOf(path)) : nullptr;
    for (; found && found != wanted;
         found = found->place()->parent() ? found->place()->parent()->object() : nullptr) {
    }
    return found;
  }
  // Compares only the beginning of the name: "PreAttemptView" also finds
  // "PreAttemptViewCollectGoal".
  bool showsAny(std::string_view name) {
    return std::ranges::any_of(engine::Scene::current().roots(), [&](const Object* root) {
      return root->name().starts_with(name) && root->activeInScene();
    });
  }
  // Again and again, like somebody impatient. What comes in may take the first press for itself.
  void press(const std::string& path, const std::function<bool()>& leadsTo) {
    int frames = 0;
    // The goal is asked for before each press, so nothing is pressed once it is reached. Otherwise
    // every eighth frame brings a press, if the button can be reached.
    ASSERT_TRUE(game->runUntil(
        [&] {
          if (leadsTo()) return true;
          if (++frames % 8 == 0 && offers(path)) game->tap(path);
          return false;
        },
        1200))
        << path;
  }
  void obey() {
    Object* lesson = shown("TutorialOverlayView");
    auto* hand = lesson ? lesson->getBelow<Dunmere::ViewTutorials::TutorialElementFollower>() : nullptr;
    if (hand && hand->object()->activeInScene()) game->tap(hand->object()->path());
  }
  // Until something new waits for him: a level, a lesson, a question.
  testing::AssertionResult goesOn() {
    return levelscreen::collectUntil(
        *game,
        [this] {
          if (offers(play)) game->tap(play);
          return board() || showsAny("PreAttemptView") || showsAny("TutorialOverlayView") ||
                 showsAny("ProfileCreateNameView");
        },
        3000);
  }

  // What the player should own, what he owned after the last frame, and what he gets when "due"
  // comes true.
  Purse ledger, last, reward;
  std::function<bool()> due;
  std::string lastStored;
  // Sales and reward counter as far as they are already in the ledger, so that each is entered
  // once.
  std::size_t sales = 0;
  int frame = 0, counted = 0;
  std::list<Moment> moments;
};

TEST_F(Seams, TheFirstLevelItsChestAndTwoTasks) {
  start();
  ASSERT_TRUE(levelscreen::enter(*game));
  keepBooks();
  // Announced before the win, otherwise the frame in which the goals are reached would pass
  // without the reward being entered.
  earns({{"levels", 1}, {"Coin", 600}, {"Amber", 100}}, goalsAreReached);
  levelscreen::win();
  // The lesson leads to the first task, so its hand is followed until that one is done.
  ASSERT_TRUE(levelscreen::collectUntil(*game, [this] { return obey(), last["tasks"] == 1; }, 3000));
  press(tasks, [this] { return showsAny("ChooseTaskView"); });
  press("ChooseTaskView/Panel/Tasks/0", [this] { return last["tasks"] == 2; });
  // The 2000 coins of a new player and 600 earned. The 100 amber are spent again on tasks.
  EXPECT_EQ(ledger["Coin"], 2600);
  EXPECT_EQ(ledger["Amber"], 0);
  expectAllToCount();
}

TEST_F(Seams, AContinueALifeBoughtCoinsAndMovesLeftOver) {
  startAt(1);
  ASSERT_TRUE(isHome());
  keepBooks();
  press(play, [this] { return showsAny("PreAttemptView"); });
  ASSERT_TRUE(levelscreen::enter(*game));
  auto runOutOfMoves = [] { board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves()); };
  runOutOfMoves();
  press("ContinueViewCollectGoal/Board/Continue", levelscreen::idle);
  runOutOfMoves();
  press("ContinueViewCollectGoal/Board/Close", [this] { return showsAny("PreAttemptView"); });
  press("PreAttemptViewCollectGoal/Board/Close", [this] { return offers(play); });
  press("MainView/Coins/Plus", [this] { return showsAny("ShopView"); });
  // 2000 coins, less 900 for the continue, and 1000 bought.
  press("ShopView/Panel/Items/Content/Coins1", [this] { return last["Coin"] == 2100; });
  press("ShopView/Panel/Close", [this] { return offers(play); });
  EXPECT_EQ(ledger["Life"], 4);

  press(play, [this] { return showsAny("PreAttemptView"); });
  ASSERT_TRUE(levelscreen::enter(*game));
  // Leaves exactly one move, which goes off after the win and pays something on top of the reward.
  board()->MovesTracker.AddMoves(1 - board()->MovesTracker.CurrentMoves());
  earns({{"levels", 1}, {"Coin", 100}}, goalsAreReached);
  board()->GetSystem<IGoalsTracker>()->ForceGoalsComplete();
  // 2100 and the reward make 2200, so anything above comes from the move left over.
  ASSERT_TRUE(game->runUntil([this] { return last["Coin"] > 2200; }, 3000));
  press(play, [this] { return showsAny("PreAttemptView"); });
  expectAllToCount();
}

// The gift is that of the won level, not of those which come from another phone in between.
TEST_F(Seams, AGiftAndTheProgressOfAnotherPhone) {
  using Progress = QuellarModules::GameCore::MainProgression::MainProgressionModel::PersistableState;
  startAt(6);
  ASSERT_TRUE(isHome());
  levelscreen::forgoDynamicLessons();
  press(play, [this] { return showsAny("PreAttemptView"); });
  ASSERT_TRUE(levelscreen::enter(*game));
  keepBooks();
  earns({{"levels", 1}, {"Coin", 100}, {"Amber", 90}, {"BoosterClearSingle", 1}}, goalsAreReached);
  levelscreen::win();
  // This frame enters the won level in the ledger. Only then do 29 levels replace the count; the
  // other way round the ledger would expect 30.
  game->step();
  get<IUserSettings>()->GetSettings<Progress>()->Progress = ledger["levels"] = 29;
  get<IUserSettings>()->SaveLocalSettings();
  get<IUserSettings>()->SettingsSynced();
  ASSERT_TRUE(game->runUntil([] { return !board(); }, 1200));
  EXPECT_TRUE(goesOn());
  expectAllToCount();
}

// Who signs in as somebody else while a level pays takes over that player's game.
TEST_F(Seams, AWonLevelIsNoOtherPlayers) {
  using Progress = QuellarModules::GameCore::MainProgression::MainProgressionModel::PersistableState;
  startAt(6);
  ASSERT_TRUE(isHome());
  levelscreen::forgoDynamicLessons();
  press(play, [this] { return showsAny("PreAttemptView"); });
  ASSERT_TRUE(levelscreen::enter(*game));
  levelscreen::win();
  game->step();
  // Progress falls back to 2, as in another player's game. After the restart the won level must
  // neither raise it nor pay anything.
  get<IUserSettings>()->GetSettings<Progress>()->Progress = 2;
  get<IUserSettings>()->SaveLocalSettings();
  const Purse other = purse();
  restart();
  ASSERT_TRUE(isHome());
  EXPECT_TRUE(goesOn());
  EXPECT_EQ(purse(), other);
}

// The store is written every ten seconds at most, and has just been.
TEST_F(Seams, AWinOutlivesACrash) {
  startAt(6);
  ASSERT_TRUE(isHome());
  levelscreen::forgoDynamicLessons();
  press(play, [this] { return showsAny("PreAttemptView"); });
  ASSERT_TRUE(levelscreen::enter(*game));
  // 700 frames are more than ten seconds, so the coin that follows is written at once and the next
  // regular write is far off when the level is won.
  game->step(700);
  get<IInventoryService>()->Add("Coin", 1, "");
  game->step(2);
  levelscreen::win();
  // Ends the game as soon as the win is noted as unpaid, before the reward is through.
  ASSERT_TRUE(game->runUntil([this] { return get<Dunmere::MainLevels::UnpaidLevel>()->Number() == 7; }));
  game.reset();
  start();
  ASSERT_TRUE(isHome());
  EXPECT_EQ(purse()["levels"], 7);
}

TEST_F(Seams, ANewBoosterIsShownAfterTheReward) {
  startAt(10);
  ASSERT_TRUE(isHome());
  levelscreen::forgoDynamicLessons();
  press(play, [this] { return showsAny("PreAttemptView"); });
  ASSERT_TRUE(levelscreen::enter(*game));
  levelscreen::win();
  // The game ends one frame after the win, so the reward is left for the next start.
  game->step();
  restart();
  ASSERT_TRUE(game->runUntil([this] { return shown("MainLevelRewardView"); }));
  // Checked in the same frame in which the reward appears; the booster may come only after it.
  EXPECT_FALSE(shown("BoosterUnlockView"));
  EXPECT_TRUE(game->runUntil([this] { return offers("BoosterUnlockView/Board/Take"); }));
}

TEST_F(Seams, ADuelLostAndWon) {
  startAt(9);
  ASSERT_TRUE(isHome());
  keepBooks();
  press(play, [this] { return showsAny("PreAttemptView"); });
  // Sinking the player's own ship loses the duel, and a second attempt sinks the enemy's and wins
  // it.
  for (const char* ship : {"pvpfriendlyship", "pvpenemyship"}) {
    ASSERT_TRUE(levelscreen::enter(*game));
    levelscreen::sink(ship);
    game->step();
  }
  // With no moves left over nothing is paid beyond the reward, so the sum is 2000 + 350 = 2350.
  board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves());
  // Nine levels were won at the start, so the reward is due once the tenth is noted as unpaid.
  earns({{"levels", 1}, {"Coin", 350}, {"Amber", 90}, {"BoosterBomb", 1}, {"Life", 1}},
        [this] { return get<Dunmere::MainLevels::UnpaidLevel>()->Number() == 10; });
  ASSERT_TRUE(levelscreen::collectUntil(*game, [this] { return showsAny("ProfileCreateNameView"); }, 3000));
  EXPECT_EQ(ledger["Coin"], 2350);
  expectAllToCount();
}

}  // namespace
