/*
 * Plays levels through the board on screen and compares the pieces shown with the state of the
 * board below. Input comes as finger events or through RegisterInput, then the game is stepped
 * until a slide, fall or effect is under way or over. VisualBoardTest enters a whole level with a
 * fixed seed, PowerPiecesOnScreen picks a level with power pieces, and SlideTest draws small
 * boards from text. Steps last a sixtieth of a second; tests about frame rates call frame() with
 * lengths of their own.
 */
#include <algorithm>
#include <cmath>

#include "boardview/core/BoardEffect.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/core/VisualBoardPool.h"
#include "boardview/core/VisualPiece.h"
#include "boardview/pieces/VisualNormalPiece.h"
#include "boardview/powers/VisualSeeker.h"
#include "boardview/stage/VisualBoardDarkening.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "boardview/stage/VisualBoardShake.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/canvas/Image.h"
#include "engine/core/Errors.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "support/Game.h"
#include "support/LevelPlay.h"
#include "support/LevelScreen.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

// The board on screen and the finger on it.
namespace {

class VisualBoardTest : public testing::Test {
 protected:
  // Static because the constructor calls it before any member exists. The fixed seed deals the
  // same pieces in every run.
  static engine::App::Options options(int level) {
    engine::App::Options o;
    o.scene = "PlayTest";
    o.level = level;
    o.seed = 3;
    return o;
  }
  // The board must be at rest, open to input and done with the last slide. The visuals are fetched
  // anew at each try, since they or their board may be absent for a while.
  void waitUntilIdle() {
    ASSERT_TRUE(game.runUntil([&] {
      visuals = levelscreen::visuals();
      return visuals && visuals->Board() && visuals->Board()->Stability()->IsBoardStable() &&
             visuals->Board()->Input.IsBoardInteractable() && !visuals->IsBusyHandingInput();
    }));
  }
  void SetUp() override {
    levelscreen::forgoDynamicLessons();
    ASSERT_TRUE(levelscreen::enter(game));
    visuals = levelscreen::visuals();
  }

  GameBoard& board() { return *visuals->Board(); }
  Vec2 at(Coord cell) { return visuals->BoardPosToScreenPos(cell.ToVector2()); }
  VisualPiece* shownAt(Coord cell) { return visuals->TryGetTopVisualPieceInCell(cell); }
  // A neighbour to the right that makes no match.
  Coord refused() {
    auto valid = play::validMoves(board());
    // Columns stop at 5, so that the neighbour at x + 1 is still on the board of seven.
    for (std::int32_t y = 0; y < 7; ++y)
      for (std::int32_t x = 0; x < 6; ++x) {
        Coord from(x, y), to(x + 1, y);
        // A valid move may be listed from either of its two cells, so both directions are
        // compared.
        if (std::ranges::none_of(valid, [&](const play::Move& m) {
              return (m.info.From == from && m.info.To == to) || (m.info.From == to && m.info.To == from);
            }))
          return from;
      }
    return {-1, -1};
  }

  explicit VisualBoardTest(int level = 1) : game(options(level)) {}
  Game game;
  VisualBoard* visuals = nullptr;
};

TEST_F(VisualBoardTest, MeasuresInCells) {
  for (Coord cell : {Coord(0, 0), Coord(6, 2), Coord(3, 6)}) {
    EXPECT_EQ(visuals->ScreenPosToCoord(at(cell)), cell);
    EXPECT_EQ(shownAt(cell), visuals->TryGetVisualPiece(cell));
  }
  // Smaller depths are nearer. In layer 1 a row adds a seventh and a column takes off a 49th, so
  // even six columns (6/49) weigh less than one row (7/49). Layer 2 starts at -2, in front of all
  // these.
  EXPECT_FLOAT_EQ(visuals->GetDepth({0, 6, 0}, 1), 6 / 7.0f);
  EXPECT_FLOAT_EQ(visuals->GetDepth({6, 0, 0}, 1), -6 / 49.0f);
  EXPECT_FLOAT_EQ(visuals->GetDepth({0, 0, 0}, 2), -2);
  const engine::Rect rect = visuals->GetBoardRectWithModifiers();
  // Cells are centred on whole numbers, so seven of them reach from -0.5 to 6.5.
  EXPECT_EQ(rect.min(), (engine::Vec2{-0.5f, -0.5f}));
  EXPECT_EQ(rect.max(), (engine::Vec2{6.5f, 6.5f}));
  // This piece is shown already, and a second visual for it is refused.
  EXPECT_THROW(visuals->CreateVisualPiece(&shownAt({0, 0})->Piece()), engine::ArgumentError);
}

TEST_F(VisualBoardTest, ARefusedSwapSlidesBack) {
  const Coord from = refused(), to = from + Coord::Right;
  const int moves = board().MovesTracker.CurrentMoves();
  int refusals = 0;
  board().Input.InvalidSwap.add([&](const SwapInputInfo&) { ++refusals; });
  VisualPiece *a = shownAt(from), *b = shownAt(to);
  const Vec3 restA = a->place()->position(), restB = b->place()->position();
  game.press(at(from));
  game.step();
  game.move(at(to));
  game.step(5);  // the finger is still down
  EXPECT_TRUE(visuals->IsBusyHandingInput());
  EXPECT_GT(a->place()->position().x, restA.x + 0.1f);
  // The moved piece passes in front of the one it changes places with.
  EXPECT_LT(a->place()->position().z, b->place()->position().z);
  game.release();
  waitUntilIdle();
  game.step(2);
  EXPECT_EQ(a->place()->position(), restA);
  EXPECT_EQ(b->place()->position(), restB);
  EXPECT_EQ(refusals, 1);
  // The refusal is reported once but costs no move.
  EXPECT_EQ(board().MovesTracker.CurrentMoves(), moves);
}

TEST_F(VisualBoardTest, WhatLiesAboveItTakesTheFinger) {
  auto heard = [&](auto& event) {
    return event.add([](const auto&) { ADD_FAILURE() << "the board took the finger"; });
  };
  // The tokens are scoped, so the failing handlers are gone when the test ends.
  engine::ScopedToken swapped = heard(board().Input.InvalidSwap), tapped = heard(board().Input.InvalidTap);
  Object* panel = Object::createRect("panel", visuals->object()->getAbove<engine::Canvas>()->place());
  panel->rect()->setSize({3000, 3000});
  panel->add<engine::Image>();
  // A refused swap and a refused tap would each raise an event if they reached the board. A valid
  // swap would raise neither, and the test would pass without proving anything.
  const Coord from = refused();
  game.step(2);
  game.drag(at(from), at(from + Coord::Right));
  game.tap(at(from));
  game.step(30);
}

// While a piece slides into an empty cell another may fall into it.
class SlideTest : public ShownBoard {};
TEST_F(SlideTest, TakesNoPieceOutOfItsFall) {
  int swaps = 0;
  // The different waits let the slide into (0, 0) meet the falling piece at different heights of
  // its fall.
  for (int wait = 3; wait < 10; ++wait) {
    Show("R.\n..\n..\n.v\n");
    Piece& falling = At({0, 3});
    text->board->Input.OnSwap.add([&] {
      ++swaps;
      // Had the swap carried the piece off into column 1, it would be there while still busy
      // falling.
      EXPECT_FALSE(falling.IsBusy() && falling.GetCell()->coord.x == 1) << wait;
    });
    auto at = [&](Coord cell) { return visuals->BoardPosToScreenPos(cell.ToVector2()); };
    game.step(wait);
    game.drag(at({1, 0}), at({0, 0}), 2);
    game.step(40);
  }
  // Without a single swap the check in the handler would never have run.
  EXPECT_GT(swaps, 0);
}

TEST_F(VisualBoardTest, OnlyStraightDragsOfAPlayedBoardCount) {
  auto startsSwap = [&](Coord from, Coord to) {
    game.press(at(from));
    game.step();
    game.move(at(to));
    game.step(2);
    // Read before the finger lifts, since the drag alone has to start the slide.
    bool started = visuals->IsBusyHandingInput();
    game.release();
    // Long enough for a slide there and back, so the next try begins with an idle board.
    game.step(40);
    return started;
  };
  const Coord from = refused(), to = from + Coord::Right;
  // One cell diagonally, then two cells straight: neither names a neighbour to swap with.
  EXPECT_FALSE(startsSwap({2, 2}, {3, 3}));
  EXPECT_FALSE(startsSwap({2, 2}, {4, 2}));
  board().GameboardPausing.Pause();
  EXPECT_FALSE(startsSwap(from, to));
  board().GameboardPausing.Unpause();
  // The same swap as before the unpausing, so the pause alone had held it back.
  EXPECT_TRUE(startsSwap(from, to));

  // A finger that moves on and lifts while the board takes no input has made no move.
  game.press(at(from));
  game.step();
  // The press is still known here. Once input is back on, the leftover finger must not turn into a
  // swap.
  board().Input.DisableInput();
  game.move(at(to));
  game.step();
  game.release();
  game.step(2);
  board().Input.EnableInput();
  game.step();
  EXPECT_FALSE(visuals->IsBusyHandingInput());
}

TEST_F(VisualBoardTest, EffectsAreReusedUnlessTheyAreGone) {
  const BoardEffect* pop = shownAt({0, 0})->object()->get<VisualNormalPiece>()->particleEffectPrefab.get();
  EffectParameters color{shownAt({0, 0})->Piece().States.GetState<ColorableState>()};
  IVisualBoardPool& pool = visuals->Pool();
  auto spawn = [&] { return pool.SpawnEffectInstance(pop, {1, 2, 0}, 0, color); };
  BoardEffect *first = spawn(), *second = spawn();
  // The first is still playing, so the pool has to hand out another.
  EXPECT_NE(first, second);
  EXPECT_EQ(pool.ActiveInstancesCount(), 2u);
  engine::destroy(second->object());  // with a piece that carried it, say
  // The pool did not destroy this one itself, yet it must no longer count it.
  EXPECT_EQ(pool.ActiveInstancesCount(), 1u);
  ASSERT_TRUE(game.runUntil([&] { return pool.ActiveInstancesCount() == 0; }));
  // The finished effect comes back, and the one destroyed from outside is not handed out.
  EXPECT_EQ(spawn(), first);
  const engine::Ref<BoardEffect> gone = first;
  // Unlike an effect that ends by itself, this one is not kept for reuse, so the next spawn has to
  // make a new one.
  pool.Destroy(first);
  EXPECT_FALSE(gone);
  EXPECT_TRUE(spawn());
  EXPECT_EQ(pool.ActiveInstancesCount(), 1u);
}

TEST_F(VisualBoardTest, AHintMovesAPieceUntilTheBoardIsPlayed) {
  auto hinted = [&] {
    // A hint lifts its piece towards the viewer, to a depth that resting pieces do not reach.
    for (VisualPiece* piece : visuals->IterateVisualPieces())
      if (piece->place()->position().z < -5) return true;
    return false;
  };
  // No hint may show in the first four seconds of rest, and one must show within the three after
  // that.
  game.step(4 * 60);
  EXPECT_FALSE(hinted());
  ASSERT_TRUE(game.runUntil(hinted, 3 * 60));
  // A valid move, so that the board is really played and does not just slide back.
  const SwapInputInfo move = play::validMoves(board()).front().info;
  game.drag(at(move.From), at(move.To), 2);
  waitUntilIdle();
  game.step(2);
  EXPECT_FALSE(hinted());
  // The hint must leave no trace in the size of the pieces either.
  for (VisualPiece* piece : visuals->IterateVisualPieces())
    EXPECT_EQ(piece->place()->scale(), (engine::Vec3{1, 1, 1})) << piece->Id();
}

TEST_F(VisualBoardTest, PiecesPopUpInAWaveFromBelow) {
  auto* reveal = visuals->object()->get<VisualBoardRevealSystem>();
  auto size = [&](Coord cell) { return shownAt(cell)->place()->scale().x; };
  FiberRunner fibers;
  reveal->HidePieces();
  EXPECT_EQ(size({3, 0}), 0);
  fibers.Run(reveal->RevelPieces(1, false));
  // Eight steps into the wave the bottom row is more than half grown, while the top corner has not
  // begun.
  game.step(8);
  EXPECT_GT(size({3, 0}), 0.5f);
  EXPECT_EQ(size({0, 6}), 0);
  EXPECT_FALSE(board().Input.IsBoardInteractable());
  // The limit of 90 steps leaves half a second beyond the wave's one second.
  ASSERT_TRUE(game.runUntil([&] { return fibers.IsDone(); }, 90));
  EXPECT_TRUE(board().Input.IsBoardInteractable());
  EXPECT_EQ(size({0, 6}), 1);

  // All at once, and the input stays as it was.
  board().Input.DisableInput();
  reveal->HidePieces();
  fibers.Run(reveal->RevelPieces(0, false));
  game.step(8);
  // With no time to spread over, the far corner is as quick as the bottom row was above.
  EXPECT_GT(size({0, 6}), 0.5f);
  EXPECT_TRUE(fibers.IsDone());
  // The reveal gives back the state it found, so input switched off by someone else stays off.
  EXPECT_FALSE(board().Input.IsBoardInteractable());
  board().Input.EnableInput();
}

TEST_F(VisualBoardTest, DarkensAndShakes) {
  auto* darkening = visuals->object()->get<VisualBoardDarkening>();
  darkening->EnableDarkness();
  game.step(20);
  EXPECT_FLOAT_EQ(darkening->darknessSprite->color.a, 0.7f);
  darkening->DisableDarkness();
  game.step(20);
  // After fading out, the sprite is switched off altogether, not merely left transparent.
  EXPECT_FALSE(darkening->darknessSprite->object()->active());

  auto* shake = visuals->object()->get<VisualBoardShake>();
  const Vec3 rest = shake->pivot->position();
  // Steps first and compares then, so each call also uses up three steps of the time between
  // shakes.
  auto moves = [&] {
    game.step(3);
    return !(shake->pivot->position() == rest);
  };
  shake->Shake(0.1f, 0.2f);
  EXPECT_TRUE(moves());
  game.step(13);
  EXPECT_FALSE(moves());
  // This comes 19 steps after the first shake and is ignored. The next comes 32 steps after it and
  // is taken.
  shake->Shake(0.1f, 0.2f);  // too soon after the last one
  EXPECT_FALSE(moves());
  game.step(10);
  shake->Shake(0.1f, 0.2f);
  EXPECT_TRUE(moves());
}

TEST_F(VisualBoardTest, StaysWholeAndTouchableOnEveryScreen) {
  // Tall, wide and nearly square screens, so that width limits the board on some and height on
  // others.
  for (Vec2 screen : {Vec2{1536, 2048}, Vec2{1080, 2400}, Vec2{1920, 1080}, Vec2{1080, 1920}}) {
    engine::App::current().resize(static_cast<int>(screen.x), static_cast<int>(screen.y));
    game.step(2);
    // The outer corners of the board, not the centres of the corner cells, have to lie on the
    // screen.
    const Vec2 low = visuals->BoardPosToScreenPos({-0.5f, -0.5f}),
               high = visuals->BoardPosToScreenPos({6.5f, 6.5f});
    EXPECT_TRUE(low.x >= 0 && low.y >= 0 && high.x <= screen.x && high.y <= screen.y) << screen.x;
    // Rounded to whole pixels, the board must be as wide as it is high.
    EXPECT_FLOAT_EQ(std::round(high.x - low.x), std::round(high.y - low.y));
    EXPECT_EQ(visuals->ScreenPosToCoord(at({6, 0})), Coord(6, 0));
  }
}

TEST_F(VisualBoardTest, ARefusedTapShakesThePiece) {
  VisualPiece* piece = shownAt({0, 0});
  game.tap(at({0, 0}));
  // Three steps land in the middle of the shake; thirty more are enough for it to end upright.
  game.step(3);
  EXPECT_NE(piece->place()->euler().z, 0);
  game.step(30);
  EXPECT_EQ(piece->place()->euler().z, 0);
}

// Holds a piece, and draws it as if it stood above the board.
struct Taken final : IBusyState, ICustomDepthSortBusyState {
  // Takes the place of the row when the depth is worked out: the test below expects the depth of
  // row 9 in layer 3, though the piece stays in row 4.
  float GetHeight() const override { return 9; }
  std::int32_t GetDepthBoardLayer() const override { return 3; }
};
class PowerPiecesOnScreen : public VisualBoardTest {
 protected:
  PowerPiecesOnScreen() : VisualBoardTest(7) {}  // a rocket at (4, 4), a bomb beside it
};

TEST_F(PowerPiecesOnScreen, SlideOntoEachOtherAndCombineUnlessOneIsTaken) {
  const int moves = board().MovesTracker.CurrentMoves();
  VisualPiece *rocket = shownAt({4, 4}), *bomb = shownAt({5, 4});
  const Vec3 rest = rocket->place()->position();
  // Goes past the finger and straight to the board's handling of a swap.
  visuals->RegisterInput({{4, 4}, {5, 4}});
  game.step(3);
  EXPECT_GT(rocket->place()->position().x, rest.x);
  // Only the moved piece slides; the other waits in its cell to be met.
  EXPECT_EQ(bomb->place()->position().x, 5);
  Taken taken;
  // Set by address, so it has to be cleared again before this local goes out of scope.
  bomb->Piece().Busyness.Set(&taken);
  ASSERT_TRUE(game.runUntil([&] { return !visuals->IsBusyHandingInput(); }, 60));
  game.step();
  // The bomb was taken during the slide, so the two do not combine: the rocket returns to its cell
  // and no move is spent.
  EXPECT_EQ(rocket->place()->position(), rest);
  EXPECT_FLOAT_EQ(bomb->place()->position().z, visuals->GetDepth({5, 9, 0}, 3));
  EXPECT_EQ(board().MovesTracker.CurrentMoves(), moves);

  bomb->Piece().Busyness.Clear<Taken>();
  visuals->RegisterInput({{4, 4}, {5, 4}});
  // The same input with the bomb free again now combines them, which costs one move.
  ASSERT_TRUE(game.runUntil([&] { return !visuals->IsBusyHandingInput(); }, 60));
  EXPECT_EQ(board().MovesTracker.CurrentMoves(), moves - 1);
}

// On a slow phone they can land before the slide has ended.
TEST_F(PowerPiecesOnScreen, CombineWhereTheyHaveFallenMeanwhile) {
  const int moves = board().MovesTracker.CurrentMoves();
  // Held as pieces, not looked up by cell, because both leave their cells during the test.
  const Piece &rocket = shownAt({4, 4})->Piece(), &bomb = shownAt({5, 4})->Piece();
  visuals->RegisterInput({{4, 4}, {5, 4}});
  game.step();
  // With the pieces below gone, both fall while the slide still runs towards the old cells.
  for (Coord below : {Coord(4, 3), Coord(5, 3)})
    board().Pieces.Remove(board().Pieces.GetMainPieceAt(below, OnlyEnabledCells));
  // Frames of 0.035 seconds each cover about two steps, so several changes can fall between two
  // pictures.
  for (int i = 0; i < 60 && visuals->IsBusyHandingInput(); ++i) engine::App::current().frame(0.035);
  EXPECT_EQ(board().MovesTracker.CurrentMoves(), moves - 1);
  // Both are used up although they no longer stand in the cells that the input named.
  EXPECT_TRUE(game.runUntil([&] { return rocket.IsRemoved() && bomb.IsRemoved(); }, 120));
}

// The pictures whirl from where the pieces are, whichever of the two was moved.
TEST_F(PowerPiecesOnScreen, ABombAndARocketWhirlRoundEachOther) {
  // The bomb on the right is the one moved, yet the rocket must still appear on the left.
  visuals->RegisterInput({{5, 4}, {4, 4}});
  engine::Object* whirl = nullptr;
  ASSERT_TRUE(game.runUntil(
      [&] {
        for (auto* player : visuals->place()->root()->object()->getAllBelow<engine::ClipPlayer>())
          if (engine::Place* found = player->place()->find("Whirl")) whirl = found->object();
        return whirl != nullptr;
      },
      60));
  // A side that is switched off yields an empty name, which is how the unused bottom and top are
  // told apart.
  auto picture = [&](const char* side) -> std::string {
    const engine::Object* shown = whirl->place()->find(side)->object();
    return shown->active() ? engine::resources::nameOf(shown->get<engine::SpriteRenderer>()->sprite.get())
                           : "";
  };
  EXPECT_EQ(picture("Left"), "rocket-v");
  EXPECT_EQ(picture("Right"), "bomb");
  EXPECT_EQ(picture("Bottom") + picture("Top"), "");
  game.step(20);
  const engine::Place* left = whirl->place()->find("Left");
  // The picture's own x axis still points along the world's, so it does not turn with the whirl
  // that carries it.
  EXPECT_NEAR((left->worldRotation() * Vec3{1, 0, 0}).x, 1, 1e-3f) << "it stays upright";
  // It has left its starting point half a cell to the left, so the whirl is really turning.
  EXPECT_GT(engine::distance(left->position(), {-0.5f, 0, 0}), 0.02f);
}

TEST_F(PowerPiecesOnScreen, ASeekerFliesAheadOfItsTrail) {
  // Frees the cell for the seeker that is created there next.
  board().Pieces.Remove(&shownAt({4, 4})->Piece());
  Piece* seeker = board().Pieces.CreatePieceAt("s", {4, 4});
  const engine::Place* body = visuals->GetVisualPiece(seeker)->place();
  EXPECT_EQ(body->object()->get<VisualSeeker>()->skeletal->current(0)->name(), "spawn");
  board().Attacking()->DirectHit({.piece = seeker, .damage = 1, .attackInfo = {HitType::Power, {4, 4}}});
  // Waits until the seeker is half a cell on its way, since at the start a trail that stayed
  // behind would pass too.
  ASSERT_TRUE(game.runUntil([&] { return engine::distance(body->position().xy(), {4, 4}) > 0.5f; }, 90));
  EXPECT_EQ(visuals->object()->getBelow<VisualSeekerTrail>()->place()->worldPosition(),
            body->worldPosition());
}

}  // namespace

TEST_F(VisualBoardTest, AQuickFlickSwapsFromWhereTheFingerWentDown) {
  const Coord from = refused();
  std::vector<Coord> swapped;
  auto token =
      board().Input.InvalidSwap.add([&](const SwapInputInfo& info) { swapped.push_back(info.From); });
  engine::ScopedToken tapped =
      board().Input.InvalidTap.add([&](Coord) { ADD_FAILURE() << "taken for a tap"; });
  // All of it within one frame, as after a hitch.
  game.press(at(from));
  game.move(at(from + Coord::Right));
  game.release();
  game.step(60);
  // Exactly one swap, from the cell of the press, though press, move and lift arrive before a
  // single step.
  EXPECT_EQ(swapped, std::vector{from});
}

TEST_F(VisualBoardTest, AHintedPieceFollowsItsSwapAtOnce) {
  VisualPiece* hinted = nullptr;
  ASSERT_TRUE(game.runUntil([&] {
    for (VisualPiece* piece : visuals->IterateVisualPieces())
      if (piece->place()->position().z < -4.5f) hinted = piece;
    return hinted != nullptr;
  }));
  // Six more steps take the hinted piece further along, so that it has something to return from.
  game.step(6);  // on its way
  const Coord from = hinted->Piece().GetCell()->coord;
  // Moves left unless the piece is in column 0, so the other cell is always on the board.
  visuals->RegisterInput({from, from + (from.x > 0 ? Coord::Left : Coord::Right)});
  // No step lies in between: registering the swap must itself end the hint and put the piece back
  // on its cell.
  EXPECT_EQ(hinted->place()->position().xy(), from.ToVector2());
  EXPECT_GT(hinted->place()->position().z, -4.5f);
}

// Sixty steps a second, and more or fewer frames.
TEST_F(SlideTest, PiecesFallEvenlyOnEveryDisplay) {
  engine::App& app = engine::App::current();
  for (int rate : {50, 90, 144, 240}) {
    SCOPED_TRACE(rate);
    // One second at the new rate goes by before the board is shown, so nothing is left over from
    // the rate before.
    for (int i = 0; i < rate; ++i) app.frame(1.0 / rate);
    // The R tops the one open column and falls five rows, from y = 5 to 0; the other columns are
    // blocked.
    Show("R#GRGG\n.#####\n.#####\n.#####\n.#####\n.#####\n");
    const VisualPiece* piece = visuals->GetVisualPiece(&At({0, 5}));
    std::vector<float> way;
    for (int i = 0; i < rate / 3; ++i) {
      const float before = piece->place()->position().y;
      // At 240 frames a second four frames share one step of the game, so the piece must be drawn
      // between steps to move in each of them.
      app.frame(1.0 / rate);
      way.push_back(before - piece->place()->position().y);
    }
    // From its start on it moves in every frame, ever quicker, until it lands.
    const auto first = std::ranges::find_if(way, [](float moved) { return moved > 0.001f; });
    const auto fastest = std::ranges::max_element(way);
    // The fall has to speed up for over a tenth of a second, so that the comparison below has
    // enough frames to work on.
    ASSERT_GT(fastest - first, rate / 10);
    // Each frame may fall short of the one before by up to a fifth. A frame without movement would
    // fail.
    for (auto moved = first + 1; moved < fastest; ++moved) EXPECT_GT(*moved, *(moved - 1) * 0.8f);
  }
}

TEST_F(SlideTest, PiecesGlowAsLongOnEveryDisplay) {
  Show("RG\n");
  auto& piece = Visual<VisualNormalPiece>({0, 0});
  for (int rate : {60, 120}) {
    piece.BeginToShowFullEffect(0, 0.5f);
    int frames = 0;
    // Counts the frames for which the outline stays on, about 30 at a rate of 60 and 60 at 120.
    // The cap of one second ends the loop if it never goes out.
    do engine::App::current().frame(1.0 / rate);
    while (piece.outline->object()->active() && ++frames < rate);
    EXPECT_NEAR(static_cast<double>(frames) / rate, 0.5, 0.03) << rate;
  }
}
