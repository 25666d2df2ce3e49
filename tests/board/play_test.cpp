#include <gtest/gtest.h>

#include "support/LevelPlay.h"

TEST(Play, Levels) {
  for (int number = 1; number <= 20; ++number)
    for (int seed = 1; seed <= 5; ++seed) {
      auto r = play::level(play::document(number), seed, play::Player::Greedy);
      printf("%d/%d %s left %d ticks %d %s\n", number, seed, r.won ? "won" : r.ended ? "lost" : "NOT ENDED", r.movesLeft, r.ticks, r.faults.c_str());
    }
}
