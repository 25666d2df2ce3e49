/*
 * Wires the bundle system together and holds the parts that turn an asset identifier into a
 * bundle. An identifier is looked up in the registry, the entry's file name goes to LocalBundles,
 * and its answer picks a local or a cloud address. From there a request downloads the bundle as a
 * coroutine, or the synchronous loader opens it at once. Build creates all parts in one shared
 * block, where they refer to each other by reference.
 */
#include "bundles/AutomaticAssetBundles.h"

#include <fmt/format.h>

#include "engine/resources/Resources.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules {

namespace AssetMetadata {
TYPE(AssetMetadata)
TYPE(MetadataIteratorIgnored)
}  // namespace AssetMetadata

namespace AutomaticAssetBundles {

BUILDER(AutomaticAssetBundlesSystemBuilder)

std::string Runtime::CloudUrlGetter::GetUrl(const std::string& filename) const {
  // Host "H", game "G" and file "f" give "H/G/f". The slashes are added here, so a host that ends
  // in one would get two.
  return fmt::format("{}/{}/{}", host_, gameName_, filename);
}

namespace RunTime {

std::string LocalUrlGetter::GetUrl(const std::string& filename) const {
  // The form of address for an entry inside an archive: what stands before the "!" is the archive,
  // what follows is the path within it.
  return fmt::format("jar:file://{}!/assets/{}", engine::resources::folder(), filename);
}

std::string StreamingAssetsUrlGetter::GetUrl(const std::string& filename) const {
  return fmt::format("{}/{}", engine::resources::streamingFolder(), filename);
}

namespace {

// The choice between local and cloud is made on each call, so a database registered later is taken
// into account.
class AssetIdentifierUrlGetter final : public IAssetIdentifierUrlGetter {
 public:
  AssetIdentifierUrlGetter(const IAssetBundleUrlDatabase& database, const IUrlGetter& cloud,
                           const IUrlGetter& local, ILocalBundles& localBundles)
      : database_(database), cloud_(cloud), local_(local), localBundles_(localBundles) {}
  std::string GetUrl(const AssetIdentifier& assetIdentifier) const override {
    // Throws when no database knows the asset, so no address is made up for it.
    const AssetBundleDatabaseEntry& entry = database_.GetEntry(assetIdentifier);
    return (localBundles_.IsBundleLocal(entry) ? local_ : cloud_).GetUrl(entry.Filename);
  }

 private:
  const IAssetBundleUrlDatabase& database_;
  const IUrlGetter &cloud_, &local_;
  ILocalBundles& localBundles_;
};

// Keeps its own copy of the identifier and an address fixed at creation, so later changes to the
// databases don't affect a request that exists. The downloader is borrowed.
class DownloadRequest final : public IDownloadRequest {
 public:
  DownloadRequest(AssetBundles::IAssetBundleDownloader& downloader, const AssetIdentifier& assetId,
                  std::string url)
      : downloader_(downloader), assetId_(assetId), url_(std::move(url)) {}
  // The coroutine reads members after it was suspended, so the request has to stay alive until the
  // download has ended.
  Step Download(EnumeratorResult<DownloadResult> result, std::function<void(float)> onProgress) override {
    // Told before the wait for the engine, so a caller sees 0 even while nothing can be loaded
    // yet.
    if (onProgress) onProgress(0);
    while (!engine::bundles::ready()) co_yield nullptr;
    // The file name form of the identifier serves as the id in analytics, which spares the lookup
    // for an empty one.
    co_yield downloader_.DownloadAssetBundle(url_, assetId_.GetFilenameId(), result, onProgress);
  }

 private:
  AssetBundles::IAssetBundleDownloader& downloader_;
  AssetIdentifier assetId_;
  std::string url_;
};

class DownloadRequestFactory final : public IDownloadRequestFactory {
 public:
  DownloadRequestFactory(AssetBundles::IAssetBundleDownloader& downloader,
                         const IAssetIdentifierUrlGetter& urls)
      : downloader_(downloader), urls_(urls) {}
  std::unique_ptr<IDownloadRequest> CreateRequest(const AssetIdentifier& assetId) override {
    // An unknown asset already throws here, in GetUrl, and not first in Download.
    return std::make_unique<DownloadRequest>(downloader_, assetId, urls_.GetUrl(assetId));
  }

 private:
  AssetBundles::IAssetBundleDownloader& downloader_;
  const IAssetIdentifierUrlGetter& urls_;
};

class ExistenceQuerier final : public IExistenceQuerier {
 public:
  ExistenceQuerier(const IAssetBundleUrlDatabase& database, ILocalBundles& localBundles)
      : database_(database), localBundles_(localBundles) {}
  bool DoesAssetBundleExist(const AssetIdentifier& assetId) const override {
    // Answers false for an unknown asset, where GetEntry would throw; ask this first when the
    // asset may be missing.
    return database_.IdExists(assetId);
  }
  bool IsAssetBundleCached(const AssetIdentifier& assetId) const override {
    const AssetBundleDatabaseEntry& entry = database_.GetEntry(assetId);
    return localBundles_.IsBundleLocal(entry) || engine::bundles::isCached(entry.Filename);
  }

 private:
  const IAssetBundleUrlDatabase& database_;
  ILocalBundles& localBundles_;
};

class SynchronousAssetBundleLoader final : public ISynchronousAssetBundleLoader {
 public:
  SynchronousAssetBundleLoader(const IUrlGetter& local, const IUrlGetter& cloud,
                               AssetBundles::IAssetBundleDownloader& downloader,
                               const IAssetBundleUrlDatabase& database, const IAssetBundleFileLoader& files,
                               ILocalBundles& localBundles)
      : local_(local),
        cloud_(cloud),
        downloader_(downloader),
        database_(database),
        files_(files),
        localBundles_(localBundles) {}
  // Tells whether Load can do without a download: a local bundle is ready at once, any other has
  // to be in the cache under its cloud address. Throws for an unknown asset.
  bool IsReadyToLoad(const AssetIdentifier& assetId) const override {
    const AssetBundleDatabaseEntry& entry = database_.GetEntry(assetId);
    return localBundles_.IsBundleLocal(entry) ||
           downloader_.IsAssetBundleCached(cloud_.GetUrl(entry.Filename));
  }
  std::shared_ptr<engine::Bundle> Load(const AssetIdentifier& assetId) override {
    const AssetBundleDatabaseEntry& entry = database_.GetEntry(assetId);
    // Local files go past the downloader, so its reports to analytics don't cover them.
    if (localBundles_.IsBundleLocal(entry)) return files_.LoadFromFile(local_.GetUrl(entry.Filename));
    // Just the bundle is passed on: after a failure, such as an uncached address, the caller gets
    // null and the error text is dropped.
    return downloader_.LoadAssetBundle(cloud_.GetUrl(entry.Filename)).assetBundle;
  }

 private:
  const IUrlGetter &local_, &cloud_;
  AssetBundles::IAssetBundleDownloader& downloader_;
  const IAssetBundleUrlDatabase& database_;
  const IAssetBundleFileLoader& files_;
  ILocalBundles& localBundles_;
};

}  // namespace
}  // namespace RunTime

// Both pointers are dereferenced without a check, so neither may be null. The downloader is kept
// by reference and has to outlive the system.
AutomaticAssetBundlesSystem AutomaticAssetBundlesSystemBuilder::Build(
    AssetBundles::IAssetBundleDownloader* downloader, AutomaticAssetBundlesParameters* parameters) {
  using namespace RunTime;
  // Members are built in the order of their declaration, and each one stands after those it is
  // given. Keep to that when adding or moving one.
  struct Parts {
    Parts(AssetBundles::IAssetBundleDownloader& downloader, const AutomaticAssetBundlesParameters& parameters,
          const IAssetBundleUrlDatabase& packaged)
        : cloudUrls(parameters.Host, parameters.GameName),
          registry(packaged),
          requests(downloader, urls),
          loader(files, cloudUrls, downloader, registry, fileLoader, localBundles) {}
    Runtime::CloudUrlGetter cloudUrls;
    LocalUrlGetter localUrls;
    // The loader gets this as its local addresses, while the requests use localUrls through urls:
    // one opens a file by path, the other loads from an address.
    StreamingAssetsUrlGetter files;
    AssetBundleFileLoader fileLoader;
    LocalBundles localBundles;
    UrlDatabaseRegistry registry;
    AssetIdentifierUrlGetter urls{registry, cloudUrls, localUrls, localBundles};
    DownloadRequestFactory requests;
    ExistenceQuerier querier{registry, localBundles};
    SynchronousAssetBundleLoader loader;
  };
  auto* packaged = engine::resources::load<AssetBundleUrlDatabase>("AutomaticAssetBundleUrlDatabase");
  if (!packaged) throw engine::Error("AssetBundleUrlDatabase could not be created");
  // Has to happen here, since the registry's own Initialize does nothing and RegisterDatabase
  // covers just the databases added later. Without it no packaged asset would be found.
  packaged->Initialize();
  // Built in place and shared, because the parts hold references to one another; a copied or moved
  // block would still refer to the old one.
  auto parts = std::make_shared<Parts>(*downloader, *parameters, *packaged);
  // The plain pointers lead into parts, which is handed over along with them to keep them valid.
  return {parts, &parts->requests, &parts->querier, &parts->loader, &parts->registry, &parts->urls};
}

}  // namespace AutomaticAssetBundles
}  // namespace QuellarModules
