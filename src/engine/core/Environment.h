#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <string>
#include <string_view>

#include "engine/core/Event.h"

namespace engine {

class Value;

enum class LogType : std::int32_t { Error = 0, Assertion = 1, Warning = 2, Plain = 3, Exception = 4 };

// The process-wide random source; boards have seeded sources of their own.
class Random {
 public:
  explicit Random(std::uint64_t start = 1) { seed(start); }
  void seed(std::uint64_t start);
  float value();                                           // in [0, 1)
  std::int32_t range(std::int32_t from, std::int32_t to);  // in [from, to); from when to <= from
  float range(float from, float to);                       // in [from, to)

 private:
  std::uint64_t next();
  std::uint64_t state_ = 0;
};

// A point in time: 100 ns ticks since the start of year 1, with what the ticks refer to.
struct DateTime {
  enum class Kind : std::int8_t { Unspecified, Utc, Local };
  std::int64_t ticks = 0;
  Kind kind = Kind::Unspecified;
  friend bool operator==(const DateTime& a, const DateTime& b) { return a.ticks == b.ticks; }
  friend auto operator<=>(const DateTime& a, const DateTime& b) { return a.ticks <=> b.ticks; }
};
// As documents have it: 12/31/2026 23:59:59. Year first is read too.
Value toValue(const DateTime& time);
bool fromValue(const Value& from, DateTime& to);

// What code finds around it: clocks, frame number, random, log. One belongs to the running game; a solver
// gives each of its threads one of its own.
struct Environment {
  // Seconds since the last frame; inside a fixed step it is the fixed step.
  float delta = 1.0f / 60;
  float fixedStep = 1.0f / 60;
  std::int32_t frameNumber = 0;
  double now = 0;         // game clock; inside a fixed step the fixed clock
  double sinceScene = 0;  // since the last scene that replaced the others
  double real = 0;        // since the start of the process, also while paused
  Random random;

  std::function<DateTime()> utc;                        // replaceable in tests
  std::function<bool(std::int64_t& ticks)> zoneOffset;  // false when the system does not tell
  // Receives every log line: (type, text, tag). The default writes to standard error.
  std::function<void(LogType, std::string_view, std::string_view)> log;
  Event<LogType, const std::string&, const std::string&> logged;  // (type, text, stack text)

  Environment();

  static Environment& current();
  // Makes `environment` the calling thread's own until the scope ends.
  class Use {
   public:
    explicit Use(Environment& environment);
    ~Use();
    Use(const Use&) = delete;

   private:
    Environment* before_;
  };
};

inline Environment& environment() {
  return Environment::current();
}

// `tag` groups lines of one origin.
void log(LogType type, std::string_view text, std::string_view tag = {});
inline void logInfo(std::string_view text) {
  log(LogType::Plain, text);
}
inline void logWarning(std::string_view text) {
  log(LogType::Warning, text);
}
inline void logError(std::string_view text) {
  log(LogType::Error, text);
}
// Logs the exception being handled as type "exception", with its kind and its inner errors.
void logCurrentException(std::string_view where);
// Text of an exception: kind, message, and the same of its inner errors.
std::string describe(const std::exception_ptr& error);

std::string stackText(int skip = 0);

// A task of the layer that ends in this or a later frame; a fiber asks `done` once per frame.
class Operation {
 public:
  virtual ~Operation() = default;
  virtual bool done() const = 0;
  virtual float progress() const { return done() ? 1.0f : 0.0f; }
  virtual std::string error() const { return {}; }
};

}  // namespace engine
