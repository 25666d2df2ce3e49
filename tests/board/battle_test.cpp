/*
 * Tests battles on small drawn boards: bullets that matches send at targets, stages that follow
 * each other, targets that move or come back, the abilities of bosses, and records that are
 * trimmed or refused. Battle puts the stages into a level record and builds the board through
 * BattleGameBoardFactory; tests then swap, tap, defeat targets or count moves. Moves and steps are
 * two separate clocks: bosses and moving targets advance by counted moves, while bullets, deaths
 * and shuffles need steps.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>

#include "board/battles/ClearPowerPieceAbility.h"
#include "board/battles/CreatePieceAbility.h"
#include "board/battles/SqueezeGameBoardAbility.h"
#include "board/factory/BattleGameBoardFactory.h"
#include "board/kernel/Health.h"
#include "support/LogCatcher.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

// One match, of the first three columns.
constexpr std::string_view oneMatch = "RRGRBYPBY\nGPYBGBGPG\nYBPGYGBYB\nBGYPBPYGP\nPYBGPYGBY\n";

// A small board under targets.
struct Battle : TextBoard {
  // Static, so it exists before the base class is built with its address, and a plain TextBoard
  // can be given it as well.
  static inline Battles::BattleGameBoardFactory factory;
  explicit Battle(std::string_view stages, std::string_view drawing = oneMatch)
      : TextBoard(drawing, {.records = fmt::format(R"(,"Battle":{{"_type_":"Battle","stages":{}}})", stages),
                            .factory = &factory}) {}

  BattleTargetSystem& System() const { return *board->GetSystem<BattleTargetSystem>(); }
  // A missing index throws here instead of reading past the end, so tests that expect no target
  // ask the list itself whether it is empty.
  Piece* Target(std::size_t index = 0) const { return System().BattleTargetPieces().at(index); }
  static std::int32_t Health(const Piece* target) {
    return target->States.GetStateImplementing<IHealthState>()->GetHitPoints();
  }
  static Coord Place(const Piece* target) {
    auto* state = target->States.GetState<BattleTargetState>();
    return {state->X, state->Y};
  }
  // Goes straight to the attack system, with more damage than any target here has points, so no
  // match or bullet is involved.
  void Defeat(Piece* target) const { board->Attacking()->DirectHit({.piece = target, .damage = 9999}); }
  // As far as targets and bosses are concerned.
  void CountMove() const { board->Input.MadeMove({{0, 0}, {0, 0}}); }
  int Count(char piece) const {
    const std::string drawn = Draw();
    return static_cast<int>(std::ranges::count(drawn, piece));
  }
};

// Wraps the targets into a list of one stage; a test of several stages writes the whole list
// itself.
std::string Stage(std::string_view targets) {
  return fmt::format(R"([{{"sp":[{}]}}])", targets);
}

}  // namespace

TEST(Battle, AMatchHitsATargetOnceOrWithEveryBullet) {
  const struct {
    const char* target;
    int damage;
  } cases[] = {{"barrel", 1}, {"krakenarm", 2}};  // both are two columns wide
  // Three bullets rise, but a target at x 0 that is two columns wide can meet only two of them.
  // The barrel loses 1 for the whole match, the krakenarm 1 for each bullet that meets it, so 2.
  for (const auto& c : cases) {
    Battle battle(Stage(fmt::format(R"({{"x":0,"y":1,"id":"{}"}})", c.target)));
    const std::int32_t before = Battle::Health(battle.Target());
    // The top line of the drawing is row 4: its RRGR becomes RRRG, and the three reds clear.
    ASSERT_TRUE(battle.Swap({2, 4}, {3, 4}));
    // A reference to the live list: it fills while the loop below waits and is empty again once
    // the bullets are spent.
    const auto& bullets = battle.System().BulletSimulation().Bullets();
    for (int step = 0; step < 60 && bullets.empty(); ++step) battle.Step();
    ASSERT_EQ(bullets.size(), 3u) << c.target;
    EXPECT_EQ(ColorableState::TryGetColour(bullets[0]), MatchColors::Red);
    battle.Step(200);
    EXPECT_TRUE(bullets.empty());
    EXPECT_EQ(Battle::Health(battle.Target()), before - c.damage) << c.target;
  }
}

// Whatever becomes a power piece fires from where it meets, and only once.
TEST(Battle, AMergeFiresFromWhereItMeets) {
  Battle battle(Stage(R"({"x":0,"y":20,"id":"barrel"})"), "RRGRBYPBY\nGPRYBGBGP\nYBPGYGBYB\n");
  // Lifts the R of column 2 from row 1 to row 2, where RRGR becomes RRRR.
  ASSERT_TRUE(battle.Swap({2, 1}, {2, 2}));
  std::vector<float> columns;
  const auto& bullets = battle.System().BulletSimulation().Bullets();
  // seen is the size of the list after the step before, so only new bullets are read, close to
  // where they start. The target at y 20 leaves them a long way to fly.
  for (std::size_t step = 0, seen = 0; step < 40; ++step, seen = bullets.size()) {
    battle.Step();
    for (std::size_t i = seen; i < bullets.size(); ++i)
      columns.push_back(bullets[i]->States.GetState<BulletState>()->Position.x);
  }
  // All four start in column 2, where the swapped piece landed, not one in each of the columns 0
  // to 3; a second volley would make the list longer.
  EXPECT_EQ(columns, std::vector<float>(4, 2));
}

// The next stage comes while the last target is still dying; shots that arrive in between are lost.
TEST(Battle, StageFollowsStage) {
  Battle battle(
      R"([{"sp":[{"x":1,"y":0,"id":"barrel"}]},{"sp":[]},{"sp":[{"x":0,"y":1,"id":"krakenarm"}]}])");
  int stages = 0;
  battle.System().StageChanged.add([&] { ++stages; });
  // The second stage has no targets and ends by itself: one step leads into it, the next into the
  // third.
  battle.Defeat(battle.Target());
  battle.Step();
  EXPECT_EQ(stages, 1);
  battle.Step();
  ASSERT_EQ(stages, 2);
  const std::int32_t before = Battle::Health(battle.Target());
  // The swap below costs a krakenarm at this place 2 points when attacks are on; now it must cost
  // none.
  battle.System().StageEventData().DisableAttack();
  ASSERT_TRUE(battle.Swap({2, 4}, {3, 4}));
  battle.Step(200);
  EXPECT_EQ(Battle::Health(battle.Target()), before);
  battle.Defeat(battle.Target());
  battle.Step(200);
  EXPECT_EQ(stages, 2);
  EXPECT_TRUE(battle.System().BattleTargetPieces().empty());
}

TEST(Battle, TargetsSwingAndComeBack) {
  Battle battle(
      Stage(R"({"x":4,"y":0,"id":"urchin","sd":[{"_type_":"MovableBattleTargetState","d":-2,"m":2}]})"));
  std::string places;
  for (int move = 0; move < 10; ++move) {
    battle.CountMove();
    places += fmt::format("{}", Battle::Place(battle.Target()).x);
  }
  // With m of 2 the target shifts at every second move, and d of -2 lets it go from 4 to 2 before
  // it turns: 4, 3, 3, 2, 2, 3, 3, 4, 4, 3.
  EXPECT_EQ(places, "4332233443");
  EXPECT_EQ(battle.System().PieceToCollider(battle.Target())->Bounds().x, 2.5f);
  Piece* first = battle.Target();
  battle.Defeat(first);
  battle.Step(10);
  EXPECT_TRUE(battle.System().BattleTargetPieces().empty());
  battle.Step(60);
  // What comes back is a new piece and not the old one revived, so pointers to the beaten target
  // must not be used for it.
  ASSERT_NE(battle.Target(), first);
  EXPECT_EQ(Battle::Health(battle.Target()), 2);
  // Two moves are enough for one shift here, so a target that still swung would have left column
  // 3.
  battle.CountMove();
  battle.CountMove();
  EXPECT_EQ(Battle::Place(battle.Target()), Coord(3, 0)) << "it stands still where it was removed";
}

TEST(Battle, APropellerFollowsAnUrchinThatMovesOn) {
  Battle b(
      Stage(
          R"({"x":3,"y":1,"id":"urchin","sd":[{"_type_":"MovableBattleTargetState","d":4,"m":1},{"_type_":"HealthState","hp":50}]})"),
      ".........\n.........\n.........\n.........\n.........\ns........\n");
  b.Tap({0, 0});
  b.Step(40);
  // With m of 1 each move shifts the target by a column, so it goes from 3 to 5 after the tap. Its
  // 50 points let it survive the hit, whose cost of 5 can then be read.
  b.CountMove();
  b.CountMove();
  b.Step(400);
  EXPECT_EQ(Battle::Health(b.Target()), 45);
}

// A level that says something else of a target leaves its rhythm to the definition.
TEST(Battle, WhatALevelLeavesOutIsAsDefined) {
  Battle jelly(
      Stage(R"({"x":0,"y":0,"id":"greatjelly","sd":[{"_type_":"ClearPowerPieceAbilityState","it":1}]})"));
  Battle kraken(Stage(R"({"x":0,"y":0,"id":"kraken","sd":[{"_type_":"SqueezeGameBoardAbilityState"}]})"));
  for (int move = 1; move <= 5; ++move) {
    jelly.CountMove();
    kraken.CountMove();
    // The count starts at the level's 1 and wraps at 4, which comes from the definition: 2, 3, 0,
    // 1, 2.
    EXPECT_EQ(jelly.Target()->States.GetState<ClearPowerPieceAbilityState>()->CurrentTurn, (move + 1) % 4);
    EXPECT_EQ(kraken.board->Input.IsBoardInteractable(), move < 5);
  }
  Battle urchin(Stage(R"({"x":1,"y":0,"id":"urchin","sd":[{"_type_":"MovableBattleTargetState","d":1}]})"));
  urchin.CountMove();
  urchin.CountMove();
  // The level gives no m. A pace of 1 would have taken it to 2 and back to 1, so ending at 2 shows
  // the defined pace of 2.
  EXPECT_EQ(Battle::Place(urchin.Target()), Coord(2, 0));
}

TEST(Battle, ABossReplacesPiecesAfterAWarning) {
  Battle battle(Stage(R"({"x":0,"y":0,"id":"giantcrab","sd":[{"_type_":"CreatePieceAbilityState",)"
                      R"("it":1,"at":3,"ac":5,"vc":[{"x":0,"y":0},{"x":8,"y":2}]}]})"));
  auto& state = *battle.Target()->States.GetState<CreatePieceAbilityState>();
  EXPECT_FALSE(state.AttackNextTurn());
  // The count starts at 1 (it) and the attack comes at 3 (at): the first move brings the warning,
  // the second the attack.
  battle.CountMove();
  EXPECT_TRUE(state.AttackNextTurn());
  battle.CountMove();
  std::size_t chosen = 0;
  state.PiecesCreated.add([&](const std::vector<Piece*>& pieces) { chosen = pieces.size(); });
  battle.Step(100);
  // ac is 5, but vc lists two cells, so two pieces are chosen. The choice is told first; the new
  // pieces show on the board only in the steps after it.
  EXPECT_EQ(chosen, 2u);
  EXPECT_EQ(battle.Count('s'), 0);
  EXPECT_FALSE(state.AttackNextTurn());
  battle.Step(60);
  EXPECT_EQ(battle.Count('s'), 2);
  // One that is beaten before it winds up does nothing.
  battle.CountMove();
  battle.CountMove();
  battle.CountMove();
  battle.Defeat(battle.Target());
  battle.Step(200);
  EXPECT_EQ(chosen, 2u);
}

TEST(Battle, ABossTakesPowerPiecesFirst) {
  Battle battle(Stage(R"({"x":0,"y":0,"id":"smalljelly","sd":[)"
                      R"({"_type_":"ClearPowerPieceAbilityState","at":1}]})"),
                "RRGRBbPBY\nGPYBGBGPG\nYBPGYGBYB\n");
  auto& state = *battle.Target()->States.GetState<ClearPowerPieceAbilityState>();
  std::string taken;
  state.AttackStarted.add([&](Piece* piece) {
    taken += piece->Definition().id;
    EXPECT_TRUE(piece->IsBusy()) << "nobody else may use it";
  });
  // With at of 1 each move is an attack, so the warning stands from the start and again after each
  // one.
  EXPECT_TRUE(state.AttackNextTurn());
  for (int move = 0; move < 2; ++move) {
    battle.CountMove();
    battle.Step(200);
  }
  EXPECT_EQ(taken, "bn");
  // Two pieces taken account for two empty cells; an explosion would have emptied more.
  EXPECT_EQ(battle.Count('b') + battle.Count('.'), 2) << "the bomb did not go off";
  EXPECT_TRUE(state.AttackNextTurn());
}

TEST(Battle, ASqueezeShufflesWhileThePlayerWaits) {
  Battle battle(
      Stage(R"({"x":0,"y":0,"id":"kraken","sd":[{"_type_":"SqueezeGameBoardAbilityState","at":2}]})"));
  battle.Step(5);
  const std::string before = battle.Draw();
  battle.CountMove();
  EXPECT_TRUE(battle.board->Input.IsBoardInteractable());
  // With at of 2 the second move starts the squeeze. The board closes at once, is still unshuffled
  // after 80 steps, has changed by 90 and is open again by 150.
  battle.CountMove();
  EXPECT_FALSE(battle.board->Input.IsBoardInteractable());
  battle.Step(80);
  EXPECT_EQ(battle.Draw(), before);
  EXPECT_FALSE(battle.board->Input.IsBoardInteractable());
  battle.Step(10);
  EXPECT_NE(battle.Draw(), before);
  battle.Step(60);
  EXPECT_TRUE(battle.board->Input.IsBoardInteractable());
}

// What a document may say of a battle: it plays with what is sound, or is refused with a reason.
TEST(Battle, BadRecordsAreTrimmedOrRefused) {
  const std::string none = "No battle stages set up!";
  auto urchin = [](std::string_view state) {
    return Stage(fmt::format(R"({{"x":0,"y":0,"id":"urchin","sd":[{}]}})", state));
  };
  auto crab = [](std::string_view state) {
    return Stage(fmt::format(
        R"({{"x":0,"y":0,"id":"giantcrab","sd":[{{"_type_":"CreatePieceAbilityState",{}}}]}})", state));
  };
  // told is part of the single message expected in the log, refused part of the error expected;
  // with both empty the record must pass in silence. The huge numbers are the limits of 32-bit
  // integers, where a sum or a change of sign would overflow.
  const struct {
    std::string stages, told, refused;
  } cases[] = {
      {"[]", "", none},
      {"null", "", none},
      {R"([{}])", "", ""},
      {Stage(R"({"x":0,"y":0,"id":"nothing"})"), "", "\"nothing\" can't be a target of a battle"},
      {Stage(R"({"x":0,"y":0,"id":"n"})"), "", "\"n\" can't be a target of a battle"},
      {Stage(R"({"x":-2147483648,"y":0,"id":"trunk"})"), "", "stands too far away"},
      {urchin(R"({"_type_":"MovableBattleTargetState","d":-2147483648,"m":1})"), "reach of a moving target",
       ""},
      {urchin(R"({"_type_":"MovableBattleTargetState","d":3,"m":-1})"), "", ""},
      {urchin(R"({"_type_":"HealthState","hp":-5})"), "", ""},
      {urchin(R"({"_type_":"KrakenArms"})"), "Skipping an unknown state", ""},
      {crab(R"("at":1,"ac":2147483647)"), "", ""},
      {crab(R"("at":1,"ac":-1,"vc":[{"x":-5,"y":99}])"), "", ""},
      {crab(R"("at":-2147483648)"), "time between two attacks", ""},
      {crab(R"("it":2147483647)"), "first turn of a boss", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.stages);
    // Must stand before the battle is built, as that is when its records are read.
    LogCatcher log;
    std::string refused;
    try {
      Battle battle(c.stages);
      EXPECT_TRUE(battle.Swap({2, 4}, {3, 4}));
      // Bullets, moves and abilities all get their turn, so a value that was let through is also
      // played with.
      battle.Step(400);
      battle.CountMove();
      battle.Step(200);
    } catch (const engine::Error& e) {
      refused = e.what();
    }
    EXPECT_EQ(refused.empty(), c.refused.empty()) << refused;
    // An empty text is found in every string, so this line alone would accept an unexpected error;
    // the comparison before it catches that.
    EXPECT_NE(refused.find(c.refused), refused.npos) << refused;
    const int told = log.count(engine::LogType::Error) + log.count(engine::LogType::Warning);
    EXPECT_EQ(told, c.told.empty() ? 0 : 1) << (log.lines.empty() ? "" : log.lines.front().second);
    EXPECT_TRUE(c.told.empty() || log.has(c.told)) << (log.lines.empty() ? "" : log.lines.front().second);
  }
  try {
    TextBoard("RG\n", {.factory = &Battle::factory});
    ADD_FAILURE() << "a level without the record was taken";
  } catch (const engine::Error& e) {
    EXPECT_EQ(e.what(), none);
  }
}
