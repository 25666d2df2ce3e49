/*
 * Checks how texts are found in the best language at hand, how a downloaded bundle replaces them,
 * and how numbers, dates, times and East Asian line breaks are written. Device answers for the
 * platform's language and country, and Files for its resources and bundles; runtime() builds a
 * loaded LocalizationRuntime from both. Keys and translations are separate lists matched by
 * position, so their order matters in the test data.
 */
#include <gtest/gtest.h>

#include "engine/core/Errors.h"
#include "foundation/runtime/DateHelper.h"
#include "support/Folder.h"
#include "ui/localization/LocalizationSystem.h"

using namespace QuellarModules::Localization;

namespace {

// One type answers both queries, but the detector takes a separate owning pointer for each, so the
// tests make two equal devices.
struct Device final : IApplicationQuery, ISystemInfoQuery {
  Device(std::string_view language, std::string country)
      : language(LanguageCodeParser::SystemLanguageFromName(language)), country(std::move(country)) {}
  bool isPlaying() const override { return true; }
  bool isEditor() const override { return false; }
  SystemLanguage systemLanguage() const override { return language; }
  std::string GetLocaleCountryCode() const override { return country; }
  SystemLanguage language;
  std::string country;
};

// Serves as built-in resources and as a bundle alike. The tests name resources without an ending
// ("DE") and bundle entries with one ("DE.json"). An unknown name gives an empty text and no
// error.
struct Files final : IResourcesLoader, IAssetBundleReader {
  explicit Files(std::map<std::string, std::string, std::less<>> texts) : texts(std::move(texts)) {}
  std::string LoadTextAssetContents(std::string_view name) const override {
    return GetTextAssetContents(name);
  }
  bool Contains(std::string_view name) const override { return texts.contains(name); }
  std::string GetTextAssetContents(std::string_view name) const override {
    auto found = texts.find(name);
    return found == texts.end() ? "" : found->second;
  }
  std::map<std::string, std::string, std::less<>> texts;
};

// Writes a JSON array: "Play" and "Stop" become ["Play","Stop"]. The list holds only its bracket
// before the first text, which therefore gets no comma. Nothing is escaped, so the texts must not
// contain quotes or backslashes.
std::string listOf(std::initializer_list<std::string_view> texts) {
  std::string list = "[";
  for (std::string_view text : texts) list.append(list.size() > 1 ? ",\"" : "\"").append(text).append("\"");
  return list + "]";
}

// Loads the translations before returning, so callers can use Get at once. The country is copied
// into both devices, and the files move into the loader, which owns them from then on.
std::unique_ptr<LocalizationRuntime> runtime(std::string_view language, std::string country,
                                             std::map<std::string, std::string, std::less<>> texts) {
  auto picker = std::make_unique<LanguageFormatterPicker>();
  picker->AddFormatter(std::make_shared<ChineseWordWrappingFormatter>());
  picker->AddFormatter(std::make_shared<JapaneseWordWrappingFormatter>());
  auto made = std::make_unique<LocalizationRuntime>(
      std::make_unique<TranslationLoader>(std::make_unique<Files>(std::move(texts))),
      std::make_unique<LanguageDetector>(std::make_unique<Device>(language, country),
                                         std::make_unique<Device>(language, country)),
      std::move(picker), StringFormatter());
  made->LoadBestFittingTranslations();
  return made;
}

std::string key(std::string_view text, std::string_view context = {}) {
  return SourceInfoKeyGenerator::GenerateKey(text, context);
}

}  // namespace

TEST(Localization, SpeaksTheNextBestLanguage) {
  // "Play" has two keys, one with the context "music", so the same English word can have two
  // translations: the third place in each list belongs to the second key.
  const std::map<std::string, std::string, std::less<>> files{
      {"Keys", listOf({key("Play"), key("Stop"), key("Play", "music")})},
      {"EN", listOf({"Play", "Stop", "Play"})},
      {"DE", listOf({"Spielen", "  ", "Abspielen"})},
      {"PT", listOf({"Jogar"})},
  };
  struct {
    std::string_view language, country, code, play, stop;
  } cases[] = {
      {"German", "AT", "DE", "Spielen", "Stop"},    // a blank translation is none
      {"Portuguese", "BR", "PT", "Jogar", "Stop"},  // a list that is too short: what matches counts
      {"Danish", "DK", "EN", "Play", "Stop"},
      {"Unknown", "", "EN", "Play", "Stop"},
  };
  for (const auto& c : cases) {
    auto l = runtime(c.language, std::string(c.country), files);
    EXPECT_EQ(NameOf(l->CurrentLanguageCode()), c.code);
    EXPECT_EQ(l->Get("Play", ""), c.play);
    EXPECT_EQ(l->Get("Stop", ""), c.stop);
    EXPECT_EQ(l->Get("Unheard of", ""), "Unheard of");
  }
  EXPECT_EQ(runtime("German", "DE", files)->Get("Play", "music"), "Abspielen");
  // With no files at all no language is chosen, and Get hands back the text it was asked for.
  auto none = runtime("German", "DE", {});
  EXPECT_EQ(none->CurrentLanguageCode(), LanguageCode::N);
  EXPECT_EQ(none->Get("Play", ""), "Play");
}

TEST(Localization, AnsweringTheDevice) {
  struct {
    std::string_view language;
    std::string country;
    std::string_view code;
  } cases[] = {{"English", "US", "EN_US"},
               {"English", "GB", "EN_GB"},
               {"French", "CA", "FR_CA"},
               {"Portuguese", "BR", "PT_BR"},
               {"German", "AT", "DE"},
               {"English", "", "EN"},
               {"ChineseSimplified", "CN", "ZH_HANS"}};
  for (const auto& c : cases) {
    LanguageDetector detector(std::make_unique<Device>(c.language, c.country),
                              std::make_unique<Device>(c.language, c.country));
    EXPECT_EQ(NameOf(detector.DetectLanguage()), c.code);
  }
  using enum LanguageCode;
  // The list goes from the region to its language and ends with English, which is not listed twice
  // when it is the language itself.
  EXPECT_EQ(LanguagePrioritiser::CreatePriorityList(PT_BR), (std::vector{PT_BR, PT, EN}));
  EXPECT_EQ(LanguagePrioritiser::CreatePriorityList(EN), (std::vector{EN}));
  EXPECT_EQ(LanguagePrioritiser::CreatePriorityList(N), (std::vector{N, EN}));
  // Pins the numbers behind the enumerators, so that a change which shifts them fails here.
  EXPECT_EQ(std::int32_t(ZU), 142);
  EXPECT_EQ(std::int32_t(ZH_HANT), 150);
}

TEST(Localization, ABundleReplacesTranslationsOfTheCurrentLanguage) {
  auto l = runtime("German", "DE", {{"Keys", listOf({key("Play")})}, {"DE", listOf({"Spielen"})}});
  // This bundle has only English while German is current, so the old translation must stay.
  l->UpdateTranslations(Files({{"Keys.json", listOf({key("Play")})}, {"EN.json", listOf({"PLAY"})}}));
  EXPECT_EQ(l->Get("Play", ""), "Spielen");
  // The bundle brings its own keys too, so "New" is found although the built-in list knows only
  // "Play".
  l->UpdateTranslations(
      Files({{"Keys.json", listOf({key("Play"), key("New")})}, {"DE.json", listOf({"Los!", "Neu"})}}));
  EXPECT_EQ(l->Get("Play", "") + l->Get("New", ""), "Los!Neu");
}

// The way there: as soon as the bundle is here, and only once.
TEST(Localization, ABundleThatWasDownloadedIsTakenUp) {
  using namespace QuellarModules::ManagedAssetBundles;
  // Keeps the bundle it makes, so that the test can hand over a download by itself, and cleans up
  // at once when asked to unload.
  struct Manager final : IManagedAssetBundleManager {
    Step LoadManagedAssetBundles() override { co_return; }
    std::shared_ptr<ManagedAssetbundle> RegisterManagedAssetBundleHandler(
        const std::string& name, IManagedAssetBundleHandler& handler) override {
      return bundle = std::make_shared<ManagedAssetbundle>(name, handler, *this);
    }
    void UnregisterAssetBundleHandler(const std::string&, IManagedAssetBundleHandler&) override {}
    void FoceReloadAllManagedAssetBundles() override {}
    void TryAndUnloadManagedAssetBundle(ManagedAssetbundle& done, bool) override {
      done.CleanupAfterUnload();
    }
    std::shared_ptr<ManagedAssetbundle> bundle;
  } manager;
  const Folder folder;
  folder.write("Keys.json", listOf({key("Play")}));
  folder.write("DE.json", listOf({"Los!"}));
  auto l = runtime("German", "DE", {{"Keys", listOf({key("Play")})}, {"DE", listOf({"Spielen"})}});
  // Building the handler has to register it with the manager, which is what fills manager.bundle.
  const auto handler = LocalizationSystemBuilder::BuildAssetBundleHandler(*l, manager);
  ASSERT_TRUE(manager.bundle);
  EXPECT_EQ(manager.bundle->AssetBundleName(), "LocalizedTranslations");
  // A plain folder is opened as the bundle. This one call must both replace the translations and
  // give the bundle back.
  manager.bundle->UpdateAssetBundle(engine::Bundle::openFile(folder.path()), {});
  EXPECT_EQ(l->Get("Play", ""), "Los!");
  EXPECT_FALSE(manager.bundle->AssetBundle()) << "it is no longer needed";
}

TEST(Localization, NumbersDatesAndTimes) {
  StringFormatter f;
  EXPECT_EQ(f.FormatNumberAsIntegerWithThousandSeparators(-1234567), "-1,234,567");
  // Before a culture is set, month and day are padded to two digits; English, set below, leaves
  // them unpadded.
  EXPECT_EQ(f.FormatDateTimeAsShortDate(DateHelper::Date(2026, 2, 1)), "02/01/2026");
  struct {
    LanguageCode language;
    std::string_view number, date;
  } cultures[] = {{LanguageCode::EN, "52,500", "12/3/2026"},
                  {LanguageCode::DE, "52.500", "03.12.2026"},
                  {LanguageCode::FR, "52\u00A0500", "03/12/2026"},
                  {LanguageCode::SV, "52\u00A0500", "2026-12-03"},
                  {LanguageCode::NL, "52.500", "3-12-2026"}};
  for (const auto& c : cultures) {
    f.SetCulture(c.language);
    // 52499.5 must be rounded and not cut off. It lies halfway, and both rounding up and rounding
    // to the even number give 52500.
    EXPECT_EQ(f.FormatNumberAsIntegerWithThousandSeparators(52499.5), c.number);
    EXPECT_EQ(f.FormatDateTimeAsShortDate(DateHelper::Date(2026, 12, 3)), c.date);
  }
  // The chosen separator outlasts a change of culture: German alone would write 1.000, but here it
  // is 1'000.
  f.ApplyFormatOptions({U'\''});
  f.SetCulture(LanguageCode::DE);
  EXPECT_EQ(f.FormatNumberAsIntegerWithThousandSeparators(999), "999");
  EXPECT_EQ(f.FormatNumberAsIntegerWithThousandSeparators(1000), "1'000");

  auto l = runtime("English", "US", {});
  // L gets a bare pointer while l stays the owner, so the runtime has to live until the last call
  // through L that should succeed.
  L::SetRuntime(l.get());
  using enum TimeFormatOptions;
  // Zero gives the text passed in, here "Full". 49 * 3600 seconds are two days and an hour, but
  // without days they stay 49 hours. In the detailed forms empty parts drop out: two whole days
  // are "2d", and 59 seconds, being less than a minute, leave nothing.
  struct {
    std::int32_t seconds;
    TimeFormatOptions options;
    std::string_view text;
  } times[] = {{0, None, "Full"},
               {59, HideHoursIfZero, "00:59"},
               {3600, HideHoursIfZero, "01:00:00"},
               {86400, None, "1 day"},
               {2 * 86400, None, "2 days"},
               {49 * 3600, DisallowDaysFormatting, "49:00:00"},
               {2 * 86400 + 5 * 3600, DetailedDaysFormatting, "2d 5h"},
               {2 * 86400, DetailedDaysFormatting, "2d"},
               {3 * 3600 + 300, DetailedHoursFormatting, "3h5m"},
               {59, DetailedHoursFormatting, ""}};
  for (const auto& t : times)
    EXPECT_EQ(L::FormatSecondsAsColumnSeparated(t.seconds, "Full", t.options), t.text) << t.seconds;
  // Filling is done in one pass: the "{0}" that comes in as an argument is not filled again. A
  // number without an argument and a lone brace stay as they are.
  EXPECT_EQ(Fill("{0} of {1}, {2} {", {"1", "{0}"}), "1 of {0}, {2} {");
  l.reset();
  EXPECT_THROW(L::Get("Play"), engine::NullReferenceError);
}

// The \r marks where a line may break. Three characters get none, four get one behind them, and a
// mark that may not begin a line pushes the break further back. Latin text is left alone.
TEST(Localization, EastAsianTextsBreakBetweenCharacters) {
  ChineseWordWrappingFormatter chinese;
  JapaneseWordWrappingFormatter japanese;
  EXPECT_EQ(chinese.ApplyFormatting("海海海"), "海海海");
  EXPECT_EQ(chinese.ApplyFormatting("海海海海"), "海海海海\r");
  EXPECT_EQ(chinese.ApplyFormatting("海海海海。海海"), "海海海海。\r海海");  // no full stop begins a line
  EXPECT_EQ(chinese.ApplyFormatting("Level complete"), "Level complete");
  EXPECT_EQ(japanese.ApplyFormatting("海海海海ー海"), "海海海海ー海\r");
  // The fish takes four bytes in UTF-8 and its neighbours three each, yet it counts as the fourth
  // character.
  EXPECT_EQ(chinese.ApplyFormatting("海海海🐟海"), "海海海🐟\r海");  // never within one character
}
