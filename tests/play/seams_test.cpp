#include <gmock/gmock.h>

#include <list>
#include <map>

#include "board/battles/BattleTargets.h"
#include "board/rules/Goals.h"
#include "engine/scene/Scene.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"
#include "meta/economy/chests/Chests.h"
#include "meta/economy/inventory/Inventory.h"
#include "play/mainlevels/MainProgressionModel.h"
#include "play/mainlevels/UnpaidLevel.h"
#include "support/HomeScreen.h"

namespace {

using Dunmere::MainLevels::UnpaidLevel;
using levelscreen::board;

// Whatever a player has earned, bought or paid counts once, in whatever frame the game ends.
class Seams : public HomeScreen {
 protected:
  static constexpr const char* play = "MainView/ContentLocation/HomeTabContent/Interface/PlayLevel";
  using Purse = std::map<std::string, std::int32_t>;

  Purse purse() {
    Purse own{{"levels", get<IMainProgressionModel>()->Progress()}};
    for (const char* item : {"Coin", "Amber", "Life", "BoosterRocket", "BoosterBomb"})
      own[item] = get<IInventoryService>()->GetAmount(item);
    return own;
  }
  // The storage as it is when the game is left in this frame, unless it was the same in the frame before.
  void keepMoment() {
    std::string now;
    for (const char* entry : {"UserSettingsManagerLocalPrivateUserSettings", "MainLevelsUnpaid"})
      now += QuellarPlayerPrefs::GetString(entry);
    if (std::exchange(last_, now) == now) return;
    engine::storage::saveToDisk();
    Folder::copy(folder.path(), moments.emplace_back().path());
  }
  static void sinkTheEnemy() {
    for (auto* ship :
         std::vector(board()->GetSystem<DunmereGameBoard::BattleTargetSystem>()->BattleTargetPieces()))
      if (ship->Definition().id == "pvpenemyship") ship->Die();
  }
  void goBackTo(const Folder& moment) {
    game.reset();
    Folder::copy(moment.path(), folder.path());
    start();
  }
  // Home, with all that was won in the player's hands. He presses what a chest asks for.
  testing::AssertionResult comesToRest(const std::function<void()>& eachFrame = [] {}) {
    return levelscreen::collectUntil(
        *game,
        [&] {
          if (!Dunmere::BootStrapping::Boot::Container()) return false;
          eachFrame();
          if (shown("MainView") && !board() && !shown("ChestRewardView") &&
              get<QuellarModules::CanvasViews::IInputController>()->InputEnabled() &&
              get<IChestsModel>()->ChestProgression() == get<IMainProgressionModel>()->Progress() + 1)
            return true;
          EXPECT_FALSE(shown("ProfileCreateNameView")) << "above a reward";
          return false;
        },
        3000);
  }

  std::list<Folder> moments;

 private:
  std::string last_;
};

// From the last goal to the home screen at rest: the first level, with the film before it and a chest after
// it; an ordinary one, with moves left over; a duel, with another chest.
TEST_F(Seams, AWonLevelIsWon) {
  struct {
    int level;
    bool hasMovesLeft;
    Purse pays;
  } cases[] = {{1, false, {{"levels", 1}, {"Coin", 600}, {"Amber", 100}}},
               {3, true, {{"levels", 1}, {"Coin", 100}}},
               {10, false, {{"levels", 1}, {"Coin", 350}, {"BoosterBomb", 1}, {"Amber", 90}}}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.level);
    startAt(c.level - 1);
    if (c.level > 1) {
      ASSERT_TRUE(isHome());
      game->tap(play);
    }
    ASSERT_TRUE(levelscreen::enter(*game));
    const Purse before = purse();
    board()->MovesTracker.AddMoves((c.hasMovesLeft ? 1 : 0) - board()->MovesTracker.CurrentMoves());
    board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
    if (c.level == 10) sinkTheEnemy();
    game->step();
    while (c.level == 10 && get<UnpaidLevel>()->Number() == 0) game->step();  // it sinks
    moments.clear();
    ASSERT_TRUE(comesToRest([this] { keepMoment(); }));
    const std::int32_t mostCoins = purse()["Coin"];
    if (c.hasMovesLeft) EXPECT_GT(mostCoins, before.at("Coin") + c.pays["Coin"]);
    std::int32_t coins = before.at("Coin") + c.pays["Coin"];
    for (const Folder& moment : moments) {
      goBackTo(moment);
      ASSERT_TRUE(game->runUntil([this] { return shown("MainView") && get<UnpaidLevel>()->Number() == 0; }));
      Purse now = purse();
      EXPECT_GE(now["Coin"], coins) << "less than in the frame before";
      coins = now["Coin"];
      for (const auto& [item, amount] : before)
        if (item != "Coin") EXPECT_EQ(now[item], amount + c.pays[item]) << item;
    }
    EXPECT_EQ(coins, mostCoins);
    reinstall();
  }
}

// Levels won on another phone come in between.
TEST_F(Seams, AWonLevelPaysWhatLayThereWhateverElseWasWon) {
  using Progress = QuellarModules::GameCore::MainProgression::MainProgressionModel::PersistableState;
  startAt(3);
  ASSERT_TRUE(isHome());
  game->tap(play);
  ASSERT_TRUE(levelscreen::enter(*game));
  Purse expected = purse();
  levelscreen::win();
  game->step();
  get<IUserSettings>()->GetSettings<Progress>()->Progress = 29;
  get<IUserSettings>()->SaveLocalSettings();
  get<IUserSettings>()->SettingsSynced();
  keepMoment();
  expected["levels"] = 29;
  for (auto [item, amount] : Purse{{"Coin", 100}, {"BoosterRocket", 1}, {"Amber", 90}})
    expected[item] += amount;
  ASSERT_TRUE(comesToRest());
  EXPECT_EQ(purse(), expected);
  goBackTo(moments.front());
  ASSERT_TRUE(comesToRest());
  EXPECT_EQ(purse(), expected);
}

// After a chest, a gift on the way to the next one, and neither.
TEST_F(Seams, PlayWorksAsSoonAsItCanBePressed) {
  for (int level : {1, 4, 5}) {
    SCOPED_TRACE(level);
    startAt(level - 1);
    if (level > 1) {
      ASSERT_TRUE(isHome());
      game->tap(play);
    }
    ASSERT_TRUE(levelscreen::enter(*game));
    forgoScreenLessons();
    levelscreen::win();
    game->step();
    keepMoment();
    for (bool isRestarted : {false, true}) {
      if (isRestarted) goBackTo(moments.back());
      ASSERT_TRUE(levelscreen::collectUntil(
          *game,
          [&] {
            if (shown("MainView")) game->tap(play);
            return shown("PreAttemptViewCollectGoal") || shown("BoosterUnlockView");
          },
          3000));
      for (const Game::Line& line : game->log)
        EXPECT_NE(line.text, "Level could not be started") << isRestarted;
    }
    reinstall();
  }
}

}  // namespace
