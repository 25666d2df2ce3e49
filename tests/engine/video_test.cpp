/*
 * Runs a half-second clip by stepping the app frame by frame, so no real time passes. The player's
 * state is read between steps, because prepare() takes effect in a later step. A callback on
 * loopPointReached counts the ends.
 */
#include <gtest/gtest.h>

#include "engine/core/App.h"
#include "engine/resources/Resources.h"
#include "engine/video/VideoPlayer.h"
#include "support/Folder.h"

namespace {

using namespace engine;

TEST(VideoPlayer, PreparesPlaysAndEndsByTheClock) {
  Folder folder;
  folder.write("resources/intro.video.json", R"({"length": 0.5})");
  App& app = App::current();
  App::Options options;
  options.offscreen = true;
  options.content = options.storage = folder.path();
  app.start(options);
  auto* player = Object::create("video")->add<VideoPlayer>();
  player->setClip(resources::load<VideoClip>("intro"));
  int ends = 0;
  player->loopPointReached.add([&](VideoPlayer&) { ++ends; });
  player->prepare();
  EXPECT_FALSE(player->prepared());
  app.step();
  EXPECT_TRUE(player->prepared());
  EXPECT_FALSE(player->playing());
  player->play();
  app.step();
  EXPECT_TRUE(player->playing());
  app.step(29);
  EXPECT_TRUE(player->playing());
  app.step();
  EXPECT_FALSE(player->playing());
  EXPECT_EQ(ends, 1);

  player->loop = true;
  player->play();
  // The 70 steps hold two more ends but not a third, so the count goes from 1 to 3.
  app.step(70);
  EXPECT_EQ(ends, 3);
  player->stop();
  EXPECT_FALSE(player->prepared());

  player->setClip({});  // a missing film must not keep anybody waiting
  player->loop = false;
  // Playing without a clip still raises loopPointReached.
  player->play();
  app.step(4);
  EXPECT_FALSE(player->playing());
  EXPECT_EQ(ends, 4);
  app.reset();
}

}  // namespace
