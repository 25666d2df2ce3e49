/*
 * Declares the route from an asset identifier to a loaded asset: a factory makes a locator for a
 * group, the group's client names the bundle, and the downloaded and embedded sources are asked
 * for it in turn. Bundles with a registered handler are renewed in the background as the list of
 * offers changes, and the remembered entries persist across runs of the game. The parts refer to
 * one another by plain reference, so the system's owning pointer must be held as long as a locator
 * is in use.
 */
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "bundles/AssetBundleAnalytics.h"
#include "bundles/AvailableAssetBundles.h"
#include "foundation/assets/AssetBundles.h"
#include "foundation/logging/Logger.h"

// Assets from the bundles that the service offers, or from those that came with the game.
namespace QuellarModules::ExternalAssets {

using AssetBundles::AssetBundleInfos;
using AssetBundles::IAssetBundleDownloader;
using AssetBundles::IAvailableAssetBundleHandler;

inline constexpr QuellarLogging::LogCategory LogCategory{"ExternalAssets"};

// --- what was downloaded before -------------------------------------------------------------------------

struct RememberedAssetBundlesState {
  AssetBundleInfos RememberedAssetBundles;
  // The name in quotes is the key in the stored data; after a change to it, lists saved earlier
  // would no longer be found.
  void fields(Fields& f) { f("bundles", RememberedAssetBundles); }
};

// Which entry of the list each downloaded bundle came from: that version serves until the next one is here.
class IRememberedAssetBundles {
 public:
  using AssetBundleInfo = AssetBundles::AssetBundleInfo;
  virtual ~IRememberedAssetBundles() = default;
  virtual std::optional<AssetBundleInfo> GetAssetBundleInfo(const std::string& id) const = 0;
  virtual void StoreAssetBundleInfo(const std::string& id, const AssetBundleInfo& info) = 0;
  virtual void ClearAssetBundleInfo(const std::string& id) = 0;
  // Gives copies of the ids, so a caller can clear entries while it walks through the result.
  virtual std::vector<std::string> GetRememberedAssetBundleIds() const = 0;
  virtual void ClearAll() = 0;
};

// Works on a copy in memory, read once on construction; each change is followed by a save of the
// whole state.
class RememberedAssetBundles final : public IRememberedAssetBundles {
 public:
  using Storage = std::shared_ptr<ILocalStorageObject<RememberedAssetBundlesState>>;
  explicit RememberedAssetBundles(Storage storage) : storage_(std::move(storage)), state_(storage_->Load()) {}
  std::optional<AssetBundleInfo> GetAssetBundleInfo(const std::string& id) const override;
  void StoreAssetBundleInfo(const std::string& id, const AssetBundleInfo& info) override;
  void ClearAssetBundleInfo(const std::string& id) override;
  std::vector<std::string> GetRememberedAssetBundleIds() const override;
  void ClearAll() override;

 private:
  // Must be declared before state_, which is loaded through it.
  Storage storage_;
  RememberedAssetBundlesState state_;
};

// --- bundles --------------------------------------------------------------------------------------------

class IFiberPool {
 public:
  virtual ~IFiberPool() = default;
  virtual void Run(Step step, bool stepOneTime) = 0;
};
class FiberCtrlWrapper final : public IFiberPool {
 public:
  void Run(Step step, bool stepOneTime) override;
};

// The link between offers, cache and remembered entries. Lookups queue no download; only a new
// list or CheckForDownloads does.
class NormalAssetBundles final : public INormalAssetBundles {
 public:
  using BundleReady = std::function<void(const std::string&)>;
  NormalAssetBundles(IAvailableAssetBundleHandler& available, IAssetBundleDownloader& downloader,
                     IRememberedAssetBundles& remembered, IFiberPool& fiberPool);
  std::shared_ptr<IAssetBundle> GetAssetBundle(const std::string& assetBundleId) override;
  std::optional<AssetBundles::AssetBundleInfo> GetCachedAssetBundleInfo(
      const std::string& assetBundleId) override;
  // Only notes the handler, replacing one set earlier for the same id. If the current list already
  // offers the bundle, CheckForDownloads must follow to fetch it now; otherwise it waits for the
  // next list.
  void RegisterForAutomaticDownload(const std::string& assetBundleId, BundleReady onBundleReady) override {
    registeredBundleHandlers_[assetBundleId] = std::move(onBundleReady);
  }
  // Runs the same pass as a new list, including the clearing of withdrawn bundles. Bundles already
  // cached and remembered at the offered address are left alone.
  void CheckForDownloads() override { AvailableAssetBundlesUpdated(available_.AvailableAssetBundles()); }

 private:
  void AvailableAssetBundlesUpdated(const AssetBundleInfos& infos);
  // Takes its arguments by value because the coroutine can run on after the caller's list entry or
  // handler has been replaced.
  Step DownloadIntoCache(AssetBundles::AssetBundleInfo info, std::string id, BundleReady onBundleReady);

  IAvailableAssetBundleHandler& available_;
  IAssetBundleDownloader& downloader_;
  IRememberedAssetBundles& remembered_;
  IFiberPool& fiberPool_;
  // Keyed by address, not by id, so one file is not fetched twice at the same time.
  std::set<std::string> downloadingUrls_;
  // A handler is called with the bundle's id both when a version becomes ready and when a
  // remembered bundle is withdrawn, so it must ask again for what is there.
  std::map<std::string, BundleReady> registeredBundleHandlers_;
  // As the last member it is destroyed first, while the maps that the callback uses still exist.
  engine::ScopedToken updated_;
};

class IEmbeddedAssetBundles {
 public:
  virtual ~IEmbeddedAssetBundles() = default;
  virtual std::shared_ptr<IAssetBundle> GetAssetBundle(const std::string& groupId,
                                                       const std::string& bundleId) const = 0;
};
class EmbeddedAssetBundles final : public IEmbeddedAssetBundles {
 public:
  std::shared_ptr<IAssetBundle> GetAssetBundle(const std::string& groupId,
                                               const std::string& bundleId) const override;
};

// --- groups of assets -----------------------------------------------------------------------------------

// Tells which bundle holds each asset of one group. A TYPE line is all that it takes to be found.
class IAssetGroupClient {
 public:
  virtual ~IAssetGroupClient() = default;
  // Serves as the key in the registry and as part of the embedded file names, so it must be unique
  // among clients and stay the same.
  virtual std::string GroupId() const = 0;
  virtual std::int32_t CodeCompatibilityVersion() const = 0;
  virtual std::string GetAssetBundleIdFromAssetId(const std::string& assetName) const = 0;
};

class IAssetGroupClientRegistry {
 public:
  virtual ~IAssetGroupClientRegistry() = default;
  virtual const IAssetGroupClient& Get(const std::string& groupId) = 0;  // throws for a group without one
};
class AssetGroupClientRegistry final : public IAssetGroupClientRegistry {
 public:
  const IAssetGroupClient& Get(const std::string& groupId) override;

 private:
  // Empty until the first lookup. After that the clients stay in the map, which keeps the
  // references handed out valid.
  std::optional<std::map<std::string, std::shared_ptr<IAssetGroupClient>>> clients_;
};

// Carries the bundle beside the plain pointer, so that the holder keeps a share in the bundle the
// asset came from.
template <class T>
struct Asset {
  T* asset = nullptr;  // none when the bundle lacks it
  std::shared_ptr<IAssetBundle> sourceAssetBundle;
};

class IAssetLocator {
 public:
  virtual ~IAssetLocator() = default;
  // None when there is no bundle for it.
  template <class T>
  std::optional<Asset<T>> Get(const std::string& assetIdentifier) {
    std::shared_ptr<IAssetBundle> bundle = GetAssetBundle(assetIdentifier);
    if (!bundle) return {};
    // The same identifier picks the bundle and names the asset within it. A missing asset still
    // gives a filled result with a null pointer, so callers must test both levels.
    return Asset<T>{bundle->LoadAsset<T>(assetIdentifier), bundle};
  }
  virtual std::shared_ptr<IAssetBundle> GetAssetBundle(const std::string& assetIdentifier) = 0;
  virtual bool IsInSourceMode() const = 0;
  virtual void InvalidateLocalBundles() = 0;
};

class AssetLocatorForRuntime final : public IAssetLocator {
 public:
  AssetLocatorForRuntime(const IAssetGroupClient& client, INormalAssetBundles& normal,
                         const IEmbeddedAssetBundles& embedded)
      : client_(client), normal_(normal), embedded_(embedded) {}
  std::shared_ptr<IAssetBundle> GetAssetBundle(const std::string& assetIdentifier) override;
  bool IsInSourceMode() const override { return false; }
  // No bundle is kept between calls, so there is nothing to drop.
  void InvalidateLocalBundles() override {}

 private:
  const IAssetGroupClient& client_;
  INormalAssetBundles& normal_;
  const IEmbeddedAssetBundles& embedded_;
};

class IAssetLocatorFactory {
 public:
  virtual ~IAssetLocatorFactory() = default;
  virtual std::unique_ptr<IAssetLocator> CreateLocatorForAssetGroup(const std::string& groupId) = 0;
};

class AssetLocatorFactory final : public IAssetLocatorFactory {
 public:
  using EditorFactory = std::function<std::unique_ptr<IAssetLocator>(const std::string& groupId)>;
  AssetLocatorFactory(INormalAssetBundles& normal, const IEmbeddedAssetBundles& embedded,
                      IAssetGroupClientRegistry& clients)
      : normal_(normal), embedded_(embedded), clients_(clients) {}
  // Throws for a group without a client, unless the editor function supplies a locator first.
  std::unique_ptr<IAssetLocator> CreateLocatorForAssetGroup(const std::string& groupId) override;
  // Development tools bring locators of their own; one that gives none leaves the group to the game.
  static void SetEditorFactoryFunction(EditorFactory function);

 private:
  INormalAssetBundles& normal_;
  const IEmbeddedAssetBundles& embedded_;
  IAssetGroupClientRegistry& clients_;
};

// Tells of bundles under the ids that it is given.
class AnalyticsReporter final : public AssetBundles::IAnalyticsReporter {
 public:
  AnalyticsReporter(const AssetBundles::IEventFactory& events, IAnalytics& analytics)
      : events_(events), analytics_(analytics) {}
  void ReportAssetBundleDownloadCompleted(const std::string& url, const std::string& id,
                                          std::uint64_t bytesDownloaded) override {
    analytics_.LogEvent(events_.CreateAssetBundleDownloadCompletedEvent(url, id, bytesDownloaded));
  }
  void ReportAssetBundleDownloadStarted(const std::string& url, const std::string& id) override {
    analytics_.LogEvent(events_.CreateAssetBundleDownloadStartedEvent(url, id));
  }
  void ReportAssetBundleDownloadFailed(const std::string& url, const std::string& id,
                                       const std::string& error) override {
    analytics_.LogEvent(events_.CreateAssetBundleDownloadFailedEvent(url, id, error));
  }
  void ReportAssetBundleLoadFromCacheFailed(const std::string& url, const std::string& id,
                                            const std::string& message) override {
    analytics_.LogEvent(events_.CreateAssetBundleLoadFromCacheFailedEvent(url, id, message));
  }
  // The one report that logs no event; its arguments are unnamed because nothing reads them.
  void ReportNullAssetBundle(const std::string&, const std::string&) override {}

 private:
  const AssetBundles::IEventFactory& events_;
  IAnalytics& analytics_;
};

struct ExternalAssetsSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IAssetLocatorFactory* assetLocatorFactory;
  INormalAssetBundles* normalAssetBundles;
  IRememberedAssetBundles* RememberedAssetBundles;
};
struct ExternalAssetsSystemBuilder {
  // Both arguments must be non-null and outlive the returned parts, which keep references to them.
  static ExternalAssetsSystem Build(IAvailableAssetBundleHandler* available,
                                    IAssetBundleDownloader* downloader);
};

}  // namespace QuellarModules::ExternalAssets
