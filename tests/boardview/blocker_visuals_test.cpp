/*
 * Strikes blockers, collectors and coin givers on small boards and reads back which animation,
 * part or effect they show. A test draws its board with Show, where the last row of the picture is
 * y = 0 and the JSON adds pieces with states of their own, then goals and further board data.
 * Visual fetches the view of a piece by cell and, where needed, layer; Hit or a direct call then
 * changes it, and game.step lets frames pass. Effects are counted in the shared pool, so a count
 * also holds those still running from earlier blows.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <set>

#include "board/battles/Padlocks.h"
#include "boardview/battles/VisualCoinBox.h"
#include "boardview/blockers/VisualColoredItems.h"
#include "boardview/blockers/VisualEndlessCollector.h"
#include "boardview/blockers/VisualFlounder.h"
#include "boardview/blockers/VisualHoneySystem.h"
#include "boardview/blockers/VisualMegaBlocker.h"
#include "boardview/blockers/VisualRabbits.h"
#include "boardview/pieces/VisualSkeletalHitStates.h"
#include "boardview/pieces/VisualSkeletalReactions.h"
#include "engine/resources/Authored.h"
#include "engine/types/JsonText.h"
#include "play/stages/BonusRewardCollectorPanel.h"
#include "support/BareTargets.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

// Blockers as the game's own templates show them.
class BlockerVisualsTest : public ShownBoard {};

TEST_F(BlockerVisualsTest, LeavesGrowBetweenHoneysAndGoWithEither) {
  // Both ends of the range are equal, so the random draw can only give two leaves per side and the
  // counts below are exact.
  visuals->object()->get<VisualHoneySystem>()->leaves.randomRangeOfLeavesPerSide = {2, 2};
  Show("RGR\nGRG\n", R"({"x":0,"y":0,"id":"k"},{"x":1,"y":0,"id":"k"},{"x":0,"y":1,"id":"k"})");
  // Kept by reference, so the size read after the hit is that of the live list. The honey at (0,
  // 0) shares one edge with each of the others, and two edges of two leaves make four; the other
  // two honeys only meet at a corner.
  const auto& leaves = Visual<VisualHoney>({0, 0}, 4).ParentedLeaves;
  ASSERT_EQ(leaves.size(), 4u) << "the lower left one carries those of both edges";
  EXPECT_TRUE(Visual<VisualHoney>({1, 0}, 4).ParentedLeaves.empty());
  EXPECT_TRUE(Visual<VisualHoney>({0, 1}, 4).ParentedLeaves.empty());
  // x = 0.5 is the edge towards (1, 0), so these two leaves must go when that honey is hit. They
  // stand a third of a cell apart around the middle of the edge, each 0.01 further in z than the
  // one before.
  EXPECT_LT(engine::distance(leaves[2]->place()->position(), Vec3(0.5f, -1 / 6.0f, -0.03f)), 0.001f);
  EXPECT_LT(engine::distance(leaves[3]->place()->position(), Vec3(0.5f, 1 / 6.0f, -0.04f)), 0.001f);
  Hit({1, 0}, 4);
  EXPECT_EQ(leaves.size(), 2u);
}

TEST_F(BlockerVisualsTest, WhatWaitsInAClosedRoomIsWholeWhenItOpens) {
  visuals->object()->get<VisualHoneySystem>()->leaves.randomRangeOfLeavesPerSide = {2, 2};
  // The regions split the picture by row: the first is y = 1, the second y = 0, which holds both
  // honeys and the collector. Nothing opens that second room here, yet its honeys must already
  // have the two leaves of their common edge.
  Show(
      "RGR\nGoG\n", R"({"x":0,"y":0,"id":"k"},{"x":1,"y":0,"id":"k"})", R"({"id":"n","pg":99,"c":1})",
      R"(,"LevelRegions":{"_type_":"LevelRegions","rs":[{"l":0,"r":2,"b":1,"t":1},{"l":0,"r":2,"b":0,"t":0}]})");
  EXPECT_EQ(Visual<VisualHoney>({0, 0}, 4).ParentedLeaves.size(), 2u);
  // The goal names another piece, so the definition has to be found through the collector that
  // stands in the closed row.
  EXPECT_TRUE(VisualEndlessCollectorSystem::GetPieceDefinition(*text->board));
}

TEST_F(BlockerVisualsTest, HoneysRustleAroundAHitAndDownAColumnOfFallingPieces) {
  // The gap at the foot of the first column sets the pieces above it falling, and that alone has
  // to start the rustling; nothing is hit until later.
  Show("RGR\nGRG\nRGR\n.RG\n",
       R"({"x":0,"y":1,"id":"k"},{"x":0,"y":2,"id":"k"},{"x":0,"y":3,"id":"k"},{"x":2,"y":0,"id":"k"})");
  const Figure top = Visual<VisualHoney>({0, 3}, 4).skeletonAnimation,
               low = Visual<VisualHoney>({0, 1}, 4).skeletonAnimation;
  ASSERT_TRUE(game.runUntil([&] { return Playing(top) == "rustling"; }, 10));
  // The rustle travels downwards: the honey two cells below the top one is still idle six frames
  // after the top one began, and has joined in by the tenth.
  game.step(6);
  EXPECT_EQ(Playing(low), "idle");
  game.step(4);
  EXPECT_EQ(Playing(low), "rustling");
  // The wait keeps the rustle of the fall apart from that of the hit below.
  game.step(70);
  auto& far = Visual<VisualHoney>({2, 0}, 4);
  ASSERT_FALSE(far.IsPlayingAnimations());
  // The honeys directly above and below the struck cell answer, while the one two columns away
  // must stay still.
  Hit({0, 2}, 4);
  EXPECT_EQ(Playing(top), "rustling");
  EXPECT_EQ(Playing(low), "rustling");
  EXPECT_FALSE(far.IsPlayingAnimations());
}

TEST_F(BlockerVisualsTest, AHitThatCutsAnEntryShortLeavesTheFigureResponsive) {
  Show("lGR\n", R"({"x":0,"y":0,"id":"L"})");  // a leaf keeps it where it is
  auto& snail = Visual<VisualSkeletalReactions>({0, 0});
  // Each reading costs a frame, so the calls below also move time on.
  auto playing = [&] {
    game.step();
    return Playing(snail.skeletal);
  };
  EXPECT_EQ(playing(), "idle");
  snail.RevealPiece();
  EXPECT_EQ(playing(), "spawn");
  snail.VisualPiece->Landed();
  EXPECT_EQ(playing(), "spawn") << "only a hit may interrupt it";
  HitInfo hit;
  hit.piece = &snail.Piece();
  // The hit is reported to the piece itself, without an attack, and carries nothing but the piece.
  snail.Piece().WasHit(hit);
  EXPECT_EQ(playing(), "hit");
  EXPECT_FALSE(snail.OverridesDefaultAnimations());
  // Without a gravityAnimationName the figure does not override the default animations. The name
  // given here is borrowed from an animation that the figure is known to have, so the landing
  // below must play "hit"; the sixty frames in between let the real hit end first.
  snail.gravityAnimationName = "hit";
  EXPECT_TRUE(snail.OverridesDefaultAnimations());
  game.step(60);
  // A landing was ignored while the entry played. If the entry that was cut short still counted as
  // running, this one would be ignored too.
  snail.VisualPiece->Landed();
  EXPECT_EQ(playing(), "hit");
  game.step(60);
  EXPECT_EQ(playing(), "idle");
}

TEST_F(BlockerVisualsTest, AJellyLooksLikeItsHitPoints) {
  Show(".R\n", R"({"x":0,"y":0,"id":"G"})");
  auto& jelly = Visual<VisualSkeletalHitStates>({0, 0});
  // The number in the name follows the hit points: 2 at first, 1 after a hit, and the answer to a
  // tap is then tap1.
  EXPECT_EQ(Playing(jelly.skeletal), "hitPoints2");
  Hit({0, 0});
  EXPECT_EQ(Playing(jelly.skeletal), "hitPoints1");
  jelly.VisualizeInvalidTap();
  EXPECT_EQ(Playing(jelly.skeletal), "tap1");
}

TEST_F(BlockerVisualsTest, AJellyfishWithOneHitPointIsAwakeFromTheStart) {
  // The jellyfish in the picture keeps the hit points of its definition, and the one in the JSON
  // is set to 1. Neither is hit, so the difference must come from the state found at creation and
  // not from a change.
  Show("RJ.\n", R"({"x":2,"y":0,"id":"J","sd":[{"_type_":"HealthState","hp":1}]})");
  game.step(3);
  EXPECT_EQ(Playing(Visual<VisualSkeletalReactions>({1, 0}).skeletal), "idle");
  EXPECT_EQ(Playing(Visual<VisualSkeletalReactions>({2, 0}).skeletal), "awake");
}

TEST_F(BlockerVisualsTest, CollectorsAnswerHitsAndCloseTogether) {
  // Three are wanted in all, so two hits on the left collector and one on the right use up the
  // goal.
  Show("RooG\n", "", R"({"id":"o","pg":3})");
  auto &left = Visual<VisualEndlessCollector>({1, 0}), &right = Visual<VisualEndlessCollector>({2, 0});
  auto effects = [&] { return visuals->Pool().ActiveInstancesCount(); };
  Hit({1, 0});
  EXPECT_EQ(Playing(left.skeletal), "hitOnLeftSide");
  EXPECT_EQ(effects(), 1u);
  Hit({1, 0});
  EXPECT_EQ(effects(), 1u) << "a hit is still shown";
  Hit({2, 0});  // the last one that is wanted
  EXPECT_EQ(Playing(right.skeletal), "hitOnRightSide");
  EXPECT_EQ(effects(), 1u);
  // The goal is complete by now, but closing waits for the hit animation. Both then close,
  // although only the right one took the last hit.
  game.step(20);
  EXPECT_EQ(Playing(left.skeletal), "hitOnLeftSide");
  game.step(60);
  EXPECT_EQ(Playing(left.skeletal), "closed");
  EXPECT_EQ(Playing(right.skeletal), "closed");
}

TEST_F(BlockerVisualsTest, FloundersFillTheirCellsAndWriggleOnceInAWhile) {
  Show("RGRGRG\nGRGRGR\nYYBYBB\n",
       R"({"x":0,"y":1,"id":"y","sd":[{"_type_":"DynamicMultiCellState","i":2}]},)"
       R"({"x":5,"y":0,"id":"y","sd":[{"_type_":"DynamicMultiCellState","i":1}]})");
  auto &lying = Visual<VisualFlounder>({0, 1}, 0), &standing = Visual<VisualFlounder>({5, 0}, 0);
  // These are offsets from the piece's own cell to the middle of what it covers: (1, 0.5) is the
  // middle of three columns by two rows, (0, 0.5) that of one column by two rows.
  EXPECT_EQ(lying.SkeletonTransform()->position(), Vec3(1, 0.5f, 0));
  EXPECT_LT(engine::distance(lying.SkeletonTransform()->scale(), Vec3(0.495f, 0.5f, 1)), 0.001f);
  EXPECT_EQ(standing.SkeletonTransform()->position(), Vec3(0, 0.5f, 0));
  // An angle may be given as 270 or as -90. The remainder brings both to the same value, as 270 -
  // 360 = -90.
  EXPECT_NEAR(std::remainder(standing.SkeletonTransform()->euler().z, 360), -90, 0.01);
  EXPECT_EQ(standing.GetCollectionAnimation(), "verticalCollection");

  // Takes away a piece that lies over the flounder and reads the animation at once. Each call
  // needs a cell that still has a piece.
  auto wrigglesAt = [&](Coord at) {
    text->board->Pieces.Remove(&At(at));
    return Playing(lying.skeletonAnimation) == "hit";
  };
  EXPECT_TRUE(wrigglesAt({2, 2}));
  // The pause counts from the last wriggle shown: at 50 frames a removal is passed over, and at 65
  // it is answered. The one passed over must not start the pause anew, or the last check would
  // fail.
  game.step(50);
  EXPECT_FALSE(wrigglesAt({1, 1}));
  game.step(15);
  EXPECT_TRUE(wrigglesAt({0, 1}));
}

TEST_F(BlockerVisualsTest, ColouredItemsWaitBehindTheCurtainAndGoInOrder) {
  // The three items stand in slot order as 1, 4, 1. The red hits below take the first and the
  // third, the blue one takes the item between them.
  Show("R.\n", R"({"x":1,"y":0,"id":"i","sd":[{"_type_":"ColoredItemsState","it":[1,4,1],"c":true}]})");
  auto& cabin = Visual<VisualColoredItems>({1, 0});
  const auto& slots = cabin.skeletonAnimations;
  auto shown = [&] {
    return std::ranges::count_if(slots, [](const Figure& slot) { return slot->object()->active(); });
  };
  EXPECT_EQ(shown(), 0);
  // The first hit has no colour and only opens the curtain; all three items come into view and
  // none is lost.
  Hit({1, 0});
  EXPECT_EQ(Playing(cabin.curtainSkeleton), "out");
  EXPECT_EQ(shown(), 3);
  EXPECT_EQ(Playing(slots[2]), "appear");
  // One hit takes one item even if two have its colour, and the lower slot goes first. The next
  // red hit has to pass over slot 0, which is already struck, and reach slot 2.
  Hit({1, 0}, BoardLayers::Main, MatchColors::Red);
  EXPECT_EQ(Playing(slots[0]), "hit");
  EXPECT_EQ(Playing(slots[2]), "appear");
  Hit({1, 0}, BoardLayers::Main, MatchColors::Red);
  EXPECT_EQ(Playing(slots[2]), "hit");
  EXPECT_EQ(visuals->Pool().ActiveInstancesCount(), 0u);
  // This takes the last item, and only now does an effect appear.
  Hit({1, 0}, BoardLayers::Main, MatchColors::Blue);
  EXPECT_EQ(visuals->Pool().ActiveInstancesCount(), 1u);
}

TEST_F(BlockerVisualsTest, ACrateLosesItsLidThenItsItems) {
  Show("..R\n..R\n", R"({"x":0,"y":0,"id":"q","sd":[{"_type_":"HealthState","hp":7}]})");
  auto& crate = Visual<VisualMegaBlocker>({0, 0});
  // The crate has two renderers of its own before any item is made, which the check for zero below
  // confirms; what is beyond them is items.
  auto items = [&] { return crate.object()->getAllBelow<engine::SkeletalRenderer>().size() - 2; };
  auto effects = [&] { return visuals->Pool().ActiveInstancesCount(); };
  EXPECT_EQ(items(), 0u);
  // The view is told of each change directly, so the hit points of the piece itself stay at 7
  // throughout. Going from 7 to 6 brings out the five items without an effect.
  crate.AnimateChangeOfHitPoints(7, 6, 0);
  EXPECT_EQ(items(), 5u);
  EXPECT_EQ(effects(), 0u);
  crate.AnimateChangeOfHitPoints(6, 5, 0);
  EXPECT_EQ(effects(), 1u) << "the lid";
  // Two hit points are two items, each with its effect, on top of the one for the lid: 1 + 2 = 3.
  // Only one frame passes in the whole test, so the earlier effects are still counted.
  crate.AnimateChangeOfHitPoints(5, 3, 2);
  EXPECT_EQ(effects(), 3u);
  // Items that are gone leave the object tree only with the next frame, so counting them before it
  // would be too early.
  game.step();
  EXPECT_EQ(items(), 3u);
  crate.AnimateChangeOfHitPoints(3, 0, 2);
  EXPECT_EQ(effects(), 6u) << "two items and the crate, with one left in it";
}

TEST_F(BlockerVisualsTest, AFishLeavesItsBushAndSettlesInAnother) {
  // The bush at (1, 1) is given the fish by its state; the one in the picture, at (2, 0), starts
  // without.
  Show("R.G\nGRa\n", R"({"x":1,"y":1,"id":"a","sd":[{"_type_":"RabbitBushState","hr":true}]})");
  const Figure home = Visual<VisualRabbitBush>({1, 1}).FrontSkeletal,
               next = Visual<VisualRabbitBush>({2, 0}).FrontSkeletal;
  EXPECT_TRUE(Playing(home).starts_with("idleWithFish"));
  EXPECT_EQ(Playing(next), "idleNoFish");
  auto& fish =
      *visuals->object()->get<VisualRabbitBushSystem>()->VisualRabbitRepository()->VisualRabbits()[0];
  // The argument lets the search find inactive objects, which is needed because the swimmer is
  // switched off while the fish sits in a bush.
  const Figure swimmer = fish.Transform()->object()->getBelow<engine::SkeletalRenderer>(true);
  EXPECT_FALSE(swimmer->object()->active());

  Hit({1, 1});
  EXPECT_EQ(Playing(home), "destroyed");
  // Waits until the figure is both visible and playing the animation. Called one after the other,
  // these waits also check the order of the stages.
  auto plays = [&](const Figure& figure, std::string_view animation) {
    return game.runUntil([&] { return figure->object()->active() && Playing(figure) == animation; }, 80);
  };
  EXPECT_TRUE(plays(swimmer, "movementStarted"));
  EXPECT_EQ(fish.Transform()->position().z, VisualRabbit::SPRITE_Z_POSITION);
  // From (1, 1) to (2, 0) the fish gains a column, hence the animation to the right and the
  // arrival that matches it.
  EXPECT_TRUE(plays(swimmer, "right"));
  EXPECT_TRUE(plays(next, "fishEnters"));
  EXPECT_EQ(Playing(swimmer), "rightArrive");
  game.step(90);
  EXPECT_FALSE(swimmer->object()->active());
  EXPECT_TRUE(Playing(next).starts_with("idleWithFish"));

  // An arrival is started by hand and broken off two frames later. The fish must then be back at
  // the depth it had when its first journey began, whatever the arrival had done to it.
  fish.Transform()->object()->get<VisualRabbitComponent>()->PlayArriveAnimation(
      Visual<VisualRabbitBush>({2, 0}));
  game.step(2);
  fish.SetStartedWaitingBeforeMove();  // its new home is hit at once
  game.step(2);
  EXPECT_EQ(fish.Transform()->position().z, VisualRabbit::SPRITE_Z_POSITION);
}

TEST_F(BlockerVisualsTest, ACoinBoxShowsItsDamageInThreeSteps) {
  Show(".R\n", R"({"x":0,"y":0,"id":"G","sd":[{"_type_":"HealthState","hp":11}]})");
  // The coin box is put on the view of a jelly and uses the jelly's figure, so the names read
  // below are animations of that figure.
  VisualPiece* piece = visuals->GetVisualPiece(&At({0, 0}));
  auto* box = piece->object()->add<VisualCoinBox>();
  // Step by step the names differ where it matters: "tap2" can only be the hit of medium damage,
  // and "hitPoints1" only the spawn.
  engine::authored::read(
      *box,
      engine::readJson(
          R"({"hit_mediumDamage": "tap2", "hit_highDamage": "tap1", "spawn_lowDamage": "hitPoints1",
        "idle_lowDamage": "hitPoints2", "idle_mediumDamage": "hitPoints2", "idle_highDamage": "hitPoints2",
        "hitSpineHit": "tap1"})",
          "box"),
      "box");
  box->spine = piece->object()->getBelow<engine::SkeletalRenderer>();
  // The flash is a second copy of the figure in the same place, so it plays independently of the
  // first. Both must be set before VisualPieceCreated is called.
  box->hitSpine = engine::instantiate(box->spine, piece->place());
  box->VisualPieceCreated(piece);
  game.step(65);
  EXPECT_EQ(Playing(box->spine), "hitPoints1") << "it pops up";
  Hit({0, 0});  // 10 left
  EXPECT_EQ(Playing(box->spine), "tap2");
  EXPECT_EQ(Playing(box->hitSpine), "tap1");
  game.step(60);
  EXPECT_FALSE(box->hitSpine->current(0)) << "the flash is over";
  EXPECT_FALSE(box->hitSpine->enabled()) << "and gone from sight";
  // The second hit leaves the main figure at its idle animation, but the flash must start again
  // after having been switched off.
  Hit({0, 0});
  EXPECT_EQ(Playing(box->spine), "hitPoints2");
  EXPECT_EQ(Playing(box->hitSpine), "tap1");
  // With 9 left, this spares eight more hits and makes the next one deadly.
  At({0, 0}).States.GetState<HealthState>()->hitPoints = 1;
  Hit({0, 0});
  EXPECT_EQ(Playing(box->spine), "hitPoints2") << "its death is shown, not the last hit";
}

TEST_F(BlockerVisualsTest, ADyingTargetThrowsItsCoinsIntoThePanel) {
  Show("RG\n");
  GameBoard& board = *text->board;
  // The targets and the panel come after Show has built the visuals, so OnGameBoardChange has to
  // be called by hand below.
  auto* targets = &board.Add<BareTargets>(board);
  auto* rewards = visuals->object()->get<VisualBonusRewardsSystem>();
  rewards->rewardPrefab = Object::create("coin");
  auto* panel = Object::createRect("panel")->add<BonusRewardCollectorPanel>();
  panel->amountLabel = Object::createRect("amount", panel->place())->add<engine::Text>();
  panel->object()->setActive(false);
  rewards->SetPanel(Ref<BonusRewardCollectorPanel>(panel), panel->place());
  rewards->OnGameBoardChange(board, *visuals);
  // Without a target that gives coins the panel stays hidden; it appears when the chest is added.
  EXPECT_FALSE(panel->object()->active());

  PieceDefinition chest;
  chest.id = "k";  // any look will do
  auto provider = std::make_shared<BonusRewardProvider>();
  provider->amountOfMoneyToProvide = 12;
  chest.components.push_back(provider);
  // The chest is made without a cell, so its view is created, announced and in the end destroyed
  // by explicit calls.
  Piece* target = board.Make<Piece>(chest, board);
  visuals->CreateVisualPiece(target);
  targets->PieceAdded(target);
  EXPECT_TRUE(panel->object()->active());
  target->DeathSequenceStarted();
  // The label counts coins as they arrive, two apiece: one is in after 25 frames, five after 85.
  game.step(25);
  EXPECT_EQ(panel->amountLabel->text(), "2");
  game.step(60);
  EXPECT_EQ(panel->amountLabel->text(), "10") << "five coins of two";
  visuals->HandlePieceDestroyed(target);
}

// A blow brings a new part or animation of the figure, and an effect. Chains have tests of their own.
TEST_F(BlockerVisualsTest, EachShowsThatItIsStruck) {
  // Each name must be new after the blow, be it that of an object or of an animation.
  const struct {
    const char* id;
    std::vector<std::string> shows;
  } blockers[] = {{"a", {"destroyed", "FxBubbles"}},
                  {"i", {"hit"}},
                  {"j", {"FxGlass"}},
                  {"o", {"hitOnLeftSide", "FxBubbles"}},
                  {"p", {"Two", "FxBubbles"}},
                  {"q", {"hit7"}},
                  {"u", {"FxGlass"}},
                  {"w", {"Cracks2", "FxStone"}},
                  {"x", {"FxWood"}},
                  {"z", {"transition1", "FxSand"}},
                  {"B", {"Two", "FxStone"}},
                  {"G", {"hitPoints1", "FxBubbles"}},
                  {"J", {"hit1", "FxBubbles"}},
                  {"K", {"FxSandSpill"}},
                  {"O", {"FxGlass"}},
                  {"S", {"Squeezed", "FxBubbles"}},
                  {"T", {"FxWood"}},
                  {"stone", {"FxStone"}},
                  {"c", {"FxSand"}},
                  {"f", {"FxNet"}},
                  {"k", {"FxLeaf"}},
                  {"L", {"FxSeagrass"}}};
  // Names are paired with the address of their part or figure, so a second object with a name
  // already seen still counts as new, and so does a new animation on an old figure.
  auto seen = [&] {
    std::set<std::pair<const void*, std::string>> names;
    const Object* board = visuals->BoardRoot()->object();
    for (auto* part : board->getAllBelow<Place>()) names.emplace(part, part->object()->name());
    for (auto* figure : board->getAllBelow<engine::SkeletalRenderer>())
      if (figure->current(0)) names.emplace(figure, figure->current(0)->name());
    return names;
  };
  for (const auto& [id, shows] : blockers) {
    // There is a move, and the oyster is wanted.
    Show("......\n..RRGR\n", fmt::format(R"({{"x":0,"y":0,"id":"{}"}})", id), R"({"id":"o","pg":9})");
    game.step();
    const auto before = seen();
    // The attack is aimed at the cell and not at a piece, so the loop needs no layer for each
    // blocker.
    text->board->Attacking()
        ->CreateAttackScope(MatchColors::None)
        ->AttackCell({0, 0}, HitType::Power, nullptr);
    game.step(20);
    std::set<std::string> appeared;
    for (const auto& one : seen())
      if (!before.contains(one)) appeared.insert(one.second);
    // More may appear than is listed, such as falling pieces at work; only what is listed is
    // required.
    EXPECT_THAT(appeared, testing::IsSupersetOf(shows)) << id;
  }
  // Any warning or error logged in any of the rounds fails the test.
  for (const Game::Line& line : game.log) EXPECT_EQ(line.type, engine::LogType::Plain) << line.text;
}

TEST_F(BlockerVisualsTest, TheNextStageKnowsNothingOfTheLast) {
  Show("RGoG\nGRGR\n", R"({"x":0,"y":0,"id":"k"},{"x":1,"y":0,"id":"k"},{"x":0,"y":1,"id":"y"})",
       R"({"id":"o","pg":1})");
  Hit({2, 1});  // the collectors are about to close
  // The old board stays usable after the second Show, which lets the test go on playing it.
  TextBoard& last = *text;
  Show("RG\n");
  game.step(60);
  EXPECT_FALSE(visuals->BoardRoot()->object()->getBelow<VisualHoneyLeaf>(true));
  // Pieces are removed and a honey is struck on the old board. None of this may reach the visuals,
  // so no leaf and no effect turns up in the new stage.
  for (Coord at : {Coord(0, 0), Coord(1, 0)})
    last.board->Pieces.Remove(last.board->Pieces.GetMainPieceAt(at, AllCells));
  Piece* kelp = last.board->Pieces.GetPieceAt({0, 0}, 4, AllCells);
  last.board->Attacking()->DirectHit({.piece = kelp, .damage = 1});
  game.step(60);
  EXPECT_EQ(visuals->Pool().ActiveInstancesCount(), 0u);
}
