#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "bundles/AssetIdentifier.h"
#include "engine/core/Event.h"

// Which bundle holds an asset.
namespace QuellarModules::AutomaticAssetBundles::RunTime {

struct AssetBundleDatabaseEntry {
  std::int32_t AssetId = 0;  // the hash of the asset's identifier
  std::string Filename;
  bool IsLocal = false;               // this and what follows only tells whoever reads the file:
  std::string Batch, FirstAssetName;  // LocalBundles decides
  void fields(engine::Fields& f) {
    f("AssetId", AssetId), f("Filename", Filename), f("IsLocal", IsLocal), f("Batch", Batch),
        f("FirstAssetName", FirstAssetName);
  }
};

class IAssetBundleUrlDatabase {
 public:
  virtual ~IAssetBundleUrlDatabase() = default;
  virtual const AssetBundleDatabaseEntry& GetEntry(const AssetIdentifier& id) const = 0;  // throws for none
  virtual bool IdExists(const AssetIdentifier& id) const = 0;
  virtual std::vector<AssetBundleDatabaseEntry> Entries() const = 0;
  virtual void Initialize() = 0;  // before anything else
};

class AssetBundleUrlDatabase final : public IAssetBundleUrlDatabase {
 public:
  void fields(engine::Fields& f) { f("entries", entries); }
  const AssetBundleDatabaseEntry& GetEntry(const AssetIdentifier& id) const override;
  bool IdExists(const AssetIdentifier& id) const override { return byId_.contains(id.GetHashCode()); }
  std::vector<AssetBundleDatabaseEntry> Entries() const override { return entries; }
  void Initialize() override;  // throws when two entries have one id

  std::vector<AssetBundleDatabaseEntry> entries;

 private:
  std::unordered_map<std::int32_t, std::size_t> byId_;
};

// All databases as one. Those that modules add go before the game's own, the first of them first.
class IUrlDatabaseRegistry : public IAssetBundleUrlDatabase {
 public:
  engine::Event<> RegisteredUrlsChanged;
  virtual void RegisterDatabase(IAssetBundleUrlDatabase* database) = 0;
  virtual void UnregisterDatabase(IAssetBundleUrlDatabase* database) = 0;
};

class UrlDatabaseRegistry final : public IUrlDatabaseRegistry {
 public:
  explicit UrlDatabaseRegistry(const IAssetBundleUrlDatabase& packaged) : packaged_(packaged) {}
  void RegisterDatabase(IAssetBundleUrlDatabase* database) override;
  void UnregisterDatabase(IAssetBundleUrlDatabase* database) override;
  const AssetBundleDatabaseEntry& GetEntry(const AssetIdentifier& id) const override;
  bool IdExists(const AssetIdentifier& id) const override;
  std::vector<AssetBundleDatabaseEntry> Entries() const override;  // here the last one added wins
  void Initialize() override {}

 private:
  const IAssetBundleUrlDatabase& packaged_;
  std::vector<IAssetBundleUrlDatabase*> registered_;
};

// The files that the game brought.
struct LocalBundlesDatabase {
  std::vector<std::string> Filenames;
  void fields(engine::Fields& f) { f("filenames", Filenames); }
};

class ILocalBundles {
 public:
  virtual ~ILocalBundles() = default;
  virtual bool IsBundleLocal(const AssetBundleDatabaseEntry& entry) = 0;
};

class LocalBundles final : public ILocalBundles {
 public:
  bool IsBundleLocal(const AssetBundleDatabaseEntry& entry) override;

 private:
  std::optional<LocalBundlesDatabase> database_;  // read when it is first asked for
};

}  // namespace QuellarModules::AutomaticAssetBundles::RunTime
