/*
 * Offers the entry points for building the localization system and for connecting it to managed
 * asset bundles. The caller owns what both builders return.
 */
#pragma once

#include "bundles/ManagedAssetBundles.h"
#include "ui/localization/LocalizationRuntime.h"

namespace QuellarModules::Localization {

// Build comes first, since the bundle handler needs the runtime that Build creates.
struct LocalizationSystemBuilder {
  static LocalizationSystem Build(StringFormattingOptions* formattingOptions);
  // Lets the translations of a downloaded bundle replace those that come with the game.
  static std::unique_ptr<class AssetBundleHandler> BuildAssetBundleHandler(
      ILocalizationRuntime& runtime, ManagedAssetBundles::IManagedAssetBundleManager& assetBundleManager);
};

class AssetBundleHandler final : public ManagedAssetBundles::IManagedAssetBundleHandler {
 public:
  AssetBundleHandler(ManagedAssetBundles::IManagedAssetBundleManager& assetBundleManager,
                     ILocalizationRuntime& runtime)
      : assetBundleManager_(assetBundleManager), runtime_(runtime) {}
  // Hands the manager this very object, so the handler has to stay alive while state changes can
  // still arrive. BuildAssetBundleHandler already calls it.
  void Register();
  void OnStateChanged(ManagedAssetBundles::ManagedAssetbundle& bundle,
                      ManagedAssetBundles::ManagedAssetbundle::State newState) override;

 private:
  ManagedAssetBundles::IManagedAssetBundleManager& assetBundleManager_;
  ILocalizationRuntime& runtime_;
};

}  // namespace QuellarModules::Localization
