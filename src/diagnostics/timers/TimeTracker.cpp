/*
 * Keeps countdown timers in a stored list and announces the ones that have run out. A timer is a
 * start stamp and a duration, so nothing ticks: the time left is worked out from the clock
 * whenever it is asked for. Creating the tracker loads the list, merges in the older store and
 * pulls starts that lie in the future back to now. Once the boot has completed, a fiber goes
 * through the list, raises the event for expired timers, then removes them and saves.
 */
#include "diagnostics/timers/TimeTracker.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/core/TimeSpan.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/DateHelper.h"
#include "foundation/runtime/Platform.h"

namespace TimeTracking {
namespace {

using QuellarModules::Foundation::IApplicationLifeCycleEvents;
using Timers = std::vector<std::shared_ptr<ITimer>>;

// Clamps instead of wrapping: 3000000000 becomes 2147483647, where a plain cast would turn
// negative.
std::int32_t within32(std::int64_t seconds) {
  using Limits = std::numeric_limits<std::int32_t>;
  return static_cast<std::int32_t>(std::clamp<std::int64_t>(seconds, Limits::min(), Limits::max()));
}

// Whole seconds since 1970, whatever the kind of the date.
class Time {
 public:
  std::int32_t GetNow() const { return DateTimeToUnixTimestamp(clock_.UtcNow()); }
  static std::int32_t DateTimeToUnixTimestamp(engine::DateTime dateTime) {
    return within32((dateTime - DateHelper::Date(1970, 1, 1)).wholeSeconds());
  }

 private:
  QuellarDateTime clock_;
};

// Wraps shared TimerData without a copy. CalibrateTimers moves the start through GetData, and
// whoever holds the timer sees the change.
class Timer final : public ITimer {
 public:
  explicit Timer(std::shared_ptr<TimerData> data) : data_(std::move(data)) {}
  const std::string& GetIdentifier() const override { return data_->Identifier; }
  const std::shared_ptr<TimerData>& GetData() const override { return data_; }
  void Start(std::int32_t seconds) override {
    data_->StartTimeStamp = Time().GetNow();
    data_->Duration = seconds;
  }
  std::int32_t GetTimeStarted() const override { return data_->StartTimeStamp; }
  std::int32_t GetTimePassedInSeconds() const override {
    // Subtracted in 64 bits, so that far apart stamps can't overflow. A clock behind the start
    // gives 0: start 1000 and now 990 is 0, not -10.
    return within32(std::max<std::int64_t>(0, std::int64_t{Time().GetNow()} - data_->StartTimeStamp));
  }
  std::int32_t GetTimeLeftInSeconds() const override {
    // A duration of 60 with 45 passed leaves 15; with 75 passed it leaves 0.
    return std::max(0, within32(std::int64_t{data_->Duration} - GetTimePassedInSeconds()));
  }
  std::int32_t GetDuration() const override { return data_->Duration; }
  // Seconds are whole, so this means none left: 60 seconds started at 1000 expire at 1060. A
  // duration of zero or less has expired at once.
  bool HasExpired() const override { return GetTimeLeftInSeconds() < 1; }

 private:
  std::shared_ptr<TimerData> data_;
};

// --- the store ---------------------------------------------------------------------------------------------

// The list is read entry by entry: one that is broken costs no other.
struct PersistedTimersData {
  engine::Value TimerData;
  void fields(Fields& f) { f("timers", TimerData); }
};

// The list in memory and its stored copy. Changes reach the storage only through Save, which the
// adding methods call themselves and RemoveTimer leaves to its caller.
class TimerRepository {
 public:
  void Load() {
    const engine::Value stored = storage_->Load().TimerData;
    // Null means that nothing is stored yet and passes silently; any other kind that is no list is
    // logged.
    if (!stored.isList() && !stored.isNull()) return engine::logError("The stored timers are no list");
    if (!stored.isList()) return;
    for (const engine::Value& one : *stored.asList()) {
      // Told when the entry converts without an exception but has no data or an empty id; an
      // exception replaces it.
      std::string fault = "it has no name";
      try {
        auto data = JsonSerializer::HashtableToObject<TimeTracking::TimerData>(one);
        if (data && !one["id"].text().empty()) {
          timers_.push_back(std::make_shared<Timer>(data));
          continue;
        }
      } catch (const engine::Error& e) {
        fault = e.what();
      }
      engine::logError("A stored timer is dropped: " + fault);
    }
  }
  // Writes the whole list anew, so an entry dropped by Load is not written back.
  void Save() {
    engine::List list;
    for (const auto& timer : timers_) list.push_back(JsonSerializer::ObjectToHashtable(*timer->GetData()));
    storage_->Save({std::move(list)});
  }

  std::shared_ptr<ITimer> GetTimer(const std::string& identifier) const {
    auto found = std::ranges::find(timers_, identifier, &ITimer::GetIdentifier);
    return found == timers_.end() ? nullptr : *found;
  }
  const Timers& GetAll() const { return timers_; }

  // The new timer goes to the end: "a", "b" with a new "a" becomes "b", "a". For an unknown
  // identifier RemoveTimer gets null, which matches nothing.
  void AddOrReplaceTimer(std::shared_ptr<ITimer> timer) {
    RemoveTimer(GetTimer(timer->GetIdentifier()));
    timers_.push_back(std::move(timer));
    Save();
  }
  // Timers already in the list win over added ones with the same identifier.
  void AddTimers(const Timers& timersToAdd) {
    for (const auto& timer : timersToAdd)
      if (!GetTimer(timer->GetIdentifier())) timers_.push_back(timer);
    Save();
  }
  // Compares pointers, not identifiers, so removing an old timer leaves its replacement of the
  // same name alone.
  void RemoveTimer(const std::shared_ptr<ITimer>& timer) { std::erase(timers_, timer); }  // not saved

 private:
  std::shared_ptr<ILocalStorageObject<PersistedTimersData>> storage_ =
      SignedStorageObject<PersistedTimersData>("Timing", "Timers");
  Timers timers_;
};

// Takes over what older versions stored, once: {"timeStamps": {"id": {"ts": "2020-01-31 23:59:59", "du":
// 60}}}
class TimerUpgrader {
 public:
  static void Upgrade(TimerRepository& repository) {
    PlayerPrefsSignedString legacy("", "PersistedTimeStampManager");
    // Saved in the new store before the old one is emptied. If the game stops in between, the next
    // start converts again and AddTimers skips what is there.
    repository.AddTimers(ConvertedTimers(legacy.Load()));
    legacy.Save(R"({"timeStamps":{}})");
  }

 private:
  static Timers ConvertedTimers(const std::string& text) {
    // Nothing stored is the normal case and must not be logged as malformed.
    if (text.empty()) return {};
    engine::Value stored;
    try {
      stored = jsonDecode(text);
    } catch (const engine::FormatError&) {  // told like any other text that is no table
    }
    if (!stored.isTable()) {
      engine::logError("Persisted timers' JSON was malformatted");
      return {};
    }
    Timers timers;
    if (const engine::Table* entries = stored["timeStamps"].asTable())
      for (const auto& [identifier, entry] : *entries) {
        auto start = DateHelper::ParseExact(entry["ts"].text(), "yyyy-MM-dd HH:mm:ss");
        if (!start || !entry["du"].isNumber()) {
          engine::logError("An older timer can't be read: " + identifier);
          continue;
        }
        engine::logInfo(entry["ts"].text());
        // Clamped before the cast, as a double too large for 64 bits has no defined conversion.
        // 90.7 becomes 90, and 5e9 ends as 2147483647.
        timers.push_back(std::make_shared<Timer>(std::make_shared<TimerData>(
            TimerData{identifier, Time::DateTimeToUnixTimestamp(*start),
                      within32(static_cast<std::int64_t>(std::clamp(entry["du"].number(), -1e10, 1e10)))})));
      }
    return timers;
  }
};

// ------------------------------------------------------------------------------------------------------------

class TimeTracker final : public ITimeTracker {
 public:
  explicit TimeTracker(IApplicationLifeCycleEvents& lifeCycle) {
    // Loaded first, so that AddTimers can tell which converted timers are already known.
    repository_.Load();
    TimerUpgrader::Upgrade(repository_);
    // Before the first timers are handled.
    booted_[0] = lifeCycle.BootCompleted.add([this] { CalibrateTimers(); });
    foreground_ = lifeCycle.ApplicationWillEnterForeground.add([this] { CalibrateTimers(); });
    CalibrateTimers();
    booted_[1] = lifeCycle.BootCompleted.add([this] {
      // A second boot event must not start a second fiber.
      if (!updateFiber_) updateFiber_ = Fiber::Create(UpdateTimers());
    });
  }
  // The fiber works on this object's members, so it is stopped before they go.
  ~TimeTracker() override { Fiber::TerminateIfAble(updateFiber_); }

  bool HasTimer(const std::string& identifier) const override { return GetTimer(identifier) != nullptr; }
  std::shared_ptr<ITimer> GetTimer(const std::string& identifier) const override {
    return repository_.GetTimer(identifier);
  }
  void AddTimer(const std::string& identifier, std::int32_t durationInSeconds) override {
    auto timer = std::make_shared<Timer>(std::make_shared<TimerData>(TimerData{identifier}));
    // Started before it is stored, since adding saves at once and the start stamp must be in it.
    timer->Start(durationInSeconds);
    repository_.AddOrReplaceTimer(timer);
  }
  void RemoveTimer(const std::shared_ptr<ITimer>& timer) override {
    repository_.RemoveTimer(timer);
    repository_.Save();
  }

 private:
  // The clock was set back to before a timer's start: it counts its whole time from now.
  void CalibrateTimers() {
    const std::int32_t now = time_.GetNow();
    bool changed = false;
    for (const auto& timer : repository_.GetAll())
      if (timer->GetTimeStarted() > now) {
        // Start 5000, duration 60, clock now at 3000: the start becomes 3000 and 60 seconds are
        // left. Untouched, the timer would show 60 until the clock passed 5000.
        timer->GetData()->StartTimeStamp = now;
        changed = true;
      }
    if (changed) repository_.Save();
  }

  Step UpdateTimers() {
    constexpr double updateInterval = 0.5;
    std::int64_t lastUpdateTime = time_.GetNow();
    while (true) {
      // Also after a clock set back: no timer waits until it shows that time again.
      const std::int64_t now = time_.GetNow();
      if (now < lastUpdateTime) CalibrateTimers();
      // Both times are whole seconds, so the difference is 0 or at least 1, and the list is
      // checked at most once per second shown. The absolute value lets a step backwards count too.
      if (std::abs(static_cast<double>(now - lastUpdateTime)) >= updateInterval) {
        HandleExpiredTimers();
        lastUpdateTime = now;
      }
      co_yield nullptr;
    }
  }
  // Whoever hears of a timer may replace it at once: the new one stays.
  void HandleExpiredTimers() {
    Timers expired;
    // Walks a copy, because handlers may add or remove timers and so change the list itself.
    for (const auto& timer : Timers(repository_.GetAll())) {
      if (!timer->HasExpired()) continue;
      TimerExpired(timer);
      // Noted even if a handler called Start on this same object: only a new timer from AddTimer
      // outlives the removal below.
      expired.push_back(timer);
    }
    if (expired.empty()) return;
    for (const auto& timer : expired) repository_.RemoveTimer(timer);
    // Saved after all handlers have run. If the game stops before that, the timers are still
    // stored and are announced again at the next start.
    repository_.Save();
  }

  Time time_;
  TimerRepository repository_;
  engine::ScopedToken booted_[2], foreground_;
  std::shared_ptr<Fiber> updateFiber_;
};

}  // namespace

struct TimeTrackingSystem {
  std::unique_ptr<ITimeTracker> TimeTracker;
};
struct TimeTrackingSystemBuilder {
  static TimeTrackingSystem Build(IApplicationLifeCycleEvents* applicationLifeCycleEvents) {
    // The events must exist: the pointer is followed without a check.
    return {std::make_unique<class TimeTracker>(*applicationLifeCycleEvents)};
  }
};
BUILDER(TimeTrackingSystemBuilder)

}  // namespace TimeTracking
