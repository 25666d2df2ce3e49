#pragma once

#include "diagnostics/crash/CrashAttachments.h"
#include "diagnostics/crash/CrashReporter.h"
#include "foundation/boot/SetupData.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"

// The first exception that nobody handles ends the game in good order: the player is told, what helps the
// developers is kept and sent, and the next start knows of it.
namespace QuellarModules::Embrace {

struct EmbraceSystemBuilder {
  struct System {
    std::shared_ptr<ICrashReporter> crashReporter;
    std::shared_ptr<ICrashAttachmentDataProviderRegistry> crashAttachmentDataProviderRegistry;
    std::shared_ptr<void> uploading;
    engine::ScopedToken bootCompleted;
  };

  // Before anything else of the game, so that nothing fails unseen. Without it no crash is known.
  static void PreBootBuild(const PlatformAlertViewText& platformAlertViewText, const std::string& gameId);
  static System Build(ISystemInfo* systemInfo, Foundation::IApplicationLifeCycleEvents* lifeCycle,
                      EmbraceInitializationData* setup, IInstallId* installId);
};

}  // namespace QuellarModules::Embrace
