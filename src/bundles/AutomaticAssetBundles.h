/*
 * Describes how an asset's bundle is found, checked and brought in without the caller knowing
 * where it lies, and adds two components that mark objects for the content tools. Addresses are
 * formed at two levels: one kind of getter takes a file name and differs by location, the other
 * takes an asset identifier. Callers reach the services through the plain pointers of one built
 * system. The namespaces RunTime and Runtime differ only in the case of one letter and are
 * separate, so a name must be qualified with the right one.
 */
#pragma once

#include <memory>
#include <string>

#include "bundles/AssetBundleDatabases.h"
#include "bundles/DownloadRequest.h"
#include "engine/core/Errors.h"
#include "engine/scene/Object.h"
#include "foundation/boot/SetupData.h"

// Finds the bundle of an asset in the game's own package or on the content host.
namespace QuellarModules::AutomaticAssetBundles {

namespace RunTime {

class IUrlGetter {
 public:
  virtual ~IUrlGetter() = default;
  virtual std::string GetUrl(const std::string& filename) const = 0;
};
// In the package, as an address.
class LocalUrlGetter final : public IUrlGetter {
 public:
  std::string GetUrl(const std::string& filename) const override;
};
// In the package, as a file.
class StreamingAssetsUrlGetter final : public IUrlGetter {
 public:
  std::string GetUrl(const std::string& filename) const override;
};

class IAssetIdentifierUrlGetter {
 public:
  virtual ~IAssetIdentifierUrlGetter() = default;
  virtual std::string GetUrl(const AssetIdentifier& assetIdentifier) const = 0;
};

class IExistenceQuerier {
 public:
  virtual ~IExistenceQuerier() = default;
  // Where an identifier may be unknown, this is the question to ask first, because the next one
  // does not answer false for it.
  virtual bool DoesAssetBundleExist(const AssetIdentifier& assetId) const = 0;
  virtual bool IsAssetBundleCached(const AssetIdentifier& assetId) const = 0;  // throws for an unknown one
};

// For bundles that are on the device already.
class ISynchronousAssetBundleLoader {
 public:
  virtual ~ISynchronousAssetBundleLoader() = default;
  virtual std::shared_ptr<engine::Bundle> Load(const AssetIdentifier& assetId) = 0;  // none after a failure
  virtual bool IsReadyToLoad(const AssetIdentifier& assetId) const = 0;
};

class IAssetBundleFileLoader {
 public:
  virtual ~IAssetBundleFileLoader() = default;
  virtual std::shared_ptr<engine::Bundle> LoadFromFile(const std::string& path) const = 0;
};
class AssetBundleFileLoader final : public IAssetBundleFileLoader {
 public:
  std::shared_ptr<engine::Bundle> LoadFromFile(const std::string& path) const override {
    // The pointer is handed on untested, so callers must deal with an empty one.
    return engine::Bundle::openFile(path);
  }
};

class AssetBundleNotLocalException final : public engine::Error {
 public:
  AssetBundleNotLocalException(const std::string& message, AssetIdentifier assetId)
      : Error(message), AssetId(std::move(assetId)) {}
  const char* kindName() const override { return "AssetBundleNotLocalException"; }
  // Being const, the identifier is copied even when the exception is moved. A handler can read
  // from it which asset was meant without parsing the message.
  const AssetIdentifier AssetId;
};

}  // namespace RunTime

namespace Runtime {

// On the content host.
class CloudUrlGetter final : public RunTime::IUrlGetter {
 public:
  CloudUrlGetter(std::string host, std::string gameName)
      : host_(std::move(host)), gameName_(std::move(gameName)) {}
  std::string GetUrl(const std::string& filename) const override;

 private:
  std::string host_, gameName_;
};

}  // namespace Runtime

// The plain pointers keep nothing alive, so whoever stores one of them must also hold a copy of
// parts.
struct AutomaticAssetBundlesSystem {
  std::shared_ptr<void> parts;  // owns the rest
  RunTime::IDownloadRequestFactory* RequestFactory;
  RunTime::IExistenceQuerier* ExistenceQuerier;
  RunTime::ISynchronousAssetBundleLoader* SynchronousAssetBundleLoader;
  RunTime::IUrlDatabaseRegistry* UrlDatabaseRegistry;
  RunTime::IAssetIdentifierUrlGetter* AssetIdentifierUrlGetter;
};
struct AutomaticAssetBundlesSystemBuilder {
  static AutomaticAssetBundlesSystem Build(AssetBundles::IAssetBundleDownloader* downloader,
                                           AutomaticAssetBundlesParameters* parameters);
};

}  // namespace QuellarModules::AutomaticAssetBundles

// What the content tools note on an object.
namespace QuellarModules::AssetMetadata {

class AssetMetadata final : public engine::Component {
 public:
  void fields(engine::Fields& f) override { f("id", id), f("data", data); }
  std::string id, data;
};

class IMetadataIteratorIgnored {
 public:
  virtual ~IMetadataIteratorIgnored() = default;
};
// Has no data of its own: its type is the whole message, and code that knows only the interface
// can still test for it.
class MetadataIteratorIgnored final : public engine::Component, public IMetadataIteratorIgnored {};

}  // namespace QuellarModules::AssetMetadata
