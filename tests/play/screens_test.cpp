/*
 * Opens views that a normal course through the game passes by, first around the home screen, then
 * around a level, a battle and a duel. Each test sets up the possessions or progress that make a
 * view appear, presses real buttons and takes a picture of what opened. The helpers build on each
 * other: a press checks that its button is shown, and opens() waits, lets the view settle and
 * keeps the picture.
 */
#include "board/battles/BattleTargets.h"
#include "board/rules/Goals.h"
#include "engine/scene/Scene.h"
#include "meta/economy/inventory/Inventory.h"
#include "play/flow/PauseLevel.h"
#include "service/LocalService.h"
#include "service/LocalStore.h"
#include "support/HomeScreen.h"
#include "support/LevelPlay.h"

namespace {

// What a new player's road doesn't lead past: each of these opens for a finger, and closes again.
class Screens : public HomeScreen {
 protected:
  // A failed assertion leaves only this helper; the test itself stops at its next ASSERT_TRUE.
  void tap(const std::string& path) {
    ASSERT_TRUE(shown(path)) << path;
    game->tap(path);
  }
  void keep(const std::string& name) { picture(std::to_string(number++) + "-" + name); }
  // Until it stands still.
  testing::AssertionResult opens(const std::string& view) {
    // The picture is taken even if the view never came, which shows what stood there instead.
    const auto result = game->runUntil([&] { return shown(view) != nullptr; }, 1200);
    game->step(45);
    keep(view);
    return result;
  }
  void tab(const std::string& name) {
    tap("MainView/TabBar/Buttons/" + name + "TabButton");
    game->step(45);
    keep(name);
  }
  void own(const char* item, std::int32_t amount) {
    get<IInventoryService>()->Set(item, amount, std::nullopt);
  }
  void beginLevel(const std::string& popUp) {
    tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
    ASSERT_TRUE(opens(popUp));
    tap(popUp + "/Board/Play");
  }
  static void spendAllMoves() {
    levelscreen::board()->MovesTracker.AddMoves(-levelscreen::board()->MovesTracker.CurrentMoves());
  }

  service::LocalService service{folder.path()};
  // Shared by the tests, so their pictures don't overwrite each other. Those of the road begin at
  // 101.
  static inline int number = 200;
};

TEST_F(Screens, AroundTheHomeScreen) {
  startAt(11);
  ASSERT_TRUE(isHome());
  for (const char* name : {"Shop", "Ranking", "Teams", "Settings"}) tab(name);
  tap("MainView/ContentLocation/SettingsTabContent/Profile/Edit");
  ASSERT_TRUE(opens("ProfileCreateNameView"));
  game->type("Anna");
  tap("ProfileCreateNameView/Panel/Confirm");
  ASSERT_TRUE(opens("ProfileCreateAvatarView"));
  tap("ProfileCreateAvatarView/Panel/Confirm");
  game->step(60);
  // The same button as before, but now that the player has a name it opens the editor instead of
  // asking for one.
  tap("MainView/ContentLocation/SettingsTabContent/Profile/Edit");
  ASSERT_TRUE(opens("ProfileEditView"));
  tap("ProfileEditView/Panel/Close");
  game->step(45);

  tap("MainView/Lives");
  ASSERT_TRUE(opens("HasLivesView"));
  tap("HasLivesView/Panel/Close");
  game->step(45);
  // Without lives the button that opened HasLivesView leads to OutOfLivesView.
  own("Life", 0);
  tap("MainView/Lives");
  ASSERT_TRUE(opens("OutOfLivesView"));
  tap("OutOfLivesView/Panel/Close");
  game->step(45);

  tap("MainView/TabBar/Buttons/HomeTabButton");
  game->step(45);
  tap("MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton");
  ASSERT_TRUE(opens("ChooseTaskView"));
  tap("ChooseTaskView/Panel/Tasks/0");
  game->step(400);
  // The first task was paid for; with no amber left the next one must lead to
  // NotEnoughCurrencyView, which closes back to the choice of tasks.
  own("Amber", 0);
  tap("MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton");
  game->step(45);
  tap("ChooseTaskView/Panel/Tasks/0");
  ASSERT_TRUE(opens("NotEnoughCurrencyView"));
  tap("NotEnoughCurrencyView/Panel/Close");
  game->step(45);
  tap("ChooseTaskView/Panel/Close");
  game->step(45);

  // The old game ends before the store's plan changes, so that the new one starts without billing
  // and the shop gives way to its error view.
  game.reset();
  service::storePlan().noBilling = "No account";
  start();
  ASSERT_TRUE(isHome());
  tap("MainView/Coins/Plus");
  ASSERT_TRUE(opens("ShopErrorView"));
  tap("ShopErrorView/Panel/Continue");
  // As many levels won as there are names, so none is left to play.
  get<IMainProgressionModelWriter>()->SetProgress(static_cast<std::int32_t>(play::names().size()));
  restart();
  ASSERT_TRUE(opens("OutOfContentView"));
}

TEST_F(Screens, AroundALevel) {
  // startAt() takes the number of levels already won, which is one less than the place of the
  // level to play.
  startAt(play::place("Level038") - 1);
  levelscreen::forgoDynamicLessons();
  ASSERT_TRUE(isHome());
  own("Coin", 5000);
  beginLevel("PreAttemptViewCollectGoalHard");
  ASSERT_TRUE(game->runUntil(levelscreen::idle, 1200));
  for (engine::Object* root : engine::Scene::current().roots())
    if (auto* button = root->getBelow<DunmereGameBoard::PlayLevel::PauseMenuButton>())
      tap(button->object()->path());
  ASSERT_TRUE(opens("PauseLevelView"));
  tap("PauseLevelView/Board/Buttons/Resume");
  ASSERT_TRUE(game->runUntil(levelscreen::idle));

  spendAllMoves();
  // Two views in a row: the first tells that the moves are gone, the second offers more of them
  // for coins.
  ASSERT_TRUE(opens("OutOfMovesView"));
  ASSERT_TRUE(opens("ContinueViewCollectGoal"));
  tap("ContinueViewCollectGoal/Board/Continue");
  ASSERT_TRUE(game->runUntil(levelscreen::idle));
  // The bought moves are still unused when the goals are complete, so the picture shows them going
  // off.
  levelscreen::board()->GetSystem<DunmereGameBoard::IGoalsTracker>()->ForceGoalsComplete();
  game->step(200);
  keep("LeftoverMoves");
  for (const char* view : {"LevelCompleteView", "MainLevelRewardView"}) ASSERT_TRUE(opens(view));
}

TEST_F(Screens, AroundABattleAndADuel) {
  startAt(play::place("Battle001") - 1);
  levelscreen::forgoDynamicLessons();
  ASSERT_TRUE(isHome());
  beginLevel("PreAttemptViewBoss");
  ASSERT_TRUE(game->runUntil(levelscreen::idle, 1200));
  spendAllMoves();
  ASSERT_TRUE(opens("ContinueViewBoss"));

  game.reset();
  startAt(play::place("Duel001") - 1);
  // The defeat comes first: it leaves the progress where it was, so the same duel can be entered
  // again for the victory.
  for (const auto& [sinks, ending] :
       {std::pair{"pvpfriendlyship", "PvpLoseView"}, {"pvpenemyship", "PvpWinView"}}) {
    ASSERT_TRUE(isHome());
    // The price of one continue, given anew for each of the two rounds.
    own("Coin", 900);
    beginLevel("PreAttemptViewPvp");
    ASSERT_TRUE(opens("PvpStartView"));
    ASSERT_TRUE(game->runUntil(levelscreen::idle, 1200));
    spendAllMoves();
    ASSERT_TRUE(opens("ContinueViewPvp"));
    tap("ContinueViewPvp/Board/Continue");
    ASSERT_TRUE(game->runUntil(levelscreen::idle));
    for (BoardEngine::Piece* ship :
         levelscreen::board()->GetSystem<DunmereGameBoard::BattleTargetSystem>()->BattleTargetPieces())
      if (ship->Definition().id == sinks) ship->Die();
    ASSERT_TRUE(opens(ending));
    restart();
  }
}

}  // namespace
