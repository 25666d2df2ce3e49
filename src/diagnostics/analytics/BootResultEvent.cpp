/*
 * Defines the event that tells how the previous session's boot went. It has no header of its own:
 * its TYPE line registers the event's name and descriptions and also carries Report, through which
 * boot code can send it without knowing the type.
 */
#include "diagnostics/analytics/EventDefinitions.h"
#include "foundation/spare/BootBase.h"

namespace QuellarModules::Foundation {

struct BootResultEvent {
  QuellarAnalytics::RequiredParam<bool> DidCompleteBootstrappingPreviousSession;
  void fields(Fields& f) {
    f("DidCompleteBootstrappingPreviousSession", DidCompleteBootstrappingPreviousSession);
  }
  static void Report(const BootBase& boot, bool didCompletePreviousSession) {
    // Without analytics among the build results the event is dropped, and boot goes on.
    if (auto* analytics = boot.FindBuildResult<IAnalytics>())
      analytics->LogEvent(BootResultEvent{didCompletePreviousSession});
  }
};
TYPE(BootResultEvent, QuellarAnalytics::EventAttribute("bootResult"),
     QuellarAnalytics::EventDescriptionAttribute{"This is sent every time boot completes"},
     QuellarAnalytics::EventPropertyDescriptionAttribute{
         "DidCompleteBootstrappingPreviousSession",
         "Was the previous session of the game booted successfully, or was the boot flow terminated."},
     BootResultReporter{&BootResultEvent::Report})

}  // namespace QuellarModules::Foundation
