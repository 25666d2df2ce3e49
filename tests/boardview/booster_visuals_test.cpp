/*
 * Triggers boosters by their ids and follows the effects they leave under the visuals object, by
 * position, by animation and by how long they last. Use goes through the board's own
 * BoosterSystem, so the path from logic to effect is covered as well. The last test instead gives
 * a piece the state for being blown off, and compares goals with other pieces.
 */
#include "boardview/powers/VisualBoosterSystem.h"
#include "support/ShownBoard.h"

using namespace DunmereGameBoard;

// Boosters at work on the board.
class BoosterVisuals : public ShownBoard {
 protected:
  // No three equal letters stand in a row or column, so no match disturbs the board before the
  // booster is used.
  static constexpr const char* quiet = "RGRGRG\nGBGBGB\nRGRGRG\nGBGBGB\nRGRGRG\nGBGBGB\n";
  void Use(std::string_view id, Coord at = {}) {
    text->board->GetSystem<BoosterSystem>()->TriggerBooster(id, at);
  }
  template <class T>
  T* Effect() {
    return visuals->object()->getBelow<T>();
  }
  template <class T>
  float SecondsUntilOver() {
    // Counts frames at 60 a second until the effect is no longer found. The limit of 600 makes an
    // effect that never ends come out as 10 seconds and not as an endless loop.
    int frames = 0;
    for (; Effect<T>() && frames < 600; ++frames) game.step();
    return float(frames) / 60;
  }
};

TEST_F(BoosterVisuals, TheHammerSwingsAboveItsPiece) {
  Show(quiet);
  Use("BoosterClearSingle", {2, 3});
  auto* hammer = Effect<VisualBoosterHitSingle>();
  ASSERT_TRUE(hammer);
  EXPECT_EQ(hammer->place()->position(), Vec3(2, 3, 0));
  EXPECT_EQ(Playing(hammer->skeletal), "hit");
  EXPECT_NEAR(SecondsUntilOver<VisualBoosterHitSingle>(), 1.2f, 0.05f);
  // The same object must serve the second use, which is how the changed speed can show. Twice the
  // speed halves the time from 1.2 to 0.6 seconds, so the end follows the animation and not a
  // fixed delay.
  hammer->skeletal->timeScale = 2;  // it comes back from the pool
  Use("BoosterClearSingle", {4, 1});
  EXPECT_EQ(Effect<VisualBoosterHitSingle>(), hammer);
  EXPECT_NEAR(SecondsUntilOver<VisualBoosterHitSingle>(), 0.6f, 0.05f);
}

TEST_F(BoosterVisuals, WavesRunFromTheTridentAlongRowAndColumn) {
  Show(quiet);
  Use("BoosterClearCross", {1, 1});
  auto* trident = Effect<VisualBoosterHitCross>();
  ASSERT_TRUE(trident);
  EXPECT_EQ(trident->place()->position(), Vec3(1, 1, visuals->GetDepth({1, 1, 0}, 4)));
  // The trident itself may be in this count, so only the growth tells of the waves. Half a second
  // is 30 frames, and the checks fall at 27 and 33.
  const std::size_t before = visuals->Pool().ActiveInstancesCount();
  game.step(27);  // it strikes after half a second
  EXPECT_EQ(visuals->Pool().ActiveInstancesCount(), before);
  game.step(6);
  EXPECT_GT(visuals->Pool().ActiveInstancesCount(), before);
  EXPECT_LT(SecondsUntilOver<VisualBoosterHitCross>(), 2);
}

TEST_F(BoosterVisuals, TheWhirlpoolCrossesTheScreenAndComesBackWithItsTrail) {
  Show(quiet);
  // The second round proves the reuse: the whirlpool must start again beyond the left edge, and
  // its trail must give off particles again.
  for (int use = 0; use < 2; ++use) {
    Use("BoosterShuffle");
    auto* whirlpool = Effect<VisualBoosterShuffle>();
    ASSERT_TRUE(whirlpool);
    const Vec2 from = whirlpool->place()->position().xy();
    EXPECT_LT(from.x, -2);
    game.step(60);
    auto* trail = whirlpool->object()->getBelow<engine::ParticleSystem>();
    EXPECT_GT(trail->count(), 0);
    EXPECT_GT(whirlpool->place()->position().x, 6);
    EXPECT_EQ(whirlpool->place()->position().y, from.y);
    EXPECT_LT(SecondsUntilOver<VisualBoosterShuffle>(), 1.5f);
  }
}

TEST_F(BoosterVisuals, ABoosterWithoutAnEffectIsNamed) {
  Show(quiet);
  Use("BoosterBomb");
  // Other lines may be logged as well, so the warning is looked for among all of them.
  EXPECT_TRUE(std::ranges::any_of(game.log, [](const Game::Line& line) {
    return line.type == engine::LogType::Warning && line.text == "TODO: Create booster VFX for Place Bomb";
  }));
}

TEST_F(BoosterVisuals, ABlownPieceFallsOffTheBoardUnlessItIsAGoal) {
  for (bool isGoal : {false, true}) {
    Show(quiet, "", isGoal ? R"({"id":"n","pg":4,"c":1})" : "");
    const Coord at{2, 1};  // red
    Piece& piece = At(at);
    // The state is given by hand, with an upward velocity for the view to follow.
    piece.States.AddState<BoosterFallOffBoardState>()->Velocity = {2, 5};
    // This refers to the view and not to the piece, since the view of a piece that is no goal has
    // to outlive it.
    engine::Ref<engine::Object> shown = visuals->GetVisualPiece(&piece)->object();
    Hit(at, BoardEngine::BoardLayers::Main);
    ASSERT_TRUE(game.runUntil([&] { return piece.IsRemoved(); }));
    if (isGoal) {
      // A goal's view is gone with the next frame and doesn't fly off the board.
      game.step();
      EXPECT_FALSE(shown);
      continue;
    }
    ASSERT_TRUE(shown);
    game.step(5);
    // The piece stood at y = 1, so it is rising first, before it falls and is destroyed.
    EXPECT_GT(shown->place()->position().y, 1.2f);
    EXPECT_TRUE(game.runUntil([&] { return !shown; }, 120));
  }
}
