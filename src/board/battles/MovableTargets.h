#pragma once

#include "board/battles/BattleTargets.h"

namespace DunmereGameBoard {

class MovableBattleTargetState final : public State<MovableBattleTargetState> {
 public:
  MovableBattleTargetState() = default;
  MovableBattleTargetState(const MovableBattleTargetState& o)
      : State(o), Distance(o.Distance), MoveInterval(o.MoveInterval) {}
  bool SameValues(const MovableBattleTargetState& o) const {
    return Distance == o.Distance && MoveInterval == o.MoveInterval;
  }
  bool Enabled() const { return Distance != 0 && MoveInterval > 0; }
  void fields(engine::Fields& f) override { f("d", Distance), f("m", MoveInterval); }
  void Initialized() override;

  std::int32_t Distance = 0;  // columns it swings over; first to the left when below 0
  // The player's moves for each of its steps. A level may leave it to the piece's definition.
  std::optional<std::int32_t> MoveInterval;
  std::int32_t MoveCounter = 0;
  Coord InitialPosition;
};

// Lets a target swing sideways.
class MovableBattleTarget final : public PieceComponentWith<MovableBattleTargetState> {
 public:
  void fields(engine::Fields& f) override { f("moveInterval", moveInterval); }
  std::int32_t moveInterval = 0;
};

class IMovableMovement {
 public:
  virtual Coord CalculateDeltaPosition(std::int32_t turn) const = 0;  // from where it began

 protected:
  ~IMovableMovement() = default;
};

// There and back again.
class HorizontalPingPongMovement final : public IMovableMovement {
 public:
  explicit HorizontalPingPongMovement(std::int32_t distance)
      : distance_(distance), absoluteDistance_(std::abs(distance)) {}
  std::int32_t CalculateDelta(std::int32_t turn) const;
  Coord CalculateDeltaPosition(std::int32_t turn) const override { return {CalculateDelta(turn), 0}; }

 private:
  std::int32_t distance_, absoluteDistance_;
};

// Moves those targets of a stage that move, whenever the player does.
class MovableBattleTargetSystem final : public ISystem {
 public:
  MovableBattleTargetSystem(BattleTargetSystem& battleTargetSystem, GameBoard& gameBoard);
  void Start() override;

 private:
  struct MovablePiece {
    Piece* piece;
    BattleTargetState* BattleTarget;
    MovableBattleTargetState* Movable;
    HorizontalPingPongMovement Movement;
  };
  void FindMovablePieces();
  void IncrementMove(MovablePiece& movable);

  BattleTargetSystem& battleTargetSystem_;
  GameBoard& gameBoard_;
  std::vector<MovablePiece> movablePieces_;
};

// Urchin: comes back after it was defeated.
class Respawner final : public PieceComponent {};

// Puts a fresh target where such a one was removed.
class RespawnSystem final : public ISystem, public ITickableSystem {
 public:
  explicit RespawnSystem(BattleTargetSystem& battleTargetSystem) : battleTargetSystem_(battleTargetSystem) {}
  void Start() override;
  void Tick() override;

 private:
  void HandleTarget(Piece* target);

  BattleTargetSystem& battleTargetSystem_;
  std::vector<PieceData> piecesToRespawn_;
};

}  // namespace DunmereGameBoard
