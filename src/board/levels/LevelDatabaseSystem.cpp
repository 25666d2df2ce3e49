#include "board/levels/LevelDatabase.h"
#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"

namespace Client::Mocks {

// Until levels can be downloaded: there never is a bundle but the one that came with the game.
class NormalAssetBundlesMock final : public QuellarModules::ExternalAssets::INormalAssetBundles {
 public:
  std::shared_ptr<::ExternalAssets::AssetBundle> GetAssetBundle(const std::string&) override {
    return nullptr;
  }
};
SERVICE(NormalAssetBundlesMock)

}  // namespace Client::Mocks

namespace DunmereGameBoard::LevelDatabases {

struct LevelDatabaseSystem {
  std::unique_ptr<BoardEngine::ILevelDatabaseLocator> LevelDatabaseLocator;
};

struct LevelDatabaseSystemBuilder {
  static LevelDatabaseSystem Build(QuellarModules::ExternalAssets::INormalAssetBundles* normalAssetBundles) {
    return {std::make_unique<BoardEngine::RuntimeLevelDatabaseLocator>(
        BoardEngine::LevelBundleLoader(normalAssetBundles))};
  }
};
BUILDER(LevelDatabaseSystemBuilder)

}  // namespace DunmereGameBoard::LevelDatabases
