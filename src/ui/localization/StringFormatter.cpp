/*
 * Formats numbers, dates and durations for display, following a culture that is chosen by
 * language. SetCulture looks the culture up in a fixed table and then applies the stored options
 * again, so an overridden thousand separator survives a change of language. Numbers and dates read
 * their separator and pattern from that culture. Durations don't use it; their unit words go
 * through L instead.
 */
#include "ui/localization/StringFormatter.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cmath>

#include "engine/core/Environment.h"
#include "engine/storage/Codecs.h"
#include "foundation/language/LanguageCode.h"

namespace QuellarModules::Localization {
namespace {

// Takes more than one byte in UTF-8, which is why separators are strings and not single
// characters.
constexpr std::string_view noBreakSpace = "\u00A0";

struct KnownCulture {
  std::string_view name, groupSeparator, shortDate;
};
// Names have to match those returned by cultureNameOf exactly, or Named falls back to the default
// culture.
constexpr KnownCulture cultures[] = {
    {"en-US", ",", "M/d/yyyy"},
    {"en-GB", ",", "dd/MM/yyyy"},
    {"pt-BR", ".", "dd/MM/yyyy"},
    {"da-DK", ".", "dd-MM-yyyy"},
    {"de-DE", ".", "dd.MM.yyyy"},
    {"es-ES", ".", "dd/MM/yyyy"},
    {"fr-FR", noBreakSpace, "dd/MM/yyyy"},
    {"it-IT", ".", "dd/MM/yyyy"},
    {"nb-NO", noBreakSpace, "dd.MM.yyyy"},
    {"pl-PL", noBreakSpace, "dd.MM.yyyy"},
    {"sv-SE", noBreakSpace, "yyyy-MM-dd"},
    {"tr-TR", ".", "d.MM.yyyy"},
    {"nl-NL", ".", "d-M-yyyy"},
};

std::string_view cultureNameOf(LanguageCode code) {
  switch (code) {
    case LanguageCode::PT_BR:
      return "pt-BR";
    case LanguageCode::EN_GB:
      return "en-GB";
    case LanguageCode::DA:
      return "da-DK";
    case LanguageCode::DE:
      return "de-DE";
    case LanguageCode::ES:
      return "es-ES";
    case LanguageCode::FR:
      return "fr-FR";
    case LanguageCode::IT:
      return "it-IT";
    case LanguageCode::NO:
      return "nb-NO";
    case LanguageCode::PL:
      return "pl-PL";
    case LanguageCode::SV:
      return "sv-SE";
    case LanguageCode::TR:
      return "tr-TR";
    case LanguageCode::NL:
      return "nl-NL";
    // A language without a case of its own is written the American way.
    default:
      return "en-US";
  }
}

// Expects whole digits with at most a leading minus, which is set aside so that it doesn't count
// as a digit. A separator goes before each digit that has a multiple of three digits from itself
// to the end: for "-1234567" that is before 2 and 5, giving "-1,234,567".
std::string grouped(std::string digits, std::string_view separator) {
  std::string sign = digits.starts_with('-') ? "-" : "", out;
  digits.erase(0, sign.size());
  for (std::size_t i = 0; i < digits.size(); i++) {
    if (i && (digits.size() - i) % 3 == 0) out += separator;
    out += digits[i];
  }
  return sign + out;
}

}  // namespace

Culture Culture::Named(std::string_view name) {
  for (const KnownCulture& known : cultures)
    if (known.name == name)
      return {std::string(name), std::string(known.groupSeparator), std::string(known.shortDate)};
  // An unknown name gives the defaults of Culture, with an empty name.
  return {};
}

void StringFormatter::SetCulture(LanguageCode code) {
  SetCulture(GetCultureInfoForLanguageCode(code));
}

void StringFormatter::SetCulture(struct Culture culture) {
  Culture = std::move(culture);
  // The new culture brought its own separator, so the override has to be put back over it.
  ApplyFormatOptions(FormatOptions);
}

Culture StringFormatter::GetCultureInfoForLanguageCode(LanguageCode code) {
  return Culture::Named(cultureNameOf(code));
}

void StringFormatter::ApplyFormatOptions(const StringFormattingOptions& options) {
  FormatOptions = options;
  // Without an override the separator is left as it stands.
  if (!options.ThousandSeparatorOverride) return;
  char32_t c = *options.ThousandSeparatorOverride;
  std::u16string wide;
  // The codec takes UTF-16, where a character from 0x10000 up needs two units. For 0x1F600 the
  // remainder is 0xF600, which splits into 0xD83D and 0xDE00.
  if (c < 0x10000)
    wide = {char16_t(c)};
  else
    wide = {char16_t(0xD800 + ((c - 0x10000) >> 10)), char16_t(0xDC00 + ((c - 0x10000) & 0x3FF))};
  Culture.groupSeparator = engine::codecs::toUtf8(wide);
}

std::string StringFormatter::FormatNumberAsIntegerWithThousandSeparators(std::int32_t number) const {
  return grouped(fmt::to_string(number), Culture.groupSeparator);
}

std::string StringFormatter::FormatNumberAsIntegerWithThousandSeparators(double number) const {
  // Infinity and NaN have no digits to group.
  if (!std::isfinite(number)) return fmt::format("{}", number);
  // Rounds halves away from zero first, as the format alone would turn 2.5 into 2 instead of 3.
  std::string digits = fmt::format("{:.0f}", std::round(number));
  // Small negative numbers such as -0.4 round to minus zero, which should show no sign.
  return grouped(digits == "-0" ? "0" : digits, Culture.groupSeparator);
}

std::string StringFormatter::FormatDateTimeAsShortDate(const engine::DateTime& date) const {
  constexpr std::chrono::sys_days firstDay{std::chrono::year{1} / 1 / 1};
  // Ticks are tenths of a microsecond counted from the first day of year 1. The division drops the
  // time of day.
  std::chrono::year_month_day day{firstDay + std::chrono::days(date.ticks / 864'000'000'000)};
  std::string text;
  const std::string& pattern = Culture.shortDate;
  for (std::size_t i = 0; i < pattern.size();) {
    // Takes a run of equal characters at once; its length is the minimum width, padded with zeros.
    // The 5th of March 2024 under "d.MM.yyyy" becomes "5.03.2024".
    std::size_t end = std::min(pattern.find_first_not_of(pattern[i], i), pattern.size());
    int width = int(end - i);
    switch (pattern[i]) {
      case 'd':
        text += fmt::format("{:0{}}", unsigned(day.day()), width);
        break;
      case 'M':
        text += fmt::format("{:0{}}", unsigned(day.month()), width);
        break;
      case 'y':
        text += fmt::format("{:0{}}", int(day.year()), width);
        break;
      default:
        text.append(pattern, i, end - i);
    }
    i = end;
  }
  return text;
}

std::string StringFormatter::FormatSecondsAsColumnSeparated(std::int32_t totalSeconds,
                                                            std::string_view timesUpString,
                                                            TimeFormatOptions options) const {
  using enum TimeFormatOptions;
  if (totalSeconds < 1) return std::string(timesUpString);
  if (IsFlagSet(options, DetailedHoursFormatting)) return FormatDetailedHours(totalSeconds);
  // Hours are the total and include those of whole days: 90000 seconds are 25 hours and 1 day.
  // Without days the clock form therefore shows 25:00:00.
  std::int32_t hours = totalSeconds / 3600, days = totalSeconds / 86400;
  if (days && !IsFlagSet(options, DisallowDaysFormatting)) {
    if (!IsFlagSet(options, DetailedDaysFormatting))
      return days == 1 ? L::Get("1 day") : fmt::to_string(days) + L::Get(" days");
    std::string text = fmt::to_string(days) + L::Get("d");
    // Here just the hours beyond the whole days count, so 90000 seconds give 1 day and 1 hour.
    // Zero hours are left out, and minutes and seconds are dropped.
    if (hours % 24) text += " " + fmt::to_string(hours % 24) + L::Get("h");
    return text;
  }
  std::int32_t minutes = totalSeconds % 3600 / 60, seconds = totalSeconds % 60;
  if (!hours && IsFlagSet(options, HideHoursIfZero)) return fmt::format("{:02}:{:02}", minutes, seconds);
  return fmt::format("{:02}:{:02}:{:02}", hours, minutes, seconds);
}

// Leaves out units that are zero and drops the seconds: 3700 seconds give 1 hour and 1 minute,
// with no space between.
std::string StringFormatter::FormatDetailedHours(std::int32_t totalSeconds) {
  std::string text;
  if (std::int32_t hours = totalSeconds / 3600) text += fmt::to_string(hours) + L::Get("h");
  if (std::int32_t minutes = totalSeconds % 3600 / 60) text += fmt::to_string(minutes) + L::Get("m");
  return text;
}

}  // namespace QuellarModules::Localization
