#pragma once

#include <functional>
#include <memory>

#include "bundles/AssetBundleDownloader.h"
#include "bundles/AssetIdentifier.h"

// How a module gets a package of assets, wherever that lies.
namespace QuellarModules::AutomaticAssetBundles::RunTime {

using AssetBundles::DownloadResult;

class IDownloadRequest {
 public:
  virtual ~IDownloadRequest() = default;
  // The request must live until the step has ended.
  virtual Step Download(EnumeratorResult<DownloadResult> result, std::function<void(float)> onProgress) = 0;
};

class IDownloadRequestFactory {
 public:
  virtual ~IDownloadRequestFactory() = default;
  // Throws for an asset that no database knows.
  virtual std::unique_ptr<IDownloadRequest> CreateRequest(const AssetIdentifier& assetId) = 0;
};

}  // namespace QuellarModules::AutomaticAssetBundles::RunTime
