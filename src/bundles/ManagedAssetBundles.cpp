/*
 * Keeps asset bundles loaded by name for registered handlers and tells each handler about its
 * state changes. Registering, a forced reload or an update of the available list starts
 * LoadManagedAssetBundles, which compares the offered URLs with the loaded ones and queues the
 * names that differ. One fiber at a time empties that queue: it unloads the old bundle, downloads
 * the new one and hands it to the registrations of the name. Handlers are called in the middle of
 * these steps and may register or unregister there, so the loops work on copies of the lists.
 */
#include "bundles/ManagedAssetBundles.h"

#include <fmt/format.h>

#include <algorithm>
#include <ranges>

#include "bundles/AssetBundleDownloader.h"
#include "bundles/AvailableAssetBundles.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::ManagedAssetBundles {

BUILDER(ManagedAssetBundleSystemBuilder)

namespace {

constexpr QuellarLogging::LogCategory logCategory{"ManagedAssetBundles"};

// The lookup result is dereferenced unchecked, so a State value needs its entry in the table that
// enumNames returns.
const std::string& nameOf(ManagedAssetbundle::State state) {
  return *enumNames(state)->find(static_cast<std::int64_t>(state));
}

}  // namespace

// --- one registration -----------------------------------------------------------------------------------

void ManagedAssetbundle::SetState(State state) {
  // Setting the current state again is silent: no log line and no call to the handler.
  if (state == state_) return;
  engine::logInfo(
      fmt::format("[ManagedAssetBundle] ({}) State Changed {}->{}", name_, nameOf(state_), nameOf(state)));
  // Stored before the handler is called, so that a handler which calls ConsumeChanges from
  // OnStateChanged already finds AWAITING_CONSUMPTION here.
  state_ = state;
  handler_.OnStateChanged(*this, state);
}

// In a state other than AWAITING_CONSUMPTION this only logs an error; the unload request is then
// dropped as well.
void ManagedAssetbundle::ConsumeChanges(bool unload) {
  if (state_ != State::AWAITING_CONSUMPTION)
    return engine::logError("Error Consuming Managed bundle was in state - " + nameOf(state_));
  engine::logInfo("MARKING CONSUMED");
  SetState(State::CONSUMED);
  if (unload) UnloadBundle();
}

void ManagedAssetbundle::UnloadBundle() {
  // Must come before the call to the manager, which counts the registrations in UNLOAD. With two
  // registrations, one in UNLOAD and one in CONSUMED, nothing is unloaded; once the second gets
  // here too, the bundle goes and both end in UNLOADED.
  SetState(State::UNLOAD);
  manager_.TryAndUnloadManagedAssetBundle(*this, false);
}

void ManagedAssetbundle::MarkUnavailable() {
  // The handler is told first, so during OnStateChanged it can still reach the old bundle and
  // info.
  SetState(State::UNAVAILABLE);
  bundle_.reset();
  info_.reset();
}

void ManagedAssetbundle::UpdateAssetBundle(std::shared_ptr<engine::Bundle> bundle, const Info& info) {
  // Bundle and info are in place before the state changes, because the handler may load assets
  // from within OnStateChanged.
  bundle_ = std::move(bundle);
  info_ = info;
  SetState(State::AWAITING_CONSUMPTION);
}

void ManagedAssetbundle::CleanupAfterUnload() {
  // Dropped before the handler hears of UNLOADED, so AssetBundle() is already null in that call.
  bundle_.reset();
  info_.reset();
  SetState(State::UNLOADED);
}

// --- all of them ----------------------------------------------------------------------------------------

ManagedAssetBundleManager::ManagedAssetBundleManager(PauseLoadingCheck pauseLoadingCheck,
                                                     AssetBundles::IAssetBundleDownloader& downloader,
                                                     AssetBundles::IAvailableAssetBundleHandler& available)
    : pauseLoadingCheck_(std::move(pauseLoadingCheck)), downloader_(downloader), available_(available) {
  // Each update of the available list starts another pass, so a bundle whose URL changed is loaded
  // again without any action by its handlers.
  updated_ = available_.AvailableAssetBundlesUpdated.add(
      [this](const auto&) { FiberCtrl::Pool().Run(LoadManagedAssetBundles()); });
}

ManagedAssetBundleManager::Registrations ManagedAssetBundleManager::RegistrationsOf(
    const std::string& name) const {
  // Uses find, as operator[] would add an empty entry for an unknown name. The returned copy also
  // keeps its registrations alive while a caller loops over them.
  const auto found = managedAssetBundles_.find(name);
  return found == managedAssetBundles_.end() ? Registrations() : found->second;
}

std::shared_ptr<ManagedAssetbundle> ManagedAssetBundleManager::RegisterManagedAssetBundleHandler(
    const std::string& assetBundleName, IManagedAssetBundleHandler& handler) {
  auto registration = std::make_shared<ManagedAssetbundle>(assetBundleName, handler, *this);
  // Added before the pass starts, so that the pass sees the name. Duplicates are not filtered: a
  // handler registered twice for one name gets two registrations.
  managedAssetBundles_[assetBundleName].push_back(registration);
  FiberCtrl::Pool().Run(LoadManagedAssetBundles());
  return registration;
}

void ManagedAssetBundleManager::UnregisterAssetBundleHandler(const std::string& assetBundleName,
                                                             IManagedAssetBundleHandler& handler) {
  // Walks a copy, since the real list shrinks in the loop. For a handler registered twice and
  // alone, the later registration is just erased, and the earlier one, now the last of its name,
  // unloads the bundle.
  for (const auto& registration : RegistrationsOf(assetBundleName) | std::views::reverse) {
    if (&registration->Handler() != &handler) continue;
    Registrations& all = managedAssetBundles_[assetBundleName];
    std::erase(all, registration);
    if (!all.empty()) continue;
    // The list is empty by now, so the manager's test that all registrations are in UNLOAD holds
    // trivially and the bundle is unloaded.
    registration->UnloadBundle();
    registration->MarkDisposed();
  }
}

void ManagedAssetBundleManager::FoceReloadAllManagedAssetBundles() {
  // Without recorded URLs every offered name counts as not loaded and is queued. The old bundles
  // stay in use until the queue reaches their names.
  loadedManagedAssetBundles_.clear();
  FiberCtrl::Pool().Run(LoadManagedAssetBundles());
}

void ManagedAssetBundleManager::TryAndUnloadManagedAssetBundle(ManagedAssetbundle& managedAssetbundle,
                                                               bool forceUnload) {
  const Registrations all = RegistrationsOf(managedAssetbundle.AssetBundleName());
  if (!forceUnload && !std::ranges::all_of(all, [](const auto& registration) {
        return registration->CurrentState() == ManagedAssetbundle::State::UNLOAD;
      }))
    return;
  // The bundle is null if nothing has been loaded yet; the registrations are still moved to
  // UNLOADED below.
  if (managedAssetbundle.AssetBundle()) managedAssetbundle.AssetBundle()->unload(false);
  for (const auto& registration : all) registration->CleanupAfterUnload();
}

Step ManagedAssetBundleManager::LoadManagedAssetBundles() {
  // The names are copied because the Mark calls below run handlers, which may change
  // managedAssetBundles_ during the loop.
  std::vector<std::string> names;
  for (const auto& [name, registrations] : managedAssetBundles_) names.push_back(name);
  for (const std::string& name : names) {
    const auto& offered = available_.AvailableAssetBundles();
    const auto entry = offered.find(name);
    if (entry == offered.end()) {
      for (const auto& registration : RegistrationsOf(name)) registration->MarkUnavailable();
      continue;
    }
    const std::string url = entry->second.Url;
    const auto loaded = loadedManagedAssetBundles_.find(name);
    // A name is skipped only if it was loaded from this very URL; a changed URL leads to a new
    // download.
    if (loaded != loadedManagedAssetBundles_.end() && loaded->second == url) continue;
    for (const auto& registration : RegistrationsOf(name)) registration->MarkAvailable();
    if (std::ranges::find(assetBundleLoadingQueue_, name) != assetBundleLoadingQueue_.end()) continue;
    const bool atOnce = engine::bundles::isCached(url);
    // Cached bundles go to the front. With A and B waiting, a cached C gives C, A, B, and a cached
    // D after it gives D, C, A, B.
    assetBundleLoadingQueue_.insert(
        atOnce ? assetBundleLoadingQueue_.begin() : assetBundleLoadingQueue_.end(), name);
  }
  co_yield ProcessAssetbundleQueue();
}

Step ManagedAssetBundleManager::ProcessAssetbundleQueue() {
  using QuellarLogging::Log;
  if (isLoadingBundlesInQueue_) {  // it takes what was added meanwhile, too
    while (isLoadingBundlesInQueue_) co_yield nullptr;
    co_return;
  }
  isLoadingBundlesInQueue_ = true;
  // The fibers waiting in the loop above end only once this flag is false again.
  co_yield Fiber::OnExit{[this] { isLoadingBundlesInQueue_ = false; }};
  Log::Info(logCategory, [&] {
    return fmt::format("[AssetBundleManager](ProcessAssetbundleQueue) {} in queue",
                       assetBundleLoadingQueue_.size());
  });
  // The pause check is asked twice per bundle: before a name is taken and again after its
  // download, so handlers get no new bundle during a pause.
  while (!assetBundleLoadingQueue_.empty()) {
    while (pauseLoadingCheck_.ShouldWait()) co_yield nullptr;
    const std::string name = std::move(assetBundleLoadingQueue_.front());
    assetBundleLoadingQueue_.erase(assetBundleLoadingQueue_.begin());
    // Looked up anew, since the list may have changed while the name was waiting.
    const auto entry = available_.AvailableAssetBundles().find(name);
    if (entry == available_.AvailableAssetBundles().end()) {
      Log::Error(logCategory, [&] {
        return "AssetBundleManager/ProcessAssetbundleQueue - asset bundle did not exist in available asset "
               "bundles - should never happen. assetBundleToLoad=" +
               name;
      });
      continue;
    }
    // A copy, because the list may be updated while the download is running.
    const AssetBundles::AssetBundleInfo info = entry->second;
    if (const Registrations all = RegistrationsOf(name); !all.empty()) {
      // The first registration stands for all of them, and force skips the test of their states.
      // On a first load they thus go from AVAILABLE through UNLOADED to LOADING.
      TryAndUnloadManagedAssetBundle(*all.front(), true);
      for (const auto& registration : all) registration->MarkLoading();
    }
    EnumeratorResult<AssetBundles::DownloadResult> result;
    co_yield downloader_.DownloadAssetBundle(info.Url, result, nullptr);
    // A failure ends the work on this name for now. Its URL isn't recorded, so a later pass can
    // queue it again.
    if (!result.value().Success()) {
      Log::Info(logCategory, [&] {
        return "AssetBundleManager/LoadAssetBundles - failed to load asset bundle - AssetBundle=" +
               result.value().error;
      });
      continue;
    }
    while (pauseLoadingCheck_.ShouldWait()) co_yield nullptr;
    Log::Info(logCategory, [&] {
      return fmt::format(
          "AssetBundleManager/LoadAssetBundles - asset bundle loaded - AssetBundle= {}, URL={}", name,
          info.Url);
    });
    // Recorded before the handlers run, so a pass started by one of them doesn't queue the same
    // URL again.
    loadedManagedAssetBundles_[name] = info.Url;
    if (!managedAssetBundles_.contains(name)) engine::logWarning("Unmanaged Asset bundle loaded " + name);
    // The registrations are fetched again, so those added during the download get the bundle too
    // and those removed are left out.
    for (const auto& registration : RegistrationsOf(name) | std::views::reverse) {
      registration->UpdateAssetBundle(result.value().assetBundle, info);
      ManagedAssetBundleIsUpdated(*registration);
    }
  }
}

// All three pointers are dereferenced and must not be null. The pause check is copied, while the
// downloader and the list are kept by reference and must outlive the manager.
ManagedAssetBundleSystem ManagedAssetBundleSystemBuilder::Build(
    ManagedAssetBundleManager::PauseLoadingCheck* pauseLoadingCheck,
    AssetBundles::IAssetBundleDownloader* downloader, AssetBundles::IAvailableAssetBundleHandler* available) {
  return {std::make_unique<ManagedAssetBundleManager>(*pauseLoadingCheck, *downloader, *available)};
}

}  // namespace QuellarModules::ManagedAssetBundles
