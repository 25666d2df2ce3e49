/*
 * Shows chains and small blockers on a board, strikes them or changes their states, and compares
 * how far they reach, which parts are on and what they play. ShowChain sets up the same three
 * links for the eel, the squid and the rope, whose views differ in where they sit and how they
 * shorten. Trunks, keys, padlock and tape measure are put together by hand: their fields are
 * filled first, and only then is VisualPieceCreated called or the object switched on, as both rely
 * on the fields.
 */
#include "board/battles/Padlocks.h"
#include "board/blockers/CappedHealth.h"
#include "board/blockers/DeathCountdown.h"
#include "board/blockers/Launchers.h"
#include "boardview/battles/TreeTrunkVisuals.h"
#include "boardview/battles/VisualKeyProviderSystem.h"
#include "boardview/battles/VisualKeys.h"
#include "boardview/blockers/SmallBlockerVisuals.h"
#include "boardview/blockers/VisualCage.h"
#include "boardview/blockers/VisualHermitCrab.h"
#include "boardview/blockers/VisualRetractableBlocker.h"
#include "boardview/blockers/VisualSingleDirectionEelRetractableBlocker.h"
#include "boardview/blockers/VisualSingleDirectionRetractableBlocker.h"
#include "boardview/blockers/VisualSkeletalBlocker.h"
#include "boardview/blockers/VisualTapeMeasureWidget.h"
#include "engine/render/Material.h"
#include "engine/resources/Resources.h"
#include "support/BareTargets.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

// Chains, and small blockers, as the game's own templates show them.
class ChainVisualsTest : public ShownBoard {
 protected:
  // Three links, the root on the right.
  void ShowChain(char id) {
    // Builds the entries without the brackets around them, with a comma before all but the first.
    // For 'e' the first is {"x":1,"y":1,"id":"e","sd":[{"_type_":"RbState","d":0}]}, and those at
    // x = 2 and 3 have "d":3.
    std::string links;
    for (int x = 1; x < 4; ++x)
      links += std::string(x > 1 ? "," : "") + R"({"x":)" + std::to_string(x) + R"(,"y":1,"id":")" + id +
               R"(","sd":[{"_type_":"RbState","d":)" + (x > 1 ? "3" : "0") + "}]}";
    Show(".....\nRGRRB\n", links, std::string(R"({"id":")") + id + R"(","ca":true})");
  }
  // Gives the whole pattern at once, so one comparison also shows that nothing else is on.
  std::vector<bool> Active(const std::vector<Ref<Object>>& objects) {
    std::vector<bool> on;
    for (const auto& object : objects) on.push_back(object->active());
    return on;
  }
  using On = std::vector<bool>;
};

TEST_F(ChainVisualsTest, AnEelReachesOutOfItsHoleAsFarAsItsChain) {
  ShowChain('e');
  auto& eel = Visual<Visuals::VisualSingleDirectionEelRetractableBlocker>({1, 1});
  // The view at (1, 1) draws the eel for all its links, so the view of the next link is switched
  // off.
  EXPECT_FALSE(visuals->GetVisualPiece(&At({2, 1}))->object()->active());
  // The eel is pushed back along negative x, and the sign is turned so that a larger number means
  // less of it is out.
  auto hidden = [&] { return -eel.rootEelTransform->position().x; };
  EXPECT_FLOAT_EQ(hidden(), 5);
  game.step();
  EXPECT_EQ(Playing(eel.skeletonAnimation), "idle");
  EXPECT_EQ(eel.maskPositionSetter->meshRenderer->ownMaterial().keywords, std::vector<std::string>{"LEFT"});
  Hit({1, 1});
  // A hit draws it back by one, from 5 to 6. Catching it between 5.3 and 6 proves that it slides
  // there and doesn't jump.
  ASSERT_TRUE(game.runUntil([&] { return hidden() > 5.3f; }, 15));
  EXPECT_LT(hidden(), 6);
  EXPECT_EQ(Playing(eel.skeletonAnimation), "hit");
  game.step(20);
  EXPECT_FLOAT_EQ(hidden(), 6);
}

TEST_F(ChainVisualsTest, ASquidsArmLiesAlongItsChain) {
  ShowChain('t');
  auto& arm = Visual<Visuals::VisualSingleDirectionRetractableBlocker>({1, 1});
  game.step();
  EXPECT_TRUE(arm.animator->is("Reveal_2", arm.animator->layerNumber("Reveal")));
  EXPECT_TRUE(arm.animator->is("Inside", arm.animator->layerNumber("Edge")));
  const float whole = arm.arm->SplineOffset;
  // The hit lands on a link whose own view isn't shown, and the arm at (1, 1) has to shorten for
  // it.
  Hit({2, 1});
  game.step(30);
  EXPECT_LT(arm.arm->SplineOffset, whole - 0.1f);
  EXPECT_NEAR(arm.animator->normalizedTime(arm.animator->layerNumber("Shadow")), 1 / 11.0f, 0.02f);
  text->board->Input.InvalidTap({2, 1});  // on a link that isn't seen
}

TEST_F(ChainVisualsTest, ARopeShrinksLinkByLink) {
  ShowChain('r');
  auto& root = Visual<Visuals::VisualRetractableBlocker>({3, 1});
  // There is a pivot for each direction, and only the one towards the rest of the chain may be on:
  // the root is at x = 3 and the links lie to its left.
  for (const auto& way : root.directionPivots)
    EXPECT_EQ(way.pivot->active(), way.direction == RetractableBlockerDirection::Left);
  const auto shown = std::ranges::find(root.directionPivots, RetractableBlockerDirection::Left,
                                       &Visuals::DirectionPivot::direction)
                         ->pivot;
  Hit({3, 1});
  ASSERT_TRUE(game.runUntil([&] { return shown->place()->scale().x < 0.6f; }, 15));
  // It shrinks along its length only; its thickness stays.
  EXPECT_EQ(shown->place()->scale().y, 1);
}

TEST_F(ChainVisualsTest, SmallBlockersShowTheirStates) {
  Show("pCu.\nRGRR\n", R"({"x":3,"y":1,"id":"u","sd":[{"_type_":"HitByColourState","c":3}]})");
  auto& puffer = Visual<VisualLauncher>({0, 1});
  auto* launcher = puffer.Piece().States.GetState<LauncherState>();
  // Exactly one object is on at a time: entry 3 at first, entry 2 after one hit, entry 0 once the
  // launcher is disabled.
  EXPECT_EQ(Active(puffer.hitStates), On({false, false, false, true}));
  launcher->Hit(1);
  EXPECT_EQ(Active(puffer.hitStates), On({false, false, true, false}));
  launcher->Disable();
  EXPECT_EQ(Active(puffer.hitStates), On({true, false, false, false}));

  auto& cracks = Visual<VisualCrack>({1, 1});
  auto* countdown = cracks.Piece().States.GetState<DeathCountdownState>();
  // Set to 3 and lowered by one, 2 turns are left. Unlike the launcher's, these objects stay on
  // side by side, here the first two of six, and the step brings one effect.
  countdown->SetRemainingTurns(3);
  countdown->DecreaseRemainingTurns();
  EXPECT_EQ(Active(cracks.hitStates), On({true, true, false, false, false, false}));
  EXPECT_EQ(visuals->Pool().ActiveInstancesCount(), 1u);

  // Colours are bits: 3 is red, 1, and green, 2, together. A pivot stands for a single colour, so
  // none fits.
  for (const auto& way : Visual<VisualColouredBlocker>({3, 1}).colorPivots)
    EXPECT_FALSE(way.pivot->active()) << "red or green is neither";
  // The change comes after the view was made, so the view has to follow the state and not just
  // read it once.
  At({2, 1}).States.GetState<HitByColourState>()->SetColors(MatchColors::Blue);
  for (const auto& way : Visual<VisualColouredBlocker>({2, 1}).colorPivots)
    EXPECT_EQ(way.pivot->active(), way.color == MatchColors::Blue);
}

TEST_F(ChainVisualsTest, ANetShowsOneThingAtATime) {
  Show("GRGG\n", R"({"x":0,"y":0,"id":"f","sd":[{"_type_":"HealthState","hp":3}]})");
  auto& net = Visual<Visuals::VisualCage>({0, 0}, 3);
  text->board->Attacking()->DirectHit(
      {.piece = &net.Piece(), .damage = 1, .attackInfo = {HitType::Power, {0, 0}}});
  game.step();
  EXPECT_EQ(Playing(net.skeletals[0]), "hit");
  // One frame after the hit the entry is refused so as not to cut the hit off; asked again at 17
  // frames, it plays.
  net.RevealPiece();
  game.step();
  EXPECT_EQ(Playing(net.skeletals[0]), "hit") << "too soon";
  game.step(15);
  net.RevealPiece();
  game.step();
  EXPECT_EQ(Playing(net.skeletals[0]), "spawn");
}

TEST_F(ChainVisualsTest, CrabsIdleInTurn) {
  Show("ddRGRR\n");
  auto idle = [&](Coord at) { return Playing(Visual<VisualHermitCrab>(at).skeletonAnimation); };
  // The turn is shared by the crabs and goes on into the next stage: the four crabs of this test
  // get idle1, idle2, idle3 and idle1.
  EXPECT_EQ(idle({0, 0}), "idle1");
  EXPECT_EQ(idle({1, 0}), "idle2");
  auto& crab = Visual<VisualHermitCrab>({1, 0});
  crab.VisualPiece->StartedFalling();
  EXPECT_EQ(idle({1, 0}), "falling");
  crab.VisualPiece->Landed();
  EXPECT_EQ(idle({1, 0}), "landed");
  // Back from its landing, the crab returns to its own idle. Falling doesn't use up a turn, or the
  // next stage would not begin with idle3.
  game.step(60);
  EXPECT_EQ(idle({1, 0}), "idle2");
  Show("ddRGRR\n");
  EXPECT_EQ(idle({0, 0}), "idle3");
  EXPECT_EQ(idle({1, 0}), "idle1");
}

TEST_F(ChainVisualsTest, ASandcastleCrumbles) {
  Show("zRGRR\n");
  auto& castle = Visual<VisualSkeletalBlocker>({0, 0});
  EXPECT_EQ(Playing(castle.skeletonAnimation), "idle2");
  Hit({0, 0});
  // The transition leads from idle2 to idle1 and must hand over to the new idle by itself.
  EXPECT_EQ(Playing(castle.skeletonAnimation), "transition1");
  game.step(60);
  EXPECT_EQ(Playing(castle.skeletonAnimation), "idle1");
}

TEST_F(ChainVisualsTest, AHitRunsAlongARowOfTrunks) {
  Show("...RGRR\n", R"({"x":0,"y":0,"id":"B"},{"x":1,"y":0,"id":"B"},{"x":2,"y":0,"id":"B"})");
  auto* targets = &text->board->Add<BareTargets>(*text->board);
  std::vector<TreeTrunkVisuals*> row;
  for (int x = 0; x < 3; ++x) {  // a later stage brings them one by one
    Piece& piece = At({x, 0});
    // The targets lie at 4, 5 and 6, so these numbers differ from the cells the pieces stand on.
    piece.States.AddState<BattleTargetState>()->X = 4 + x;
    targets->Add(&piece);
    VisualPiece* visual = visuals->GetVisualPiece(&piece);
    auto* trunk = visual->object()->add<TreeTrunkVisuals>();
    auto* figure = Object::create("figure", visual->place())->add<engine::SkeletalRenderer>();
    figure->setData(engine::resources::load<engine::SkeletonData>("Skeletons/Jelly"));
    trunk->skeletonAnimation = figure;
    // Each set has its own offset, 1, 2 or 3, so the figure's x tells which of the three a trunk
    // has chosen.
    trunk->leftHitAnimationData = {{"tap1", "tap2"}, {"hitPoints1", "hitPoints2"}, {1, 0, 0}};
    trunk->middleHitAnimationData = {{"tap1", "tap1"}, {"hitPoints1", "hitPoints1"}, {2, 0, 0}};
    trunk->rightHitAnimationData = {{"tap2", "tap2"}, {"hitPoints2", "hitPoints2"}, {3, 0, 0}};
    trunk->VisualPieceCreated(visual);
    row.push_back(trunk);
  }
  // The trunks came one at a time, so the second was the last of its row until the third arrived.
  // It must have changed to the middle set since, and offset 2 shows that.
  for (std::size_t i = 0; i < 3; ++i)
    EXPECT_EQ(row[i]->skeletonAnimation->place()->position().x, static_cast<float>(i + 1));
  game.step(60);
  EXPECT_EQ(Playing(row[0]->skeletonAnimation), "hitPoints2") << "whole";
  // Only the right trunk is struck, yet the others have to play their hit as well, each from its
  // own set.
  Hit({2, 0});
  EXPECT_EQ(Playing(row[0]->skeletonAnimation), "tap2");
  EXPECT_EQ(Playing(row[1]->skeletonAnimation), "tap1");
  // Four pictures for nine hit points: bands of three, and one for the whole trunk.
  row[0]->leftHitAnimationData.hitAnimations = {"a", "b", "c", "d"};
  // 8, 5 and 2 are the upper ends of their bands 6 to 8, 3 to 5 and 0 to 2, where a limit that is
  // off by one would show.
  for (auto [left, index] : {std::pair(9, 3), {8, 2}, {5, 1}, {2, 0}})
    EXPECT_EQ(row[0]->GetIndexOfAnimationToUse(left, 9), index) << left;
}

TEST_F(ChainVisualsTest, APadlockCountsKeysThatStandInARow) {
  Show("xxRGRR\n");
  auto own = [&](Coord at, const char* name) {
    return Object::create(name, visuals->GetVisualPiece(&At(at))->place());
  };
  At({0, 0}).States.AddState<KeyProviderOnDeathState>()->KeyAmount = 3;
  auto* keys = visuals->GetVisualPiece(&At({0, 0}))->object()->add<VisualKeyProviderOnDeath>();
  keys->keysRoot = own({0, 0}, "keys");
  keys->padding = 0.2f;
  keys->singleKey = Object::create("key", keys->keysRoot->place());
  keys->VisualPieceCreated(visuals->GetVisualPiece(&At({0, 0})));
  const auto row = keys->keysRoot->place()->children();
  ASSERT_EQ(row.size(), 3u);
  // Measured from the first key, so it doesn't matter where the row begins: the others stand 0.2
  // and 0.4 to its right.
  for (int i : {1, 2})
    EXPECT_NEAR(row[static_cast<std::size_t>(i)]->worldPosition().x - row[0]->worldPosition().x,
                0.2f * static_cast<float>(i), 1e-4f);

  auto* lock = At({1, 0}).States.AddState<InvincibilityPadlockState>();
  lock->KeysNeeded = 3;
  lock->CurrentKeyAmount = 1;
  auto* padlock = visuals->GetVisualPiece(&At({1, 0}))->object()->add<VisualInvincibilityPadlock>();
  padlock->visualsRoot = own({1, 0}, "lock");
  padlock->keyCountLabel = Object::createRect("count")->add<engine::Text>();
  padlock->VisualPieceCreated(visuals->GetVisualPiece(&At({1, 0})));
  EXPECT_EQ(padlock->keyCountLabel->text(), "1 / 3");

  GameBoard& board = *text->board;
  // The system is added after Show, so the visual side is told of the board again before any key
  // can fly.
  auto* providing = &board.Add<KeyProviderSystem>(*board.Make<BareTargets>(board));
  auto* flights = visuals->object()->get<VisualKeyProviderSystem>();
  flights->OnGameBoardChange(board, *visuals);
  padlock->padlockVisuals = own({1, 0}, "target");
  // A reference of its own is kept, because the keys must be followed after their piece is gone.
  const Ref<Object> flying = keys->keysRoot;
  const Vec3 from = flying->place()->worldPosition(), to = padlock->padlockVisuals->place()->worldPosition();
  providing->StartedProvidingKeys(&At({0, 0}), &At({1, 0}), 0.5f);
  board.Pieces.Remove(&At({0, 0}));  // they outlive their piece
  // The flight takes half a second, or 30 frames, so after 15 the keys should be half way, give or
  // take a tenth of the distance. At 35 they have arrived and are destroyed.
  game.step(15);
  ASSERT_TRUE(flying);
  EXPECT_NEAR(engine::distance(flying->place()->worldPosition(), engine::lerp(from, to, 0.5f)), 0,
              engine::distance(from, to) * 0.1f);
  game.step(20);
  EXPECT_FALSE(flying);
  // One key was there and three are needed, so two more open the lock and its visuals go.
  lock->ProvideKeys(2);
  EXPECT_FALSE(padlock->visualsRoot->active());
}

TEST_F(ChainVisualsTest, ATapeMeasuresCells) {
  auto sprite = [](const char* name, Place* parent) {
    return Object::create(name, parent)->add<engine::SpriteRenderer>();
  };
  auto* number = Object::create("number")->add<Visuals::NumbersSprite>();
  number->singleSprite = sprite("one", number->place());
  number->doubleDigitSprite1 = sprite("ten", number->place());
  number->doubleDigitSprite2 = sprite("unit", number->place());
  std::vector<engine::Sprite> digits(10);
  // Each digit is known by the address of its sprite, so comparing pointers tells which one is
  // shown.
  for (auto& digit : digits) number->digits.emplace_back(&digit);
  // Each row holds the number, then the digits expected, with -1 for a sprite that isn't used. -3
  // is shown as 0 and 123 as 99, so numbers are kept within 0 to 99.
  for (auto [n, single, ten, unit] :
       {std::tuple(-3, 0, -1, -1), {7, 7, -1, -1}, {10, -1, 1, 0}, {123, -1, 9, 9}}) {
    number->Set(n);
    EXPECT_EQ(number->singleSprite->object()->active(), single >= 0) << n;
    if (single >= 0)
      EXPECT_EQ(number->singleSprite->sprite.get(), &digits.at(static_cast<std::size_t>(single)));
    if (ten < 0) continue;
    EXPECT_EQ(number->doubleDigitSprite1->sprite.get(), &digits.at(static_cast<std::size_t>(ten)));
    EXPECT_EQ(number->doubleDigitSprite2->sprite.get(), &digits.at(static_cast<std::size_t>(unit)));
  }

  Object* root = Object::create("tape");
  // Off while the fields are filled, so the widget wakes up with all of them set.
  root->setActive(false);
  auto* tape = root->add<Visuals::VisualTapeMeasureWidget>();
  tape->numbersTemplate = number;
  tape->flipRotatePivot = Object::create("flip", root->place())->place();
  tape->startPivot = Object::create("start", tape->flipRotatePivot.get())->place();
  tape->endPivot = Object::create("end", tape->flipRotatePivot.get())->place();
  tape->middlePivot = sprite("middle", tape->flipRotatePivot.get())->place();
  root->setActive(true);
  auto markers = [&] {
    std::vector<float> at;
    for (auto* marker : tape->flipRotatePivot->object()->getAllBelow<Visuals::NumbersSprite>())
      at.push_back(marker->place()->position().x);
    return at;
  };
  // Less than a cell: the start is squeezed to the length and no marker fits.
  tape->SetLength(0.5f);
  EXPECT_EQ(tape->startPivot->scale().x, 0.5f);
  EXPECT_TRUE(markers().empty());
  // Markers stand at whole cells back from the end for as long as that is above zero: 3.5 gives
  // 2.5, 1.5 and 0.5.
  tape->SetLength(3.5f);
  EXPECT_EQ(markers(), (std::vector<float>{2.5f, 1.5f, 0.5f}));
  // 2 gives only 1, as the next would be at zero. The two markers left over from the longer tape
  // must be gone as well.
  tape->SetLength(2);
  EXPECT_EQ(markers(), std::vector<float>{1});
}
