#include "board/levels/LevelDatabase.h"

#include <fmt/format.h>

#include <charconv>

#include "engine/core/Environment.h"
#include "engine/storage/Codecs.h"

namespace BoardEngine {

TYPE(LevelAsset)
TYPE(LevelAssetInfoList)
TYPE(LevelDatabaseWithSources)

namespace {

// The bare document of a level is its asset.
engine::resources::Loaded loadLevel(const std::string& bytes, const std::string& file, const std::string& path) {
  auto level = std::make_shared<LevelAsset>();
  level->name = engine::resources::nameOf(path);
  level->levelDataJSON = bytes;
  level->contentHash = engine::codecs::md5(bytes);
  return engine::resources::loaded(level);
}
ASSET_LOADER(level, ".level.json", LevelAsset, loadLevel)

constexpr const char* embeddedBundle = "leveldatabase.assetbundle";

template <class T>
bool parseWhole(std::string_view text, T& number) {
  if (text.starts_with('+')) text.remove_prefix(1);
  auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
  return fault == std::errc() && end == text.data() + text.size();
}

const LevelDatabaseFromBundle* fromBundle(const ILevelDatabase* database) { return dynamic_cast<const LevelDatabaseFromBundle*>(database); }

}  // namespace

const std::shared_ptr<LevelData>& LevelAsset::LevelData() {
  if (std::exchange(read_, true)) return levelDataObjects_;
  try {
    levelDataObjects_ = levelDataJSON.empty() ? std::make_shared<BoardEngine::LevelData>() : ReadLevelData(levelDataJSON);
    if (!levelDataObjects_) engine::logError(fmt::format("Level \"{}\" is no level document", name));
  } catch (const engine::Error& fault) {
    engine::logError(fmt::format("Level \"{}\" can't be read: {}", name, fault.what()));
  }
  return levelDataObjects_;
}

const LevelAssetInfo& LevelAssetInfoList::GetLevel(std::int32_t index) const {
  if (index < 0 || index >= Count()) throw engine::ArgumentError(fmt::format("There is no level {} in a list of {}", index, Count()));
  return levels[static_cast<std::size_t>(index)];
}

LevelDatabaseFromBundle::LevelDatabaseFromBundle(std::shared_ptr<ExternalAssets::AssetBundle> assetBundle)
    : assetBundle_(std::move(assetBundle)), levelList_(assetBundle_->bundle->load<LevelAssetInfoList>("LevelDatabase")) {
  if (!levelList_) throw engine::Error("The level bundle '" + assetBundle_->bundle->name() + "' has no list 'LevelDatabase'");
}
LevelAsset* LevelDatabaseFromBundle::LoadLevelAsset(std::int32_t index) {
  return assetBundle_->bundle->load<LevelAsset>(levelList_->GetLevel(index).levelAssetId);
}
LevelAsset* LevelDatabaseWithSources::LoadLevelAsset(std::int32_t index) {
  return index >= 0 && index < NumAvailable() ? levels[static_cast<std::size_t>(index)].get() : nullptr;
}

std::shared_ptr<ExternalAssets::AssetBundle> LevelBundleLoader::FindAndLoad() const {
  engine::logInfo("[LevelBundleLoader] - FindAndLoad()");
  if (auto found = normalAssetBundles_ ? normalAssetBundles_->GetAssetBundle("Main") : nullptr) {
    engine::logInfo("[LevelBundleLoader] - Found cached release level bundle from url:" + (found->info ? found->info->Url : std::string()));
    return found;
  }
  engine::logInfo("[LevelBundleLoader] - Loading embedded bundle");
  return LoadEmbeddedBundle();
}

std::shared_ptr<ExternalAssets::AssetBundle> LevelBundleLoader::LoadEmbeddedBundle() {
  std::string path = engine::resources::streamingFolder() + "/Levels/" + embeddedBundle;
  auto bundle = engine::Bundle::openFile(path);
  if (!bundle) throw engine::Error(fmt::format("Cant load level assetbundle '{}' in streaming assets at {}", embeddedBundle, path));
  return std::make_shared<ExternalAssets::AssetBundle>(ExternalAssets::AssetBundle{bundle, nullptr});
}

ILevelDatabase& RuntimeLevelDatabaseLocator::GetLevelDatabase() {
  if (!cachedLevelDatabase_) cachedLevelDatabase_ = std::make_unique<LevelDatabaseFromBundle>(levelBundleLoader_.FindAndLoad());
  return *cachedLevelDatabase_;
}
void RuntimeLevelDatabaseLocator::Reset() {
  if (auto database = std::exchange(cachedLevelDatabase_, nullptr)) database->AssetBundle()->bundle->unload(true);
}

namespace LevelDatabaseInfoHelper {

bool TryExtractAssetRevisionFromFilename(std::string_view filename, std::int32_t& revision) {
  for (std::size_t at = 0; at < filename.size();) {
    std::size_t end = std::min(filename.find('-', at), filename.size());
    std::string_view piece = filename.substr(at, end - at);
    if (piece.size() > 3 && parseWhole(piece, revision)) return true;
    at = end + 1;
  }
  revision = -1;
  return false;
}

bool TryExtractRevisionFromLevelDatabase(const ILevelDatabase* database, std::string_view systemBundleVersion, std::int32_t& revision) {
  if (auto* d = fromBundle(database); d && d->AssetBundle()->info) return TryExtractAssetRevisionFromFilename(d->AssetBundle()->info->Filename, revision);
  if (parseWhole(systemBundleVersion, revision)) return true;
  revision = -1;
  return false;
}

bool TryExtractNameFromLevelDatabase(const ILevelDatabase* database, std::string& name) {
  if (auto* d = fromBundle(database)) name = d->AssetBundle()->bundle->name();
  else if (auto* sources = dynamic_cast<const LevelDatabaseWithSources*>(database)) name = "EDITOR ASSET: " + sources->name;
  else return name.clear(), false;
  return true;
}

bool TryExtractBundleFileNameFromLevelDatabase(const ILevelDatabase* database, std::string& bundleFileName) {
  auto* d = fromBundle(database);
  bool known = d && d->AssetBundle()->info;
  bundleFileName = known ? d->AssetBundle()->info->Filename : std::string();
  return known;
}

}  // namespace LevelDatabaseInfoHelper
}  // namespace BoardEngine
