#include <algorithm>
#include <set>

#include "board/areas/ScrollingBoard.h"
#include "engine/scene/Scene.h"
#include "meta/economy/inventory/Inventory.h"
#include "service/LocalService.h"
#include "support/HomeScreen.h"
#include "support/LevelPlay.h"
#include "ui/tutorials/StepPresentation.h"

namespace {

using BoardEngine::Coord;
using levelscreen::board;

// Somebody who starts the game for the first time and plays on, with one finger, through whatever it shows.
class Road : public HomeScreen {
 protected:
  static constexpr const char* level = "MainView/ContentLocation/HomeTabContent/Interface/PlayLevel";
  static constexpr const char* task =
      "MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton";

  // For each of those on a screen of 1080 x 1920.
  static float pixels() {
    const engine::App& app = engine::App::current();
    return std::min(static_cast<float>(app.width()) / 1080, static_cast<float>(app.height()) / 1920);
  }
  std::int32_t progress() { return get<IMainProgressionModel>()->Progress(); }
  std::int32_t amount(const char* item) { return get<IInventoryService>()->GetAmount(item); }

  // Each screen for a moment, the first time.
  void look(std::string screen) {
    if (!std::getenv("PICTURES") || !seen.insert(screen).second) return;
    game->step(45);
    picture(std::to_string(100 + seen.size()) + "-" + screen);
  }
  // The button that leads on, of the view in front.
  bool leadsOn() {
    if (shown("ProfileCreateNameView") && !named) {
      game->type("Anna");
      named = true;
    }
    for (const auto& [view, button] : {
             std::pair{"ProgressView", ""},  // these go by themselves
             {"MainLevelRewardView", ""},
             {"Chest", "/Continue"},
             {"BoosterUnlockView", "/Board/Take"},
             {"NotEnoughCurrencyView", "/Panel/Close"},
             {"ShopView", "/Panel/Close"},
             {"OutOfLivesView", "/Panel/Buy"},
             {"BoosterRefillView", "/Board/Close"},
             {"PlayLevelView", "/BoosterConfirmation/WhirlpoolOverlay/Confirmation/Cancel"},
             {"ContinueView", buys && amount("Coin") >= 900 ? "/Board/Continue" : "/Board/Close"},
             {"ProfileCreateNameView", "/Panel/Confirm"},
             {"ProfileCreateAvatarView", "/Panel/Confirm"},
             {"ChooseTaskView", answered == "NotEnoughCurrencyView" ? "/Panel/Close" : "/Panel/Tasks/0"},
             {"PreAttemptView", "/Board/Play"},
         })
      for (engine::Object* root : engine::Scene::current().roots())
        if (const std::string path = root->name() + button; path.starts_with(view) && shown(path)) {
          look(root->name());
          if (*button && shown(path)) game->tap(path);
          answered = view;
          return true;
        }
    return false;
  }
  // Does what a lesson asks for.
  bool obeys() {
    const engine::Vec2 anywhere = engine::Vec2{540, 700} * pixels();
    if (Object* lesson = shown("TutorialOverlayView")) {
      auto* hand = lesson->getBelow<Dunmere::ViewTutorials::TutorialElementFollower>();
      return hand && hand->object()->activeInScene() && (game->tap(hand->object()->path()), true);
    }
    if (shown("TutorialIntroducePieceView") || shown("TutorialView/Dismiss")) {
      game->tap(anywhere);
      return true;
    }
    if (shown("TutorialView/Arrow")) {
      game->tap("TutorialView/Arrow");
      return true;
    }
    if (!board()) return false;
    const std::vector<Coord> asked = board()->Input.InputWhiteList();
    if (asked.empty())
      return shown("TutorialView/DialogArea/Box") && (moves() || (game->tap(anywhere), true));
    asked.size() > 1 ? game->drag(at(asked[0]), at(asked[1])) : game->tap(at(asked[0]));
    return true;
  }
  bool moves() {
    if (!board() || !board()->Stability()->IsBoardStable() || !board()->Input.IsBoardInteractable() ||
        levelscreen::visuals()->IsBusyHandingInput())
      return false;
    // Who moves at once where the tide brings the pieces runs out of them.
    const double now = engine::environment().now;
    if (board()->GetSystem<DunmereGameBoard::ScrollingBoardSystem>() && now - lastMove < 4 && now > lastMove)
      return false;
    const auto choices = play::validMoves(*board());
    if (choices.empty()) return false;
    look("level" + std::to_string(progress() + 1));
    const auto best = std::ranges::max_element(choices, {}, &play::Move::value)->info;
    if (at(best.From).y < 250 * pixels())
      return false;  // the next room has not come up yet from behind the boosters
    best.From == best.To ? game->tap(at(best.From)) : game->drag(at(best.From), at(best.To));
    ++movesMade;
    lastMove = now;
    return true;
  }
  void keepBooks() {
    const double now = engine::environment().now;
    played += std::max(0.0, now - std::exchange(lastTime, now));  // it begins anew with the game
    if (board() && std::exchange(lastSeed, board()->Seed()) != board()->Seed()) ++attempts;
    const int change = amount("Coin") - std::exchange(coins, amount("Coin"));
    (change > 0 ? earned : spent) += std::abs(change);
  }
  // Nothing may keep the player from his next move for two minutes.
  void playUntil(const std::function<bool()>& reached) {
    std::pair<int, int> last;
    for (int waited = 0; waited < 7200; waited += 10, game->step(10)) {
      if (!Dunmere::BootStrapping::Boot::Container()) continue;
      keepBooks();
      if (reached()) return;
      if (amount("Life") == 0 && amount("Coin") < 900) {
        game->setUtc(engine::environment().utc() + engine::TimeSpan::fromSeconds(1860));
        game->step(70);
        ++pauses;
        if (shown("OutOfLivesView/Panel/Close")) game->tap("OutOfLivesView/Panel/Close");
      }
      if (obeys() || leadsOn() || moves() || board() || !shown("MainView")) {
        if (std::exchange(last, {progress(), movesMade}) != last) waited = 0;
        continue;
      }
      if (std::exchange(homeSince, progress()) != progress()) {
        game->step(60);  // something may be waiting for him there
        continue;
      }
      look("home" + std::to_string(progress()));
      const bool works = amount("Amber") >= 100 && shown(task) && lastTask != progress();
      if (works) lastTask = progress();
      game->tap(works ? task : level);
    }
    std::string screen;
    for (engine::Object* root : engine::Scene::current().roots())
      if (root->activeInScene()) screen += root->name() + " ";
    picture("stuck");
    FAIL() << "no way on from level " << progress() + 1 << ", before " << screen;
  }
  // Until that many levels are won.
  void playTo(std::int32_t wanted) {
    playUntil([&] {
      return progress() >= wanted && !board() && shown("MainView") && !shown("TutorialOverlayView");
    });
    for (const Game::Line& line : game->log)  // impatient fingers, and lines that designers read
      if (play::isComplaint(line.type, line.text) && line.text != "Level could not be started" &&
          !line.text.starts_with("TODO: Create booster VFX"))
        ADD_FAILURE() << line.text;
    std::printf(
        "| level %2d: %3.0f minutes, %3d moves, %2d levels begun anew, %5d coins (%5d earned, %4d spent), %d "
        "amber, "
        "%d times out of lives\n",
        progress(), played / 60, movesMade, std::max(0, attempts - progress() + begunAt), coins, earned,
        spent, amount("Amber"), pauses);
  }
  service::LocalService service{folder.path()};
  int movesMade = 0, lastTask = -1, pauses = 0, homeSince = -1;
  int attempts = 0, lastSeed = 0, begunAt = 0, coins = 2000, earned = 0, spent = 0;
  double played = 0, lastTime = 0, lastMove = 0;
  bool named = false, buys = false;
  std::string_view answered;  // the last view
  std::set<std::string> seen;
};

// Films, lessons, tasks, a battle and a duel; in between the phone changes its language, a day passes, coins
// are bought and a life is lost.
TEST_F(Road, OfAWeek) {
  start();
  playTo(3);
  engine::device::facts().locale = [] { return engine::device::Locale{"de", ""}; };
  restart();
  playTo(5);
  engine::device::facts().locale = [] { return engine::device::Locale{}; };
  const engine::DateTime now = engine::environment().utc();
  restart();
  game->setUtc(now + engine::TimeSpan::fromSeconds(86400));
  playTo(6);
  ASSERT_TRUE(levelscreen::collectUntil(*game, [this] {
    if (!board()) game->tap("MainView/Coins/Plus");
    return shown("ShopView") != nullptr;
  }));
  const int coins = amount("Coin");
  game->step(60);
  game->tap("ShopView/Panel/Items/Content/Coins1");
  EXPECT_TRUE(game->runUntil([&] { return amount("Coin") > coins; }, 1200));
  playUntil([] { return board() && levelscreen::idle(); });
  board()->MovesTracker.AddMoves(-board()->MovesTracker.CurrentMoves());
  playUntil([this] { return amount("Life") == 4; });
  playTo(12);
}

// Up to the last level. Who has neither lives nor coins waits for half an hour.
TEST_F(Road, ToTheLastLevelLong) {
  const auto last = static_cast<std::int32_t>(play::names().size());
  startAt(begunAt = 11);
  levelscreen::forgoDynamicLessons();
  ASSERT_TRUE(isHome());
  buys = true;
  for (std::int32_t next = 20; progress() < last && !HasFailure(); next += 10) playTo(std::min(next, last));
}

}  // namespace
