/*
 * Finds the bundle entry for an asset and tells whether its file came with the game. A database
 * indexes its entries by id hash, and the registry asks the registered databases before the
 * packaged one. RegisterDatabase initializes a database itself, while the packaged one has to be
 * initialized before the registry is asked.
 */
#include "bundles/AssetBundleDatabases.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "engine/types/Types.h"
#include "foundation/json/JsonSerializer.h"

namespace QuellarModules::AutomaticAssetBundles::RunTime {

TYPE(AssetBundleUrlDatabase)

void AssetBundleUrlDatabase::Initialize() {
  // Lets Initialize run again after entries has changed; if the old index stayed, each id already
  // in it would look like a duplicate.
  byId_.clear();
  for (std::size_t i = 0; i < entries.size(); ++i)
    if (!byId_.emplace(entries[i].AssetId, i).second)
      throw engine::ArgumentError(fmt::format("\"{}\" and \"{}\" have one asset id, {}",
                                              entries[byId_[entries[i].AssetId]].Filename,
                                              entries[i].Filename, entries[i].AssetId));
}

// The reference points into entries, so it holds until that vector is changed.
const AssetBundleDatabaseEntry& AssetBundleUrlDatabase::GetEntry(const AssetIdentifier& id) const {
  const auto found = byId_.find(id.GetHashCode());
  if (found == byId_.end()) throw engine::MissingKeyError("There is no bundle for asset ID " + id.Id());
  return entries[found->second];
}

void UrlDatabaseRegistry::RegisterDatabase(IAssetBundleUrlDatabase* database) {
  // Comes before push_back, so a database that throws over a duplicate id isn't registered and no
  // event is sent.
  database->Initialize();
  registered_.push_back(database);
  RegisteredUrlsChanged();
}

void UrlDatabaseRegistry::UnregisterDatabase(IAssetBundleUrlDatabase* database) {
  const auto found = std::ranges::find(registered_, database);
  if (found != registered_.end()) registered_.erase(found);
  RegisteredUrlsChanged();
}

const AssetBundleDatabaseEntry& UrlDatabaseRegistry::GetEntry(const AssetIdentifier& id) const {
  for (const IAssetBundleUrlDatabase* database : registered_)
    if (database->IdExists(id)) return database->GetEntry(id);
  if (packaged_.IdExists(id)) return packaged_.GetEntry(id);
  throw engine::Error("No entry found in any database for asset ID " + id.Id());
}

bool UrlDatabaseRegistry::IdExists(const AssetIdentifier& id) const {
  return std::ranges::any_of(registered_, [&](const auto* database) { return database->IdExists(id); }) ||
         packaged_.IdExists(id);
}

std::vector<AssetBundleDatabaseEntry> UrlDatabaseRegistry::Entries() const {
  std::map<std::int32_t, AssetBundleDatabaseEntry> all;
  auto add = [&](const IAssetBundleUrlDatabase& database) {
    for (AssetBundleDatabaseEntry& entry : database.Entries()) all[entry.AssetId] = std::move(entry);
  };
  // Goes first, so that registered entries overwrite packaged ones with the same id. The map also
  // leaves the result sorted by id.
  add(packaged_);
  for (const IAssetBundleUrlDatabase* database : registered_) add(*database);
  std::vector<AssetBundleDatabaseEntry> entries;
  for (auto& [id, entry] : all) entries.push_back(std::move(entry));
  return entries;
}

bool LocalBundles::IsBundleLocal(const AssetBundleDatabaseEntry& entry) {
  if (!database_) {
    const auto* text = engine::resources::load<engine::resources::TextAsset>("LocalBundlesDatabase");
    const auto read = text ? JsonSerializer::Decode<LocalBundlesDatabase>(text->text) : nullptr;
    // A list that is missing or can't be decoded becomes an empty one and is kept: every bundle
    // then counts as not local, and the list isn't read again.
    database_ = read ? *read : LocalBundlesDatabase();
  }
  return std::ranges::find(database_->Filenames, entry.Filename) != database_->Filenames.end();
}

}  // namespace QuellarModules::AutomaticAssetBundles::RunTime
