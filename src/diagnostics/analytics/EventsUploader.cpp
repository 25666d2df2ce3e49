/*
 * Takes the events of one environment to disk and from there to its collectors. Both ways of
 * storing go through TryStore into a store that is opened at first use; UploadEvents then locks
 * one pool after another, posts its text and removes the pool once a collector has accepted it.
 * uploadEventsInProgress_ ties the two paths together: it admits one upload at a time and keeps
 * DoStoreEvent from dropping the store that an upload still works on.
 */
#include "diagnostics/analytics/EventsUploader.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/logging/Logger.h"

namespace QuellarAnalytics {
namespace {

constexpr QuellarLogging::LogCategory category{"QuellarAnalytics"};
using QuellarLogging::Log;

// Counts the seams between records and adds one: "{a},{b}," holds one "},{" and gives 2. The
// figure goes into the log line only.
std::size_t CountRecords(std::string_view pool) {
  std::size_t count = 1;
  for (std::size_t at = 0; (at = pool.find("},{", at)) != pool.npos; at++) count++;
  return count;
}

std::string ToText(const engine::web::Headers& headers) {
  std::vector<std::string> texts;
  for (const auto& [name, value] : headers) texts.push_back(fmt::format("\"{}={}\"", name, value));
  return fmt::format("{}", fmt::join(texts, ", "));
}

}  // namespace

EventsStore& EventsUploader::PersistedEvents() {
  // If the store's constructor throws, the pointer stays empty and the next call tries to open it
  // again.
  if (!persistedEvents_)
    persistedEvents_ = std::make_unique<EventsStore>("QuellarAnalytics/" + environment_ + "/PersistedEvents");
  return *persistedEvents_;
}

// A full disk stays full; a folder that is gone or closed to us may be there again with a new store.
EventsUploader::Stored EventsUploader::TryStore(const engine::Value& eventHt, bool last) {
  try {
    PersistedEvents().AddEvent(jsonEncode(eventHt));
    return Stored::Yes;
  } catch (const std::exception& error) {
    // With last set, a storage error too falls through to the log and the event counts as lost.
    if (EventsStore::IsStorageException(std::current_exception()) && !last) return Stored::TryAgain;
    engine::logError(fmt::format("An event of \"{}\" is lost: {}", environment_, error.what()));
    return Stored::Lost;
  }
}

// Tries at most MAX_TRIES times: tries 1 to 9 may answer TryAgain, the tenth passes last and
// can't. The event is taken by value, since the fiber runs on after the caller has gone.
Step EventsUploader::DoStoreEvent(engine::Value eventHt) {
  for (int tries = 1; TryStore(eventHt, tries == MAX_TRIES) == Stored::TryAgain; tries++) {
    while (uploadEventsInProgress_) co_yield nullptr;  // it holds pools of this store
    // Without a store, the next PersistedEvents builds a new one and with it the folder.
    persistedEvents_.reset();
    co_yield nullptr;
  }
}

void EventsUploader::StoreEvent(const engine::Value& eventHt) {
  TryStore(eventHt, true);
}

Step EventsUploader::UploadEvents() {
  if (uploadEventsInProgress_ || !client_.Collectors.HasCollectors()) co_return;
  uploadEventsInProgress_ = true;
  // Registered only after the check above, so a call that finds an upload running leaves that
  // upload's flag alone.
  co_yield Fiber::OnExit{[this] { uploadEventsInProgress_ = false; }};
  EnumeratorResult<std::exception_ptr> error;
  co_yield FiberHelper::RunAndCatch(UploadEventsInternal(), error);
  // Storage errors end the upload without a log entry; the others are reported here and go no
  // further.
  if (error.value() && !EventsStore::IsStorageException(error))
    engine::logError(
        fmt::format("Events of \"{}\" can't be sent: {}", environment_, engine::describe(error)));
}

Step EventsUploader::UploadEventsInternal() {
  EventsStore& store = PersistedEvents();
  while (const std::shared_ptr<EventsPool> pool = store.LockNextReadableEventsPool()) {
    if (pool->IsEmpty()) co_return;
    EnumeratorResult<EventsReadResult> read;
    co_yield pool->ReadTextAsync(read);
    // Refers into read, which therefore has to live until the pool is dealt with.
    const std::string& events = read.value().Data;
    if (events.empty()) co_return;
    Log::Info(category, [&] {
      return fmt::format(
          "QuellarAnalytics/EventStore/UploadEvents - environment={}, eventsToUpload.Length={}, number of "
          "events={}",
          environment_, events.size(), CountRecords(events));
    });

    const std::string body = "{\"eventList\":" + EventsStore::ConvertToJsonList(events) + "}";
    const std::string line = "QuellarAnalytics/EventStore/UploadEventsInternal - environment=" + environment_;
    Log::Info(category, [&] {
      return fmt::format("{} - curl -X POST -H {} -d '{}' {}", line, ToText(client_.HeadersFor(body)), body,
                         client_.Url());
    });
    EnumeratorResult<CollectorClient::Answer> answer;
    co_yield client_.Post(body, answer);
    const auto& [code, text, error] = answer.value();
    if (error.empty())
      Log::Info(category, [&, &text = text] { return line + ", Response=" + text; });
    else
      Log::Warning(category, [&, &error = error] {
        return fmt::format(
            "QuellarAnalytics/EventStore/UploadEventsInternal - No response. environment={}, Error={}",
            environment_, error);
      });
    Log::Info(category, [&, code = code] { return line + ", response.rc=" + ToString(code); });

    // Relies on the order of ReturnCode: every code up to RetryLater ends this run. The pool is
    // unlocked so that a later upload can take it again, by then with the next collector.
    if (code <= ReturnCode::RetryLater) {
      client_.Collectors.FailoverToNextCollector();
      store.UnlockPool(pool);
      co_return;
    }
    if (code == ReturnCode::NoError) store.RemovePool(pool);  // a refused one waits for the next start
  }
}

}  // namespace QuellarAnalytics
