#pragma once

#include <set>

#include "board/kernel/GameBoard.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

enum class PowerPieceType : std::int32_t { Invalid = 0, Rocket = 1, Bomb = 2, Seeker = 3, Magic = 4 };
ENUM(PowerPieceType, Invalid, Rocket, Bomb, Seeker, Magic)
PowerPieceType PowerPieceTypeOf(std::string_view pieceId);

// Marks power pieces that a combination takes off the board, makes, or swaps away.
class RemovedByComboState final : public State<RemovedByComboState> {};
class SpawnedByMagicState final : public State<SpawnedByMagicState> {};
class RemovedByMagicSwapState final : public State<RemovedByMagicSwapState> {};

// The cells that an attack covers, as offsets from its own.
class IAttackFormation {
 public:
  virtual std::vector<Coord> GetFormation() const = 0;

 protected:
  ~IAttackFormation() = default;
};
class LineAttackFormation final : public PieceComponent, public IAttackFormation {
 public:
  enum class Direction : std::int32_t { Horizontal = 0, Vertical = 1 };
  static constexpr std::int32_t MAX_DISTANCE = 10;
  std::vector<Coord> GetFormation() const override;
  void fields(engine::Fields& f) override { f("direction", direction); }
  Direction direction = Direction::Horizontal;
};
using LineAttackDirection = LineAttackFormation::Direction;
ENUM(LineAttackDirection, Horizontal, Vertical)
class NeighbourAttackFormation final : public PieceComponent, public IAttackFormation {
 public:
  std::vector<Coord> GetFormation() const override;
};
class SquareAttackFormation final : public PieceComponent, public IAttackFormation {
 public:
  std::vector<Coord> GetFormation() const override { return OfSize(size); }
  static std::vector<Coord> OfSize(std::int32_t size);
  void fields(engine::Fields& f) override { f("size", size); }
  std::int32_t size = 1;  // half the width
};

// Chest: leaves one of its contents behind when it is removed.
class PowerPieceContainer final : public PieceComponent {
 public:
  void fields(engine::Fields& f) override { f("spawnablePieces", spawnablePieces); }
  std::vector<std::string> spawnablePieces;
};
class PowerPieceContainerSystem final : public ISystem {
 public:
  explicit PowerPieceContainerSystem(Pieces& pieces);
};

// Places power pieces on plain ones and sets them off: what happens to the moves left over after a win.
class PowerPieceUtility final : public ISystem {
 public:
  explicit PowerPieceUtility(GameBoard& gameBoard);

  // Waits for the animation at the chosen cell, then puts the power piece there.
  Step PlacePowerPieceOfType(std::string id, std::function<Step(Coord)> animation);
  void DetonateAllPowerPieces();
  Piece* TryDetonateAPowerPiece();  // the one it set off; none when there is none
  bool IsItPossibleToPlaceAny() const;
  std::vector<Piece*> IteratePowerPiecesOnBoard() const;

  engine::Event<Piece*> PowerPiecePlaced;   // by PlacePowerPieceOfType
  engine::Event<Piece*> PowerPieceCreated;  // however it was made
  engine::Event<Piece*> PowerPieceHit;

 private:
  bool IsTargetable(const Piece* piece) const;
  Cell* ChooseReplaceablePosition();

  GameBoard& gameBoard_;
  AttackSystem& attack_;
  std::vector<Piece*> targeted_;
};

}  // namespace DunmereGameBoard
