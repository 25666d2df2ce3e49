/*
 * Writes a duration as translated parts joined by spaces, with negative ones taken as zero.
 * Minutes are left out from a day on, and seconds appear only when the minutes are zero.
 */
#include "ui/widgets/TimeFormattingUtility.h"

#include <algorithm>

#include "ui/localization/L.h"

namespace {

class Parts {
 public:
  void Add(std::int64_t number, const char* unit) {
    if (!text_.empty()) text_ += ' ';
    text_ += std::to_string(number) + L::Get(unit);
  }
  // Callable only on an expiring object, since it moves the text out.
  std::string Text() && { return std::move(text_); }

 private:
  std::string text_;
};

}  // namespace

std::string TimeFormattingUtility::GetShorthandTime(TimeSpan time) {
  time = std::max(time, TimeSpan{});
  const bool longer = time.days() > 0 || time.hours() > 0;
  Parts parts;
  if (time.days() > 0) parts.Add(time.days(), "d");
  if (time.hours() > 0) parts.Add(time.hours(), "h");
  if (time.days() == 0) parts.Add(time.minutes(), "m");
  // 45 seconds give "0m 45s", an hour gives "1h 0m", and zero gives "0m 0s".
  if (time.minutes() == 0 && (time.seconds() > 0 || !longer)) parts.Add(time.seconds(), "s");
  return std::move(parts).Text();
}

std::string TimeFormattingUtility::GetShorthandTimeWithNoZeroValues(TimeSpan time) {
  time = std::max(time, TimeSpan{});
  Parts parts;
  if (time.days() > 0) parts.Add(time.days(), "d");
  if (time.hours() > 0) parts.Add(time.hours(), "h");
  if (time.days() == 0 && time.minutes() > 0) parts.Add(time.minutes(), "m");
  if (time.minutes() == 0 && time.seconds() > 0) parts.Add(time.seconds(), "s");
  // Less than a second would otherwise give an empty text. Here 45 seconds are "45s", and an hour
  // and 5 seconds "1h 5s".
  if (time.wholeSeconds() == 0) parts.Add(0, "s");
  return std::move(parts).Text();
}
