#pragma once

#include "play/mainlevels/MainLevelAttemptFlow.h"

namespace Dunmere::MainLevels {

// The player's current level, from the play button until it is won or left. May be run again for the next.
class MainLevelFlow final : public IFiberRunnable {
 public:
  explicit MainLevelFlow(const MainLevelServices& services) : services_(services) {}
  Step Run() override;

 private:
  Step RunSession(SessionResultHolder result);
  Step RunAndTellFailure(Step step, EnumeratorResult<bool> failed);

  MainLevelServices services_;
  std::shared_ptr<MainLevelAttemptFlow> attempt_, lastFailedAttempt_;
};

}  // namespace Dunmere::MainLevels
