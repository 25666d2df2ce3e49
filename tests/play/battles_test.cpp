/*
 * Plays battles, boss levels and duels through the screen: the level is opened from the home
 * screen and moves are made by taps and drags. Most tests open a level, adjust hit points or moves
 * directly on the board to steer the outcome, and then let the game run on. A win is read from the
 * progress going up by one, a lost duel from the view that offers another attempt. Waits are
 * counted in game steps and bounded, so a level that hangs fails instead of blocking.
 */
#include <algorithm>
#include <set>

#include "board/battles/BattleTargets.h"
#include "board/battles/Padlocks.h"
#include "board/kernel/Health.h"
#include "board/rules/Goals.h"
#include "boardview/battles/KrakenVisuals.h"
#include "engine/audio/AudioSource.h"
#include "meta/economy/inventory/Inventory.h"
#include "play/flow/PauseLevel.h"
#include "play/mainlevels/MainLevels.h"
#include "support/HomeScreen.h"
#include "support/LevelPlay.h"

namespace {

using levelscreen::board;

// Battles and duels, played by a finger from the home screen on. PICTURES keeps what it sees.
class BattlesOnScreen : public HomeScreen {
 protected:
  void open(const std::string& level) {
    // Progress starts one below the level's place, so that the play button on the home screen
    // leads to this very level.
    startAt(play::place(level) - 1);
    levelscreen::forgoDynamicLessons();
    ASSERT_TRUE(isHome());
    game->step(30);
    game->tap("MainView/ContentLocation/HomeTabContent/Interface/PlayLevel");
    ASSERT_TRUE(levelscreen::enter(*game));
  }
  void move() {
    // Valid moves are asked for anew each time, since the board has changed since the last one.
    const auto choices = play::validMoves(*board());
    if (choices.empty()) return;  // it shuffles
    // Takes the move of the highest value, and the first of them if several are equal.
    auto best =
        std::ranges::max_element(choices, [](const auto& a, const auto& b) { return a.value < b.value; });
    // A move that starts and ends on the same cell is a tap on a piece; any other is a swap and
    // has to be dragged.
    if (best->info.From == best->info.To)
      game->tap(at(best->info.From));
    else
      game->drag(at(best->info.From), at(best->info.To));
  }
  // Until the level's result is known.
  void playOn() {
    // The address serves only for comparison: once the screen shows another level or none, this
    // one is over.
    const auto* level = levelscreen::visuals();
    // At most 80 moves, so a level that is never decided ends the loop and leaves the failure to
    // the check that follows.
    for (int moves = 0; moves < 80 && levelscreen::visuals() == level; ++moves) {
      picture("move" + std::to_string(moves));
      move();
      // The move needs some steps to get going; asked at once, the board could still look idle
      // from before.
      game->step(20);
      game->runUntil([&] { return levelscreen::visuals() != level || levelscreen::idle(); }, 900);
    }
  }
  std::int32_t progress() { return get<IMainProgressionModel>()->Progress(); }
  // Sets the hit points to this number rather than taking it off. A name that fits no target
  // changes nothing.
  void strikeTo(const std::string& ship, std::int32_t hitPoints) {
    for (auto* piece : board()->GetSystem<DunmereGameBoard::BattleTargetSystem>()->BattleTargetPieces())
      if (piece->Definition().id == ship)
        piece->States.GetState<BoardEngine::HealthState>()->SetHitPoints(hitPoints);
  }
};

TEST_F(BattlesOnScreen, TheFirstOneIsWon) {
  open("Battle001");
  const int before = progress();
  auto coins = [this] { return get<IInventoryService>()->GetAmount("Coin"); };
  const int owned = coins();
  int bonus = 0;
  auto* rewards = board()->GetSystem<DunmereGameBoard::BonusRewardProviderSystem>();
  // Listening starts before the 70 are added, so they are part of bonus, together with whatever
  // the play brings.
  rewards->RewardAdded.add([&](std::int32_t amount) { bonus += amount; });
  rewards->AddReward(70);
  playOn();
  EXPECT_TRUE(game->runUntil([&] { return progress() == before + 1; }, 1200));
  // The reward must cover 100 and every bonus that was reported, and the coins then have to grow
  // by exactly that amount. They may arrive later than the progress, hence the second wait.
  EXPECT_GE(get<IMainLevelRewardModel>()->Amount(), 100 + bonus);
  EXPECT_TRUE(
      game->runUntil([&] { return coins() == owned + get<IMainLevelRewardModel>()->Amount(); }, 1200));
}

// Through all their stages; each boss strikes and is struck on the way.
TEST_F(BattlesOnScreen, BossesAreBeaten) {
  for (const char* level : {"Kraken001", "Jellyfish001", "Crab001"}) {
    SCOPED_TRACE(level);
    open(level);
    board()->MovesTracker.AddMoves(20);  // whatever comes in
    const int before = progress();
    // Each new stage begins with its targets at 25 hit points, which shortens the fight. The first
    // stage keeps its own, as the handler runs only on a change.
    const auto token = board()->GetSystem<DunmereGameBoard::BattleTargetSystem>()->StageChanged.add([] {
      for (auto* target : board()->GetSystem<DunmereGameBoard::BattleTargetSystem>()->BattleTargetPieces())
        target->States.GetState<BoardEngine::HealthState>()->SetHitPoints(25);
    });
    playOn();
    EXPECT_TRUE(game->runUntil([&] { return progress() == before + 1; }, 1200));
    // The log is read before reinstall(), while it still belongs to the level just played.
    for (const Game::Line& line : game->log)
      if (line.type != engine::LogType::Plain) ADD_FAILURE() << line.text;
    reinstall();
  }
}

// The first one comes up once its arms are beaten.
TEST_F(BattlesOnScreen, AKrakenHasAnIntroAndMoods) {
  open("Kraken001");
  const auto* battle = board()->GetSystem<DunmereGameBoard::BattleTargetSystem>();
  // Goes through a copy, because dying may take the arm out of the list being walked.
  for (auto* arm : std::vector(battle->BattleTargetPieces())) arm->Die();
  const DunmereGameBoard::Bosses::KrakenVisuals* kraken = nullptr;
  // The kraken's piece and its picture need not appear in the same step, so a target without a
  // visual is passed over and looked for again in the next one.
  ASSERT_TRUE(game->runUntil([&] {
    for (auto* target : battle->BattleTargetPieces())
      if (auto* shown = levelscreen::visuals()->GetVisualPiece(target))
        kraken = shown->object()->get<DunmereGameBoard::Bosses::KrakenVisuals>();
    return kraken != nullptr;
  }));
  // Drawn by chance, one every few seconds.
  std::set<std::string> awaited(kraken->randomAnimations.begin(), kraken->randomAnimations.end());
  // The intro joins the random ones, so each has to be seen at least once, in any order.
  awaited.insert("intro");
  // The name at the end is read only if the check fails, and then the set still holds at least one
  // animation that was not seen.
  EXPECT_TRUE(game->runUntil(
      [&] {
        awaited.erase(kraken->KrakenAnimator()->current());
        return awaited.empty();
      },
      5400))
      << *awaited.begin();
}

TEST_F(BattlesOnScreen, ADuelIsWonAndLostByAShip) {
  open("Duel001");
  const int before = progress();
  // With one hit point left, the first shot that lands sinks the player's own ship, so the duel is
  // lost while the moves go on.
  strikeTo("pvpfriendlyship", 1);
  playOn();
  EXPECT_TRUE(game->runUntil([&] { return game->object("PreAttemptViewPvp"); }, 1800)) << "it is tried again";
  EXPECT_EQ(progress(), before);
  EXPECT_NE(std::ranges::find(engine::audio::played(), "wood-break", &engine::audio::Played::clip),
            engine::audio::played().end());
  // The same duel is entered again from the view shown after the loss. This time the enemy is
  // weakened, and the progress goes up.
  ASSERT_TRUE(levelscreen::enter(*game));
  strikeTo("pvpenemyship", 20);
  playOn();
  EXPECT_TRUE(game->runUntil([&] { return progress() == before + 1; }, 1800));
}

TEST_F(BattlesOnScreen, NobodyPaysForMovesWithAShipThatSinks) {
  open("Duel001");
  strikeTo("pvpfriendlyship", 2);
  // Brings the moves to exactly one, whatever the level gives: with 12 left it adds -11.
  board()->MovesTracker.AddMoves(1 - board()->MovesTracker.CurrentMoves());
  // The last move is used up while two hit points remain, and three shots are on their way. More
  // moves could not save the ship, so none may be offered.
  board()->Input.MadeMove({{0, 0}, {0, 0}});  // answered by three shots, two seconds later
  bool offered = false;
  // The comma makes the losing view end the wait, while offered is updated at every step and stays
  // true. An offer that shows up for a single step is noticed as well.
  EXPECT_TRUE(
      game->runUntil([&] { return offered |= shown("ContinueViewPvp") != nullptr, shown("PvpLoseView"); }));
  EXPECT_FALSE(offered);
}

// A second passes from the last shot to the result.
TEST_F(BattlesOnScreen, WhatIsDecidedStaysSo) {
  const std::string hammer = "BoosterClearSingle";
  open("Duel001");
  const int before = progress();
  // Exactly one hammer, so that a single one spent by mistake would show in the amount.
  get<IInventoryService>()->Set(hammer, 1, std::nullopt);
  // The lost duel comes first, since it leaves the progress alone and can be entered again; the
  // won one ends the test.
  for (const char* ship : {"pvpfriendlyship", "pvpenemyship"}) {
    SCOPED_TRACE(ship);
    game->tap(levelscreen::boosterButton(hammer.c_str()));
    game->step(30);
    // The hammer is already chosen when the ship sinks, so the result has to take the choice back
    // too.
    EXPECT_EQ(levelscreen::boosters().SelectedBooster.value, hammer);
    levelscreen::sink(ship);
    const auto* level = levelscreen::visuals();
    // The path is kept as text while the level still stands, because the taps below go on while it
    // is being decided.
    const std::string pause = level->place()
                                  ->root()
                                  ->object()
                                  ->getBelow<DunmereGameBoard::PlayLevel::PauseMenuButton>()
                                  ->object()
                                  ->path();
    game->step(2);
    // Taps the hammer and the pause button in turn, beginning with the hammer. Neither may react
    // once a ship has sunk.
    for (int i = 0; i < 12; ++i) {
      game->tap(i % 2 ? Game::centreOf(pause) : levelscreen::boosterButton(hammer.c_str()));
      EXPECT_FALSE(shown("PauseLevelView"));
      EXPECT_FALSE(levelscreen::boosters().SelectedBooster.value);
    }
    ASSERT_TRUE(levelscreen::collectUntil(
        *game, [&] { return shown("PreAttemptViewPvp") || progress() > before; }, 1800));
    // Only the lost duel has to be entered again; after the win the loop is over.
    if (shown("PreAttemptViewPvp")) ASSERT_TRUE(levelscreen::enter(*game));
    EXPECT_EQ(get<IInventoryService>()->GetAmount(hammer), 1);
  }
  EXPECT_EQ(progress(), before + 1);
}

// Somebody who buys a booster while the last shot flies.
TEST_F(BattlesOnScreen, AnOfferIsLookedAtToItsEnd) {
  open("Duel001");
  const int before = progress();
  // No hammer was given here, so the tap opens the offer to buy one instead of choosing it.
  game->tap(levelscreen::boosterButton("BoosterClearSingle"));
  game->step(40);
  ASSERT_TRUE(shown("BoosterRefillView"));
  levelscreen::sink("pvpenemyship");
  // The result is due during these steps, but has to wait as long as the offer is open; the level
  // stays on the screen behind it.
  game->step(400);
  EXPECT_TRUE(shown("BoosterRefillView"));
  EXPECT_TRUE(levelscreen::visuals());
  // Closing the offer is what lets the victory through.
  game->tap("BoosterRefillView/Board/Close");
  EXPECT_TRUE(game->runUntil([&] { return progress() == before + 1; }, 1800));
}

}  // namespace
