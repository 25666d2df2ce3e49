/*
 * Plays duels in which matches and power pieces on the board strike at an enemy ship and the enemy
 * answers each move. Duel wraps a text board with the duel's factory and record and reads health
 * and bullets from the battle targets. The tests make a move, step the board and compare hit
 * points, bullets or the whole state as text. The same seed and the same moves must give the same
 * text, so everything Duel offers for choosing moves has to be free of chance.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "board/battles/PvpEnemySystem.h"
#include "board/factory/PvpGameBoardFactory.h"
#include "board/kernel/Health.h"
#include "board/levels/LevelRecording.h"
#include "support/LogCatcher.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

constexpr std::string_view open = ".........\n.........\n.........\n.........\n.........\n.........\n";
// One match, and a seeker beside it.
constexpr std::string_view oneMatch = "RRGRBsPBY\nGPYBGBGPG\nYBPGYGBYB\nBGYPBPYGP\nPYBGPYGBY\n";

// A small board between two ships.
struct Duel : TextBoard {
  // Shared by all duels. The last test hands it to a plain board without a duel record, which it
  // refuses.
  static inline PvpGameBoardFactory factory;
  // `record`: what the duel's record says, without its braces.
  // Without a drawing the board is filled, and goes on being filled.
  explicit Duel(std::string_view record, std::string_view drawing = "", int seed = 1)
      : TextBoard(drawing.empty() ? open : drawing,
                  {.seed = seed,
                   .spawner = drawing.empty(),
                   .records = fmt::format(R"(,"pvp":{{"_type_":"pvp",{}}})", record),
                   .factory = &factory}) {}

  BattleTargetSystem& Targets() const { return *board->GetSystem<BattleTargetSystem>(); }
  // 0 once it has sunk.
  std::int32_t Health(std::string_view ship) const {
    // A sunk ship is no longer among the targets, so the search comes to its end without a find.
    for (const Piece* piece : Targets().BattleTargetPieces())
      if (piece->Definition().id == ship) return piece->States.GetState<HealthState>()->hitPoints;
    return 0;
  }
  std::int32_t Own() const { return Health("pvpfriendlyship"); }
  std::int32_t Enemy() const { return Health("pvpenemyship"); }
  bool Move() {
    // Tries swaps in a fixed order and stops at the first one accepted, so equal boards get equal
    // moves. The index encodes the place: x = 20 tries [4,1] with [5,1], as 20 % 8 = 4 and 20 / 16
    // = 1, and then [2,1] with [2,2], as 20 % 9 = 2 and 20 / 18 = 1. It covers the lower five
    // rows.
    for (int x = 0; x < 72; ++x)
      if (Swap({x % 8, x / 16}, {x % 8 + 1, x / 16}) || Swap({x % 9, x / 18}, {x % 9, x / 18 + 1}))
        return true;
    return false;
  }
  const std::vector<Piece*>& Bullets() const { return Targets().BulletSimulation().Bullets(); }
  // All that has happened so far, in figures.
  std::string State() const {
    // Floats are formatted with as many digits as it takes to tell them apart, so even the
    // smallest drift in a flight changes the text.
    std::string state = fmt::format("{} {}\n", Own(), Enemy());
    for (const Piece* bullet : Bullets()) {
      auto* flight = bullet->States.GetState<BulletState>();
      state += fmt::format("{} {} {}\n", static_cast<int>(ColorableState::TryGetColour(bullet)),
                           flight->Position.x, flight->Position.y);
    }
    return state + Draw();
  }
};

}  // namespace

TEST(Duel, EachSideHitsTheShipOfTheOther) {
  Duel duel(R"("ph":50,"eh":40,"ea":[{"weight":1,"count":4}],"pa":[])", oneMatch);
  EXPECT_EQ(duel.Own(), 50);
  // Moves the red piece from [3,4] to [2,4], beside the two at [0,4] and [1,4]. These three are
  // the only match, and each of them becomes a bullet.
  ASSERT_TRUE(duel.Swap({2, 4}, {3, 4}));
  int firstShot = 0, shots = 0, ownBullets = 0;
  for (int step = 1; step < 400; ++step) {
    const std::size_t before = duel.Bullets().size();
    duel.Step();
    // New bullets are taken to stand at the end of the list, so those from the old size onward
    // were fired in this step and still have their starting position.
    for (std::size_t i = before; i < duel.Bullets().size(); ++i) {
      const Piece* bullet = duel.Bullets()[i];
      auto* flight = bullet->States.GetState<BulletState>();
      if (!bullet->States.HasState<EnemyPieceTag>()) {
        ++ownBullets;
        // The colour tells the side and not the match: red pieces were matched, yet the player's
        // bullets are yellow.
        EXPECT_EQ(ColorableState::TryGetColour(bullet), MatchColors::Yellow);
        continue;
      }
      if (!shots++) firstShot = step;
      EXPECT_LE(step, 141);
      EXPECT_EQ(ColorableState::TryGetColour(bullet), MatchColors::Red);
      EXPECT_LT(flight->Velocity.y, 0);
      EXPECT_EQ(flight->Position.y, 34.75f);  // the lower edge of the enemy's row
      // A whole number from 0 to 8, so each shot starts exactly on one of the nine columns.
      EXPECT_EQ(flight->Position.x, std::floor(flight->Position.x));
      EXPECT_TRUE(flight->Position.x >= 0 && flight->Position.x < 9);
    }
  }
  EXPECT_EQ(shots, 4);
  EXPECT_GE(firstShot, 110);
  EXPECT_EQ(ownBullets, 3);
  // Each bullet costs one hit point: 50 - 4 = 46 here, and 40 - 3 = 37 for the enemy.
  EXPECT_EQ(duel.Own(), 46);
  EXPECT_EQ(duel.Enemy(), 37);
  EXPECT_TRUE(duel.Bullets().empty());
}

TEST(Duel, SeekersOfTheEnemyLeaveItsOwnShipAlone) {
  Duel duel(R"("ph":50,"eh":40,"ea":[],"pa":[{"weight":1,"count":2}])", oneMatch);
  int made = 0;
  duel.board->GetSystem<PvpEnemySystem>()->PowerPieceCreated.add([&](Piece*) { ++made; });
  duel.Tap({5, 4});  // the player's flies to the other ship
  // Long enough for the player's seeker to arrive, while the enemy's answer has not yet hurt
  // anybody.
  duel.Step(110);
  const std::int32_t enemy = duel.Enemy();
  EXPECT_LT(enemy, 40);
  EXPECT_EQ(duel.Own(), 50);
  duel.Step(300);
  EXPECT_EQ(made, 2);
  EXPECT_EQ(duel.Enemy(), enemy);
  // The two seekers of the enemy cost the player 10 hit points together, and its own ship has lost
  // nothing further.
  EXPECT_EQ(duel.Own(), 40);
  EXPECT_EQ(duel.Faults(), "");
}

// The result is told then, and more moves are offered.
TEST(Duel, AfterTheAnswerToTheLastMoveNobodyIsHit) {
  for (int seed = 1; seed <= 4; ++seed) {
    // With 9000 hit points neither ship sinks during the ten moves, which would cut the test
    // short.
    Duel duel(R"("ph":9000,"eh":9000,"ea":[{"count":3}],"pa":[{"count":1}])", "", seed);
    const auto& enemy = *duel.board->GetSystem<PvpEnemySystem>();
    duel.Step(400);  // the pieces come
    for (int move = 0; move < 10 && duel.Move(); ++move) {
      int steps = 0;
      // All three conditions are needed. The board may be at rest with no bullet in the air while
      // the enemy is still waiting to fire, and just IsAboutToFire covers that gap.
      while (!duel.board->Stability()->IsBoardStable() || !duel.Bullets().empty() || enemy.IsAboutToFire()) {
        duel.Step();
        ASSERT_LT(++steps, 2000);
      }
      const std::int32_t own = duel.Own(), other = duel.Enemy();
      // A shorter wait would have ended before the enemy's answer, and the comparison below would
      // prove nothing.
      EXPECT_GT(steps, 110);
      duel.Step(400);
      EXPECT_EQ(duel.Own(), own);
      EXPECT_EQ(duel.Enemy(), other);
    }
  }
}

TEST(Duel, OnlyShipsDecideIt) {
  Duel duel(R"("ph":1,"eh":3,"ea":[{"count":5}],"pi":[{"_type_":"PD","x":0,"y":9,"id":"trunk"}])", oneMatch);
  auto& goals = *duel.board->GetSystem<IGoalsTracker>();
  ASSERT_EQ(duel.Targets().BattleTargetPieces().size(), 3u);
  // The record's y of 9 becomes 24 in the coordinates of the battle.
  EXPECT_EQ(duel.Targets().BattleTargetPieces()[2]->States.GetState<BattleTargetState>()->Y, 24);
  EXPECT_FALSE(goals.CompletedAllGoals());
  ASSERT_TRUE(duel.Swap({2, 4}, {3, 4}));
  // Stays below the 110 steps before which the enemy doesn't fire, so its ship sinks before it can
  // answer the swap.
  duel.Step(50);
  duel.board->Attacking()->DirectHit({.piece = duel.Targets().BattleTargetPieces()[1], .damage = 3});
  EXPECT_EQ(duel.Enemy(), 0);
  // The trunk is still a target here, but it is no ship and doesn't hold up the victory.
  EXPECT_TRUE(goals.CompletedAllGoals());
  duel.Step(300);
  // With a single hit point, one shot out of the five would have sunk the player's ship.
  EXPECT_EQ(duel.Own(), 1) << "a sunk ship fires no more";
}

TEST(Duel, TheSameSeedAndMovesGiveTheSameDuelAlsoFromARecording) {
  constexpr const char* record =
      R"("ph":60,"eh":300,"ea":[{"weight":2,"count":3},{"count":7}],"pa":[{"count":0},{"count":1}])";
  std::string lastRecording;
  auto play = [&](int seed) {
    auto duel = std::make_unique<Duel>(record, "", seed);
    auto recorder = LevelRecorder::Create(TextBoard::Document(open, {}), "",
                                          std::make_unique<RecordingStopProvider>(*duel->board));
    recorder->StartRecording(*duel->board);
    std::string told;
    for (int move = 0; move < 12; ++move) {
      // A move may find nothing to swap, and its result is ignored. The check for more than 8
      // recorded steps makes sure that enough of the twelve took place.
      duel->Move();
      for (int step = 0; step < 90; ++step) {
        duel->Step();
        told += duel->State();
      }
    }
    lastRecording = LevelRecorder::GetLastRecording(true);
    return told;
  };
  const std::string story = play(5);
  // Compared inside EXPECT_TRUE so that a failure doesn't print two stories of 1080 states each.
  EXPECT_TRUE(play(5) == story);
  // Has to be read before play(6) below, which overwrites lastRecording.
  auto recording = LevelRecordingParser::TryParseRecording(lastRecording);
  ASSERT_TRUE(recording);
  EXPECT_GT(recording->Steps.size(), 8u);
  auto again = std::make_unique<Duel>(record, "", recording->Seed);
  LevelRecordingPlayer player(*again->board, recording, nullptr);
  Fiber fiber;
  fiber.Start(player.Run());
  std::string replayed;
  for (int step = 0; step < 12 * 90; ++step) {
    // The player moves before the board steps, as in play. It goes on being called after the
    // recording has run out, so that both stories cover 12 * 90 steps.
    fiber.Step();
    again->Step();
    replayed += again->State();
  }
  EXPECT_TRUE(replayed == story);
  EXPECT_FALSE(play(6) == story);
}

// What a document may say of a duel: it plays with what is sound, or is refused with a reason.
TEST(Duel, BadRecordsAreTrimmedOrRefused) {
  // told is a text expected in the error log while the duel still plays, and refused is a part of
  // the exception's message. A row with neither must play without any error, as with the count of
  // -5, which is accepted silently.
  const struct {
    std::string record, told, refused;
  } cases[] = {
      {R"("ph":20)", "", ""},
      {R"("ea":[],"pa":[])", "", ""},
      {R"("ea":[{"count":1000000}])", "1000000 shots at once are too many", ""},
      {R"("ea":[{"count":-5}])", "", ""},
      {R"("ea":[{"weight":"much"}])", "", "is no float"},
      {R"("ea":[{"weight":1e99},{"weight":-3}])", "is no chance", ""},
      {R"("ph":0,"eh":-7)", "hit points", ""},
      {R"("pi":[{"_type_":"PD","id":"nothing"}])", "", "\"nothing\" can't be a target of a battle"},
      {R"("pi":[{"_type_":"PD","id":"n"}])", "", "\"n\" can't be a target of a battle"},
      {R"("pi":[{"_type_":"PD","id":"trunk","y":2147483647}])", "", "stands too far away"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.record);
    LogCatcher log;
    std::string refused;
    try {
      Duel duel(c.record, oneMatch);
      EXPECT_TRUE(duel.Swap({2, 4}, {3, 4}));
      duel.Step(400);
      // Guards against the record that asks for a million shots at once: the number in the air
      // stays bounded.
      EXPECT_LE(duel.Bullets().size(), 200u);
    } catch (const engine::Error& e) {
      refused = e.what();
    }
    EXPECT_EQ(refused.empty(), c.refused.empty()) << refused;
    EXPECT_NE(refused.find(c.refused), refused.npos) << refused;
    // Holds for refused records as well: they throw but log no error of their own.
    EXPECT_EQ(log.count(engine::LogType::Error) > 0, !c.told.empty());
    EXPECT_TRUE(c.told.empty() || log.has(c.told));
  }
  EXPECT_THROW(TextBoard("RG\n", {.factory = &Duel::factory}), engine::Error);
}
