#pragma once

#include <unordered_set>

#include "board/battles/BattleTargets.h"

namespace DunmereGameBoard {

class IBulletCreator {
 public:
  // None while there is nothing to shoot at.
  virtual Piece* CreateForPiece(const Piece* piece, Coord coord) = 0;
  virtual Piece* Create(engine::Vec2 position, MatchColors color) = 0;

 protected:
  ~IBulletCreator() = default;
};

class BulletCreator final : public IBulletCreator {
 public:
  // With a forced colour all its bullets look alike.
  BulletCreator(GameBoard& gameBoard, const BattleTargetSystem& battleTargetSystem, std::string_view bulletId,
                MatchColors forcedColor);
  Piece* CreateForPiece(const Piece* piece, Coord coord) override;
  Piece* Create(engine::Vec2 position, MatchColors color) override;

 private:
  bool AreBulletsAllowed() const;

  GameBoard& gameBoard_;
  const BattleTargetSystem& battleTargetSystem_;
  const PieceDefinition& bulletPieceDefinition_;
  MatchColors forcedColor_;
};

// Every coloured piece that leaves the board fires one bullet; those that merge fire it from where they meet.
class BulletSpawnLogicSystem final : public ISystem {
 public:
  BulletSpawnLogicSystem(Pieces& pieces, IBulletCreator& bulletCreator)
      : pieces_(pieces), bulletCreator_(bulletCreator) {}
  void Start() override;

 private:
  void Watch(Piece* piece);
  void Fire(const Piece* piece, Coord from);

  Pieces& pieces_;
  IBulletCreator& bulletCreator_;
  std::unordered_set<const Piece*> piecesWithBullets_;
};

}  // namespace DunmereGameBoard
