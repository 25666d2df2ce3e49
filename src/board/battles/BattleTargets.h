#pragma once

#include "board/battles/BattleData.h"
#include "board/battles/BulletSimulation.h"
#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

// Where a target of a battle stands, in cells above the board.
class BattleTargetState final : public State<BattleTargetState> {
 public:
  bool SameValues(const BattleTargetState& o) const {
    return X == o.X && Y == o.Y && Width == o.Width && Height == o.Height;
  }
  void SetPosition(Coord newPosition) {
    Coord old(X, Y);
    X = newPosition.x;
    Y = newPosition.y;
    PositionChanged(old);
  }
  std::int32_t X = 0, Y = 0, Width = 0, Height = 0;
  engine::Event<Coord> PositionChanged;  // the place before the move
};

// Makes a piece a target of battles.
class BattleTarget final : public PieceComponentWith<BattleTargetState> {
 public:
  void SetInitialState(BattleTargetState& state) const override {
    state.Width = width;
    state.Height = height;
  }
  void fields(engine::Fields& f) override { f("width", width), f("height", height); }
  std::int32_t width = 1, height = 1;
};

// Bullets that arrive while attacks are disabled are lost.
class BattleStageEventData {
 public:
  void DisableAttack() { ++attackDisabled; }
  void EnableAttack() { --attackDisabled; }
  bool AttackEnabled() const { return attackDisabled == 0; }
  std::int32_t attackDisabled = 0;
};

// Decides which attacks hit a target, and how hard.
class IBulletHitLogic {
 public:
  using TargetOfCollider = std::function<Piece*(const BulletCollider*)>;  // none for an unknown one

  // Hits the target at once, or does nothing.
  virtual void TryResolveBulletAttack(Piece* bullet, const BulletCollider* collider,
                                      const TargetOfCollider& targetOf) = 0;
  virtual bool TryResolveNonBulletAttack(Piece* target, const CellAttackInfo& attack, HitInfo& result) = 0;

 protected:
  ~IBulletHitLogic() = default;
};

// The targets above the board, stage after stage. They are in no cell and not among the board's pieces.
class BattleTargetSystem : public ISystem,
                           public ITickableSystem,
                           public ILevelDataLoadingSystem,
                           public IBulletSimulationListener,
                           public IAttackResolver {
 public:
  // Between the board's top row and the targets, in cells.
  static constexpr float BOARD_HEIGHT_OFFSET = 0.25f;

  BattleTargetSystem(GameBoard& gameBoard, CompositeAttackResolver& compositeAttackResolver,
                     IBulletHitLogic& bulletHitLogic, IBattleWorldFactory& battleWorldFactory,
                     BulletSimulation& bulletSimulation);

  void LoadLevelData(const LevelData& levelData) override;
  void Tick() override;

  // Throws for what is no target.
  void AddPiece(const PieceData& pieceData);
  void UpdateColliderBounds(const Piece* piece);  // after the target has moved
  float GetColliderOffset() const;  // the lowest edge of the targets' rows, in rows of the board

  const std::vector<Piece*>& BattleTargetPieces() const { return battleTargetPieces_; }  // those that live
  // While a bullet flies or a target dies, the last move is not over yet.
  bool IsFighting() const;
  BulletCollider* PieceToCollider(const Piece* piece) const;
  BattleStageEventData& StageEventData() { return stageEventData_; }
  DunmereGameBoard::BulletSimulation& BulletSimulation() const { return bulletSimulation_; }
  const IBattleWorld* BattleWorld() const { return battleWorld_; }
  const BattleStage* CurrentStage() const { return currentStage_; }

  engine::Event<> StageChanged;                    // its targets are there
  engine::Event<Piece*> PieceAdded, PieceRemoved;  // removed: it begins to die

  void BulletHit(Piece* bullet, BulletCollider* collider) override;
  void BulletCreated(Piece*) override {}
  void BulletKilled(Piece*) override {}
  bool TryResolveAttack(const CellAttackInfo& attack, HitInfo& result) override;

 protected:
  std::vector<Piece*> battleTargetPieces_;

 private:
  struct Collider {
    Piece* piece;
    BulletCollider* collider;
  };
  const PieceDefinition& DefinitionOf(const PieceData& target) const;
  void MoveToStage(const BattleStage& stage);
  void RemovePiece(Piece* piece);
  Piece* ColliderToPiece(const BulletCollider* collider) const;

  GameBoard& gameBoard_;
  CompositeAttackResolver& compositeAttackResolver_;
  IBulletHitLogic& bulletHitLogic_;
  IBattleWorldFactory& battleWorldFactory_;
  DunmereGameBoard::BulletSimulation& bulletSimulation_;
  std::vector<Collider> colliders_;
  std::vector<const Piece*> dying_;
  BattleStageEventData stageEventData_;
  const IBattleWorld* battleWorld_ = nullptr;
  const BattleStage* currentStage_ = nullptr;
  std::int32_t boardHeight_ = 0;
};

}  // namespace DunmereGameBoard
