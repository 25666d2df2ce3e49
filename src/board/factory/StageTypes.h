#pragma once

#include <map>

#include "board/kernel/LevelData.h"

namespace DunmereGameBoard {

using BoardEngine::LevelData;

// Which kind of stage a document describes; none or an empty id: the default kind.
struct StageTypeFeatureData final : LevelFeatureData {
  std::string StageTypeId;
  void fields(engine::Fields& f) override { f("stageTypeId", StageTypeId); }
};

struct CollectGoalStageType {
  static constexpr const char* Id = "CollectGoal";
  static constexpr bool IsDefault = true;
};
struct BattleStageType {
  static constexpr const char* Id = "Battle";
  static constexpr bool IsDefault = false;
};
struct PvpStageType {
  static constexpr const char* Id = "Pvp";
  static constexpr bool IsDefault = false;
};

// All that differs between kinds of stages is looked up here, one registry for each kind of plug-in.
template <class TObject>
class StageTypeRegistry {
 public:
  template <class TStageType>
  void Register(TObject* levelTypeObject) {
    if (objects_.contains(TStageType::Id))
      throw engine::Error("Object with key " + std::string(TStageType::Id) + " already registered");
    if (TStageType::IsDefault) {
      if (default_) throw engine::Error("Multiple default stage types not allowed");
      default_ = levelTypeObject;
    }
    objects_.emplace(TStageType::Id, levelTypeObject);
  }
  // None for an id that nothing registered, whatever the default.
  TObject* TryGetObject(std::string_view id) const {
    if (id.empty()) return default_;
    auto found = objects_.find(id);
    return found == objects_.end() ? nullptr : found->second;
  }
  TObject* TryGetObject(const LevelData& levelData) const {
    auto* type = levelData.GetData<StageTypeFeatureData>();
    return TryGetObject(type ? type->StageTypeId : std::string_view());
  }

 private:
  std::map<std::string, TObject*, std::less<>> objects_;
  TObject* default_ = nullptr;
};

}  // namespace DunmereGameBoard
