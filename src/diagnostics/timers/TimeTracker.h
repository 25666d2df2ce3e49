#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/core/Event.h"
#include "engine/types/Fields.h"

// Countdowns that go on while the game is closed.
namespace TimeTracking {

// One timer as it is stored. All times are whole seconds; a start counts from 1970, UTC.
struct TimerData {
  std::string Identifier;
  std::int32_t StartTimeStamp = 0, Duration = 0;
  void fields(Fields& f) { f("id", Identifier), f("ts", StartTimeStamp), f("du", Duration); }
};

class ITimer {
 public:
  virtual ~ITimer() = default;
  virtual const std::string& GetIdentifier() const = 0;
  virtual const std::shared_ptr<TimerData>& GetData() const = 0;
  virtual void Start(std::int32_t timerDurationInSeconds) = 0;  // from now; not saved
  virtual std::int32_t GetTimeStarted() const = 0;
  virtual std::int32_t GetTimePassedInSeconds() const = 0;  // goes on growing after the end
  virtual std::int32_t GetTimeLeftInSeconds() const = 0;
  virtual std::int32_t GetDuration() const = 0;
  virtual bool HasExpired() const = 0;
};

class ITimeTracker {
 public:
  virtual ~ITimeTracker() = default;
  // Once for each timer that has run out, also while the game was closed; after the boot. The timer is
  // forgotten afterwards.
  engine::Event<const std::shared_ptr<ITimer>&> TimerExpired;
  virtual bool HasTimer(const std::string& identifier) const = 0;
  virtual std::shared_ptr<ITimer> GetTimer(const std::string& identifier) const = 0;         // may be none
  virtual void AddTimer(const std::string& identifier, std::int32_t durationInSeconds) = 0;  // replaces
  virtual void RemoveTimer(const std::shared_ptr<ITimer>& timer) = 0;
};

}  // namespace TimeTracking

using TimeTracking::ITimer;
using TimeTracking::ITimeTracker;
