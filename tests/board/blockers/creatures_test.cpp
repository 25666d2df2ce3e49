/*
 * Tests special pieces, one kind after another, on boards of a few cells. Creatures places them by
 * id through level records and sets the goals; a test then strikes cells with Hit, lets time pass
 * with Step and reads the goals, the states or the drawing. Some effects show at once and others
 * need steps, so the number of steps before a check is part of what is tested. A few tests pass by
 * the attack system and call a piece or a system directly.
 */
#include <gtest/gtest.h>

#include <functional>

#include "board/battles/Padlocks.h"
#include "board/blockers/Cages.h"
#include "board/blockers/ColoredItems.h"
#include "board/blockers/CrumblingWall.h"
#include "board/blockers/DeathCountdown.h"
#include "board/blockers/Flounder.h"
#include "board/blockers/Launchers.h"
#include "board/blockers/MegaBlocker.h"
#include "board/blockers/Rabbits.h"
#include "board/kernel/Health.h"
#include "board/powers/Magic.h"
#include "board/powers/Seeker.h"
#include "board/rules/Carpets.h"
#include "board/rules/Goals.h"
#include "board/rules/HitFilters.h"
#include "board/rules/MatchingSystem.h"
#include "support/BareTargets.h"
#include "support/TextBoard.h"

using namespace DunmereGameBoard;

namespace {

// Every board holds a power piece somewhere, or it would be shuffled.
struct Creatures : TextBoard {
  Creatures(const char* drawing, std::string pieces, std::string goals = {})
      : TextBoard(drawing, {.goals = std::move(goals), .pieces = std::move(pieces)}) {}
  // Gives null where the layer is empty, which the tests use to tell that a piece is gone. Carpets
  // lie on Bottom and cages on Attachments, so those need the layer named.
  Piece* At(Coord at, BoardLayer layer = BoardLayer::Main) const {
    return board->Pieces.GetPieceAt(at, static_cast<std::int32_t>(layer), AllCells);
  }
  // Makes a new scope at each call, so hits in a row count as separate actions and can strike the
  // same piece again.
  void Hit(Coord at, HitType type = HitType::Power, MatchColors colours = MatchColors::None) {
    board->Attacking()->CreateAttackScope(colours)->DirectHitCell(at, type, nullptr);
  }
  std::int32_t Left(int goal = 0) const {
    return board->GetSystem<IGoalsTracker>()
        ->CollectGoals()[static_cast<std::size_t>(goal)]
        ->GoalAmountLeft();
  }
};

}  // namespace

TEST(Cages, AreHitInPlaceOfWhatTheyHold) {
  Creatures b("RR.Rv\nGBYG.\n", R"({"x":1,"y":1,"id":"f"})");
  int shaken = 0;
  b.board->GetSystem<CageSystem>()->OnNeibourShake.add([&](Piece*) { ++shaken; });
  b.Hit({0, 1});
  EXPECT_EQ(shaken, 1);
  // Read as a number before the call, since the cage itself may be gone after it.
  const int before = b.At({1, 1}, BoardLayer::Attachments)->States.GetState<HealthState>()->hitPoints;
  std::vector<Coord> cluster{{0, 1}, {1, 1}};
  // The cluster is changed in place: 1,1 is taken out of it, so the caged piece survives, and the
  // cage takes the hit.
  b.board->GetSystem<MatchingSystem>()->WillClearCluster(cluster);
  EXPECT_EQ(cluster, (std::vector<Coord>{{0, 1}}));
  Piece* cage = b.At({1, 1}, BoardLayer::Attachments);
  EXPECT_TRUE(!cage || cage->States.GetState<HealthState>()->hitPoints < before);
  EXPECT_TRUE(b.At({1, 1}));
}

TEST(CarpetSpawner, LaysSandAroundItself) {
  Creatures b("RGB\n..G\nBGR\n", R"({"x":1,"y":1,"id":"K"},{"x":0,"y":1,"id":"w"},{"x":0,"y":0,"id":"c"},
                                    {"x":2,"y":2,"id":"g"})");
  Piece* there = b.At({0, 0}, BoardLayer::Bottom);
  b.Hit({1, 1});
  b.Step(1);
  int sand = 0;
  b.board->Cells.Iterate(AllCells, [&](const Cell* cell) {
    Piece* piece = cell->GetPiece(static_cast<std::int32_t>(BoardLayer::Bottom));
    if (!piece || !piece->GetComponent<Carpet>()) return;
    ++sand;
    auto* carpet = piece->States.GetState<CarpetState>();
    EXPECT_TRUE(carpet->IsRuntimeSpawnedCarpet);
    // The distance is a straight line: 0 under the spawner, 1 beside it, about 1.41 at the
    // corners.
    EXPECT_EQ(carpet->DistanceFromSpawnSource, length((cell->coord - Coord(1, 1)).ToVector2()));
  });
  // Nine cells less the one under the wall. The sand that already lay at 0,0 is counted too, and
  // it carries the same marks as the new.
  EXPECT_EQ(sand, 8);
  EXPECT_FALSE(b.At({0, 1}, BoardLayer::Bottom)) << "a wall lets nothing under it";
  EXPECT_EQ(b.At({0, 0}, BoardLayer::Bottom), there) << "sand stays where there was some";
}

TEST(Seekers, HitSandUnderFallingPieces) {
  Creatures b("G#s\n.##\n.##\n", R"({"x":0,"y":0,"id":"c"})");
  // Strikes 0,0 on behalf of the seeker, with a new scope each time, and tells whether its sand is
  // gone.
  auto strike = [&] {
    SeekerUtility::HandleCustomAttackRules(b.At({2, 2}), {0, 0},
                                           b.board->Attacking()->CreateAttackScope(MatchColors::None));
    return b.At({0, 0}, BoardLayer::Bottom) == nullptr;
  };
  EXPECT_FALSE(strike()) << "nothing falls there yet";
  // Stops in the step in which G enters 0,0, while it is still falling and therefore busy: only
  // then does the strike reach the sand below.
  for (int i = 0; i < 60 && !b.At({0, 0}); ++i) b.Step();
  ASSERT_TRUE(b.At({0, 0}) && b.At({0, 0})->IsBusy());
  EXPECT_TRUE(strike());
  b.Step(60);
  b.board->Pieces.CreatePieceAt("c", {0, 0});
  EXPECT_FALSE(strike()) << "a piece at rest takes the hit itself";
}

TEST(Cherries, AreCollectedOnceNothingCoversThem) {
  Creatures b(".#v\n", R"({"x":0,"y":0,"id":"l"},{"x":0,"y":0,"id":"L"})", R"({"id":"l","pg":1})");
  // Time alone collects nothing as long as L covers the cherry; it takes the hits that follow.
  b.Step(60);
  EXPECT_EQ(b.Left(), 1);
  for (int i = 0; i < 4; ++i) {
    b.Hit({0, 0});
    b.Step(5);
  }
  b.Step(60);
  EXPECT_EQ(b.Left(), 0);
}

TEST(LimitedCollectors, GoOnceTheirGoalIsReached) {
  Creatures b(". .#v\n", R"({"x":0,"y":0,"id":"S"},{"x":2,"y":0,"id":"S"})", R"({"id":"S","pg":3})");
  for (int left : {2, 1}) {
    b.Hit({0, 0});
    b.Step(2);
    EXPECT_EQ(b.Left(), left);
  }
  EXPECT_TRUE(b.At({0, 0}) && b.At({2, 0}));
  // The third hit lands on the other collector. Both work for the same goal, so once it is reached
  // the one at 0,0 goes as well, without another hit.
  b.Hit({2, 0});
  b.Step(90);
  EXPECT_FALSE(b.At({0, 0}) || b.At({2, 0}));
}

TEST(Launchers, TurnPiecesIntoGoalPiecesUntilThereAreEnough) {
  Creatures b(".RGB#v\nRGBR##\n", R"({"x":0,"y":1,"id":"p"})", R"({"id":"n","pg":4,"c":16})");
  // Counts by adding comparisons, each worth 0 or 1. The drawing holds no pink, so whatever is
  // found was turned by the launcher.
  auto pink = [&] {
    int count = 0;
    for (Piece* piece : b.board->Pieces.IteratePieces(AllCells))
      count += ColorableState::TryGetColour(piece) == MatchColors::Pink;
    return count;
  };
  for (int i = 0; i < 3; ++i) {
    b.Hit({0, 1});
    b.Step();
  }
  // One piece for each hit makes 3 of the 4 wanted, so the launcher must still be working after
  // the wait.
  EXPECT_EQ(pink(), 3);
  b.Step(70);
  EXPECT_EQ(b.board->GetSystem<MagicColorPickerSystem>()->MostFrequentAvailableColor, MatchColors::Pink);
  EXPECT_FALSE(b.At({0, 1})->States.GetState<LauncherState>()->IsDisabled);
  for (int i = 0; i < 3; ++i) {
    b.Hit({0, 1});
    b.Step();
  }
  // Three more hits could make six, but the fourth piece is enough for the goal; the check leaves
  // open how many turn beyond it.
  EXPECT_GE(pink(), 4);
  b.Step(2);
  EXPECT_TRUE(b.At({0, 1})->States.GetState<LauncherState>()->IsDisabled);
}

TEST(Rabbits, HopToAFreeBushWhenTheirsIsGone) {
  Creatures b("....#v\n", R"({"x":0,"y":0,"id":"a","sd":[{"_type_":"RabbitBushState","hr":true}]},
                           {"x":3,"y":0,"id":"a","sd":[{"_type_":"RabbitBushState","hr":false}]})",
              R"({"id":"a","pg":2})");
  auto& system = *b.board->GetSystem<RabbitBushSystem>();
  IGoalData* goal = b.board->GetSystem<IGoalsTracker>()->CollectGoals()[0];
  ASSERT_EQ(system.RabbitRepository.Rabbits().size(), 1u);
  // The goal asks for two bushes, but only one of them holds a rabbit, and the visible amount is
  // 1.
  EXPECT_EQ(goal->VisibleGoalAmountLeft(), 1);
  Rabbit* rabbit = system.RabbitRepository.Rabbits()[0];
  b.Hit({0, 0});
  b.Step(30);
  // The new home is set well before the rabbit gets there; its position is checked only after
  // another 120 steps.
  EXPECT_EQ(rabbit->HomeState->piece, b.At({3, 0}));
  EXPECT_FALSE(b.At({0, 0}));
  EXPECT_EQ(b.Left(), 1);
  b.Step(120);
  EXPECT_EQ(rabbit->Position(), engine::Vec2(3, 0.2f));
  Piece* last = b.At({3, 0});
  b.Hit({3, 0});
  b.Step(1);
  EXPECT_TRUE(goal->ShouldShowCollectionAnimation(last));  // nowhere to go
  b.Step(60);
  EXPECT_EQ(b.Left(), 0);
}

TEST(Snowmen, LeaveSandWhereItsLayerIsFree) {
  Creatures b(".....\n.....\n.....\n....v\n", R"({"x":1,"y":1,"id":"z"},{"x":0,"y":0,"id":"c"})");
  Piece* there = b.At({0, 0}, BoardLayer::Bottom);
  // The limit of six ends the loop even if the snowman never breaks; the check after it then fails
  // instead of the test hanging.
  for (int i = 0; i < 6 && b.At({1, 1}); ++i) {
    b.Hit({1, 1});
    b.Step(60);
  }
  EXPECT_FALSE(b.At({1, 1}));
  EXPECT_EQ(b.At({0, 0}, BoardLayer::Bottom), there);
  EXPECT_TRUE(b.At({0, 1}, BoardLayer::Bottom));
  EXPECT_EQ(b.Faults(), "");
}

TEST(CrumblingWalls, FallAsOneByTheirIndex) {
  auto wall = [](int x, int i) {
    return "{\"x\":" + std::to_string(x) + R"(,"y":0,"id":"w","sd":[{"_type_":"CrumblingWallState","i":)" +
           std::to_string(i) + "}]}";
  };
  // The walls at x 0 to 2 share index 1 and fall together, though only x 0 is struck. The one at x
  // 3 stands beside them but has index 2, so it stays.
  Creatures b(".....#v\n", wall(0, 1) + "," + wall(1, 1) + "," + wall(2, 1) + "," + wall(3, 2));
  for (int i = 0; i < 8 && b.At({0, 0}); ++i) {
    b.Hit({0, 0});
    b.Step(1);
  }
  EXPECT_TRUE(b.board->IsLogicRunning());  // unstable until the wall is gone
  b.Step(90);
  EXPECT_FALSE(b.At({0, 0}) || b.At({1, 0}) || b.At({2, 0}));
  EXPECT_TRUE(b.At({3, 0}));
}

TEST(Flounders, AreFreedWhenTheLastSandIsGone) {
  Creatures b("...\n..v\n", R"({"x":0,"y":0,"id":"y"},{"x":0,"y":0,"id":"c"},{"x":1,"y":0,"id":"c"})",
              R"({"id":"y","pg":1})");
  auto& system = *b.board->GetSystem<FlounderSystem>();
  // The flounder is placed at 0,0, yet the sand at 1,0 covers it too. The goal is read at the
  // start of each round, so the second round shows that one patch less doesn't free it.
  for (Coord at : {Coord(0, 0), Coord(1, 0)}) {
    EXPECT_EQ(b.Left(), 1);
    Piece* sand = b.At(at, BoardLayer::Bottom);
    EXPECT_TRUE(system.IsPieceCoveringFlounder(sand));
    sand->Die();
    b.Step(60);
  }
  EXPECT_EQ(b.Left(), 0);
}

TEST(MegaBlockers, GiveTheirItemsWithTheirLastHitPoints) {
  MegaBlocker blocker;
  // Arriving at 4, 3, 2 and 1 points gives an item each, and arriving at 0 gives none: 8 to 2
  // passes 4, 3 and 2, so three items; 4 to 0 passes 3, 2 and 1, three again; 1 to 0 gives
  // nothing.
  struct {
    int previous, current, items;
  } cases[] = {{8, 5, 0}, {5, 4, 1}, {4, 0, 3}, {8, 2, 3}, {1, 0, 0}};
  for (auto& c : cases)
    EXPECT_EQ(MegaBlockerSystem::GetTimesToCollectPiece(blocker, c.previous, c.current), c.items);
  Creatures b("....\n....\n...v\n", R"({"x":0,"y":0,"id":"q"})", R"({"id":"q","ca":true})");
  const int items = b.Left();
  for (int i = 0; i < 12 && b.At({0, 0}); ++i) {
    b.Hit({0, 0});
    b.Step(20);
    EXPECT_LE(b.Left(), items);
  }
  EXPECT_EQ(b.Left(), 0);
}

TEST(HermitCrabs, AreCollectedWhereTheyCanFallNoFurther) {
  Creatures b("..\n.v\n", R"({"x":0,"y":1,"id":"d"})", R"({"id":"d","pg":1})");
  // The crab starts a row above the lowest cell, so it has to fall first; after 20 steps the board
  // still has work to do with it.
  b.Step(20);
  EXPECT_FALSE(b.board->Stability()->IsBoardStable());
  b.Step(90);
  EXPECT_EQ(b.Left(), 0);
}

TEST(Mirrors, TakeTheColourOfTheMatchBesideThem) {
  // Both hits carry green, but only Neighbor, the hit of a match beside it, turns the mirror into
  // a green piece. Power leaves the cell empty.
  for (HitType type : {HitType::Neighbor, HitType::Power}) {
    Creatures b(".#v\n", R"({"x":0,"y":0,"id":"j"})");
    b.Hit({0, 0}, type, MatchColors::Green);
    b.Step(30);
    EXPECT_EQ(b.Draw(), type == HitType::Neighbor ? "G#v\n" : ".#v\n");
  }
}

TEST(Boulders, LoseOneHitPointByEachHitHoweverStrong) {
  Creatures b(".#v\n", R"({"x":0,"y":0,"id":"B"})");
  Piece* boulder = b.At({0, 0});
  for (int left : {2, 1, 0}) {
    EXPECT_EQ(b.At({0, 0}), boulder);
    HitInfo hit;
    hit.piece = boulder;
    hit.damage = 5;
    // Calls the piece directly, past the attack system. Each damage of 5 takes a single point, so
    // the three hits leave 2, 1 and 0, and the boulder goes in the steps after.
    boulder->WasHit(hit);
    EXPECT_EQ(boulder->States.GetStateImplementing<IHealthState>()->GetHitPoints(), left);
  }
  b.Step(2);
  EXPECT_FALSE(b.At({0, 0}));
}

TEST(Boulders, FeelNoSeekers) {
  Creatures b(".#sb\n", R"({"x":0,"y":0,"id":"B"})");
  auto* health = b.At({0, 0})->States.GetStateImplementing<IHealthState>();
  struct {
    Piece* attacker;
    int left;
  } cases[] = {{b.At({2, 0}), 3}, {b.At({3, 0}), 2}, {nullptr, 1}};
  // The attacker decides: the seeker at 2,0 leaves all 3 points, while b and an attack without an
  // attacker take one each.
  for (auto& c : cases) {
    b.board->Attacking()
        ->CreateAttackScope(MatchColors::None)
        ->DirectHitCell({0, 0}, HitType::Power, c.attacker);
    EXPECT_EQ(health->GetHitPoints(), c.left);
  }
}

TEST(Urns, BreakByTheirOwnColourAfterAMoment) {
  Creatures b(".#v\n", R"({"x":0,"y":0,"id":"u","sd":[{"_type_":"HitByColourState","c":1}]})");
  Piece* urn = b.At({0, 0});
  // The urn's colour is red, as the second board shows; neither a blue match nor one without a
  // colour starts its death.
  b.Hit({0, 0}, HitType::Neighbor, MatchColors::Blue);
  b.Hit({0, 0}, HitType::Neighbor);
  EXPECT_FALSE(urn->IsDying());
  PieceLocks locks;
  locks.LockPiece(urn);
  urn->Die();
  b.Step(60);
  EXPECT_EQ(b.At({0, 0}), urn) << "it waits for whoever has claimed it";
  locks.ReleaseAllLockedPieces();
  // The delay counts from the release and not from Die: 8 steps are about half of it, and 10 more
  // go past its end.
  b.Step(8);
  ASSERT_TRUE(urn->Busyness.Get<DelayedDeath::BusyState>());
  EXPECT_NEAR(urn->Busyness.Get<DelayedDeath::BusyState>()->progress, 0.5f, 0.1f);
  b.Step(10);
  EXPECT_FALSE(b.At({0, 0}));

  // A new board, since the first urn is gone. With the right colour the urn is dying at once,
  // before any step.
  Creatures red(".#v\n", R"({"x":0,"y":0,"id":"u","sd":[{"_type_":"HitByColourState","c":1}]})");
  red.Hit({0, 0}, HitType::Neighbor, MatchColors::Red);
  EXPECT_TRUE(red.At({0, 0})->IsDying());
}

TEST(Jellies, FeelNoTapsAndJellyfishLinger) {
  Creatures b(".#.v\n", R"({"x":0,"y":0,"id":"G"},{"x":2,"y":0,"id":"J"})");
  auto* jelly = b.At({0, 0})->States.GetState<HealthState>();
  // The tap is aimed at the piece itself and still takes none of its 2 points; the Power hit after
  // it takes one.
  b.board->Attacking()
      ->CreateAttackScope(MatchColors::None)
      ->DirectHit(b.At({0, 0}), {0, 0}, HitType::Click, nullptr);
  EXPECT_EQ(jelly->hitPoints, 2);
  b.Hit({0, 0});
  b.Hit({2, 0});
  b.Hit({2, 0});
  EXPECT_EQ(jelly->hitPoints, 1);
  // Two hits have killed J, but it stays on the board, dying, for at least 55 steps and is gone by
  // 65.
  b.Step(55);
  EXPECT_TRUE(b.At({2, 0}) && b.At({2, 0})->IsDying());
  b.Step(10);
  EXPECT_FALSE(b.At({2, 0}));
}

TEST(Cabins, LoseOneThingByEachHit) {
  using enum MatchColors;
  Creatures b(".#.v\n", R"({"x":0,"y":0,"id":"i"},
                           {"x":2,"y":0,"id":"i","sd":[{"_type_":"ColoredItemsState","it":[1,4],"c":true}]})");
  using Items = RemovableWithColoredItems::State;
  EXPECT_EQ(b.At({0, 0})->States.GetState<Items>()->Items, (std::vector{Blue, Red, Green, Yellow}));
  Piece* cabin = b.At({2, 0});
  auto* state = cabin->States.GetState<Items>();
  // After the first hit two things are left. Green takes neither, nor does the mixture Red | Blue,
  // though Blue alone then takes one.
  struct {
    MatchColors colours;
    int left;
  } hits[] = {{Blue, 2}, {Green, 2}, {Red | Blue, 2}, {Blue, 1}};
  for (auto& hit : hits) {
    b.Hit({2, 0}, HitType::Neighbor, hit.colours);
    EXPECT_EQ(state->GetHitPoints(), hit.left);
  }
  // While it is locked the cabin keeps its last point; after the release the same kind of hit
  // breaks it.
  PieceLocks locks;
  locks.LockPiece(cabin);
  b.Hit({2, 0});
  EXPECT_EQ(state->GetHitPoints(), 1) << "a busy one is never broken";
  locks.ReleaseAllLockedPieces();
  b.Hit({2, 0});
  b.Step();
  EXPECT_FALSE(b.At({2, 0}));
}

TEST(BigCrates, TakeOneHitOfTheAttackThatFindsThemWhole) {
  Creatures b("....\n....\n...v\n", R"({"x":0,"y":0,"id":"q"})");
  auto* health = b.At({0, 0})->States.GetState<HealthState>();
  // Each attack strikes two cells of the same crate. The first finds it whole and counts once,
  // leaving 7; the second finds it damaged and counts twice, 7 - 2 = 5.
  for (int left : {7, 5}) {
    AttackScope* attack = b.board->Attacking()->CreateAttackScope(MatchColors::None);
    for (Coord at : {Coord(0, 0), Coord(1, 0)}) attack->DirectHitCell(at, HitType::Power, nullptr);
    EXPECT_EQ(health->hitPoints, left);
  }
}

TEST(Cracks, CloseAfterSixChangesOfTheMoves) {
  Creatures b(".#v\n", R"({"x":0,"y":0,"id":"C"})", R"({"id":"C","pg":1})");
  // Changes are counted, not added up: -1, 1, -1, 1, -1 and then 1 come to 0, yet the sixth closes
  // the crack, within the call and without a step.
  for (int i = 0; i < 5; ++i) b.moves.AddMoves(i % 2 ? 1 : -1);
  EXPECT_TRUE(b.At({0, 0}));
  b.moves.AddMoves(1);
  EXPECT_FALSE(b.At({0, 0}));
  EXPECT_EQ(b.Left(), 0);
}

TEST(Padlocks, OpenWithTheKeysOfDyingTargetsWhoseMoneyCounts) {
  // Declared before the board, hence destroyed after it and the pieces made on it.
  PieceDefinition lockedType, keyType;
  auto lock = std::make_shared<InvincibilityPadlock>();
  auto keys = std::make_shared<KeyProviderOnDeath>();
  auto money = std::make_shared<BonusRewardProvider>();
  // Two keys are needed and the other target gives two, so its death alone can open the lock.
  lock->initialKeysNeeded = 2;
  keys->initialKeyAmount = 2;
  money->amountOfMoneyToProvide = 30;
  lockedType.id = "1";
  lockedType.components = {lock};
  keyType.id = "2";
  keyType.components = {keys, money};

  Creatures b(".#v\n", "");
  GameBoard& board = *b.board;
  // The systems work on a plain list of targets that the test fills by hand. No battle runs, so
  // the test itself must call each stage of a death, in order, and tick the keys along.
  auto* targets = board.Make<BareTargets>(board);
  auto* providing = board.Make<KeyProviderSystem>(*targets);
  auto* rewards = board.Make<BonusRewardProviderSystem>(*targets);
  providing->Start();
  rewards->Start();
  auto* locked = board.Make<Piece>(lockedType, board);
  auto* provider = board.Make<Piece>(keyType, board);
  targets->Add(locked);
  targets->Add(provider);

  EXPECT_FALSE(lock->IsAttackAllowed(locked, {}));
  provider->DeathSequenceStarted();
  // Leaving the list of targets pays nothing yet; the 30 count only when the piece itself is
  // removed.
  targets->PieceRemoved(provider);
  EXPECT_EQ(rewards->RewardAmount, 0);
  provider->Removed();
  EXPECT_EQ(rewards->RewardAmount, 30);
  // The keys set out when the death sequence starts. After 20 ticks the lock still holds, after 40
  // it is open.
  for (int i = 0; i < 20; ++i) providing->Tick();
  EXPECT_FALSE(lock->IsAttackAllowed(locked, {}));  // they are on their way for half a second
  for (int i = 0; i < 20; ++i) providing->Tick();
  EXPECT_TRUE(lock->IsAttackAllowed(locked, {}));
  EXPECT_EQ(providing->GetValidPadlockState(), nullptr);
}
