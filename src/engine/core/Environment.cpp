/*
 * Supplies random numbers, the system clock, the log, and texts for errors and stacks.
 * Environment::current() gives what the innermost Use set on the calling thread, or else a
 * fallback of that thread, and log() sends its lines there. logCurrentException() joins the parts:
 * describe() makes the text, log() passes it on and adds a stack for the listeners of `logged`.
 */
#include "engine/core/Environment.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <fmt/format.h>

#include <cstdio>
#include <ctime>

#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"

namespace engine {

void Random::seed(std::uint64_t start) {
  state_ = start * 0x9E3779B97F4A7C15ull + 0xD1B54A32D192ED03ull;
}

std::uint64_t Random::next() {
  std::uint64_t z = (state_ += 0x9E3779B97F4A7C15ull);
  z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9ull;
  z = (z ^ (z >> 27)) * 0x94D049BB133111EBull;
  return z ^ (z >> 31);
}

float Random::value() {
  // 24 bits fit a float exactly, so the largest result is 1 - 2^-24 and nothing rounds up to 1.
  return static_cast<float>(next() >> 40) * 0x1p-24f;
}

std::int32_t Random::range(std::int32_t from, std::int32_t to) {
  if (to <= from) return from;
  std::uint64_t span = static_cast<std::uint64_t>(static_cast<std::int64_t>(to) - from);
  // Scales 32 random bits to the span without a division: for 10 to 13 the span is 3, and bits of
  // 0x80000000 give 1, thus 11. The span is taken in 64 bits because `to - from` may not fit in
  // 32.
  return static_cast<std::int32_t>(from + static_cast<std::int64_t>(((next() >> 32) * span) >> 32));
}

float Random::range(float from, float to) {
  if (!(from < to)) return from;
  float v = from + (to - from) * value();
  // Rounding can lift the sum to `to` itself, which must stay excluded.
  return v < to ? v : from;
}

namespace {

thread_local Environment* currentEnvironment = nullptr;

DateTime systemUtc() {
  timespec t{};
  clock_gettime(CLOCK_REALTIME, &t);
  constexpr std::int64_t unixEpochTicks = 621355968000000000;
  return {unixEpochTicks + t.tv_sec * 10000000ll + t.tv_nsec / 100, DateTime::Kind::Utc};
}

bool systemZoneOffset(std::int64_t& ticks) {
  std::time_t now = std::time(nullptr);
  std::tm local{};
  if (!localtime_r(&now, &local)) return false;
  ticks = local.tm_gmtoff * 10000000ll;
  return true;
}

void writeToErrorOutput(LogType type, std::string_view text, std::string_view tag) {
  // Indexed by the value of LogType, so the order must follow that enum.
  static constexpr const char* names[] = {"error: ", "assertion: ", "warning: ", "", "exception: "};
  std::string line =
      fmt::format("{}{}{}{}\n", names[static_cast<int>(type)], tag, tag.empty() ? "" : ": ", text);
  std::fwrite(line.data(), 1, line.size(), stderr);
}

}  // namespace

Environment::Environment() : utc(systemUtc), zoneOffset(systemZoneOffset), log(writeToErrorOutput) {}

Environment& Environment::current() {
  if (currentEnvironment) return *currentEnvironment;
  static thread_local Environment fallback;
  return fallback;
}

// Uses nest: each remembers the one before it, so they must end in reverse order, on the thread
// that made them.
Environment::Use::Use(Environment& environment) : before_(currentEnvironment) {
  currentEnvironment = &environment;
}
Environment::Use::~Use() {
  currentEnvironment = before_;
}

void log(LogType type, std::string_view text, std::string_view tag) {
  Environment& e = environment();
  if (e.log) e.log(type, text, tag);
  if (e.logged.empty()) return;
  // Writing down the stack takes long: only failures have one.
  const bool failed = type == LogType::Exception || type == LogType::Assertion;
  // Skipping 1 leaves out log() itself; stackText always leaves out its own frame.
  e.logged(type, std::string(text), failed ? stackText(1) : std::string());
}

std::string describe(const std::exception_ptr& error) {
  if (!error) return "no error";
  try {
    std::rethrow_exception(error);
  } catch (const Error& e) {
    std::string text = fmt::format("{}: {}", e.kindName(), e.what());
    // Inner errors follow by recursion, one " --->" line for each level.
    return e.inner() ? text + "\n ---> " + describe(e.inner()) : text;
  } catch (const std::exception& e) {
    return fmt::format("{}: {}", typeName(typeid(e)), e.what());
  } catch (...) {
    return "unknown exception";
  }
}

void logCurrentException(std::string_view where) {
  std::string text = describe(std::current_exception());
  log(LogType::Exception, where.empty() ? text : fmt::format("{}: {}", where, text));
}

std::string stackText(int skip) {
  void* frames[48];
  int count = backtrace(frames, 48);
  std::string text;
  for (int i = skip + 1; i < count; ++i) {
    Dl_info info{};
    if (dladdr(frames[i], &info) && info.dli_sname)
      text += demangle(info.dli_sname) + "\n";
    else
      text += fmt::format("{}\n", frames[i]);
  }
  return text.empty() ? "no stack\n" : text;
}

}  // namespace engine
