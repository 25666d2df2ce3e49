#pragma once

#include "meta/economy/chests/Chests.h"
#include "meta/economy/lives/Lives.h"
#include "play/mainlevels/MainLevelAttemptFlow.h"
#include "play/sessions/LevelSessionFactory.h"

namespace Dunmere::MainLevels {

struct MainLevelFlowServices : MainLevelServices {
  LevelSessions::ILevelSessionFactory* sessions;
  IUncompletedLevelAttemptLivesConsumer* livesConsumer;
  IChestFlowFactory* chests;
  std::shared_ptr<int> running;  // flows of this game
};

// The player's current level, from the play button until it is won or left. May be run again for the next.
class MainLevelFlow final : public IFiberRunnable {
 public:
  explicit MainLevelFlow(const MainLevelFlowServices& services) : services_(services) {}
  Step Run() override;

 private:
  Step RunSession(SessionResultHolder result);
  Step RunAndTellFailure(Step step, EnumeratorResult<bool> failed);

  MainLevelFlowServices services_;
  std::shared_ptr<MainLevelAttemptFlow> attempt_, lastFailedAttempt_;
};

}  // namespace Dunmere::MainLevels
