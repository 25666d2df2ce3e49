#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

namespace engine {
struct DateTime;
}

// Every text of the game is written in English and passes through L before it is shown.
namespace QuellarModules::Localization {

enum class LanguageCode : std::int32_t;
class ILocalizationRuntime;
struct StringFormattingOptions;

enum class TimeFormatOptions : std::int32_t {
  None = 0,
  DisallowDaysFormatting = 1,
  HideHoursIfZero = 2,
  DetailedDaysFormatting = 4,
  DetailedHoursFormatting = 8,
  All = 3,
};
constexpr TimeFormatOptions operator|(TimeFormatOptions a, TimeFormatOptions b) {
  return TimeFormatOptions(std::int32_t(a) | std::int32_t(b));
}

// Everything here needs the runtime that the boot sets, and throws without it.
class L final {
 public:
  static std::string _(std::string_view sourceText) { return Get(sourceText); }
  // `context` parts equal texts that other languages translate differently.
  static std::string Get(std::string_view sourceText, std::string_view context = {});
  static LanguageCode CurrentLanguageCode();
  static void SetLocalizationFormatOptions(const StringFormattingOptions& options);
  static LanguageCode LanguageCodeFromLanguageName(std::string_view name);

  static std::string FormatNumber(std::int32_t number);
  static std::string FormatNumber(std::int64_t number);
  static std::string FormatDateTimeAsShortData(const engine::DateTime& date);
  static std::string FormatSecondsAsColumnSeparated(std::int32_t totalSeconds, std::string_view timesUpString,
                                                    TimeFormatOptions options);
  static std::string FormatSecondsAsColumnSeparated(std::int32_t totalSeconds, std::string_view timesUpString,
                                                    bool isDaysFormattingAllowed);

  static void SetRuntime(ILocalizationRuntime* runtime) { runtime_ = runtime; }
  // Only where a screen may stand before the boot does, as in tests of single components.
  static ILocalizationRuntime* Runtime() { return runtime_; }

 private:
  static ILocalizationRuntime& Needed();
  static inline ILocalizationRuntime* runtime_ = nullptr;
};

// Puts values into a translated text, "{0}" being the first. Other braces stay as they are.
std::string Fill(std::string text, std::initializer_list<std::string_view> values);

}  // namespace QuellarModules::Localization

using QuellarModules::Localization::L;
using QuellarModules::Localization::TimeFormatOptions;
