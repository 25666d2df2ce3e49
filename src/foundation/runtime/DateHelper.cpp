/*
 * Converts between ticks, calendar dates, day numbers, Unix timestamps and text, and builds age
 * texts and event windows on top of that. Ticks count from 1 January of year 1, so most functions
 * only add or subtract them and divide by a unit. Local time is UTC plus the one offset that the
 * environment reports at the call. Text is read by ParseExact; the other readers wrap it and
 * differ in how they treat separators and failure.
 */
#include "foundation/runtime/DateHelper.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cmath>

#include "engine/core/Errors.h"

namespace DateHelper {
namespace {

using std::chrono::sys_days;
using Kind = DateTime::Kind;

// Falls back to 0 when the environment can't tell the offset, which makes local time equal to UTC.
std::int64_t zoneOffset() {
  std::int64_t ticks = 0;
  return engine::environment().zoneOffset(ticks) ? ticks : 0;
}
// Day 0 and hour 0 of the ids. Made on first use, so it doesn't depend on the order in which
// static objects are initialised.
const DateTime& referenceTime() {
  static const DateTime time = Date(2014, 1, 1, Kind::Local);
  return time;
}
const DateTime& epoch() {
  static const DateTime time = Date(1970, 1, 1, Kind::Utc);
  return time;
}
bool isDigit(char c) {
  return c >= '0' && c <= '9';
}
constexpr std::string_view formatLetters = "dfFghHKmMstyz";

}  // namespace

// Counts the days since 1 January of year 1, so 2 January of year 1 gives 864,000,000,000 ticks.
// The date isn't checked here; ParseExact does that before it calls.
DateTime Date(int year, int month, int day, Kind kind) {
  using namespace std::chrono;
  sys_days first{std::chrono::year{1} / 1 / 1}, at{std::chrono::year{year} / month / day};
  return {(at - first).count() * ticksPerDay, kind};
}
DateTime ToLocalTime(DateTime utc) {
  return {utc.ticks + zoneOffset(), Kind::Local};
}
DateTime LocalNow() {
  return ToLocalTime(engine::environment().utc());
}

std::int32_t GetDayIDFromDate(DateTime date) {
  return DifferenceInDays(referenceTime(), date, false);
}
std::int32_t GetHourID() {
  // 1 January 2014 at 05:59 gives 5, and 2 January at 00:00 gives 24.
  return static_cast<std::int32_t>((LocalNow().ticks - referenceTime().ticks) / ticksPerHour);
}
// Gives the midnight that starts the day, so id 1 is 2 January 2014 at 00:00 and GetDayIDFromDate
// turns it back into 1.
DateTime GetLocalTimeFromDayID(std::int32_t dayID) {
  return {referenceTime().ticks + dayID * ticksPerDay, Kind::Local};
}
std::int32_t DifferenceInDays(DateTime d1, DateTime d2, bool absolute) {
  // 47 hours give 1 and 23 hours give 0. The result is negative when d2 is the earlier one, unless
  // `absolute` is set.
  auto days = static_cast<std::int32_t>((d2.ticks - d1.ticks) / ticksPerDay);
  return absolute ? std::abs(days) : days;
}

DateTime GetDateTimeFromUnixTimestamp(std::int64_t timestamp) {
  return {epoch().ticks + timestamp * ticksPerSecond, Kind::Unspecified};
}
double GetUnixTimestampFromDateTime(DateTime date) {
  if (date.kind != Kind::Utc) date.ticks -= zoneOffset();
  // Rounds down, not towards zero: half a second before 1970 gives -1.
  return std::floor(DateTimeExtensions::ToUtcEpoch(date));
}

// Takes the format run by run and cuts the digits it reads off the front of `value`; the ranges
// are checked once at the end. Parts that the format doesn't name keep their defaults, so "HH:mm"
// gives a time on 1 January of year 1.
std::optional<DateTime> ParseExact(std::string_view value, std::string_view format) {
  std::int64_t year = 1, month = 1, day = 1, hour = 0, minute = 0, second = 0, fraction = 0;
  while (!format.empty()) {
    char letter = format[0];
    std::size_t run = std::min(format.find_first_not_of(letter), format.size());
    std::int64_t* field = nullptr;
    switch (letter) {
      case 'y':
        field = &year;
        break;
      case 'M':
        field = &month;
        break;
      case 'd':
        field = &day;
        break;
      case 'H':
        field = &hour;
        break;
      case 'm':
        field = &minute;
        break;
      case 's':
        field = &second;
        break;
      case 'f':
        field = &fraction;
        break;
    }
    if (!field) {
      // Refuses format letters that have no field here, such as `h` or `z`, even if `value` has
      // the same letter at that place.
      if (formatLetters.find(letter) != formatLetters.npos || !value.starts_with(letter)) return std::nullopt;
      value.remove_prefix(1);
      format.remove_prefix(1);
      continue;
    }
    // A lone `d` reads both "7" and "12", but a lone `f` takes one digit, because the length of
    // its run sets the scale below.
    std::size_t digits = 0, most = run == 1 && letter != 'f' ? 2 : run;
    for (*field = 0; digits < most && digits < value.size() && isDigit(value[digits]); ++digits)
      *field = *field * 10 + (value[digits] - '0');
    // A tick is the seventh decimal of a second, so a longer run has no meaning for a fraction;
    // the limit holds for the other fields too.
    if (digits < run || run > 7) return std::nullopt;
    // Scales the fraction to ticks: "25" read by `ff` becomes 2,500,000, a quarter of a second.
    if (letter == 'f')
      for (std::size_t i = run; i < 7; ++i) fraction *= 10;
    value.remove_prefix(digits);
    format.remove_prefix(run);
  }
  std::chrono::year_month_day date{std::chrono::year(static_cast<int>(year)),
                                   std::chrono::month(static_cast<unsigned>(month)),
                                   std::chrono::day(static_cast<unsigned>(day))};
  // Text left over counts as a failure. ok() knows the length of each month and refuses 30
  // February; the year has bounds of its own because chrono::year can't hold all that seven digits
  // can say.
  if (!value.empty() || year < 1 || year > 9999 || !date.ok() || hour > 23 || minute > 59 || second > 59)
    return std::nullopt;
  DateTime time = Date(static_cast<int>(year), static_cast<int>(month), static_cast<int>(day));
  time.ticks += ((hour * 60 + minute) * 60 + second) * ticksPerSecond + fraction;
  return time;
}

DateTime GetDateTimeFromString(std::string_view value, std::string_view dateFormat) {
  return ParseExact(value, dateFormat).value_or(DateTime());
}

std::string ToSortableText(DateTime time) {
  using namespace std::chrono;
  // Whole days become the calendar date and the remainder the clock time; fractions of a second
  // are cut off.
  const year_month_day date{sys_days{year{1} / 1 / 1} + days(time.ticks / ticksPerDay)};
  const hh_mm_ss clock{seconds(time.ticks % ticksPerDay / ticksPerSecond)};
  return fmt::format("{:04}-{:02}-{:02} {:02}:{:02}:{:02}", int(date.year()), unsigned(date.month()),
                     unsigned(date.day()), clock.hours().count(), clock.minutes().count(),
                     clock.seconds().count());
}

// Turns each separator into '_' on both sides, then parses exactly: "2026/12/31" with "yyyy-MM-dd"
// becomes "2026_12_31" with "yyyy_MM_dd". The first letter of a run takes all the digits that
// follow, and the rest of the run finds none left. Text after the last field isn't copied, so it
// causes no failure.
DateTime ParseDateTimeCultureSafe(std::string_view value, std::string_view format) {
  std::string plainValue, plainFormat;
  std::size_t at = 0;
  for (char letter : format) {
    bool isField = formatLetters.find(letter) != formatLetters.npos;
    plainFormat += isField ? letter : '_';
    if (!isField) {
      plainValue += '_';
      // Skips one character of `value` whatever it is, which is why the separators needn't agree.
      ++at;
    }
    while (isField && at < value.size() && isDigit(value[at])) plainValue += value[at++];
  }
  if (auto time = ParseExact(plainValue, plainFormat)) return *time;
  throw engine::FormatError(fmt::format("\"{}\" is no date of the form {}", value, format));
}

}  // namespace DateHelper

// Doesn't look at the kind: the ticks must already be in UTC for the result to be Unix time.
double DateTimeExtensions::ToUtcEpoch(engine::DateTime value) {
  return static_cast<double>(value.ticks - DateHelper::epoch().ticks) / DateHelper::ticksPerSecond;
}
engine::DateTime DateTimeExtensions::ToDateTimeFromEpoch(std::int64_t seconds) {
  return {DateHelper::epoch().ticks + seconds * DateHelper::ticksPerSecond, engine::DateTime::Kind::Utc};
}

std::optional<std::string> PrettyDate::GetPrettyDate(engine::DateTime d) {
  // `d` has to be in local time, since it is taken from the local present.
  std::int64_t span = DateHelper::LocalNow().ticks - d.ticks;
  std::int64_t days = span / DateHelper::ticksPerDay, secs = span / DateHelper::ticksPerSecond;
  if (days < 0 || days > 30) return std::nullopt;
  // Rounds up to whole weeks: 8 days give (8 + 6) / 7 = 2, and 30 days give 5.
  if (days > 6) return fmt::format("{} weeks ago", (days + 6) / 7);
  if (days > 1) return fmt::format("{} days ago", days);
  if (days == 1) return "yesterday";
  if (secs < 60) return "just now";
  if (secs < 120) return "1 minute ago";
  if (secs < 3600) return fmt::format("{} minutes ago", secs / 60);
  if (secs < 7200) return "1 hour ago";
  return fmt::format("{} hours ago", secs / 3600);
}

namespace JoinableEventHelper {
namespace {
// From the present to so many seconds after `start`.
double secondsUntil(engine::DateTime start, double seconds) {
  return static_cast<double>(start.ticks - engine::environment().utc().ticks) / DateHelper::ticksPerSecond +
         seconds;
}
engine::DateTime startOf(std::string_view date) {
  return DateHelper::GetDateTimeFromString(date, "yyyy-MM-dd");
}
}  // namespace

// Both ends count: a duration of 3600 is open from midnight UTC of the start date up to and
// including 01:00. A date that can't be read becomes year 1, so a window of ordinary length has
// long closed.
bool JoinWindowOpen(double joinWindowDuration, std::string_view startDate) {
  engine::DateTime start = startOf(startDate);
  return secondsUntil(start, 0) <= 0 && secondsUntil(start, joinWindowDuration) >= 0;
}

// Gives the smaller of two remaining times: the play time counted from eventStart and the event's
// own counted from startDate. With 600 and 120 seconds left it gives 120; once either has run out,
// the result is negative.
std::int32_t SecondsLeft(engine::DateTime eventStart, double eventDuration, double maxPlayTime,
                         std::string_view startDate) {
  double left =
      std::min(secondsUntil(eventStart, maxPlayTime), secondsUntil(startOf(startDate), eventDuration));
  // Converting a double beyond the range of the integer is undefined, so it is clamped first.
  return static_cast<std::int32_t>(std::clamp(left, -2147483648.0, 2147483647.0));
}

}  // namespace JoinableEventHelper
