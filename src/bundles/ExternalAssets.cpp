/*
 * Finds a bundle for an asset, first among downloaded ones and then among those shipped with the
 * game, and keeps registered bundles up to date. A locator asks its group's client which bundle
 * holds the asset. A new list of offers makes NormalAssetBundles forget withdrawn bundles and
 * queue a download step for each registered bundle on offer. A finished download is noted in the
 * remembered list, which lets the previous version serve while a newer one is still on its way.
 */
#include "bundles/ExternalAssets.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/resources/Resources.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberCtrl.h"

namespace QuellarModules::ExternalAssets {

BUILDER(ExternalAssetsSystemBuilder)

std::optional<AssetBundles::AssetBundleInfo> RememberedAssetBundles::GetAssetBundleInfo(
    const std::string& id) const {
  const auto found = state_.RememberedAssetBundles.find(id);
  if (found == state_.RememberedAssetBundles.end()) return {};
  return found->second;
}
void RememberedAssetBundles::StoreAssetBundleInfo(const std::string& id, const AssetBundleInfo& info) {
  state_.RememberedAssetBundles[id] = info;
  storage_->Save(state_);
}
void RememberedAssetBundles::ClearAssetBundleInfo(const std::string& id) {
  // An unknown id changes nothing, but the state is written all the same.
  state_.RememberedAssetBundles.erase(id);
  storage_->Save(state_);
}
std::vector<std::string> RememberedAssetBundles::GetRememberedAssetBundleIds() const {
  std::vector<std::string> ids;
  for (const auto& [id, info] : state_.RememberedAssetBundles) ids.push_back(id);
  return ids;
}
void RememberedAssetBundles::ClearAll() {
  state_.RememberedAssetBundles.clear();
  storage_->Save(state_);
}

void FiberCtrlWrapper::Run(Step step, bool stepOneTime) {
  FiberCtrl::Pool().Run(std::move(step), stepOneTime);
}

NormalAssetBundles::NormalAssetBundles(IAvailableAssetBundleHandler& available,
                                       IAssetBundleDownloader& downloader,
                                       IRememberedAssetBundles& remembered, IFiberPool& fiberPool)
    : available_(available), downloader_(downloader), remembered_(remembered), fiberPool_(fiberPool) {
  updated_ = available_.AvailableAssetBundlesUpdated.add(
      [this](const AssetBundleInfos& infos) { AvailableAssetBundlesUpdated(infos); });
  // The list is empty after a change of the game's version until the service answers; what was
  // remembered under the earlier version is dropped with it.
  if (available_.AvailableAssetBundles().empty()) remembered_.ClearAll();
}

std::optional<AssetBundles::AssetBundleInfo> NormalAssetBundles::GetCachedAssetBundleInfo(
    const std::string& assetBundleId) {
  const AssetBundleInfos& offered = available_.AvailableAssetBundles();
  const auto found = offered.find(assetBundleId);
  if (found == offered.end()) return {};
  // The offered version wins once it is in the cache. If v2 is offered but only v1 is cached and
  // remembered, v1 is returned; if neither is cached, nothing is.
  if (downloader_.IsAssetBundleCached(found->second.Url)) return found->second;
  auto before = remembered_.GetAssetBundleInfo(assetBundleId);
  if (before && !downloader_.IsAssetBundleCached(before->Url)) before.reset();
  return before;
}

std::shared_ptr<IAssetBundle> NormalAssetBundles::GetAssetBundle(const std::string& assetBundleId) {
  const auto info = GetCachedAssetBundleInfo(assetBundleId);
  if (!info) return nullptr;
  return std::make_shared<AssetBundle>(downloader_.LoadAssetBundleFromCache(info->Url, assetBundleId), info);
}

void NormalAssetBundles::AvailableAssetBundlesUpdated(const AssetBundleInfos& infos) {
  std::vector<Step> downloads;
  // Starts as everything remembered and loses each id still on offer. With a and b remembered and
  // b and c offered, only a is left to be cleared.
  std::vector<std::string> gone = remembered_.GetRememberedAssetBundleIds();
  for (const auto& [id, info] : infos) {
    std::erase(gone, id);
    const auto handler = registeredBundleHandlers_.find(id);
    if (handler != registeredBundleHandlers_.end())
      downloads.push_back(DownloadIntoCache(info, id, handler->second));
  }
  for (const std::string& id : gone) {
    remembered_.ClearAssetBundleInfo(id);
    if (const auto handler = registeredBundleHandlers_.find(id); handler != registeredBundleHandlers_.end())
      handler->second(id);
  }
  // Handed over last, after the withdrawn bundles are cleared, so no step run by the pool changes
  // the remembered list in the middle of that loop.
  for (Step& download : downloads) fiberPool_.Run(std::move(download), false);
}

Step NormalAssetBundles::DownloadIntoCache(AssetBundles::AssetBundleInfo info, std::string id,
                                           BundleReady onBundleReady) {
  if (downloader_.IsAssetBundleCached(info.Url)) {
    const auto before = remembered_.GetAssetBundleInfo(id);
    // Nothing has changed since the entry was stored, so the handler is not called. A cached
    // address that differs from the remembered one is stored and announced without a download.
    if (before && before->Url == info.Url) co_return;
    remembered_.StoreAssetBundleInfo(id, info);
    onBundleReady(id);
    co_return;
  }
  // A second check can come while the address is still downloading; insert then adds nothing and
  // this step ends.
  if (!downloadingUrls_.insert(info.Url).second) co_return;
  // Set up right after the insert, so that the address is freed after a failed download too and a
  // later check can try it again.
  co_yield Fiber::OnExit{[this, url = info.Url] { downloadingUrls_.erase(url); }};
  EnumeratorResult<bool> success;
  co_yield downloader_.DownloadAssetBundleIntoCache(info.Url, id, success);
  if (!success) co_return;
  // Stored before the call, so a handler that asks for the bundle at once already finds the new
  // entry.
  remembered_.StoreAssetBundleInfo(id, info);
  onBundleReady(id);
}

std::shared_ptr<IAssetBundle> EmbeddedAssetBundles::GetAssetBundle(const std::string& groupId,
                                                                   const std::string& bundleId) const {
  // Group g and bundle b give ExternalAssets_g_b.assetbundle in the streaming folder.
  auto bundle = engine::Bundle::openFile(fmt::format(
      "{}/ExternalAssets_{}_{}.assetbundle", engine::resources::streamingFolder(), groupId, bundleId));
  return bundle ? std::make_shared<AssetBundle>(std::move(bundle)) : nullptr;
}

const IAssetGroupClient& AssetGroupClientRegistry::Get(const std::string& groupId) {
  // Filled on the first request, not in a constructor. A type that yields no object is skipped,
  // and of two clients with the same group id the later one stays.
  if (!clients_) {
    clients_.emplace();
    for (const engine::TypeEntry* type : engine::types::derivedFrom<IAssetGroupClient>())
      if (auto client = engine::types::create<IAssetGroupClient>(*type))
        (*clients_)[client->GroupId()] = client;
  }
  const auto found = clients_->find(groupId);
  if (found == clients_->end())
    throw engine::MissingKeyError("There is no client for the asset group " + groupId);
  return *found->second;
}

std::shared_ptr<IAssetBundle> AssetLocatorForRuntime::GetAssetBundle(const std::string& assetIdentifier) {
  const std::string bundleId = client_.GetAssetBundleIdFromAssetId(assetIdentifier);
  // A downloaded bundle takes precedence, so content can be renewed while the embedded copy stays
  // as it is.
  auto bundle = normal_.GetAssetBundle(bundleId);
  return bundle ? bundle : embedded_.GetAssetBundle(client_.GroupId(), bundleId);
}

namespace {
AssetLocatorFactory::EditorFactory editorFactory;
}

void AssetLocatorFactory::SetEditorFactoryFunction(EditorFactory function) {
  editorFactory = std::move(function);
}

std::unique_ptr<IAssetLocator> AssetLocatorFactory::CreateLocatorForAssetGroup(const std::string& groupId) {
  // Asked anew for each locator, so a function set later affects only locators created after that.
  if (editorFactory)
    if (auto locator = editorFactory(groupId)) return locator;
  return std::make_unique<AssetLocatorForRuntime>(clients_.Get(groupId), normal_, embedded_);
}

ExternalAssetsSystem ExternalAssetsSystemBuilder::Build(IAvailableAssetBundleHandler* available,
                                                        IAssetBundleDownloader* downloader) {
  struct Parts {
    Parts(IAvailableAssetBundleHandler& available, IAssetBundleDownloader& downloader)
        : normal(available, downloader, remembered, pool) {}
    // Must stand before normal, whose constructor may already clear it.
    class RememberedAssetBundles remembered{
        std::make_shared<LocalStorageJSONObject<RememberedAssetBundlesState>>(
            std::make_shared<PlayerPrefsUnsignedString>("ManagedAssetBundles", "CachedAssetBundlesState"))};
    FiberCtrlWrapper pool;
    NormalAssetBundles normal;
    EmbeddedAssetBundles embedded;
    AssetGroupClientRegistry clients;
    AssetLocatorFactory locators{normal, embedded, clients};
  };
  auto parts = std::make_shared<Parts>(*available, *downloader);
  return {parts, &parts->locators, &parts->normal, &parts->remembered};
}

}  // namespace QuellarModules::ExternalAssets
