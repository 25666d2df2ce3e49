#pragma once

#include <cstdint>

// How far new players get in their first minutes: seven steps from the boot to the third level won.
namespace Dunmere::FirstTimeUserExperienceAnalytics {

enum class FirstTimeUserExperienceStep : std::int32_t {
  BootFinished = 1,
  Level1Start = 2,
  Level1End = 3,
  Level2Start = 4,
  Level2End = 5,
  Level3Start = 6,
  Level3End = 7,
};

class IFirstTimeUserExperienceAnalytics {
 public:
  virtual ~IFirstTimeUserExperienceAnalytics() = default;
  virtual void Log(FirstTimeUserExperienceStep step) = 0;
};

}  // namespace Dunmere::FirstTimeUserExperienceAnalytics
