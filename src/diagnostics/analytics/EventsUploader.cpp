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

// A full disk stays full; a folder that is gone or closed to us may be there again with a new store.
EventsUploader::Stored EventsUploader::TryStore(const engine::Value& eventHt, bool last) {
  try {
    if (!persistedEvents)
      persistedEvents = std::make_unique<EventsStore>("QuellarAnalytics/" + environment + "/PersistedEvents");
    persistedEvents->AddEvent(jsonEncode(eventHt));
    return Stored::Yes;
  } catch (const std::exception& error) {
    const bool again = EventsStore::IsStorageException(std::current_exception());
    if (again) persistedEvents.reset();
    if (again && !last) return Stored::TryAgain;
    engine::logError(fmt::format("An event of \"{}\" is lost: {}", environment, error.what()));
    return Stored::Lost;
  }
}

Step EventsUploader::DoStoreEvent(engine::Value eventHt) {
  for (int tries = 1; TryStore(eventHt, tries == MAX_TRIES) == Stored::TryAgain; tries++) co_yield nullptr;
}

void EventsUploader::StoreEvent(const engine::Value& eventHt) {
  TryStore(eventHt, true);
}

Step EventsUploader::UploadEvents() {
  co_return;  // no collector is known yet: the records wait in their store
}

}  // namespace QuellarAnalytics
