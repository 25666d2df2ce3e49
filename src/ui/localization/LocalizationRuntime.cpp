/*
 * Finds translations that fit the device's language, looks texts up in them and passes each result
 * through the language's formatters. LoadBestFittingTranslations fills the store and sets the
 * current language; Get reads both, and UpdateTranslations lays texts from a bundle over the same
 * store. The static functions of L go through the one runtime set at boot. A text without a
 * translation comes back in its source wording, formatted all the same.
 */
#include "ui/localization/LocalizationRuntime.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "engine/core/Errors.h"
#include "engine/resources/Bundle.h"

namespace QuellarModules::Localization {

using QuellarLogging::Log;

bool AssetBundleReader::Contains(std::string_view assetName) const {
  return assetBundle_.contains(assetName);
}

std::string AssetBundleReader::GetTextAssetContents(std::string_view assetName) const {
  auto* asset = assetBundle_.load<engine::resources::TextAsset>(assetName);
  // A missing asset gives an empty text, which UpdateTranslations treats as not there.
  return asset ? asset->text : "";
}

std::string ResourceLoader::LoadTextAssetContents(std::string_view fileName) const {
  if (!engine::resources::exists(fileName)) return {};
  auto* asset = engine::resources::load<engine::resources::TextAsset>(fileName);
  return asset ? asset->text : "";
}

std::optional<TranslationStore> TranslationLoader::TryLoadTranslations(LanguageCode language) const {
  std::string name(NameOf(language)), texts = resourcesLoader_->LoadTextAssetContents(name);
  // An empty text means that this language cannot be used; the empty result lets the caller try
  // the next.
  if (texts.empty()) return {};
  std::string keys = resourcesLoader_->LoadTextAssetContents(LocalizationConstants::FILENAME_KEYS);
  if (keys.empty()) return {};
  return TranslationStoreDeserializer::DeserializeTranslationsWithKeyMap({{name, texts}}, keys);
}

void LocalizationRuntime::LoadBestFittingTranslations() {
  LanguageCode device = languageDetector_->DetectLanguage();
  Log::Info(LOG_CATEGORY, [&] { return fmt::format("System LanguageCode {}", NameOf(device)); });
  std::vector<LanguageCode> priorities = LanguagePrioritiser::CreatePriorityList(device);
  Log::Info(LOG_CATEGORY, [&] {
    std::vector<std::string_view> names;
    for (LanguageCode code : priorities) names.push_back(NameOf(code));
    return fmt::format("Language priorities {}", fmt::join(names, ","));
  });
  // The first language with translations wins. If none has any, store and language stay as they
  // were, and with an empty store Get gives source texts.
  for (LanguageCode code : priorities) {
    std::optional<TranslationStore> loaded = translationLoader_->TryLoadTranslations(code);
    if (!loaded) continue;
    translationStore_ = std::move(loaded);
    SetCurrentLanguage(code);
    return;
  }
}

void LocalizationRuntime::SetCurrentLanguage(LanguageCode code) {
  currentLanguageCode_ = code;
  // The cached list belongs to the old language; the next Get asks the picker again.
  currentLanguageFormatters_.reset();
  stringFormatter_.SetCulture(code);
  Log::Info(LOG_CATEGORY, [&] { return fmt::format("Loaded language {}", NameOf(code)); });
}

std::string LocalizationRuntime::Get(std::string_view sourceText, std::string_view context) {
  const std::string* translation =
      translationStore_ ? translationStore_->Translated(
                              currentLanguageCode_, SourceInfoKeyGenerator::GenerateKey(sourceText, context))
                        : nullptr;
  std::string text = translation ? *translation : std::string(sourceText);
  // An empty list counts as cached, so a language without formatters does not ask the picker at
  // every text.
  if (!currentLanguageFormatters_)
    currentLanguageFormatters_ = languageFormatterPicker_->GetFormattersForLanguage(currentLanguageCode_);
  for (const auto& formatter : *currentLanguageFormatters_) text = formatter->ApplyFormatting(text);
  return text;
}

void LocalizationRuntime::AddFormatter(std::shared_ptr<ILanguageFormatter> formatter) {
  languageFormatterPicker_->AddFormatter(std::move(formatter));
  // Without the reset, a formatter added after the first Get would be ignored until the language
  // is set again.
  currentLanguageFormatters_.reset();
}

void LocalizationRuntime::UpdateTranslations(const IAssetBundleReader& bundle) {
  Log::Info(LOG_CATEGORY, [] { return "Received asset bundle"; });
  // Only the current language is updated, so the language has to be set before.
  std::string name(NameOf(currentLanguageCode_)), file = name + ".json";
  if (!bundle.Contains(file)) return;
  std::string texts = bundle.GetTextAssetContents(file), keys = bundle.GetTextAssetContents("Keys.json");
  // Both are needed before anything is changed, so an incomplete bundle leaves the store as it
  // was.
  if (texts.empty() || keys.empty()) return;
  Log::Info(LOG_CATEGORY, [&] { return "Loaded language from asset bundle: " + name; });
  if (!translationStore_) translationStore_.emplace();
  // Entries are set one by one: keys absent from the bundle keep the texts they had.
  for (const auto& [language, translations] :
       TranslationStoreDeserializer::DeserializeTranslationsWithKeyMap({{name, texts}}, keys))
    for (const auto& [key, text] : translations) translationStore_->SetTranslation(language, key, text);
}

ILocalizationRuntime& L::Needed() {
  if (!runtime_)
    throw engine::NullReferenceError(
        "LocalizationRuntime is null! Did you call LocalizationSystemBuilder.Build during boot?");
  return *runtime_;
}

std::string L::Get(std::string_view sourceText, std::string_view context) {
  return Needed().Get(sourceText, context);
}
LanguageCode L::CurrentLanguageCode() {
  return Needed().CurrentLanguageCode();
}
void L::SetLocalizationFormatOptions(const StringFormattingOptions& options) {
  Needed().StringFormatter().ApplyFormatOptions(options);
}
LanguageCode L::LanguageCodeFromLanguageName(std::string_view name) {
  // Called only for its exception: the parser is not reached through the runtime, yet L promises
  // to throw without one.
  Needed();
  return LanguageCodeParser::ParseLanguageNameString(name);
}
std::string L::FormatNumber(std::int32_t number) {
  return Needed().StringFormatter().FormatNumberAsIntegerWithThousandSeparators(number);
}
std::string L::FormatNumber(std::int64_t number) {
  return Needed().StringFormatter().FormatNumberAsIntegerWithThousandSeparators(double(number));
}
std::string L::FormatDateTimeAsShortData(const engine::DateTime& date) {
  return Needed().StringFormatter().FormatDateTimeAsShortDate(date);
}
std::string L::FormatSecondsAsColumnSeparated(std::int32_t totalSeconds, std::string_view timesUpString,
                                              TimeFormatOptions options) {
  return Needed().StringFormatter().FormatSecondsAsColumnSeparated(totalSeconds, timesUpString, options);
}
std::string L::FormatSecondsAsColumnSeparated(std::int32_t totalSeconds, std::string_view timesUpString,
                                              bool isDaysFormattingAllowed) {
  // The flag forbids, so true maps to None. Passing the enum picks the other overload; passing the
  // bool again would recurse.
  return FormatSecondsAsColumnSeparated(
      totalSeconds, timesUpString,
      isDaysFormattingAllowed ? TimeFormatOptions::None : TimeFormatOptions::DisallowDaysFormatting);
}

// Goes through the text once and does not look into inserted values, so a value holding "{1}"
// stays as it is. Fill("{0} of {1}", {"3", "5"}) gives "3 of 5".
std::string Fill(std::string text, std::initializer_list<std::string_view> values) {
  std::string filled;
  for (std::size_t i = 0; i < text.size(); i++) {
    // One digit only: "{10}" is kept, and so is an index beyond the values.
    bool place = text[i] == '{' && i + 2 < text.size() && text[i + 2] == '}' && text[i + 1] >= '0' &&
                 std::size_t(text[i + 1] - '0') < values.size();
    if (place) {
      filled += values.begin()[text[i + 1] - '0'];
      i += 2;
    } else {
      filled += text[i];
    }
  }
  return filled;
}

}  // namespace QuellarModules::Localization
