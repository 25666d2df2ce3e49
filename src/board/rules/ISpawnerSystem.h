#pragma once

#include <algorithm>
#include <limits>
#include <vector>

#include "board/kernel/Colors.h"
#include "board/kernel/LevelData.h"

namespace DunmereGameBoard {

enum class SpawnerType : std::int32_t { Random = 0, Once = 1, Loop = 2, ShuffleBefore = 3, ShuffleAfter = 4 };
ENUM(SpawnerType, Random, Once, Loop, ShuffleBefore, ShuffleAfter)
enum class SpawnerMode : std::int32_t { Always = 0, StopWhenEnoughOnBoard = 1, StopWhenGoalReached = 2 };
ENUM(SpawnerMode, Always, StopWhenEnoughOnBoard, StopWhenGoalReached)

// The first state of exactly that class in an authored list.
template <class T>
const T* FindState(const std::vector<std::shared_ptr<RuntimeState>>& states) {
  for (const auto& s : states)
    if (s && s->stateClass == T::Class()) return static_cast<const T*>(s.get());
  return nullptr;
}

// One of the entries, by their weights; the first has one draw more than its weight. None of an empty list.
template <class T>
const T* PickByWeight(const std::vector<const T*>& entries, IRandom& random) {
  auto weight = [](const T* entry) { return std::int64_t{std::max(entry->Weight, 0)}; };
  std::int64_t sum = 0;
  for (const T* entry : entries) sum += weight(entry);
  std::int64_t drawn = random.Range(0, static_cast<std::int32_t>(std::min<std::int64_t>(
                                           sum + 1, std::numeric_limits<std::int32_t>::max())));
  for (const T* entry : entries) {
    if (weight(entry) >= drawn) return entry;
    drawn -= weight(entry);
  }
  return nullptr;
}

struct SpawnerEntry {
  std::int32_t Weight = 1;     // or how many a once spawner makes
  std::int32_t BoardCap = -1;  // none below 1
  std::int32_t PerMoveCap = -1;
  SpawnerMode Mode = SpawnerMode::Always;
  std::string PieceId;
  std::vector<Coord> DisabledSpawnLocations;
  std::vector<std::shared_ptr<RuntimeState>> PieceStates;
  MatchColors Colour() const {
    auto* colour = FindState<ColorableState>(PieceStates);
    return colour ? colour->colors : MatchColors::None;
  }
  void fields(engine::Fields& f) {
    f("wt", Weight), f("plc", BoardCap), f("pmc", PerMoveCap), f("mode", Mode), f("pid", PieceId);
    f("dsl", DisabledSpawnLocations), f("sd", PieceStates);
  }
};

struct Spawner {
  std::vector<SpawnerEntry> Entries;
  std::vector<Coord> SpawnCoords;
  DunmereGameBoard::SpawnerType SpawnerType = DunmereGameBoard::SpawnerType::Random;
  void fields(engine::Fields& f) { f("se", Entries), f("c", SpawnCoords), f("st", SpawnerType); }
};
struct SpawnerCollection {
  std::vector<Spawner> All;
  void fields(engine::Fields& f) { f("s", All); }
};

// A level's spawners, and pieces that come first in a fixed order.
struct SpawningConfiguration final : LevelFeatureData {
  std::vector<SpawnerEntry> SpawnerEntries;  // of older documents: kept, used by nothing
  std::vector<PieceData> PreDeterminedPieces;
  DunmereGameBoard::SpawnerCollection SpawnerCollection;
  void fields(engine::Fields& f) override {
    f("sp", SpawnerEntries), f("pdsp", PreDeterminedPieces, engine::NullOmissionOption::AlwaysOmitNull),
        f("s", SpawnerCollection);
  }
};

class ISpawnerSystem {
 public:
  virtual const SpawningConfiguration& Configuration() const = 0;
  bool SpawningDisabled = false;
  virtual bool IsSpawnPoint(const Cell* cell) const = 0;
  virtual std::vector<Point> BuildSpawnMaskPoints() const = 0;
  // The spawner that feeds the column of a cell; none when no spawner does.
  virtual const Spawner* GetSpawnerAffectingCoord(Coord cellCoord) const = 0;

 protected:
  ~ISpawnerSystem() = default;
};

}  // namespace DunmereGameBoard
