/*
 * Makes three calls on a game without downloads fail loudly with engine::NotImplementedError; only
 * GetAssetBundle, defined in the header, gives an answer, which is null.
 */
#include "foundation/assets/AssetBundles.h"

#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"

namespace Client::Mocks {

SERVICE(NormalAssetBundlesMock)

namespace {
// As it is [[noreturn]], GetCachedAssetBundleInfo needs no return statement.
[[noreturn]] void refuse() {
  throw engine::NotImplementedError("The method or operation is not implemented.");
}
}  // namespace

std::optional<QuellarModules::AssetBundles::AssetBundleInfo> NormalAssetBundlesMock::GetCachedAssetBundleInfo(
    const std::string&) {
  refuse();
}
void NormalAssetBundlesMock::RegisterForAutomaticDownload(const std::string&,
                                                          std::function<void(const std::string&)>) {
  refuse();
}
void NormalAssetBundlesMock::CheckForDownloads() {
  refuse();
}

}  // namespace Client::Mocks
