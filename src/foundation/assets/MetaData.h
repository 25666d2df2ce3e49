#pragma once

#include <fmt/format.h>

#include <map>
#include <string>
#include <vector>

#include "engine/core/Environment.h"
#include "engine/resources/Resources.h"
#include "foundation/text/Texts.h"

// A settings asset of which there is one: its class names the file, as
//   static constexpr const char* AssetPath = "Assets/Resources/BuildProperties.asset";
template <class T>
struct SingletonAsset {
  // Null, and tried again next time, while there is no such file.
  static T* Instance() {
    return engine::resources::load<T>(AssetPathUtility::AssetPathToResourcePath(T::AssetPath));
  }
};

// The base of a manager that knows every metadata asset of one folder, by the id of the item it describes.
template <class TMetaData>
class ManagerWithMetaData {
 public:
  explicit ManagerWithMetaData(std::string metaDataAssetFolder)
      : MetaDataAssetFolder(std::move(metaDataAssetFolder)) {
    std::string folder = AssetPathUtility::AssetPathToResourcePath(MetaDataAssetFolder);
    for (auto& [path, asset] : engine::resources::loadAll(folder, typeid(TMetaData)))
      cachedMetaDataPerItem_[engine::resources::nameOf(path)] = static_cast<TMetaData*>(asset);
  }
  virtual ~ManagerWithMetaData() = default;

  // Null when there is none, with a log line, or when it is no T.
  template <class T = TMetaData>
  T* GetMetaData(const std::string& item) const {
    auto found = cachedMetaDataPerItem_.find(item);
    if (found != cachedMetaDataPerItem_.end()) return dynamic_cast<T*>(found->second);
    engine::logError(
        fmt::format("No meta data asset found for '{}' in folder '{}'", item, MetaDataAssetFolder));
    return nullptr;
  }
  template <class T = TMetaData>
  std::vector<T*> GetAllMetaData() const {
    std::vector<T*> found;
    for (const auto& entry : cachedMetaDataPerItem_)
      if (T* asset = dynamic_cast<T*>(entry.second)) found.push_back(asset);
    return found;
  }
  std::int32_t MetaDataCount() const { return static_cast<std::int32_t>(cachedMetaDataPerItem_.size()); }

  const std::string MetaDataAssetFolder;

 private:
  std::map<std::string, TMetaData*> cachedMetaDataPerItem_;
};
