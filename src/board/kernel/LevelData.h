#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "board/kernel/Cells.h"
#include "board/kernel/RuntimeState.h"
#include "engine/types/Types.h"

namespace BoardEngine {

// A record of one feature in a level document; its class has a JsonId.
class LevelFeatureData {
 public:
  virtual ~LevelFeatureData() = default;
  virtual void fields(engine::Fields&) = 0;
};

struct CellData {
  std::int32_t X = 0, Y = 0;
  std::vector<std::shared_ptr<CellTrait>> Traits;
  Coord Pos() const { return {X, Y}; }
  void fields(engine::Fields& f);
};

struct PieceData {
  std::int32_t X = 0, Y = 0;
  std::string Id;
  std::vector<std::shared_ptr<RuntimeState>> States;
  Coord Pos() const { return {X, Y}; }
  void fields(engine::Fields& f);
};

struct BoardData {
  std::vector<PieceData> Pieces;
  std::vector<CellData> Cells;
  std::int32_t Width = 0, Height = 0;
  void fields(engine::Fields& f);
};

// Records that carry pieces of their own.
class IPieceDataCollection {
 public:
  virtual std::vector<PieceData>& GetPieces() = 0;

 protected:
  ~IPieceDataCollection() = default;
};

// The type id of a class in documents; empty for none.
const std::string& JsonTypeId(const std::type_info& type);

// One level, or one stage of one: its board, its seed and a record for each feature it uses. Boards made from
// it share it.
class LevelData {
 public:
  // The record of class T; none when there is none under its id.
  template <class T>
  const T* GetData() const {
    return dynamic_cast<const T*>(Find(typeid(T)));
  }
  void SetData(std::shared_ptr<LevelFeatureData> record);  // replaces one of the same id
  template <class T>
  void RemoveData() {
    LevelSubDatas.erase(JsonTypeId(typeid(T)));
  }

  void fields(engine::Fields& f);

  std::map<std::string, std::shared_ptr<LevelFeatureData>> LevelSubDatas;
  BoardData Board;
  std::int32_t Seed = -1;  // each board draws its own

 private:
  const LevelFeatureData* Find(const std::type_info& type) const;
};

// None for a text that is no level document.
std::shared_ptr<LevelData> ReadLevelData(std::string_view json);
std::string WriteLevelData(const LevelData& level, bool prettyPrint = false);

// The file that a level was read from, for messages.
std::string SourceOf(const LevelData& level);
void SetSource(const std::shared_ptr<const LevelData>& level, std::string source);

}  // namespace BoardEngine

namespace DunmereGameBoard {

enum class LevelDifficulty : std::int32_t { Normal = 0, Hard = 30, VeryHard = 40 };
ENUM(LevelDifficulty, Normal, Hard, VeryHard)

// What every level has.
struct LevelBasicData final : LevelFeatureData {
  std::int32_t Moves = 100, UnboxingMoves = 0;
  LevelDifficulty Difficulty = LevelDifficulty::Normal;
  void fields(engine::Fields& f) override;
};

// The sea scene in which the level is shown, and pieces that lie in it.
struct MarinescapesLevelData final : LevelFeatureData {
  std::string MarinescapeId;
  void fields(engine::Fields& f) override;
};
struct MarinescapePieces final : LevelFeatureData, IPieceDataCollection {
  std::vector<PieceData> Pieces;
  std::vector<PieceData>& GetPieces() override { return Pieces; }
  void fields(engine::Fields& f) override;
};

// Exchanges what belongs to one stage: the board and all records but the basic one and the list of stages.
void Swap(LevelData& level, LevelData& other);
bool IsLevelFeatureDataNonStageSpecific(const LevelFeatureData* record);

}  // namespace DunmereGameBoard
