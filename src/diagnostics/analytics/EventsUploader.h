#pragma once

#include "diagnostics/analytics/Collectors.h"
#include "diagnostics/analytics/EventsStore.h"
#include "engine/types/Value.h"

namespace QuellarAnalytics {

// The records of one environment on their way to its collectors: kept in a store, and sent a pool at a time.
class EventsUploader final {
 public:
  static constexpr int MAX_TRIES = 10;
  EventsUploader(std::string environment, CollectorClient client)
      : environment_(std::move(environment)), client_(std::move(client)) {}

  Step DoStoreEvent(engine::Value eventHt);       // tried again while the disk refuses
  void StoreEvent(const engine::Value& eventHt);  // at once, or never
  // Sends every pool, the oldest first, until a collector wants to be left alone or can't be reached.
  Step UploadEvents();
  void ResetCollectUrl() { client_.Collectors.ResetActiveCollector(); }

 private:
  enum class Stored { Yes, Lost, TryAgain };
  Stored TryStore(const engine::Value& eventHt, bool last);
  EventsStore& PersistedEvents();  // throws while its folder can't be used
  Step UploadEventsInternal();

  const std::string environment_;
  CollectorClient client_;
  std::unique_ptr<EventsStore> persistedEvents_;
  bool uploadEventsInProgress_ = false;
};

}  // namespace QuellarAnalytics
