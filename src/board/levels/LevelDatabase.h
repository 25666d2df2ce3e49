#pragma once

#include <memory>
#include <string>
#include <vector>

#include "board/kernel/LevelData.h"
#include "foundation/assets/AssetBundles.h"

namespace BoardEngine {

using QuellarModules::ExternalAssets::IAssetBundle;
using QuellarModules::ExternalAssets::INormalAssetBundles;

// One packaged level; its document is read when it is first asked for. An empty text gives an empty document,
// one that can't be read none.
class LevelAsset {
 public:
  const std::string& Name() const { return name; }
  const std::string& ContentHash() const { return contentHash; }
  const std::shared_ptr<BoardEngine::LevelData>& LevelData();
  void fields(engine::Fields& f) {
    f("levelDataJSON", levelDataJSON), f("contentHash", contentHash),
        f("needSerialization", needSerialization);
  }

  std::string name, levelDataJSON, contentHash;
  std::string file;  // for messages
  bool needSerialization = false;

 private:
  std::shared_ptr<BoardEngine::LevelData> levelDataObjects_;
  bool read_ = false;
};

struct LevelAssetInfo {
  std::string levelAssetId;
  void fields(engine::Fields& f) { f("levelAssetId", levelAssetId); }
};
class LevelAssetInfoList {
 public:
  std::int32_t Count() const { return static_cast<std::int32_t>(levels.size()); }
  const LevelAssetInfo& GetLevel(std::int32_t index) const;  // throws outside the list
  void fields(engine::Fields& f) { f("levels", levels), f("loopingIndex", loopingIndex); }

  std::vector<LevelAssetInfo> levels;
  std::int32_t loopingIndex = 0;
};

// The main levels in playing order.
class ILevelDatabase {
 public:
  virtual ~ILevelDatabase() = default;
  virtual std::int32_t NumAvailable() const = 0;
  virtual std::int32_t LoopingIndex() const = 0;
  virtual LevelAsset* LoadLevelAsset(std::int32_t index) = 0;  // none when its asset is missing
};

class LevelDatabaseFromBundle final : public ILevelDatabase {
 public:
  explicit LevelDatabaseFromBundle(std::shared_ptr<IAssetBundle> assetBundle);
  std::int32_t NumAvailable() const override { return levelList_->Count(); }
  std::int32_t LoopingIndex() const override { return levelList_->loopingIndex; }
  LevelAsset* LoadLevelAsset(std::int32_t index) override;
  IAssetBundle& AssetBundle() const { return *assetBundle_; }

 private:
  std::shared_ptr<IAssetBundle> assetBundle_;
  const LevelAssetInfoList* levelList_;
};

// Levels that designers list directly.
class LevelDatabaseWithSources final : public ILevelDatabase {
 public:
  std::int32_t NumAvailable() const override { return static_cast<std::int32_t>(levels.size()); }
  std::int32_t LoopingIndex() const override { return loopingIndex; }
  LevelAsset* LoadLevelAsset(std::int32_t index) override;
  void fields(engine::Fields& f) { f("levels", levels), f("loopingIndex", loopingIndex); }

  std::string name;
  std::vector<engine::Asset<LevelAsset>> levels;
  std::int32_t loopingIndex = 0;
};

class ILevelDatabaseLocator {
 public:
  virtual ~ILevelDatabaseLocator() = default;
  virtual ILevelDatabase& GetLevelDatabase() = 0;  // loads it on first use
  virtual void Reset() = 0;
};

// The downloaded bundle if there is one, else the one that came with the game.
class LevelBundleLoader {
 public:
  explicit LevelBundleLoader(INormalAssetBundles* normalAssetBundles)
      : normalAssetBundles_(normalAssetBundles) {}
  std::shared_ptr<IAssetBundle> FindAndLoad() const;
  static std::shared_ptr<IAssetBundle> LoadEmbeddedBundle();  // throws when it is missing

 private:
  INormalAssetBundles* normalAssetBundles_;
};

class RuntimeLevelDatabaseLocator final : public ILevelDatabaseLocator {
 public:
  explicit RuntimeLevelDatabaseLocator(LevelBundleLoader levelBundleLoader)
      : levelBundleLoader_(levelBundleLoader) {}
  ILevelDatabase& GetLevelDatabase() override;
  void Reset() override;

 private:
  LevelBundleLoader levelBundleLoader_;
  std::unique_ptr<LevelDatabaseFromBundle> cachedLevelDatabase_;
};

// What a level database calls itself.
namespace LevelDatabaseInfoHelper {
bool TryExtractAssetRevisionFromFilename(std::string_view filename, std::int32_t& revision);
bool TryExtractRevisionFromLevelDatabase(const ILevelDatabase* database, std::string_view systemBundleVersion,
                                         std::int32_t& revision);
bool TryExtractNameFromLevelDatabase(const ILevelDatabase* database, std::string& name);
bool TryExtractBundleFileNameFromLevelDatabase(const ILevelDatabase* database, std::string& bundleFileName);
}  // namespace LevelDatabaseInfoHelper

// A recorded game that a release must still be able to play.
struct LevelSmokeTest {
  std::string LevelAssetName, LevelGUID, LevelHash, LevelRecording, TimeStamp;
  void fields(engine::Fields& f) {
    f("n", LevelAssetName), f("guid", LevelGUID), f("hash", LevelHash), f("rec", LevelRecording),
        f("timeStamp", TimeStamp);
  }
};
// Its asset keeps it as text.
class LevelSmokeTestAsset {
 public:
  LevelSmokeTest GetLevelSmokeTest() const;
  void SetLevelSmokeTest(const LevelSmokeTest& smokeTest);
  void fields(engine::Fields& f) { f("json", json); }
  std::string json;
};

}  // namespace BoardEngine

namespace DunmereGameBoard::LevelDatabases {

// What the module offers to others.
struct LevelDatabaseSystem {
  std::shared_ptr<BoardEngine::ILevelDatabaseLocator> LevelDatabaseLocator;
};

struct LevelDatabaseSystemBuilder {
  // Lets a tool bring levels of its own; with none as its locator the game's stay.
  class ICustomProvider {
   public:
    virtual ~ICustomProvider() = default;
    virtual std::shared_ptr<BoardEngine::ILevelDatabaseLocator> GetLocator() = 0;
  };
  static void InstallCustomProvider(ICustomProvider* provider);
  static LevelDatabaseSystem Build(
      BoardEngine::INormalAssetBundles* normalAssetBundles);  // loads nothing yet
};

}  // namespace DunmereGameBoard::LevelDatabases
