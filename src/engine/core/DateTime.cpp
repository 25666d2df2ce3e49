/*
 * Turns a DateTime into the text that documents hold and back, with std::chrono doing the calendar
 * and firstDay as day 0 in both directions.
 */
#include <fmt/format.h>

#include <chrono>
#include <cstdio>

#include "engine/core/Environment.h"
#include "engine/types/Value.h"

namespace engine {
namespace {

using std::chrono::sys_days;
constexpr std::int64_t ticksPerSecond = 10'000'000, ticksPerDay = 86400 * ticksPerSecond;
constexpr sys_days firstDay{std::chrono::year{1} / 1 / 1};

}  // namespace

Value toValue(const DateTime& time) {
  std::chrono::year_month_day day{firstDay + std::chrono::days(time.ticks / ticksPerDay)};
  // The fraction of a second is cut off and the kind is not written, so a round trip loses both.
  std::int64_t s = time.ticks % ticksPerDay / ticksPerSecond;
  return fmt::format("{:02}/{:02}/{:04} {:02}:{:02}:{:02}", unsigned(day.month()), unsigned(day.day()),
                     int(day.year()), s / 3600, s / 60 % 60, s % 60);
}

bool fromValue(const Value& from, DateTime& to) {
  const std::string* text = from.asText();
  if (!text) return false;
  int year = 0, h = 0, m = 0, s = 0;
  unsigned month = 0, day = 0;
  // Three fields are enough: a date alone leaves h, m and s at 0. The skipped T or space is not
  // counted.
  if (std::sscanf(text->c_str(), "%2u/%2u/%4d %2d:%2d:%2d", &month, &day, &year, &h, &m, &s) < 3 &&
      std::sscanf(text->c_str(), "%4d-%2u-%2u%*1[T ]%2d:%2d:%2d", &year, &month, &day, &h, &m, &s) < 3)
    return false;
  std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
  // Refuses dates such as 02/30 before `to` is touched.
  if (!date.ok() || year < 1 || h < 0 || h > 23 || m < 0 || m > 59 || s < 0 || s > 59) return false;
  to.ticks = (sys_days(date) - firstDay).count() * ticksPerDay + (h * 3600 + m * 60 + s) * ticksPerSecond;
  to.kind = text->ends_with('Z') ? DateTime::Kind::Utc : DateTime::Kind::Unspecified;
  return true;
}

}  // namespace engine
