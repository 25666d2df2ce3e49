/*
 * Translates between language codes, their names and the device's language numbers, and works out
 * the order in which translations are tried. Two constant tables carry it: a position in the first
 * is a code's number, a position in the second a device language's number, so a lookup turns an
 * index into an enum value. A parse or search without a match ends as N or Unknown, while NameOf
 * throws for a number outside its table.
 */
#include "foundation/language/LanguageCode.h"

#include <algorithm>
#include <array>

namespace QuellarModules::Localization {
namespace {

constexpr std::array codeNames = {
#define LANGUAGE(name) std::string_view(#name),
    LANGUAGE_CODES(LANGUAGE)
#undef LANGUAGE
};
// Stops the build when a code is added or dropped, but a changed order passes.
static_assert(codeNames.size() == 151);

struct DeviceLanguage {
  std::string_view name;
  LanguageCode code;
};
using enum LanguageCode;
// The row order is the contract: row 10 is English and row 42 Unknown, as in SystemLanguage. A row
// put in the middle would shift the numbers of those after it.
constexpr DeviceLanguage deviceLanguages[] = {
    {"Afrikaans", AF},
    {"Arabic", AR},
    {"Basque", EU},
    {"Belarusian", BE},
    {"Bulgarian", BG},
    {"Catalan", CA},
    {"Chinese", ZH},
    {"Czech", CS},
    {"Danish", DA},
    {"Dutch", NL},
    {"English", EN},
    {"Estonian", ET},
    {"Faroese", FO},
    {"Finnish", FI},
    {"French", FR},
    {"German", DE},
    {"Greek", EL},
    {"Hebrew", HE},
    {"Hungarian", HU},
    {"Icelandic", IS},
    {"Indonesian", ID},
    {"Italian", IT},
    {"Japanese", JA},
    {"Korean", KO},
    {"Latvian", LV},
    {"Lithuanian", LT},
    {"Norwegian", NO},
    {"Polish", PL},
    {"Portuguese", PT},
    {"Romanian", RO},
    {"Russian", RU},
    {"SerboCroatian", SH},
    {"Slovak", SK},
    {"Slovenian", SL},
    {"Spanish", ES},
    {"Swedish", SV},
    {"Thai", TH},
    {"Turkish", TR},
    {"Ukrainian", UK},
    {"Vietnamese", VI},
    {"ChineseSimplified", ZH_HANS},
    {"ChineseTraditional", ZH_HANT},
    {"Unknown", N},
};
// Checks the number of rows, 43, and not their order.
static_assert(std::size(deviceLanguages) == std::size_t(SystemLanguage::Unknown) + 1);

template <class Test>
SystemLanguage find(Test&& test) {
  // The first match wins, and its distance from the start is the language's number: Portuguese
  // gives 28.
  auto found = std::find_if(std::begin(deviceLanguages), std::end(deviceLanguages), test);
  return found == std::end(deviceLanguages) ? SystemLanguage::Unknown
                                            : SystemLanguage(found - std::begin(deviceLanguages));
}

}  // namespace

std::string_view NameOf(LanguageCode code) {
  // A negative number becomes a huge index here, so at() throws std::out_of_range for it as for
  // one past the end.
  return codeNames.at(std::size_t(code));
}

namespace LanguageCodeParser {

LanguageCode ParseLanguageCodeString(std::string_view text) {
  std::string upper(text);
  // Raises ASCII letters only, so the result does not hang on the C locale. The rest must match as
  // it stands: "pt_br" becomes PT_BR, while "pt-br" matches no name and gives N.
  for (char& c : upper)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  auto found = std::find(codeNames.begin(), codeNames.end(), upper);
  return found == codeNames.end() ? N : LanguageCode(found - codeNames.begin());
}

LanguageCode ParseLanguageNameString(std::string_view name) {
  return ParseSystemLanguage(SystemLanguageFromName(name));
}

LanguageCode ParseSystemLanguage(SystemLanguage language) {
  // The cast makes a negative number large, so this one comparison covers both ends of the table.
  return std::size_t(language) < std::size(deviceLanguages) ? deviceLanguages[std::size_t(language)].code : N;
}

std::string_view SystemLanguageName(SystemLanguage language) {
  // Numbers out of range are clamped to the last row and read "Unknown".
  return deviceLanguages[std::min(std::size_t(language), std::size(deviceLanguages) - 1)].name;
}

SystemLanguage SystemLanguageFromName(std::string_view name) {
  return find([&](const DeviceLanguage& language) { return language.name == name; });
}

SystemLanguage SystemLanguageOf(LanguageCode code) {
  // Codes with a region have no row unless they are ZH_HANS or ZH_HANT: PT gives Portuguese, but
  // PT_BR gives Unknown.
  return find([&](const DeviceLanguage& language) { return language.code == code; });
}

}  // namespace LanguageCodeParser

namespace LanguagePrioritiser {

std::vector<LanguageCode> CreatePriorityList(LanguageCode desiredLanguageCode) {
  std::vector<LanguageCode> list;
  // From the most to the least specific, without repeats: PT_BR gives PT_BR, PT, EN; EN_GB gives
  // EN_GB, EN; and EN gives EN alone.
  for (LanguageCode code : {desiredLanguageCode, GetNonLocaleLanguageCode(desiredLanguageCode), EN})
    if (std::find(list.begin(), list.end(), code) == list.end()) list.push_back(code);
  return list;
}

LanguageCode GetNonLocaleLanguageCode(LanguageCode languageCode) {
  std::string_view name = NameOf(languageCode);
  std::size_t end = name.find('_');
  if (end == std::string_view::npos) return languageCode;
  LanguageCode base = LanguageCodeParser::ParseLanguageCodeString(name.substr(0, end));
  // ZH_HANT is cut to ZH. If the part before the underscore is no code, the full code is kept, so
  // the caller does not get N for a real language.
  return base == N ? languageCode : base;
}

}  // namespace LanguagePrioritiser
}  // namespace QuellarModules::Localization
