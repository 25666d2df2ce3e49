/*
 * Replaces friends, cloud, analytics and timers with simple objects that hold their data in
 * memory. The analytics stub appends what it is told in order of arrival, for the test to read
 * afterwards. The clock of the timers stands still until pass() moves it. Each timer refers back
 * to its tracker and reads `now` there, so the tracker must outlive the timers it hands out.
 */
#pragma once

#include <map>
#include <string>
#include <vector>

#include "diagnostics/analytics/ExternalAnalytics.h"
#include "diagnostics/timers/TimeTracker.h"
#include "engine/types/Types.h"
#include "foundation/json/JsonSerializer.h"
#include "meta/economy/inventory/InventoryAnalytics.h"
#include "player/settings/UserSettingsManager.h"

// What surrounds the modules of the economy, as a test needs it.

struct NoFriendsStub final : IFriendsCache {
  const std::vector<CloudUser>& GetFriendsCloudUser() const override { return users; }
  const std::vector<QuellarModules::FriendsSynchronization::UserSettingsForCloudUser>& GetFriendsSettings()
      const override {
    return settings;
  }
  std::vector<CloudUser> users;
  std::vector<QuellarModules::FriendsSynchronization::UserSettingsForCloudUser> settings;
};
struct CloudStub final : QuellarModules::UserSettings::IUserSettingsCloudSynchronizer {
  // Finishes without a yield and leaves the result unwritten.
  Step Synchronize(EnumeratorResult<bool>) override { co_return; }
};

// Remembers events by name, with their parameters as text.
struct AnalyticsStub final : IAnalytics, IExternalAnalytics {
  struct Logged {
    std::string name;
    engine::Value parameters;
  };
  void RegisterDecorator(std::shared_ptr<IEventDecorator<>>) override {}
  void LogEventObject(const std::type_info& type, void* event, double,
                      const std::optional<std::string>&) override {
    // The event arrives as a bare pointer, so its type entry supplies both the name, from the
    // EventAttribute, and the record by which the fields are encoded. The type must therefore be
    // registered and carry that attribute.
    const engine::TypeEntry* entry = engine::types::find(type);
    logged.push_back({entry->attribute<QuellarAnalytics::EventAttribute>()->EventName,
                      JsonSerializer::EncodeRecord(event, type, &entry->record(), false)});
  }
  void RegisterListener(IExternalAnalyticsListener*) override {}
  void Track(const std::string& eventName, const std::any&) override { tracked.push_back(eventName); }
  std::string names() const {
    std::string all;
    // A space follows the last name, too: events A and B give "A B ".
    for (const Logged& one : logged) all += one.name + " ";
    return all;
  }
  std::vector<Logged> logged;
  std::vector<std::string> tracked;
};

struct UserDataStub final : QuellarModules::Inventory::IAnalyticsDataProvider {
  QuellarModules::Inventory::AnalyticsUserData GetUserData() const override {
    return {"Game", "Game", 0, 7, {}, {}};
  }
};

// A tracker whose clock the test moves.
class TimersStub final : public ITimeTracker {
 public:
  struct Timer final : ITimer {
    Timer(TimersStub& all, std::string id, std::int32_t duration)
        : all(all),
          data(std::make_shared<TimeTracking::TimerData>(TimeTracking::TimerData{id, all.now, duration})) {}
    const std::string& GetIdentifier() const override { return data->Identifier; }
    const std::shared_ptr<TimeTracking::TimerData>& GetData() const override { return data; }
    void Start(std::int32_t seconds) override {
      data->StartTimeStamp = all.now;
      data->Duration = seconds;
    }
    std::int32_t GetTimeStarted() const override { return data->StartTimeStamp; }
    std::int32_t GetTimePassedInSeconds() const override {
      // Stays at 0 when the start lies ahead of `now`.
      return std::max(0, all.now - data->StartTimeStamp);
    }
    std::int32_t GetTimeLeftInSeconds() const override {
      // Of 30 seconds with 12 passed, 18 are left; after 45 the -15 is raised to 0. The duration
      // must not be negative, as clamp needs its lower bound first.
      return std::clamp(data->Duration - GetTimePassedInSeconds(), 0, data->Duration);
    }
    std::int32_t GetDuration() const override { return data->Duration; }
    // The limit itself counts: a timer of 30 seconds has expired at exactly 30.
    bool HasExpired() const override { return GetTimePassedInSeconds() >= data->Duration; }
    TimersStub& all;
    std::shared_ptr<TimeTracking::TimerData> data;
  };
  bool HasTimer(const std::string& id) const override { return timers.contains(id); }
  std::shared_ptr<ITimer> GetTimer(const std::string& id) const override {
    auto found = timers.find(id);
    return found == timers.end() ? nullptr : found->second;
  }
  void AddTimer(const std::string& id, std::int32_t seconds) override {
    // A timer already under this id is replaced without TimerExpired being raised.
    timers[id] = std::make_shared<Timer>(*this, id, seconds);
  }
  void RemoveTimer(const std::shared_ptr<ITimer>& timer) override {
    // Compares the object, not the id, so a newer timer under the same id stays.
    std::erase_if(timers, [&](const auto& entry) { return entry.second == timer; });
  }
  // Time goes by; what has run out is told.
  void pass(std::int32_t seconds) {
    now += seconds;
    // Loops over a copy, because RemoveTimer() erases from `timers` and a listener may add or
    // remove some as well. The clock has moved before the loop, so a timer that a listener adds
    // starts at the new time and is not looked at in this pass.
    for (const auto& [id, timer] : std::map(timers))
      if (timer->HasExpired()) {
        TimerExpired(timer);
        RemoveTimer(timer);
      }
  }
  std::int32_t now = 1000;
  std::map<std::string, std::shared_ptr<ITimer>> timers;
};
