/*
 * Subscribes to the events that may start a synchronisation and also offers it as a background
 * task. All the ways in end in Synchronize, where a flag lets the first call register the device
 * and turns the later ones into steps that do nothing.
 */
#include "player/settings/CloudSynchronizationController.h"

#include "foundation/composition/Producer.h"

namespace Dunmere {

using QuellarModules::CloudSynchronization::ICloudSynchronizableDataDistributor;
using QuellarModules::CloudSynchronization::ICloudSynchronizer;
using QuellarModules::DeviceSynchronization::IDeviceRegistrator;
using QuellarModules::Foundation::IApplicationLifeCycleEvents;
using QuellarModules::TaskSystem::ITaskEvents;

SERVICE(CloudSynchronizationController, ICloudSynchronizer, IApplicationLifeCycleEvents,
        ICloudSynchronizableDataDistributor, IDeviceRegistrator, ITaskEvents, ILevelSessionEvents,
        IBackgroundTaskRunner)

CloudSynchronizationController::CloudSynchronizationController(
    ICloudSynchronizer*, IApplicationLifeCycleEvents* lifeCycle, ICloudSynchronizableDataDistributor*,
    IDeviceRegistrator* deviceRegistrator, ITaskEvents* taskEvents, ILevelSessionEvents* levelSessionEvents,
    IBackgroundTaskRunner* backgroundTasks)
    : deviceRegistrator_(*deviceRegistrator) {
  // The handlers hold this and are not removed here, so the controller has to outlive the sources
  // of these events.
  taskEvents->TaskCompleted.add([this](const auto&, auto&, const auto&) { StartSynchronization(false); });
  levelSessionEvents->SessionEnded.add([this](const auto&) { StartSynchronization(true); });
  // The foreground handler is added only once boot has completed, so a return to the foreground
  // before that starts nothing. The pointer lifeCycle is captured by value because the parameter
  // is gone by then.
  lifeCycle->BootCompleted.add([this, lifeCycle] {
    lifeCycle->ApplicationWillEnterForeground.add([this] { StartSynchronization(true); });
    StartSynchronization(false);
  });
  backgroundTasks->AddTask("CloudSynchronization", Synchronize(true));
}

void CloudSynchronizationController::StartSynchronization(bool isNewSession) {
  fibers_.Run(Synchronize(isNewSession));
}

Step CloudSynchronizationController::Synchronize(bool) {
  // The flag is raised before the request is awaited, so a second event during the request finds
  // true and ends at once. It stays raised if the request fails, and this controller does not try
  // again in the same run.
  if (!std::exchange(hasSynchronizedThisBoot_, true)) co_yield deviceRegistrator_.CreateOrUpdateDevice();
}

}  // namespace Dunmere
