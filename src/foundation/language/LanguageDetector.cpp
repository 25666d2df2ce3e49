/*
 * Finds the language to play in from the device's locale, or from a stored number for tools. The
 * device's language goes through SystemLanguage to a plain code, and the country is then tried as
 * a region of it.
 */
#include "foundation/language/LanguageDetector.h"

#include <fmt/format.h>

#include "engine/device/Facts.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::Localization {

SystemLanguage ApplicationQuery::systemLanguage() const {
  std::string language = engine::device::facts().locale().language;
  // The tables know Norwegian only as NO, so its two written forms are folded into that before the
  // lookup.
  if (language == "nb" || language == "nn") language = "no";
  return LanguageCodeParser::SystemLanguageOf(LanguageCodeParser::ParseLanguageCodeString(language));
}

std::string SystemInfoQuery::GetLocaleCountryCode() const {
  return engine::device::facts().locale().country;
}

LanguageCode LanguageDetector::DetectLanguage() {
  static constexpr QuellarLogging::LogCategory category{"LanguageDetector"};
  using QuellarLogging::Log;
  SystemLanguage language = applicationQuery_->systemLanguage();
  Log::Info(category, [&] {
    return fmt::format("System Language = {}", LanguageCodeParser::SystemLanguageName(language));
  });
  LanguageCode code = LanguageCodeParser::ParseSystemLanguage(language);
  std::string country = systemInfoQuery_->GetLocaleCountryCode();
  Log::Info(category, [&] { return "Locale = " + country; });
  if (country.empty()) return code;
  // PT with "BR" gives PT_BR. DE with "AT" names no listed code, so the plain DE stays.
  LanguageCode regional =
      LanguageCodeParser::ParseLanguageCodeString(fmt::format("{}_{}", NameOf(code), country));
  return regional == LanguageCode::N ? code : regional;
}

LanguageCode EditorLanguageDetector::DetectLanguage() {
  // The stored number is a position in LANGUAGE_CODES, so reordering that list changes what a
  // saved value means. Without one, EN is taken.
  return LanguageCode(
      EditorPreferencesQuery.GetInt("Quellar_Editor_Localization_Language", std::int32_t(LanguageCode::EN)));
}

}  // namespace QuellarModules::Localization
