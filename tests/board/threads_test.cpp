/*
 * Plays one level with four seeds, first one after another and then on four threads at once, and
 * expects the same fingerprints.
 */
#include <gtest/gtest.h>

#include <thread>

#include "engine/core/Environment.h"
#include "support/LevelPlay.h"

// Solvers play several boards at once, each on a thread with surroundings of its own.
TEST(Threads, BoardsDoNotDisturbEachOther) {
  auto level = play::document(8);
  auto play = [&](std::int32_t seed, play::Result& result) {
    engine::Environment own;
    own.log = [](auto, auto, auto) {};
    engine::Environment::Use use(own);
    result = play::level(level, seed, play::Player::Random);
  };
  play::Result alone[4], together[4];
  for (int i = 0; i < 4; ++i) play(i + 1, alone[i]);
  std::vector<std::thread> threads;
  // The index is captured by value, as the loop goes on changing it; each thread writes its own
  // slot.
  for (int i = 0; i < 4; ++i) threads.emplace_back([&, i] { play(i + 1, together[i]); });
  for (std::thread& t : threads) t.join();
  for (int i = 0; i < 4; ++i) EXPECT_EQ(together[i].fingerprint, alone[i].fingerprint) << i;
}
