/*
 * Declares the runtime that turns source texts into the current language, along with the narrow
 * interfaces it works through. Translations can enter by two routes: a TranslationLoader fetches
 * them for one language through an IResourcesLoader, and UpdateTranslations takes them from a
 * bundle by way of an IAssetBundleReader. Construction just stores the collaborators and loads
 * nothing, so one of those routes has to be started by a separate call. L reaches a registered
 * runtime by plain pointer, which the runtime's destructor withdraws.
 */
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/language/LanguageDetector.h"
#include "foundation/logging/Logger.h"
#include "ui/localization/LanguageFormatters.h"
#include "ui/localization/StringFormatter.h"
#include "ui/localization/TranslationStore.h"

namespace engine {
class Bundle;
}

namespace QuellarModules::Localization {

inline constexpr QuellarLogging::LogCategory LOG_CATEGORY{"Localization"};

namespace LocalizationConstants {

inline constexpr LanguageCode DEFAULT_LANGUAGE = LanguageCode::EN;
// AssetBundleHandler registers under ASSET_BUNDLE_ID, so it has to equal the id by which the
// bundle manager knows the bundle; otherwise state changes would not reach the handler.
inline constexpr std::string_view ASSET_BUNDLE_ID = "LocalizedTranslations", FILENAME_KEYS = "Keys",
                                  // Used by the tools of translators.
    FILENAME_SOURCE_INFO_STORE = "SourceInfoStore", FILENAME_MANUAL_INFO_STORE = "ManualInfoStore",
                                  FILENAME_SUPPORTED_LANGUAGES = "SupportedLanguages",
                                  FILENAME_ARCHIVE_POSTFIX = "_Archive",
                                  FILENAME_WHITELIST_POSTFIX = "_Whitelist",
                                  FILENAME_DO_NOT_TRACK = "DoNotTrack",
                                  PLAYER_PREFS_SOURCE_GROUP_KEY = "InitialSourceGroupToSelect",
                                  DEFAULT_SOURCE_GROUP = "Default",
                                  EDITOR_PREF_KEY_LANGUAGE = "Quellar_Editor_Localization_Language",
                                  SOURCES_FOLDER = "[Localization]/Sources",
                                  RUNTIME_FOLDER = "[Localization]/Runtime/Resources",
                                  EDITOR_FOLDER = "[Localization]/Editor";

}  // namespace LocalizationConstants

class IAssetBundleReader {
 public:
  virtual ~IAssetBundleReader() = default;
  virtual bool Contains(std::string_view assetName) const = 0;
  virtual std::string GetTextAssetContents(std::string_view assetName) const = 0;
};
// Reads from an engine bundle that someone else owns. It holds no more than a reference, so it can
// be made for a single call, and it must not outlive the bundle.
class AssetBundleReader final : public IAssetBundleReader {
 public:
  explicit AssetBundleReader(engine::Bundle& assetBundle) : assetBundle_(assetBundle) {}
  bool Contains(std::string_view assetName) const override;
  std::string GetTextAssetContents(std::string_view assetName) const override;

 private:
  engine::Bundle& assetBundle_;
};

class IResourcesLoader {
 public:
  virtual ~IResourcesLoader() = default;
  virtual std::string LoadTextAssetContents(std::string_view fileName) const = 0;  // "" when there is none
};
class ResourceLoader final : public IResourcesLoader {
 public:
  std::string LoadTextAssetContents(std::string_view fileName) const override;
};

class ITranslationLoader {
 public:
  virtual ~ITranslationLoader() = default;
  // An empty result is distinct from a store without entries, so callers have to test it before
  // use.
  virtual std::optional<TranslationStore> TryLoadTranslations(LanguageCode language) const = 0;
};
class TranslationLoader final : public ITranslationLoader {
 public:
  // Takes sole ownership of the loader, which then lives as long as this object.
  explicit TranslationLoader(std::unique_ptr<IResourcesLoader> resourcesLoader)
      : resourcesLoader_(std::move(resourcesLoader)) {}
  std::optional<TranslationStore> TryLoadTranslations(LanguageCode language) const override;

 private:
  std::unique_ptr<IResourcesLoader> resourcesLoader_;
};

class ILocalizationRuntime {
 public:
  virtual ~ILocalizationRuntime() = default;
  virtual LanguageCode CurrentLanguageCode() const = 0;
  // Inside the class this method hides the type of the same name, which is why the type is written
  // with the class keyword here and in LocalizationRuntime. The reference is mutable, so a change
  // of culture or options through it affects later formatting.
  virtual class StringFormatter& StringFormatter() = 0;
  // AssetBundleHandler passes a temporary reader, so an implementation must copy what it needs
  // during the call and keep no reference to it.
  virtual void UpdateTranslations(const IAssetBundleReader& bundle) = 0;
  virtual std::string Get(std::string_view sourceText, std::string_view context) = 0;
  virtual void LoadBestFittingTranslations() = 0;
  virtual void AddFormatter(std::shared_ptr<ILanguageFormatter> formatter) = 0;
};

// Translates every shown text into the language that the device speaks, or the next best there is.
class LocalizationRuntime final : public ILocalizationRuntime {
 public:
  LocalizationRuntime(std::unique_ptr<ITranslationLoader> translationLoader,
                      std::unique_ptr<ILanguageDetector> languageDetector,
                      std::unique_ptr<ILanguageFormatterPicker> languageFormatterPicker,
                      class StringFormatter stringFormatter)
      : translationLoader_(std::move(translationLoader)),
        languageDetector_(std::move(languageDetector)),
        languageFormatterPicker_(std::move(languageFormatterPicker)),
        stringFormatter_(std::move(stringFormatter)) {}
  // Withdraws the plain pointer held by L, which would otherwise dangle. The comparison matters
  // when a newer runtime has been registered in the meantime: destroying the older one then leaves
  // the newer in place.
  ~LocalizationRuntime() {
    if (L::Runtime() == this) L::SetRuntime(nullptr);
  }

  LanguageCode CurrentLanguageCode() const override { return currentLanguageCode_; }
  class StringFormatter& StringFormatter() override { return stringFormatter_; }
  void UpdateTranslations(const IAssetBundleReader& bundle) override;
  std::string Get(std::string_view sourceText, std::string_view context) override;
  void LoadBestFittingTranslations() override;
  void AddFormatter(std::shared_ptr<ILanguageFormatter> formatter) override;
  // Not part of ILocalizationRuntime, so holders of the interface, such as LocalizationSystem,
  // can't call it.
  void SetCurrentLanguage(LanguageCode code);

 private:
  // Empty after construction; code that reads it has to allow for there being no translations yet.
  std::optional<TranslationStore> translationStore_;
  std::unique_ptr<ITranslationLoader> translationLoader_;
  std::unique_ptr<ILanguageDetector> languageDetector_;
  std::unique_ptr<ILanguageFormatterPicker> languageFormatterPicker_;
  // No value and an empty list are different states, so test for the value before looking at the
  // formatters.
  std::optional<std::vector<std::shared_ptr<ILanguageFormatter>>> currentLanguageFormatters_;
  LanguageCode currentLanguageCode_ = LanguageCode::N;
  class StringFormatter stringFormatter_;
};

struct LocalizationSystem {
  // Sole owner of the runtime. Dropping it also ends translation through L, unless another runtime
  // has been registered since.
  std::unique_ptr<ILocalizationRuntime> localizationRuntime;
};

}  // namespace QuellarModules::Localization
