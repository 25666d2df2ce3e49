/*
 * Assembles the localization runtime, makes it reachable through L and the boot code's translate
 * hook, and feeds it translations from a managed asset bundle. Build loads translations before it
 * publishes the runtime, so users of L don't meet one that hasn't tried to load. Later a bundle's
 * state change reaches OnStateChanged, which passes the contents on to the runtime.
 */
#include "ui/localization/LocalizationSystem.h"

#include "foundation/boot/Boot.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::Localization {

BUILDER(LocalizationSystemBuilder)
SERVICE(StringFormattingOptions)

LocalizationSystem LocalizationSystemBuilder::Build(StringFormattingOptions* formattingOptions) {
  auto picker = std::make_unique<LanguageFormatterPicker>();
  picker->AddFormatter(std::make_shared<ChineseWordWrappingFormatter>());
  picker->AddFormatter(std::make_shared<JapaneseWordWrappingFormatter>());
  StringFormatter formatter;
  // The options are dereferenced unchecked, so Build must be given a non-null pointer.
  formatter.ApplyFormatOptions(*formattingOptions);
  auto runtime = std::make_unique<LocalizationRuntime>(
      std::make_unique<TranslationLoader>(std::make_unique<ResourceLoader>()),
      std::make_unique<LanguageDetector>(std::make_unique<ApplicationQuery>(),
                                         std::make_unique<SystemInfoQuery>()),
      std::move(picker), std::move(formatter));
  runtime->LoadBestFittingTranslations();
  // Moving the unique_ptr into the result below doesn't move the runtime itself, so this pointer
  // stays valid for as long as the caller keeps the system.
  L::SetRuntime(runtime.get());
  Dunmere::BootStrapping::Boot::translate = [](std::string_view text) {
    // The hook captures nothing and can outlive the runtime; with none registered the text comes
    // back untranslated.
    return L::Runtime() ? L::Get(text) : std::string(text);
  };
  return {std::move(runtime)};
}

std::unique_ptr<AssetBundleHandler> LocalizationSystemBuilder::BuildAssetBundleHandler(
    ILocalizationRuntime& runtime, ManagedAssetBundles::IManagedAssetBundleManager& assetBundleManager) {
  auto handler = std::make_unique<AssetBundleHandler>(assetBundleManager, runtime);
  handler->Register();
  return handler;
}

void AssetBundleHandler::Register() {
  assetBundleManager_.RegisterManagedAssetBundleHandler(std::string(LocalizationConstants::ASSET_BUNDLE_ID),
                                                        *this);
}

void AssetBundleHandler::OnStateChanged(ManagedAssetBundles::ManagedAssetbundle& bundle,
                                        ManagedAssetBundles::ManagedAssetbundle::State newState) {
  if (newState != ManagedAssetBundles::ManagedAssetbundle::State::AWAITING_CONSUMPTION) return;
  if (engine::Bundle* loaded = bundle.AssetBundle()) runtime_.UpdateTranslations(AssetBundleReader(*loaded));
  // Reported as consumed even when there was no loaded bundle to read.
  bundle.ConsumeChanges(true);
}

}  // namespace QuellarModules::Localization
