/*
 * Offers the registration in two forms: as a Step for callers that can await it, and as a plain
 * call for event handlers, which leaves the Step to the fiber runner. Both share one flag, so it
 * does not matter which comes first.
 */
#pragma once

#include "bundles/BackgroundTasks.h"
#include "cloud/sync/CloudSynchronizer.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "player/progress/LevelAbstractions.h"
#include "player/progress/TaskEvents.h"
#include "player/settings/DeviceSynchronization.h"

namespace Dunmere {

// Registers the device, once a run, at the first of the moments that suit.
class CloudSynchronizationController final {
 public:
  CloudSynchronizationController(
      QuellarModules::CloudSynchronization::ICloudSynchronizer* cloudSynchronizer,
      QuellarModules::Foundation::IApplicationLifeCycleEvents* lifeCycle,
      QuellarModules::CloudSynchronization::ICloudSynchronizableDataDistributor* dataDistributor,
      QuellarModules::DeviceSynchronization::IDeviceRegistrator* deviceRegistrator,
      QuellarModules::TaskSystem::ITaskEvents* taskEvents, ILevelSessionEvents* levelSessionEvents,
      IBackgroundTaskRunner* backgroundTasks);
  Step Synchronize(bool isNewSession);
  void StartSynchronization(bool isNewSession);

 private:
  QuellarModules::DeviceSynchronization::IDeviceRegistrator& deviceRegistrator_;
  FiberRunner fibers_;
  // Lives in memory only and is not lowered again, so the next start of the game gets a new
  // attempt.
  bool hasSynchronizedThisBoot_ = false;
};

}  // namespace Dunmere
