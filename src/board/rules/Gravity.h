#pragma once

#include "board/kernel/GameBoardSettings.h"
#include "board/kernel/LevelData.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

enum class GravityDirectionOptions : std::int32_t { Down = 0, Up = 1 };
ENUM(GravityDirectionOptions, Down, Up)

struct GravityFeatureData final : LevelFeatureData {
  GravityDirectionOptions Direction = GravityDirectionOptions::Down;
  void fields(engine::Fields& f) override { f("d", Direction); }
};

class GravityDirection final : public IGravityDirection {
 public:
  explicit GravityDirection(GravityDirectionOptions option);  // throws for any other value
  Coord Direction() const override { return direction_; }

 private:
  Coord direction_;
};

// The direction in which pieces leave a cell, where it is not the board's.
class GravityInfo final : public Trait<GravityInfo> {
 public:
  GravityInfo() = default;
  explicit GravityInfo(Coord d) : direction(d) {}
  Coord direction = Coord::Down;
};
inline Coord DirectionOf(const Cell* cell, const IGravityDirection& board) {
  auto* own = cell->Traits.Get<GravityInfo>();
  return own ? own->direction : board.Direction();
}

class GravitySystemSettings final : public BoardSettings {
 public:
  void fields(engine::Fields& f) override {
    f("acceleration", acceleration), f("startSpeed", startSpeed), f("maxSpeed", maxSpeed);
    f("newPieceSpeedInheritance", newPieceSpeedInheritance), f("newPieceFallGap", newPieceFallGap);
    f("stackedPieceFallDelay", stackedPieceFallDelay);
  }
  float acceleration = 1, startSpeed = 0, maxSpeed = 1;  // cells and seconds
  float newPieceSpeedInheritance = 1;
  float newPieceFallGap = 0.5f;        // of a cell, before the one it left counts as free
  float stackedPieceFallDelay = 0.1f;  // before a piece above follows
};

enum class GravityPriority : std::int32_t { Normal = 0, Low = 1 };
ENUM(GravityPriority, Normal, Low)

class GravityState final : public State<GravityState> {
 public:
  bool SameValues(const GravityState& o) const { return LandingFrame == o.LandingFrame; }
  std::int32_t LandingFrame = 0;  // of the board: pieces landing in one step tie
};

// Bottle, hermit crab, coloured and power pieces: those that fall.
class Gravity final : public PieceComponentWith<GravityState> {
 public:
  void fields(engine::Fields& f) override { f("priority", priority), f("allowDiagonal", allowDiagonal); }
  GravityPriority priority = GravityPriority::Normal;
  bool allowDiagonal = true;
};

// A piece that a spawner has just made and that has not fallen yet.
class TopSpawnState final : public State<TopSpawnState> {};

// Holds the pieces of its cell in place.
class GravityBlocker final : public PieceComponent {};

class ICellTraitBlockDiagonalFallsBelow {
 public:
  virtual bool AllowsDiagonalFallsUnderThis() const = 0;

 protected:
  ~ICellTraitBlockDiagonalFallsBelow() = default;
};
class IDiagonalGravityBlocker {
 public:
  virtual bool ShouldBlockDiagonalGravity(const Cell* target, const Piece* piece,
                                          const Cell* fallingFrom) const = 0;

 protected:
  ~IDiagonalGravityBlocker() = default;
};

// All must agree; without any, every enabled cell serves.
class GravityCellFilters final : public IGravityCellsFilter {
 public:
  void RegisterGravityCellsFilter(const IGravityCellsFilter* filter) { filters_.push_back(filter); }
  bool CanCellBeUsedForGravity(const Cell* cell) const override;

 private:
  std::vector<const IGravityCellsFilter*> filters_;
};

namespace GravityUtility {
bool HasGravityBlocker(const Cell* cell);
bool CanFallIntoCell(const Cell* target, const IGravityCellsFilter& filter);
inline bool IsGravitablePiece(const Piece* piece) {
  return piece->GetComponent<Gravity>() != nullptr;
}
bool IsPieceOrPieceBelowFalling(const Piece* piece, const IGravityDirection& direction);
}  // namespace GravityUtility

// Cells closed to falling pieces for a while.
class TimedCellGravityBlocks final {
 public:
  explicit TimedCellGravityBlocks(Cells& cells) : cells_(cells) {}
  void BlockCellForSeconds(Coord at, float seconds);
  bool IsCellGravityBlocked(const Cell* cell) const;
  bool Any() const { return !blocks_.empty(); }
  void Move(Coord by);
  void Tick();

 private:
  struct TimedCell {
    const Cell* cell;
    float time;
  };
  Cells& cells_;
  std::vector<TimedCell> blocks_;
};

}  // namespace DunmereGameBoard
