/*
 * Turns packaged level files into level assets and hands them out by index. On first use the
 * locator asks the bundle loader for a downloaded bundle, falls back to the embedded one, and
 * wraps it in a database that stays cached until Reset. The database looks up an asset id in its
 * list and fetches the asset, whose text is parsed only when its document is first asked for.
 * Helpers read names and revisions off a database, and the builder picks between a custom locator
 * and the game's own.
 */
#include "board/levels/LevelDatabase.h"

#include <fmt/format.h>

#include <charconv>

#include "board/levels/LevelMending.h"
#include "engine/core/Environment.h"
#include "engine/resources/Loaders.h"
#include "engine/storage/Codecs.h"
#include "engine/types/JsonText.h"
#include "foundation/composition/Producer.h"
#include "foundation/json/ForgivingJson.h"

namespace BoardEngine {

TYPE(LevelAsset)
TYPE(LevelAssetInfoList)
TYPE(LevelDatabaseWithSources)
TYPE(LevelSmokeTestAsset)

namespace {

// The bare document of a level is its asset.
engine::resources::Loaded loadLevel(const std::string& bytes, const std::string& file,
                                    const std::string& path) {
  // The text is only stored here, not parsed, so a broken document shows up when LevelData() is
  // first called. The hash covers the raw bytes: even an added space changes it.
  auto level = std::make_shared<LevelAsset>();
  level->name = engine::resources::nameOf(path);
  level->levelDataJSON = bytes;
  level->contentHash = engine::codecs::md5(bytes);
  level->file = engine::resources::asAuthored(file);
  return engine::resources::loaded(level);
}
ASSET_LOADER(level, ".level.json", LevelAsset, loadLevel)

constexpr const char* embeddedBundle = "leveldatabase.assetbundle";

// The whole text has to be the number: "+1234" gives 1234, while "1234a" fails though from_chars
// has already written 1234. Callers therefore set their own value on failure.
template <class T>
bool parseWhole(std::string_view text, T& number) {
  if (text.starts_with('+')) text.remove_prefix(1);
  auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
  return fault == std::errc() && end == text.data() + text.size();
}

const LevelDatabaseFromBundle* fromBundle(const ILevelDatabase* database) {
  return dynamic_cast<const LevelDatabaseFromBundle*>(database);
}
const QuellarModules::AssetBundles::AssetBundleInfo* infoOf(const ILevelDatabase* database) {
  auto* d = fromBundle(database);
  return d ? d->AssetBundle().AssetBundleInfo() : nullptr;
}

}  // namespace

// A fault costs what it stands in, not the level. Each is told in a line; of very many the first will do.
const std::shared_ptr<LevelData>& LevelAsset::LevelData() {
  // The flag is set before parsing, so a document that failed is neither parsed nor told again;
  // later calls return the same pointer, null included.
  if (std::exchange(read_, true)) return levelDataObjects_;
  const std::string source = file.empty() ? name : file;
  std::vector<std::string> faults;
  try {
    if (levelDataJSON.empty()) {
      levelDataObjects_ = std::make_shared<BoardEngine::LevelData>();
    } else {
      // This value is what the level is built from, while readJson below is called for its
      // exception alone. If it throws but something was decoded here, the level is still built
      // from that.
      engine::Value document = jsonDecode(levelDataJSON);
      try {
        engine::readJson(levelDataJSON, source);
      } catch (const engine::Error& fault) {  // tells line and column
        engine::logError(fault.what());
        if (document.isNull()) return levelDataObjects_;
      }
      levelDataObjects_ = JsonSerializer::HashtableToObject<BoardEngine::LevelData>(document, faults);
    }
  } catch (const engine::Error& fault) {
    faults.push_back(fault.what());
  }
  constexpr std::size_t mostTold = 10;
  for (std::size_t i = 0; i < std::min(faults.size(), mostTold); ++i)
    engine::logError(fmt::format("{}: {}", source, faults[i]));
  if (levelDataObjects_)
    DunmereGameBoard::SetSource(levelDataObjects_, source);
  else
    engine::logError(source + ": is no level document");
  return levelDataObjects_;
}

const LevelAssetInfo& LevelAssetInfoList::GetLevel(std::int32_t index) const {
  if (index < 0 || index >= Count())
    throw engine::ArgumentError(fmt::format("There is no level {} in a list of {}", index, Count()));
  return levels[static_cast<std::size_t>(index)];
}

// The list is fetched through the member, since the parameter has already been moved from;
// assetBundle_ must stay declared before levelList_. The bundle must not be null.
LevelDatabaseFromBundle::LevelDatabaseFromBundle(std::shared_ptr<IAssetBundle> assetBundle)
    : assetBundle_(std::move(assetBundle)),
      levelList_(assetBundle_->LoadAsset<LevelAssetInfoList>("LevelDatabase")) {
  if (!levelList_)
    throw engine::Error("The level bundle '" + assetBundle_->Bundle().name() +
                        "' has no list 'LevelDatabase'");
}
// An index outside the list throws, but a listed level without its asset is logged and comes back
// as null.
LevelAsset* LevelDatabaseFromBundle::LoadLevelAsset(std::int32_t index) {
  const std::string& id = levelList_->GetLevel(index).levelAssetId;
  auto* level = assetBundle_->LoadAsset<LevelAsset>(id);
  if (!level)
    engine::logError(engine::resources::asAuthored(
        fmt::format("{0}/LevelDatabase.asset.json: levels[{1}]: there is no {0}/{2}.level.json",
                    assetBundle_->Bundle().file(), index, id)));
  return level;
}
// Unlike in the bundle's database, an index outside the list gives null here.
LevelAsset* LevelDatabaseWithSources::LoadLevelAsset(std::int32_t index) {
  return index >= 0 && index < NumAvailable() ? levels[static_cast<std::size_t>(index)].get() : nullptr;
}

std::shared_ptr<IAssetBundle> LevelBundleLoader::FindAndLoad() const {
  engine::logInfo("[LevelBundleLoader] - FindAndLoad()");
  if (auto found = normalAssetBundles_ ? normalAssetBundles_->GetAssetBundle("Main") : nullptr) {
    engine::logInfo("[LevelBundleLoader] - Found cached release level bundle from url:" +
                    (found->AssetBundleInfo() ? found->AssetBundleInfo()->Url : std::string()));
    return found;
  }
  engine::logInfo("[LevelBundleLoader] - Loading embedded bundle");
  return LoadEmbeddedBundle();
}

std::shared_ptr<IAssetBundle> LevelBundleLoader::LoadEmbeddedBundle() {
  std::string path = engine::resources::streamingFolder() + "/Levels/" + embeddedBundle;
  auto bundle = engine::Bundle::openFile(path);
  if (!bundle)
    throw engine::Error(
        fmt::format("Cant load level assetbundle '{}' in streaming assets at {}", embeddedBundle, path));
  return std::make_shared<QuellarModules::ExternalAssets::AssetBundle>(std::move(bundle));
}

ILevelDatabase& RuntimeLevelDatabaseLocator::GetLevelDatabase() {
  // If loading throws, nothing is cached and the next call tries again.
  if (!cachedLevelDatabase_)
    cachedLevelDatabase_ = std::make_unique<LevelDatabaseFromBundle>(levelBundleLoader_.FindAndLoad());
  return *cachedLevelDatabase_;
}
// The member is cleared first, and the database lives on until its bundle is unloaded. References
// from GetLevelDatabase() are dead afterwards; the next call loads anew.
void RuntimeLevelDatabaseLocator::Reset() {
  if (auto database = std::exchange(cachedLevelDatabase_, nullptr))
    database->AssetBundle().Bundle().unload(true);
}

namespace LevelDatabaseInfoHelper {

// Takes the first piece between dashes that is longer than three characters and is wholly a
// number: "main-123-4567-x" gives 4567, as "main" is no number and "123" is too short. Without one
// the revision is -1.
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

// With bundle info the file name alone decides, even if it holds no revision. The system version
// counts only without info and has no minimum length, so "7" gives 7.
bool TryExtractRevisionFromLevelDatabase(const ILevelDatabase* database, std::string_view systemBundleVersion,
                                         std::int32_t& revision) {
  if (auto* info = infoOf(database)) return TryExtractAssetRevisionFromFilename(info->Filename, revision);
  if (parseWhole(systemBundleVersion, revision)) return true;
  revision = -1;
  return false;
}

bool TryExtractNameFromLevelDatabase(const ILevelDatabase* database, std::string& name) {
  if (auto* d = fromBundle(database))
    name = d->AssetBundle().Bundle().name();
  else if (auto* sources = dynamic_cast<const LevelDatabaseWithSources*>(database))
    name = "EDITOR ASSET: " + sources->name;
  else {
    name.clear();
    return false;
  }
  return true;
}

bool TryExtractBundleFileNameFromLevelDatabase(const ILevelDatabase* database, std::string& bundleFileName) {
  auto* info = infoOf(database);
  bundleFileName = info ? info->Filename : std::string();
  return info != nullptr;
}

}  // namespace LevelDatabaseInfoHelper

LevelSmokeTest LevelSmokeTestAsset::GetLevelSmokeTest() const {
  auto smokeTest = JsonSerializer::Decode<LevelSmokeTest>(json);
  return smokeTest ? *smokeTest : LevelSmokeTest();
}
void LevelSmokeTestAsset::SetLevelSmokeTest(const LevelSmokeTest& smokeTest) {
  json = JsonSerializer::Encode(smokeTest);
}

}  // namespace BoardEngine

namespace DunmereGameBoard::LevelDatabases {

BUILDER(LevelDatabaseSystemBuilder)

namespace {
// Not owned: the provider has to live until it is replaced or no more systems are built.
LevelDatabaseSystemBuilder::ICustomProvider* custom = nullptr;
}

void LevelDatabaseSystemBuilder::InstallCustomProvider(ICustomProvider* provider) {
  custom = provider;
}

// A provider counts only if installed before this call. The bundles pointer is kept and first used
// when the locator loads, so it must still be valid then.
LevelDatabaseSystem LevelDatabaseSystemBuilder::Build(BoardEngine::INormalAssetBundles* normalAssetBundles) {
  std::shared_ptr<BoardEngine::ILevelDatabaseLocator> locator = custom ? custom->GetLocator() : nullptr;
  if (!locator)
    locator = std::make_shared<BoardEngine::RuntimeLevelDatabaseLocator>(
        BoardEngine::LevelBundleLoader(normalAssetBundles));
  return {locator};
}

}  // namespace DunmereGameBoard::LevelDatabases
