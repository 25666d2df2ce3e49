/*
 * Maps level documents to and from JSON and keeps their feature records in a map under each
 * class's JSON id. Lookups and replacements both go through JsonTypeId, so a class without an id
 * cannot be stored or found. A separate table remembers where each level came from, and Swap
 * exchanges the stage-specific content of two levels.
 */
#include "board/kernel/LevelData.h"

#include <fmt/format.h>

#include <mutex>

#include "engine/core/Environment.h"
#include "engine/types/TypeName.h"
#include "foundation/json/JsonSerializer.h"

namespace BoardEngine {

// The short keys are the names used in the documents, so changing one breaks the match with
// existing levels.
void CellData::fields(engine::Fields& f) {
  f("x", X), f("y", Y), f("trts", Traits);
}
void PieceData::fields(engine::Fields& f) {
  f("x", X), f("y", Y), f("id", Id), f("sd", States);
}
void BoardData::fields(engine::Fields& f) {
  f("pcs", Pieces), f("cells", Cells), f("width", Width), f("height", Height);
}
void LevelData::fields(engine::Fields& f) {
  f("sd", LevelSubDatas), f("bd", Board), f("s", Seed);
}

TYPE(LevelData, JsonId{"Lvl"})
TYPE(BoardData, JsonId{"BD"})
TYPE(CellData, JsonId{"CD"})
TYPE(PieceData, JsonId{"PD"})

const std::string& JsonTypeId(const std::type_info& type) {
  // Static, because the function returns a reference that must outlive the call.
  static const std::string none;
  const engine::TypeEntry* entry = engine::types::find(type);
  const engine::JsonId* id = entry ? entry->attribute<engine::JsonId>() : nullptr;
  return id ? id->id : none;
}

const LevelFeatureData* LevelData::Find(const std::type_info& type) const {
  const std::string& id = JsonTypeId(type);
  // A class without an id is a programming error and throws; a record that is merely absent gives
  // null.
  if (id.empty())
    throw engine::Error(
        fmt::format("{0} needs the {1} attribute", engine::shortTypeName(type), "JsonTypeAttribute"));
  auto found = LevelSubDatas.find(id);
  return found == LevelSubDatas.end() ? nullptr : found->second.get();
}

void LevelData::SetData(std::shared_ptr<LevelFeatureData> record) {
  // The id comes from the record's actual class, not the base, so the record must not be null.
  const std::string& id = JsonTypeId(typeid(*record));
  if (id.empty())
    throw engine::Error(fmt::format("No valid jsonTypeId for {}", engine::shortTypeName(typeid(*record))));
  LevelSubDatas[id] = std::move(record);
}

std::shared_ptr<LevelData> ReadLevelData(std::string_view json) {
  return JsonSerializer::Decode<LevelData>(json);
}
std::string WriteLevelData(const LevelData& level, bool prettyPrint) {
  return JsonSerializer::Encode(level, prettyPrint, 1);
}

namespace {
struct Sources {
  std::mutex guard;
  // Keyed by address. The weak pointer does not keep a level alive, and it shows when an entry has
  // outlived its level.
  std::map<const LevelData*, std::pair<std::weak_ptr<const LevelData>, std::string>> all;
};
Sources& sources() {
  static Sources known;
  return known;
}
}  // namespace

std::string SourceOf(const LevelData& level) {
  std::lock_guard lock(sources().guard);
  auto found = sources().all.find(&level);
  // An expired entry is ignored, since a new level may have been given the same address. The text
  // is returned as a copy and stays valid after the lock is released.
  return found == sources().all.end() || found->second.first.expired() ? "A level" : found->second.second;
}
void SetSource(const std::shared_ptr<const LevelData>& level, std::string source) {
  std::lock_guard lock(sources().guard);
  // Dropping dead entries on each call keeps the table from growing with every level loaded.
  std::erase_if(sources().all, [](const auto& known) { return known.second.first.expired(); });
  sources().all[level.get()] = {level, std::move(source)};
}

}  // namespace BoardEngine

namespace DunmereGameBoard {

void LevelBasicData::fields(engine::Fields& f) {
  f("m", Moves), f("u", UnboxingMoves), f("d", Difficulty);
}
void MarinescapesLevelData::fields(engine::Fields& f) {
  f("env", MarinescapeId);
}
void MarinescapePieces::fields(engine::Fields& f) {
  f("p", Pieces);
}

TYPE(LevelBasicData, JsonId{"b"})
TYPE(MarinescapesLevelData, JsonId{"env"})
TYPE(MarinescapePieces, JsonId{"marinescapePieces"})

bool IsLevelFeatureDataNonStageSpecific(const LevelFeatureData* record) {
  // A null record counts as stage-specific, so Swap moves it.
  return record &&
         (dynamic_cast<const LevelBasicData*>(record) || JsonTypeId(typeid(*record)) == "LevelStages");
}

void Swap(LevelData& level, LevelData& other) {
  auto take = [](LevelData& from) {
    decltype(from.LevelSubDatas) taken;
    for (auto r = from.LevelSubDatas.begin(); r != from.LevelSubDatas.end();) {
      // Found before the extraction, which invalidates r.
      auto next = std::next(r);
      if (!IsLevelFeatureDataNonStageSpecific(r->second.get())) taken.insert(from.LevelSubDatas.extract(r));
      r = next;
    }
    return taken;
  };
  // Both sides are emptied before either is refilled, because merge skips keys already present. If
  // both levels hold "b" and "env", each keeps its own "b" and receives the other's "env". Seed is
  // not exchanged.
  auto mine = take(level), theirs = take(other);
  level.LevelSubDatas.merge(theirs);
  other.LevelSubDatas.merge(mine);
  std::swap(level.Board, other.Board);
}

}  // namespace DunmereGameBoard
