#pragma once

#include "board/battles/BattleTargets.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/stage/IBoardRootAlignerListener.h"
#include "boardview/stage/VisualMarinescapeSystem.h"

namespace DunmereGameBoard {

class BattleVisualSystem;

// The part of a sea scene in which the targets of a battle stand.
class IBattleArena {
 public:
  virtual void BattleStarted(BattleVisualSystem& battleVisualSystem) = 0;
  virtual std::int32_t StageCount() const = 0;
  virtual void ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                                 std::int32_t stageIndex) = 0;
  // When it is first shown, and after each change of its place.
  virtual void MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                               std::int32_t stageIndex) = 0;
  virtual Step AnimateToStage(std::int32_t stageIndex) = 0;

 protected:
  ~IBattleArena() = default;
};

// On a target's visual that moves by itself. Arenas tell it the place instead of setting it.
class IVisualBattleTargetMovement {
 public:
  virtual void BattleTargetMovementChanged(Vec3 newLocalPosition) = 0;

 protected:
  ~IVisualBattleTargetMovement() = default;
};

// On a target's visual: counts the targets of a stage from 0.
class IVisualBattleTargetIndex {
 public:
  virtual void SetIndex(std::int32_t index) = 0;

 protected:
  ~IVisualBattleTargetIndex() = default;
};

// Draws each bullet where it is, every frame.
class IVisualBulletPositioner {
 public:
  virtual void PositionBullet(VisualPiece& visualBullet, const BulletState& bulletState) = 0;

 protected:
  ~IVisualBulletPositioner() = default;
};

class DefaultVisualBulletPositioner final : public IVisualBulletPositioner {
 public:
  void PositionBullet(VisualPiece& visualBullet, const BulletState& bulletState) override;
};

// Shows the battle above the board: hands the targets to the arena of the sea scene, makes room for them,
// and draws the bullets.
class BattleVisualSystem final : public VisualSystem,
                                 public IVisualBoardAssetLoader,
                                 public IBoardRectModifier,
                                 public IBulletSimulationListener,
                                 public IBoardRootAlignerListener {
 public:
  void fields(engine::Fields& f) override {
    f("visualMarinescapeSystem", visualMarinescapeSystem), f("anchor", anchor);
    f("boardReferenceFrame", boardReferenceFrame);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  Step LoadAssets(VisualBoard&) override { co_return; }
  Step UnloadAssets(VisualBoard& visualBoard) override;
  void frame() override;

  bool IsEnabled() const;
  RectPlace* Anchor() const { return anchor.get(); }  // the targets' lower edge, one board wide
  DunmereGameBoard::BattleTargetSystem* BattleTargetSystem() const { return battleTargetSystem_; }

  void ModifyBoardRect(GameBoard& gameBoard, VisualBoard& visualBoard, Rect& rect) override;
  void OnBoardRealigned() override;
  void BulletCreated(Piece* bullet) override;
  void BulletKilled(Piece* bullet) override;
  void BulletHit(Piece*, BulletCollider*) override {}

  engine::Event<> AnchorMoved;
  engine::Event<VisualPiece&> VisualBulletCreated;
  engine::Event<VisualPiece&> VisualBulletKilled;  // its object still stands
  // Both may be none. Whoever sets one takes it back before it goes.
  IVisualBulletPositioner* BulletPositioner = &defaultBulletPositioner_;
  IBoardRectModifier* BoardRectModifierOverrider = nullptr;

  Ref<VisualMarinescapeSystem> visualMarinescapeSystem;
  Ref<RectPlace> anchor, boardReferenceFrame;

 private:
  struct ShownBullet {
    Piece* Bullet;
    VisualPiece* Visual;
  };
  std::string MarinescapeId() const;
  std::int32_t StageIndex() const;
  void CreateArena();
  void OnStageChanged();
  void OnPieceAdded(Piece* piece);
  Step AnimateStage(std::int32_t stageIndex);
  void LeaveArena();

  DefaultVisualBulletPositioner defaultBulletPositioner_;
  GameBoard* gameBoard_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  DunmereGameBoard::BattleTargetSystem* battleTargetSystem_ = nullptr;
  Fiber fiber_;
  IBattleArena* arena_ = nullptr;
  std::vector<ShownBullet> visualBullets_;
  std::int32_t stagePieceIndex_ = 0;
  engine::ScopedToken stageChanged_, pieceAdded_;
};

}  // namespace DunmereGameBoard
