#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Event.h"
#include "engine/resources/Bundle.h"
#include "engine/types/Types.h"
#include "foundation/assets/AssetBundles.h"
#include "foundation/fibers/Step.h"

namespace QuellarModules::AssetBundles {
class IAssetBundleDownloader;
class IAvailableAssetBundleHandler;
}  // namespace QuellarModules::AssetBundles

// Bundles of the service's list that are kept loaded for the modules that asked for them.
namespace QuellarModules::ManagedAssetBundles {

class IManagedAssetbundle {
 public:
  virtual ~IManagedAssetbundle() = default;
  virtual const std::string& AssetBundleName() const = 0;
};

class IManagedAssetBundleHandler;
class IManagedAssetBundleManager;

// The interest of one handler in one bundle. Those of one name share what is loaded.
class ManagedAssetbundle final : public IManagedAssetbundle {
 public:
  enum class State : std::int32_t {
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
  using Info = AssetBundles::AssetBundleInfo;

  ManagedAssetbundle(std::string name, IManagedAssetBundleHandler& handler,
                     IManagedAssetBundleManager& manager)
      : name_(std::move(name)), handler_(handler), manager_(manager) {}
  const std::string& AssetBundleName() const override { return name_; }
  IManagedAssetBundleHandler& Handler() const { return handler_; }
  State CurrentState() const { return state_; }
  engine::Bundle* AssetBundle() const { return bundle_.get(); }  // none while it isn't loaded
  const std::optional<Info>& AssetBundleInfo() const { return info_; }
  template <class T>
  T* GetAssetFromBundle(std::string_view assetName) const {
    return bundle_ ? bundle_->load<T>(assetName) : nullptr;
  }

  void ConsumeChanges(bool unload);  // told by its user once that has taken what it needs
  void UnloadBundle();

  void MarkAvailable() { SetState(State::AVAILABLE); }
  void MarkLoading() { SetState(State::LOADING); }
  void MarkUnavailable();
  void MarkDisposed() { SetState(State::NONE); }
  void UpdateAssetBundle(std::shared_ptr<engine::Bundle> bundle, const Info& info);
  void CleanupAfterUnload();

 private:
  void SetState(State state);

  std::string name_;
  IManagedAssetBundleHandler& handler_;
  IManagedAssetBundleManager& manager_;
  State state_ = State::NONE;
  std::shared_ptr<engine::Bundle> bundle_;
  std::optional<Info> info_;
};
ENUM(ManagedAssetbundle::State, NONE, AVAILABLE, UNAVAILABLE, LOADING, AWAITING_CONSUMPTION, CONSUMED, UNLOAD,
     UNLOADED, ERROR)

class IManagedAssetBundleHandler {
 public:
  virtual ~IManagedAssetBundleHandler() = default;
  virtual void OnStateChanged(ManagedAssetbundle& managedAssetbundle, ManagedAssetbundle::State newState) = 0;
};

class IManagedAssetBundleManager {
 public:
  virtual ~IManagedAssetBundleManager() = default;
  engine::Event<IManagedAssetbundle&> ManagedAssetBundleIsUpdated;  // a bundle was loaded
  virtual Step LoadManagedAssetBundles() = 0;
  virtual std::shared_ptr<ManagedAssetbundle> RegisterManagedAssetBundleHandler(
      const std::string& assetBundleName, IManagedAssetBundleHandler& handler) = 0;
  virtual void UnregisterAssetBundleHandler(const std::string& assetBundleName,
                                            IManagedAssetBundleHandler& handler) = 0;
  virtual void FoceReloadAllManagedAssetBundles() = 0;
  // Once all of its name want that, unless it is forced. What was taken from the bundle stays.
  virtual void TryAndUnloadManagedAssetBundle(ManagedAssetbundle& managedAssetbundle, bool forceUnload) = 0;
};

// Loads one bundle at a time, and none while the pause check holds it back.
class ManagedAssetBundleManager final : public IManagedAssetBundleManager {
 public:
  struct PauseLoadingCheck {
    std::function<bool()> ShouldWait;
  };
  ManagedAssetBundleManager(PauseLoadingCheck pauseLoadingCheck,
                            AssetBundles::IAssetBundleDownloader& downloader,
                            AssetBundles::IAvailableAssetBundleHandler& available);
  Step LoadManagedAssetBundles() override;
  std::shared_ptr<ManagedAssetbundle> RegisterManagedAssetBundleHandler(
      const std::string& assetBundleName, IManagedAssetBundleHandler& handler) override;
  void UnregisterAssetBundleHandler(const std::string& assetBundleName,
                                    IManagedAssetBundleHandler& handler) override;
  void FoceReloadAllManagedAssetBundles() override;
  void TryAndUnloadManagedAssetBundle(ManagedAssetbundle& managedAssetbundle, bool forceUnload) override;

 private:
  using Registrations = std::vector<std::shared_ptr<ManagedAssetbundle>>;
  Step ProcessAssetbundleQueue();
  Registrations RegistrationsOf(const std::string& name) const;  // handlers may change the list meanwhile

  PauseLoadingCheck pauseLoadingCheck_;
  AssetBundles::IAssetBundleDownloader& downloader_;
  AssetBundles::IAvailableAssetBundleHandler& available_;
  std::map<std::string, Registrations> managedAssetBundles_;
  std::vector<std::string> assetBundleLoadingQueue_;
  std::map<std::string, std::string> loadedManagedAssetBundles_;  // name, address
  bool isLoadingBundlesInQueue_ = false;
  engine::ScopedToken updated_;
};

struct ManagedAssetBundleSystem {
  std::unique_ptr<IManagedAssetBundleManager> managedAssetBundleManager;
};
// Whoever composes the game brings the pause check.
struct ManagedAssetBundleSystemBuilder {
  static ManagedAssetBundleSystem Build(ManagedAssetBundleManager::PauseLoadingCheck* pauseLoadingCheck,
                                        AssetBundles::IAssetBundleDownloader* downloader,
                                        AssetBundles::IAvailableAssetBundleHandler* available);
};

}  // namespace QuellarModules::ManagedAssetBundles
