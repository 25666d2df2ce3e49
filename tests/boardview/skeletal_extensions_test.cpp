/*
 * Checks the helpers that play, loop and await parts of a skeletal animation between named keys.
 * The fixture writes a tiny skeleton to a folder, loads it as a resource and runs the helpers as
 * fibers while the game is stepped. The fin's x equals the animation time, so its position tells
 * where playback stands.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "boardview/shapes/SkeletalExtensions.h"
#include "engine/resources/Resources.h"
#include "support/Folder.h"
#include "support/Game.h"

using namespace DunmereGameBoard;
using namespace SkeletalAnimationExtensions;

namespace {

// Ten seconds of waving; the fin stands at x = the time.
constexpr const char* figure = R"({
  "bones": [{"name": "fin"}], "slots": [{"name": "fin", "bone": "fin"}],
  "animations": {"wave": {"duration": 10, "keys": {"fin": {"x": "0=0/1 10=10/1"}},
    "events": [["wait_start", 2], ["wait_end", 4], ["wait_end", 5], ["done", 9]]}}
})";

class SkeletalExtensionsTest : public testing::Test {
 protected:
  SkeletalExtensionsTest() {
    folder.write("resources/figure.skeleton.json", figure);
    engine::App::Options o;
    o.content = folder.path();
    game = std::make_unique<Game>(o);
    player = Object::create("figure")->add<engine::SkeletalRenderer>();
    player->setData(engine::resources::load<engine::SkeletonData>("figure"));
  }
  float fin() const { return player->skeleton()->bone("fin")->position.x; }
  // Rounding matters: 1 / 60.0f seconds must give one step, not zero.
  void run(float seconds) { game->step(static_cast<int>(std::lround(seconds * 60))); }

  // Members are destroyed in reverse order, so the fibers go before the game and the folder
  // outlives both.
  Folder folder;
  std::unique_ptr<Game> game;
  Ref<engine::SkeletalRenderer> player;
  FiberRunner fibers;
};

TEST_F(SkeletalExtensionsTest, LoopsBetweenTwoKeysUntilItIsEnded) {
  fibers.Run(PlayLoopBetweenEvents(player, "wave", "wait_start", "wait_end"));
  float low = 99, high = -99;
  for (int i = 0; i < 600; ++i) {
    run(1 / 60.0f);
    low = std::min(low, fin());
    high = std::max(high, fin());
  }
  EXPECT_NEAR(low, 2, 0.05f);
  EXPECT_NEAR(high, 5, 0.05f) << "of two keys of one name the last counts";
  fibers.Terminate();
  // From anywhere between 2 and 5, another 3.5 seconds lead to at least 5.5, past the end of the
  // loop.
  run(3.5f);
  EXPECT_GT(fin(), 5.2f);
}

TEST_F(SkeletalExtensionsTest, RunsThroughAPartInATimeOfItsOwn) {
  // The part from 2 to 9 runs twice within one second. Each run takes half a second, so a quarter
  // second in, and again half a second later, the fin is half way, at 5.5.
  fibers.Run(PlayTimeline(player, "wave", "wait_start", "done", 1, 2));
  run(0.25f);
  EXPECT_NEAR(fin(), 5.5f, 0.5f);
  run(0.5f);
  EXPECT_NEAR(fin(), 5.5f, 0.5f);
}

TEST_F(SkeletalExtensionsTest, WaitsForKeysAndTellsWhatIsMissing) {
  float left = 0;
  PlayAnimation(*player, 0, "wave", false, true);
  fibers.Run(WaitUntilEvent(player, "wave", "wait_start", [&](float seconds) { left = seconds; }));
  EXPECT_EQ(left, 2);
  run(1.9f);
  EXPECT_FALSE(fibers.IsDone());
  run(0.2f);
  EXPECT_TRUE(fibers.IsDone());
  EXPECT_EQ(GetEndOfLoopEventName(*player, "wave", GetRandomStartOfLoopEventName(*player, "wave")),
            "wait_end");
  EXPECT_EQ(PlayStartingFromEvent(*player, "wave", "done"), 9);
  // Emptied so that the missing name alone accounts for the one message.
  game->log.clear();
  EXPECT_EQ(PlayStartingFromEvent(*player, "wave", "none"), 0);
  ASSERT_EQ(game->log.size(), 1u);
  EXPECT_EQ(game->log[0].text, "startEvent with name none could not be found in animation 'wave')");
}

}  // namespace
