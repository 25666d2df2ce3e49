#pragma once

#include <memory>
#include <string>
#include <vector>

#include "board/engine/LevelData.h"
#include "engine/resources/Bundle.h"

namespace ExternalAssets {

struct AssetBundleInfo {
  std::string Filename, Url;
};
// A bundle with what is known of its download; no info for one that came with the game.
struct AssetBundle {
  std::shared_ptr<engine::Bundle> bundle;
  std::shared_ptr<const AssetBundleInfo> info;
};

}  // namespace ExternalAssets

namespace QuellarModules::ExternalAssets {

class INormalAssetBundles {
 public:
  virtual ~INormalAssetBundles() = default;
  virtual std::shared_ptr<::ExternalAssets::AssetBundle> GetAssetBundle(const std::string& assetBundleId) = 0;  // null when not downloaded
};

}  // namespace QuellarModules::ExternalAssets

namespace BoardEngine {

// One packaged level; its document is read when it is first asked for. An empty text gives an empty document, one
// that can't be read none.
class LevelAsset {
 public:
  const std::string& Name() const { return name; }
  const std::string& ContentHash() const { return contentHash; }
  const std::shared_ptr<BoardEngine::LevelData>& LevelData();
  void fields(engine::Fields& f) {
    f("levelDataJSON", levelDataJSON), f("contentHash", contentHash), f("needSerialization", needSerialization);
  }

  std::string name, levelDataJSON, contentHash;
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
  explicit LevelDatabaseFromBundle(std::shared_ptr<ExternalAssets::AssetBundle> assetBundle);
  std::int32_t NumAvailable() const override { return levelList_->Count(); }
  std::int32_t LoopingIndex() const override { return levelList_->loopingIndex; }
  LevelAsset* LoadLevelAsset(std::int32_t index) override;
  const std::shared_ptr<ExternalAssets::AssetBundle>& AssetBundle() const { return assetBundle_; }

 private:
  std::shared_ptr<ExternalAssets::AssetBundle> assetBundle_;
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
  explicit LevelBundleLoader(QuellarModules::ExternalAssets::INormalAssetBundles* normalAssetBundles) : normalAssetBundles_(normalAssetBundles) {}
  std::shared_ptr<ExternalAssets::AssetBundle> FindAndLoad() const;
  static std::shared_ptr<ExternalAssets::AssetBundle> LoadEmbeddedBundle();  // throws when it is missing

 private:
  QuellarModules::ExternalAssets::INormalAssetBundles* normalAssetBundles_;
};

class RuntimeLevelDatabaseLocator final : public ILevelDatabaseLocator {
 public:
  explicit RuntimeLevelDatabaseLocator(LevelBundleLoader levelBundleLoader) : levelBundleLoader_(levelBundleLoader) {}
  ILevelDatabase& GetLevelDatabase() override;
  void Reset() override;

 private:
  LevelBundleLoader levelBundleLoader_;
  std::unique_ptr<LevelDatabaseFromBundle> cachedLevelDatabase_;
};

// What a level database calls itself.
namespace LevelDatabaseInfoHelper {
bool TryExtractAssetRevisionFromFilename(std::string_view filename, std::int32_t& revision);
bool TryExtractRevisionFromLevelDatabase(const ILevelDatabase* database, std::string_view systemBundleVersion, std::int32_t& revision);
bool TryExtractNameFromLevelDatabase(const ILevelDatabase* database, std::string& name);
bool TryExtractBundleFileNameFromLevelDatabase(const ILevelDatabase* database, std::string& bundleFileName);
}  // namespace LevelDatabaseInfoHelper

}  // namespace BoardEngine
