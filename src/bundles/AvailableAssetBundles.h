#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "bundles/AssetBundleDownloader.h"
#include "cloud/api/Content.h"
#include "cloud/client/TargetingParameters.h"
#include "cloud/sync/CloudSynchronizer.h"
#include "foundation/assets/AssetBundles.h"

namespace QuellarModules::QuellarCloud::Api {
class IRequestFactory;
}

// The bundles that the game web service offers this device.
namespace QuellarModules::AssetBundles {

using QuellarCloud::Api::AssetBundlesGetResult;
using QuellarCloud::Api::IRequestFactory;
using QuellarCloud::TargetingParameters::ITargetingParametersHandler;

using AssetBundleInfos = std::map<std::string, AssetBundleInfo>;  // by name

namespace Persistance {

struct PersistableState {
  AssetBundleInfos AvailableAssetBundles;
  std::int32_t AvailableAssetBundlesVersion = 0;  // as the service numbers its lists
  std::int32_t LastSeenBundleVersion = 0;         // of the game that ran last
  void fields(Fields& f) {
    f("AvailableAssetBundles", AvailableAssetBundles),
        f("AvailableAssetBundlesVersion", AvailableAssetBundlesVersion),
        f("LastSeenBundleVersion", LastSeenBundleVersion);
  }
};

}  // namespace Persistance

class IPersistableStateHandler {
 public:
  virtual ~IPersistableStateHandler() = default;
  virtual Persistance::PersistableState& Get() = 0;  // always the same one, to be changed in place
  virtual void Save() = 0;
};

class PersistableStateCache final : public IPersistableStateHandler {
 public:
  using Storage = std::shared_ptr<ILocalStorageObject<Persistance::PersistableState>>;
  explicit PersistableStateCache(Storage storage) : storage_(std::move(storage)), state_(storage_->Load()) {}
  Persistance::PersistableState& Get() override { return state_; }
  void Save() override { storage_->Save(state_); }

 private:
  Storage storage_;
  Persistance::PersistableState state_;
};

class IAvailableAssetBundleHandler {
 public:
  virtual ~IAvailableAssetBundleHandler() = default;
  engine::Event<const AssetBundleInfos&> AvailableAssetBundlesUpdated;  // once a newer list is stored
  virtual const AssetBundleInfos& AvailableAssetBundles() const = 0;
};

// Asks for a newer list whenever the synchroniser begins a session. A new version of the game begins without
// one, so that the service sends all of it.
class AvailableAssetBundleHandler final
    : public CloudSynchronization::CloudSynchronizable<std::shared_ptr<AssetBundlesGetResult>>,
      public IAvailableAssetBundleHandler {
 public:
  using Data = std::shared_ptr<AssetBundlesGetResult>;
  AvailableAssetBundleHandler(IPersistableStateHandler& stateHandler, IRequestFactory& requests,
                              ITargetingParametersHandler& targeting);
  CloudSynchronization::AuthenticationMode GetAuthenticationMode() const override {
    return CloudSynchronization::AuthenticationMode::Device;
  }
  const AssetBundleInfos& AvailableAssetBundles() const override { return state_.AvailableAssetBundles; }
  using CloudSynchronizable::OnNewData, CloudSynchronizable::Synchronize;
  Step Synchronize(EnumeratorResult<Data> result) override;
  void OnNewData(const Data& result) override;

 private:
  void UpdatePersistedState();

  IPersistableStateHandler& stateHandler_;
  IRequestFactory& requests_;
  ITargetingParametersHandler& targeting_;
  Persistance::PersistableState& state_;
};

struct AssetBundleSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IAssetBundleDownloader* assetBundleDownloader;
  IAvailableAssetBundleHandler* availableAssetBundleHandler;
};
struct AssetBundleSystemBuilder {
  static AssetBundleSystem Build(IAnalytics* analytics,
                                 CloudSynchronization::ICloudSynchronizer* synchronizer,
                                 IRequestFactory* requests, ITargetingParametersHandler* targeting);
};

}  // namespace QuellarModules::AssetBundles
