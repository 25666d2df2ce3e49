#include "diagnostics/analytics/EventsUploader.h"

#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/json/MiniJSON.h"

namespace QuellarAnalytics {

EventsUploader::EventsUploader(std::string environment, std::string appId, const std::string& userId)
    : environment(std::move(environment)), appId(std::move(appId)) {
  engine::logInfo(fmt::format("QuellarAnalytics/EventStore/ctor - environment={}, appId={}, userId={}",
                              this->environment, this->appId, userId));
}

bool EventsUploader::TryStore(const engine::Value& eventHt, bool last) {
  try {
    if (!persistedEvents)
      persistedEvents = std::make_unique<EventsStore>("QuellarAnalytics/" + environment + "/PersistedEvents");
    persistedEvents->AddEvent(jsonEncode(eventHt));
    return true;
  } catch (const std::exception& error) {
    persistedEvents.reset();  // the next try looks at the folder anew
    if (last) engine::logError(fmt::format("An event of \"{}\" is lost: {}", environment, error.what()));
    return false;
  }
}

Step EventsUploader::DoStoreEvent(engine::Value eventHt) {
  for (int tries = 1; !TryStore(eventHt, tries == MAX_TRIES) && tries < MAX_TRIES; tries++) co_yield nullptr;
}

void EventsUploader::StoreEvent(const engine::Value& eventHt) {
  TryStore(eventHt, true);
}

Step EventsUploader::UploadEvents() {
  co_return;  // no collector is known yet: the records wait in their store
}

}  // namespace QuellarAnalytics
