#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/resources/Bundle.h"
#include "foundation/fibers/Step.h"

// How a module gets a package of assets, wherever that lies.
namespace QuellarModules::AutomaticAssetBundles::RunTime {

struct AssetIdentifier {
  std::string Id;
  std::vector<std::string> Tags;
};

struct DownloadResult {
  std::shared_ptr<engine::Bundle> assetBundle;  // none after a failure
  std::string error;
  bool Success() const { return error.empty() && assetBundle; }
};

class IDownloadRequest {
 public:
  virtual ~IDownloadRequest() = default;
  // The request must live until the step has ended.
  virtual Step Download(EnumeratorResult<DownloadResult> result, std::function<void(float)> onProgress) = 0;
};

class IDownloadRequestFactory {
 public:
  virtual ~IDownloadRequestFactory() = default;
  virtual std::unique_ptr<IDownloadRequest> CreateRequest(const AssetIdentifier& assetId) = 0;
};

}  // namespace QuellarModules::AutomaticAssetBundles::RunTime
