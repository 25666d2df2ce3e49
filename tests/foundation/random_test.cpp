/*
 * Holds the seeded number generator to fixed sequences and to the bounds of its ranges. The first
 * test compares the opening numbers for several seeds, the second draws many times and looks at
 * where the results fall.
 */
#include <gtest/gtest.h>

#include <limits>

#include "engine/core/Errors.h"
#include "foundation/random/Random.h"

using namespace QuellarModules::Random;

// Levels, recordings and tuned difficulties depend on these very numbers.
TEST(SubtractiveGenerator, GivesItsKnownSequences) {
  // The sign of the seed does not matter: 1000000000 and its negative give the same numbers.
  struct Case {
    std::int32_t seed;
    std::vector<std::int32_t> first;
  } cases[] = {
      {0, {1559595546, 1755192844, 1649316166, 1198642031}},
      {1000000000, {1965755388, 874852998, 527432995, 308392674}},
      {-1000000000, {1965755388, 874852998, 527432995, 308392674}},
      {2147483646, {437695727, 1125081161, 148250893, 740276828}},
  };
  for (const Case& c : cases) {
    SubtractiveGenerator random(c.seed);
    for (std::int32_t expected : c.first) EXPECT_EQ(random.Next(), expected) << c.seed;
  }
}

TEST(SubtractiveGenerator, StaysInItsRange) {
  SubtractiveGenerator random(5);
  // This span does not fit 32 signed bits, so the width has to be computed in a wider type.
  constexpr std::int32_t least = std::numeric_limits<std::int32_t>::min(),
                         most = std::numeric_limits<std::int32_t>::max();
  bool low = false, high = false, seen[3] = {};
  for (int i = 0; i < 1000; ++i) {
    std::int32_t wide = random.Range(least, most), small = random.Range(7, 10);
    // About a quarter of even draws fall beyond each mark, so 1000 draws practically must hit
    // both.
    low |= wide < -1'000'000'000;
    high |= wide > 1'000'000'000;
    // The upper bound is excluded: 7, 8 and 9 may come, 10 may not.
    ASSERT_TRUE(small >= 7 && small < 10);
    seen[small - 7] = true;
  }
  EXPECT_TRUE(low && high && seen[0] && seen[1] && seen[2]);
  EXPECT_THROW(random.Range(2, 1), engine::ArgumentError);
}
