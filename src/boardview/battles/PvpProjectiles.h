#pragma once

#include "board/battles/PvpEnemySystem.h"
#include "board/powers/Rocket.h"
#include "board/powers/Seeker.h"
#include "boardview/battles/BattleVisualSystem.h"
#include "boardview/core/GameObjectPool.h"
#include "boardview/shapes/BezierSpline.h"
#include "engine/particles/ParticleSystem.h"

// The shots of a duel live in two places: on the flat board, and in the deep sea scene where the ships lie.
// They change over at the line where the player's ship is seen above the board.
namespace DunmereGameBoard {

class BoardEffect;

namespace Pvp {

using Splines::BezierSpline;

// A bullet or rocket in the scene.
class PvpVisualProjectile final : public Component {
 public:
  struct ColorPivot {
    MatchColors color = MatchColors::None;
    Ref<Object> pivot;
    void fields(engine::Fields& f) { f("color", color), f("pivot", pivot); }
  };
  void fields(engine::Fields& f) override {
    f("objectToHideOnImpact", objectToHideOnImpact), f("muzzleParticleSystem", muzzleParticleSystem),
        f("colors", colors);
  }
  void SetColor(MatchColors color);  // begins a new life
  void Impact() { objectToHideOnImpact->setActive(false); }
  void PlayMuzzleParticles();  // once in a life

  Ref<Object> objectToHideOnImpact;
  Ref<engine::ParticleSystem> muzzleParticleSystem;  // may be none
  std::vector<ColorPivot> colors;

 private:
  bool muzzleEffectPlayed_ = false;
};

// Sets what it stands on, both ships and all paths, right above the board, as wide as that. Eight units span
// the middles of its outer columns.
class PvpSceneAligner final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("marinescapesCamera", marinescapesCamera); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  Ref<engine::Camera> marinescapesCamera;
};

// Flies the bullets of both sides, and knows the line for all others.
class PvpBulletAnimator final : public Component,
                                public IVisualMarinescapeListener,
                                public IVisualBulletPositioner,
                                public IBoardRectModifier {
 public:
  void fields(engine::Fields& f) override;
  void destroyed() override;
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  void PositionBullet(VisualPiece& visualBullet, const BulletState& bulletState) override;
  void ModifyBoardRect(GameBoard&, VisualBoard&, Rect&) override {}  // a duel takes no room above the board

  float BulletMaxY2dPosition() const { return bulletMaxY2dPosition_; }  // the line, in rows
  float TwoDToThreeDScaleMultiplier() const { return twoDToThreeDScaleMultiplier_; }
  float GetXPosition(float column) const;  // in this object's space
  // The scene's point for a place of the board above the line; `path` tells its height and depth.
  Vec3 ScenePoint(const BezierSpline& path, Vec2 boardPosition) const;

  Ref<engine::Camera> marinescapesCamera;
  Ref<Place> friendPivot;
  Ref<BezierSpline> spline,
      enemySpline;  // both from the player's ship to the enemy's, in this object's space
  Curve movementCurve, movementCurveEnemy;
  Asset<Object> bulletPrefab, bulletImpactPrefab;
  float bulletImpactDuration = 1, bulletMaxY2dPositionOffset = 0.5f;

 private:
  struct Shown {
    VisualPiece* Bullet;
    PvpVisualProjectile* Projectile;
  };
  PvpVisualProjectile* ProjectileOf(const VisualPiece& visualBullet) const;
  void OnAnchorMoved();
  void OnVisualBulletCreated(VisualPiece& visualBullet);
  void OnVisualBulletKilled(VisualPiece& visualBullet);

  VisualBoard* visualBoard_ = nullptr;
  Ref<BattleVisualSystem> battleVisualSystem_;
  IVisualBulletPositioner* defaultBulletPositioner_ = nullptr;
  std::unique_ptr<GameObjectPool> bulletPool_, bulletImpactPool_;
  std::vector<Shown> projectiles_;
  Vec3 minPosition_, maxPosition_;  // under the ends of the board's upper edge
  float bulletMaxY2dPosition_ = 0, twoDToThreeDScaleMultiplier_ = 1;
};

// Lets seekers of both sides go on in the scene.
class PvpPowerPieceAnimator final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("bulletAnimator", bulletAnimator); }
  void late() override;
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  Ref<PvpBulletAnimator> bulletAnimator;

 private:
  struct TrackedPiece {
    const ActivatedSeekerState* SeekerState;
    Ref<VisualPiece> Piece;
    int OriginalLayer;
  };
  void OnGameBoardChanged();
  void OnVisualPieceCreated(Piece& piece, VisualPiece& visualPiece);
  void TryTrack(Piece& piece, VisualPiece& visualPiece);
  void UpdateTrackedPiece(const TrackedPiece& tracked) const;
  VisualBoard* visualBoard_ = nullptr;
  std::vector<TrackedPiece> trackedPieces_;
};

// Lets the heads of rockets that fly upwards go on in the scene.
class PvpRocketAnimator final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override {
    f("bulletAnimator", bulletAnimator), f("rocketSpline", rocketSpline), f("rocketPrefab", rocketPrefab);
    f("rocketImpactPrefab", rocketImpactPrefab), f("rocketImpactDuration", rocketImpactDuration),
        f("pieceHideOffset", pieceHideOffset);
  }
  void late() override;
  void destroyed() override;
  void MarinescapeInitialized(VisualBoard& visualBoard) override;

  Ref<PvpBulletAnimator> bulletAnimator;
  Ref<BezierSpline> rocketSpline;
  Asset<Object> rocketPrefab, rocketImpactPrefab;
  float rocketImpactDuration = 1;
  float pieceHideOffset = 0;  // rows above the line in which both are seen

 private:
  struct TrackedPiece {
    const ActiveRocketState* RocketState;
    const DunmereGameBoard::RocketHead* RocketHead;
    std::vector<Ref<engine::Renderer>> Renderers;
    Ref<Object> RocketInstance;
  };
  void OnRocketHeadStarted(ActiveRocketState* state, RocketHead* head, BoardEffect* boardEffect);
  void UpdateTrackedPiece(const TrackedPiece& tracked) const;
  void DestroyTrackedPiece(const TrackedPiece& tracked);
  VisualBoard* visualBoard_ = nullptr;
  std::vector<TrackedPiece> trackedPieces_;
  std::unique_ptr<GameObjectPool> rocketPool_, rocketImpactPool_;
};

}  // namespace Pvp
}  // namespace DunmereGameBoard
