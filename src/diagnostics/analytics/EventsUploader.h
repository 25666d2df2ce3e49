#pragma once

#include "diagnostics/analytics/EventsStore.h"
#include "engine/types/Value.h"

namespace QuellarAnalytics {

// The records of one environment on their way to its collector.
class EventsUploader final {
 public:
  static constexpr int MAX_TRIES = 10;
  EventsUploader(std::string environment, std::string appId, const std::string& userId);

  Step DoStoreEvent(engine::Value eventHt);       // tried again while the disk refuses
  void StoreEvent(const engine::Value& eventHt);  // at once, or never
  Step UploadEvents();
  void ResetCollectUrl(const std::string& userId) {}

 private:
  enum class Stored { Yes, Lost, TryAgain };
  Stored TryStore(const engine::Value& eventHt, bool last);
  std::string environment, appId;
  std::unique_ptr<EventsStore> persistedEvents;  // none while its folder can't be used
};

}  // namespace QuellarAnalytics
