/*
 * Loads bundles through the engine and tells the reporter how the attempts went. The Step methods
 * are coroutines that hand over their outcome through an EnumeratorResult, whose copies share one
 * value. The two synchronous methods start such a coroutine in a Fiber of their own and step it to
 * its end, which blocks the caller.
 */
#include "bundles/AssetBundleDownloader.h"

#include <fmt/format.h>

#include "bundles/AssetBundleAnalytics.h"
#include "engine/core/Errors.h"

namespace QuellarModules::AssetBundles {

namespace {
constexpr const char* downloadFailed = "Failed to download asset bundle. Url: {}. Error: {}";
}

bool AssetBundleDownloader::IsAssetBundleCached(const std::string& url) const {
  // An empty URL counts as not cached, without asking the engine.
  return !url.empty() && engine::bundles::isCached(url);
}

// The strings are taken by value because the coroutine still uses them after it was suspended,
// when the caller's own may be gone.
Step AssetBundleDownloader::DownloadAssetBundle(std::string url, std::string id,
                                                EnumeratorResult<DownloadResult> result,
                                                std::function<void(float)> onProgress) {
  // Read before the load starts, since the load itself may fill the cache. It keeps start and
  // completion paired: a cached bundle reports neither, an uncached one both if it succeeds.
  const bool wasCached = IsAssetBundleCached(url);
  if (!wasCached) reporter_.ReportAssetBundleDownloadStarted(url, id);
  const auto download = engine::bundles::load(url);
  // Polls instead of yielding the download itself, so that progress can be told at every step.
  while (!download->done()) {
    if (onProgress) onProgress(download->progress());
    co_yield nullptr;
  }
  // The loop can end without having told 1, so it is told here, after a failure as well.
  if (onProgress) onProgress(1);
  if (const std::string error = download->error(); !error.empty()) {
    reporter_.ReportAssetBundleDownloadFailed(url, id, error);
    result.set({nullptr, fmt::format(downloadFailed, url, error)});
  } else if (!download->bundle()) {
    reporter_.ReportAssetBundleDownloadFailed(url, id, "No asset bundle in result");
    result.set({nullptr, fmt::format("Failed to download asset bundle. Url: {}. AssetBundle is null!", url)});
    reporter_.ReportNullAssetBundle(url, id);
  } else {
    if (!wasCached) reporter_.ReportAssetBundleDownloadCompleted(url, id, download->bytesDownloaded());
    result.set({download->bundle(), {}});
  }
}

DownloadResult AssetBundleDownloader::LoadAssetBundle(const std::string& url, const std::string& id) {
  // Refuses before anything is loaded: engine::bundles::load also serves the downloads, so an
  // uncached URL could be fetched while the caller is blocked.
  if (!IsAssetBundleCached(url)) {
    const std::string message =
        fmt::format("AssetBundle '{}' failed to load, because it was not cached.", url);
    reporter_.ReportAssetBundleLoadFromCacheFailed(url, id, message);
    return {nullptr, message};
  }
  EnumeratorResult<DownloadResult> result;
  Fiber fiber;
  fiber.Start(AsyncLoadAssetBundle(url, id, result));
  fiber.StepUntilTerminated();
  if (!result.value().Success())
    reporter_.ReportAssetBundleLoadFromCacheFailed(url, id, result.value().error);
  return result;
}

Step AssetBundleDownloader::AsyncLoadAssetBundle(std::string url, std::string id,
                                                 EnumeratorResult<DownloadResult> result) {
  while (!engine::bundles::ready()) co_yield nullptr;
  const auto download = engine::bundles::load(url);
  // Suspends until the download is done; its error and bundle are read after that.
  co_yield download;
  if (const std::string error = download->error(); !error.empty()) {
    result.set({nullptr, fmt::format(downloadFailed, url, error)});
  } else if (!download->bundle()) {
    result.set({nullptr, "Failed to download asset bundle. AssetBundle was null."});
    reporter_.ReportAssetBundleLoadFromCacheFailed(
        url, id, fmt::format("The download of '{}' held no asset bundle", url));
  } else {
    result.set({download->bundle(), {}});
  }
}

std::shared_ptr<engine::Bundle> AssetBundleDownloader::LoadAssetBundleFromCache(const std::string& url,
                                                                                const std::string& id) {
  EnumeratorResult<std::shared_ptr<engine::Bundle>> result;
  Fiber fiber;
  fiber.Start(LoadFromCache(url, id, result));
  fiber.StepUntilTerminated();
  return result;
}

// Throws an error after reporting it, where AsyncLoadAssetBundle puts it in the result. Without an
// error the bundle is passed on as it is, even when null.
Step AssetBundleDownloader::LoadFromCache(std::string url, std::string id,
                                          EnumeratorResult<std::shared_ptr<engine::Bundle>> result) {
  const auto request = engine::bundles::load(url);
  co_yield request;
  if (const std::string error = request->error(); !error.empty()) {
    reporter_.ReportAssetBundleLoadFromCacheFailed(url, id, error);
    throw engine::Error("Error loading asset bundle from cache. " + error);
  }
  result.set(request->bundle());
}

Step AssetBundleDownloader::DownloadAssetBundleIntoCache(std::string url, std::string id,
                                                         EnumeratorResult<bool> success) {
  reporter_.ReportAssetBundleDownloadStarted(url, id);
  const auto request = engine::bundles::load(url);
  co_yield request;
  const std::string error = request->error();
  // Success means that there was no error; the bundle itself isn't looked at.
  success.set(error.empty());
  if (error.empty())
    reporter_.ReportAssetBundleDownloadCompleted(url, id, request->bytesDownloaded());
  else
    reporter_.ReportAssetBundleDownloadFailed(url, id, error);
}

}  // namespace QuellarModules::AssetBundles
