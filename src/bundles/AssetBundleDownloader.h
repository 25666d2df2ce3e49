/*
 * Offers bundles by URL in three ways: as a coroutine that tells its progress, synchronously from
 * the cache, or into the cache without opening them. Depending on the method, a failure comes back
 * as an error text in a DownloadResult, as a thrown error or as false. The reporter is held by
 * reference and has to outlive the downloader, just as the downloader has to outlive its running
 * coroutines.
 */
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/resources/BundleCache.h"
#include "foundation/fibers/Fiber.h"

// The one place where the game downloads bundles, and opens downloaded ones.
namespace QuellarModules::AssetBundles {

// A declaration is enough, as this header uses the type just by reference.
class IAnalyticsReporter;

struct DownloadResult {
  std::shared_ptr<engine::Bundle> assetBundle;  // none after a failure
  std::string error;
  // Needs both: a default-made result has no error but no bundle either, and so isn't a success.
  bool Success() const { return error.empty() && assetBundle; }
};

// `id` is what analytics call the bundle; empty: it is looked up. `onProgress` (0 to 1) may be missing.
class IAssetBundleDownloader {
 public:
  virtual ~IAssetBundleDownloader() = default;
  virtual bool IsAssetBundleCached(const std::string& url) const = 0;
  virtual Step DownloadAssetBundle(std::string url, std::string id, EnumeratorResult<DownloadResult> result,
                                   std::function<void(float)> onProgress) = 0;
  // Passes on an empty id. A class that overrides the other overload hides this one, hence the
  // using line in AssetBundleDownloader.
  Step DownloadAssetBundle(std::string url, EnumeratorResult<DownloadResult> result,
                           std::function<void(float)> onProgress) {
    return DownloadAssetBundle(std::move(url), {}, std::move(result), std::move(onProgress));
  }
  // At once, only what is cached.
  virtual DownloadResult LoadAssetBundle(const std::string& url, const std::string& id = {}) = 0;
  // The same, but a failure is thrown.
  virtual std::shared_ptr<engine::Bundle> LoadAssetBundleFromCache(const std::string& url,
                                                                   const std::string& id) = 0;
  // Opens nothing.
  virtual Step DownloadAssetBundleIntoCache(std::string url, std::string id,
                                            EnumeratorResult<bool> success) = 0;
};

class AssetBundleDownloader final : public IAssetBundleDownloader {
 public:
  explicit AssetBundleDownloader(IAnalyticsReporter& reporter) : reporter_(reporter) {}
  using IAssetBundleDownloader::DownloadAssetBundle;
  bool IsAssetBundleCached(const std::string& url) const override;
  Step DownloadAssetBundle(std::string url, std::string id, EnumeratorResult<DownloadResult> result,
                           std::function<void(float)> onProgress) override;
  DownloadResult LoadAssetBundle(const std::string& url, const std::string& id) override;
  std::shared_ptr<engine::Bundle> LoadAssetBundleFromCache(const std::string& url,
                                                           const std::string& id) override;
  Step DownloadAssetBundleIntoCache(std::string url, std::string id, EnumeratorResult<bool> success) override;

 private:
  // The body of LoadAssetBundle, which has checked the cache by then; this method doesn't check it
  // again.
  Step AsyncLoadAssetBundle(std::string url, std::string id, EnumeratorResult<DownloadResult> result);
  Step LoadFromCache(std::string url, std::string id,
                     EnumeratorResult<std::shared_ptr<engine::Bundle>> result);

  IAnalyticsReporter& reporter_;
};

}  // namespace QuellarModules::AssetBundles
