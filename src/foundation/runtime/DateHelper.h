#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/core/Environment.h"

// Differences compare tick counts, whatever the kinds; whole days and hours count towards zero.
namespace DateHelper {

using engine::DateTime;
constexpr std::int64_t ticksPerSecond = 10'000'000, ticksPerHour = 3600 * ticksPerSecond,
                       ticksPerDay = 24 * ticksPerHour;

DateTime Date(int year, int month, int day, DateTime::Kind kind = DateTime::Kind::Unspecified);
DateTime ToLocalTime(DateTime utc);
DateTime LocalNow();

// Days and hours since the start of 2014, local time.
std::int32_t GetDayIDFromDate(DateTime date);
inline std::int32_t GetDayID() {
  return GetDayIDFromDate(LocalNow());
}
std::int32_t GetHourID();
DateTime GetLocalTimeFromDayID(std::int32_t dayID);
std::int32_t DifferenceInDays(DateTime d1, DateTime d2, bool absolute);

inline DateTime DefaultTime() {
  return Date(2000, 1, 1);
}
DateTime GetDateTimeFromUnixTimestamp(std::int64_t timestamp);  // of no kind
double GetUnixTimestampFromDateTime(DateTime date);             // whole seconds; no kind counts as local

// `format` has the letters y M d H m s f; each run of one takes as many digits, a single one up to two.
// Anything else stands for itself. None when `value` is of another form.
std::optional<DateTime> ParseExact(std::string_view value, std::string_view format);
DateTime GetDateTimeFromString(std::string_view value,
                               std::string_view dateFormat);  // the first instant if it can't be read
// 2026-12-31 23:59:59
constexpr std::string_view sortableFormat = "yyyy-MM-dd HH:mm:ss";
std::string ToSortableText(DateTime time);
// Any separators will do; throws a FormatError.
DateTime ParseDateTimeCultureSafe(std::string_view value, std::string_view format);

}  // namespace DateHelper

namespace DateTimeExtensions {

double ToUtcEpoch(engine::DateTime value);
engine::DateTime ToDateTimeFromEpoch(std::int64_t seconds);

}  // namespace DateTimeExtensions

namespace PrettyDate {
std::optional<std::string> GetPrettyDate(
    engine::DateTime d);  // "2 weeks ago"; none for the future and after 30 days
}

// Events that a player may join for a while after their start date ("yyyy-MM-dd").
namespace JoinableEventHelper {

bool JoinWindowOpen(double joinWindowDuration, std::string_view startDate);
std::int32_t SecondsLeft(engine::DateTime eventStart, double eventDuration, double maxPlayTime,
                         std::string_view startDate);

}  // namespace JoinableEventHelper
