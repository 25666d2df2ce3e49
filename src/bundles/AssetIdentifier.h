/*
 * Names an asset by an id and optional tags, and turns the two into a hash for database lookups
 * and a text for file names. Nothing is stored of either, so both follow a changed id.
 */
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/types/Fields.h"

namespace QuellarModules::AutomaticAssetBundles::RunTime {

// What an asset is known by, wherever it lies.
class IAssetIdentifier {
 public:
  virtual ~IAssetIdentifier() = default;
  virtual const std::string& Id() const = 0;
  virtual void SetId(std::string id) = 0;
  virtual const std::vector<std::string>& Tags() const = 0;
  virtual bool IsValid() const = 0;
  virtual std::unique_ptr<IAssetIdentifier> Clone() const = 0;
  virtual std::int32_t GetHashCode() const = 0;   // whatever the order of the tags
  virtual std::string GetFilenameId() const = 0;  // "Sea_Scene_2-a-b"
};

class AssetIdentifier final : public IAssetIdentifier {
 public:
  AssetIdentifier() = default;
  // Not explicit, so a plain string can be passed where an identifier is expected.
  AssetIdentifier(std::string id, std::vector<std::string> tags = {})
      : id_(std::move(id)), tags_(std::move(tags)) {}
  explicit AssetIdentifier(const IAssetIdentifier& other) : AssetIdentifier(other.Id(), other.Tags()) {}
  void fields(engine::Fields& f) { f("Id", id_), f("Tags", tags_); }

  const std::string& Id() const override { return id_; }
  // Changes the hash too, so one taken earlier no longer stands for this asset.
  void SetId(std::string id) override { id_ = std::move(id); }
  const std::vector<std::string>& Tags() const override { return tags_; }
  bool IsValid() const override;
  std::unique_ptr<IAssetIdentifier> Clone() const override {
    return std::make_unique<AssetIdentifier>(*this);
  }
  std::int32_t GetHashCode() const override;
  // Converts without a cast, so comparing two identifiers with == compares their hashes, not their
  // ids and tags.
  operator std::int32_t() const { return GetHashCode(); }
  std::string GetFilenameId() const override;

 private:
  std::string id_;
  std::vector<std::string> tags_;
};

}  // namespace QuellarModules::AutomaticAssetBundles::RunTime
