#pragma once

#include <string>
#include <string_view>

#include "engine/resources/Bundle.h"

// Bundles that are kept loaded for the modules that asked for them.
namespace QuellarModules::ManagedAssetBundles {

class IManagedAssetbundle {
 public:
  enum class State {
    NONE = 0,
    AVAILABLE = 1,
    UNAVAILABLE = 2,
    LOADING = 3,
    AWAITING_CONSUMPTION = 4,
    CONSUMED = 5,
    UNLOAD = 6,
    UNLOADED = 7,
    ERROR = 8,
  };
  virtual ~IManagedAssetbundle() = default;
  virtual const std::string& AssetBundleName() const = 0;
  virtual engine::Bundle* AssetBundle() const = 0;  // none while it isn't loaded
  // Told by whoever asked for the bundle once it has taken what it needs.
  virtual void ConsumeChanges(bool unload) = 0;
};

class IManagedAssetBundleHandler {
 public:
  virtual ~IManagedAssetBundleHandler() = default;
  virtual void OnStateChanged(IManagedAssetbundle& bundle, IManagedAssetbundle::State newState) = 0;
};

class IManagedAssetBundleManager {
 public:
  virtual ~IManagedAssetBundleManager() = default;
  virtual IManagedAssetbundle& RegisterManagedAssetBundleHandler(const std::string& assetBundleName,
                                                                 IManagedAssetBundleHandler& handler) = 0;
};

}  // namespace QuellarModules::ManagedAssetBundles
