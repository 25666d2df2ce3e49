/*
 * Declares the formatter for numbers, dates and durations together with the culture and options it
 * follows. Both are public, but changes should go through SetCulture and ApplyFormatOptions, which
 * keep the separator override in force.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "ui/localization/L.h"

namespace QuellarModules::Localization {

struct StringFormattingOptions {
  // One code point that replaces the culture's group separator; no value means no replacement.
  std::optional<char32_t> ThousandSeparatorOverride;
};

// How a language writes numbers and dates.
struct Culture {
  std::string name;  // empty: that of no country
  std::string groupSeparator = ",";
  std::string shortDate = "MM/dd/yyyy";

  static Culture Named(std::string_view name);
};

class StringFormatter final {
 public:
  // From here on the member hides the type of the same name, so the declarations below write
  // struct Culture.
  Culture Culture;
  StringFormattingOptions FormatOptions;

  void SetCulture(LanguageCode code);
  void SetCulture(struct Culture culture);
  static struct Culture GetCultureInfoForLanguageCode(LanguageCode code);
  void ApplyFormatOptions(const StringFormattingOptions& options);

  std::string FormatNumberAsIntegerWithThousandSeparators(std::int32_t number) const;
  std::string FormatNumberAsIntegerWithThousandSeparators(double number) const;
  std::string FormatDateTimeAsShortDate(const engine::DateTime& date) const;
  std::string FormatSecondsAsColumnSeparated(std::int32_t totalSeconds, std::string_view timesUpString,
                                             TimeFormatOptions options) const;
  static std::string FormatDetailedHours(std::int32_t totalSeconds);
  // Compares with the whole flag, so a flag of several bits counts as set when all its bits are
  // there, and a flag of zero counts as set in any options.
  static bool IsFlagSet(TimeFormatOptions options, TimeFormatOptions flag) {
    return (std::int32_t(options) & std::int32_t(flag)) == std::int32_t(flag);
  }
};

}  // namespace QuellarModules::Localization
