#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/resources/Bundle.h"

// Packages of assets that come with the game or are downloaded later.
namespace QuellarModules {

namespace AssetBundles {

// One downloadable bundle, as the service lists it.
struct AssetBundleInfo {
  std::string Url, Filename, UpdatedAt, ExternalId;
  void fields(engine::Fields& f) {
    f("URL", Url), f("Filename", Filename), f("UpdatedAt", UpdatedAt), f("ExternalId", ExternalId);
  }
};

}  // namespace AssetBundles

namespace ExternalAssets {

class IAssetBundle {
 public:
  virtual ~IAssetBundle() = default;
  // None when the bundle has no such asset. It belongs to the bundle.
  template <class T>
  T* LoadAsset(std::string_view name) {
    return Bundle().load<T>(name);
  }
  virtual engine::Bundle& Bundle() = 0;
  virtual const AssetBundles::AssetBundleInfo* AssetBundleInfo()
      const = 0;  // none when it came with the game
};

class AssetBundle final : public IAssetBundle {
 public:
  explicit AssetBundle(std::shared_ptr<engine::Bundle> bundle,
                       std::optional<AssetBundles::AssetBundleInfo> info = {})
      : bundle_(std::move(bundle)), info_(std::move(info)) {}
  engine::Bundle& Bundle() override { return *bundle_; }
  const AssetBundles::AssetBundleInfo* AssetBundleInfo() const override { return info_ ? &*info_ : nullptr; }

 private:
  std::shared_ptr<engine::Bundle> bundle_;
  std::optional<AssetBundles::AssetBundleInfo> info_;
};

// The bundles that the device has downloaded.
class INormalAssetBundles {
 public:
  virtual ~INormalAssetBundles() = default;
  virtual std::shared_ptr<IAssetBundle> GetAssetBundle(const std::string& assetBundleId) = 0;
  virtual std::optional<AssetBundles::AssetBundleInfo> GetCachedAssetBundleInfo(
      const std::string& assetBundleId) = 0;
  virtual void RegisterForAutomaticDownload(const std::string& assetBundleId,
                                            std::function<void(const std::string&)> onBundleReady) = 0;
  virtual void CheckForDownloads() = 0;
};

}  // namespace ExternalAssets
}  // namespace QuellarModules

namespace Client::Mocks {

// A game without downloads: it never has a bundle.
class NormalAssetBundlesMock final : public QuellarModules::ExternalAssets::INormalAssetBundles {
 public:
  std::shared_ptr<QuellarModules::ExternalAssets::IAssetBundle> GetAssetBundle(const std::string&) override {
    return nullptr;
  }
  std::optional<QuellarModules::AssetBundles::AssetBundleInfo> GetCachedAssetBundleInfo(
      const std::string&) override;
  void RegisterForAutomaticDownload(const std::string&, std::function<void(const std::string&)>) override;
  void CheckForDownloads() override;
};

}  // namespace Client::Mocks
