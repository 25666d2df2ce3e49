#pragma once

#include "boardview/battles/BattleVisualSystem.h"

namespace DunmereGameBoard {

// Carries the board's upper edge through the screen into a sea scene of another depth.
namespace AnchorTransformHelper {

// The points of the plane z = 0 of `root` that are seen behind the anchor's ends, in the space of `root`.
// False when the scene's camera doesn't see that plane there.
bool TryCalculateMinMax(const BattleVisualSystem& battleVisualSystem, Vec2 anchorSize,
                        const engine::Camera& boardCamera, const engine::Camera& camera, const Place& root,
                        Vec3& min, Vec3& max);
bool TryCalculateMinMax(const BattleVisualSystem& battleVisualSystem, const engine::Camera& boardCamera,
                        const engine::Camera& camera, const Place& root, Vec3& min, Vec3& max);
engine::Ray TransformRay(const Place& localTransform, const engine::Ray& worldSpaceRay);
// Places and scales the root so that eight of its units span the anchor, whose ends are in its space.
void SpanAnchor(Place& root, Vec3 min, Vec3 max);

}  // namespace AnchorTransformHelper

// Stages side by side in the board's own space. To come to another one, they pass by.
class BattleArena2d final : public Component, public IBattleArena {
 public:
  void fields(engine::Fields& f) override { f("stages", stages), f("rootTransform", rootTransform); }
  void BattleStarted(BattleVisualSystem& battleVisualSystem) override;
  std::int32_t StageCount() const override { return static_cast<std::int32_t>(stages.size()); }
  void ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                         std::int32_t stageIndex) override;
  void MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                       std::int32_t stageIndex) override;
  Step AnimateToStage(std::int32_t stageIndex) override;

  std::vector<Ref<Place>> stages;
  Ref<Place> rootTransform;  // of all stages

  // Moves the root so that one point of it lies at the offset, and as large as the board.
  struct BattleCamera {
    void SetPosition(Vec2 position);
    Place* rootTransform = nullptr;
    Vec2 position;
    Vec3 Offset;
    float scale = 1;
  };

 private:
  void OnAnchorMoved();
  BattleCamera camera_;
  BattleVisualSystem* battleVisualSystem_ = nullptr;
  engine::ScopedToken anchorMoved_;
};

// All stages in one place, right above the board.
class LinearBattleArena final : public Component, public IBattleArena, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("stagesRoot", stagesRoot), f("cam", cam); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override { visualBoard_ = &visualBoard; }
  void BattleStarted(BattleVisualSystem& battleVisualSystem) override;
  std::int32_t StageCount() const override { return std::numeric_limits<std::int32_t>::max(); }
  void ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                         std::int32_t stageIndex) override;
  void MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                       std::int32_t stageIndex) override;
  Step AnimateToStage(std::int32_t) override { co_return; }

  Ref<Place> stagesRoot;
  Ref<engine::Camera> cam;

 private:
  void OnAnchorMoved();
  BattleVisualSystem* battleVisualSystem_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  engine::ScopedToken anchorMoved_;
};

// The world turns before the camera, and each stage comes up with it.
class UnderwaterBattleArena final : public Component, public IBattleArena, public IVisualMarinescapeListener {
 public:
  struct Stage {
    Ref<Place> pivot;            // one is made where there is none
    float mapRotationAngle = 0;  // degrees
    bool isAutomatic = false;
    void fields(engine::Fields& f) { f("pivot", pivot), f("mapRotationAngle", mapRotationAngle); }
  };
  void fields(engine::Fields& f) override {
    f("mapRotatePivot", mapRotatePivot), f("stages", stages), f("mapRotationCurve", mapRotationCurve),
        f("cam", cam);
  }
  void MarinescapeInitialized(VisualBoard& visualBoard) override { visualBoard_ = &visualBoard; }
  void BattleStarted(BattleVisualSystem& battleVisualSystem) override;
  std::int32_t StageCount() const override { return static_cast<std::int32_t>(stages.size()); }
  void ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                         std::int32_t stageIndex) override;
  void MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                       std::int32_t stageIndex) override;
  Step AnimateToStage(std::int32_t stageIndex) override;

  Ref<Place> mapRotatePivot;
  std::vector<Stage> stages;
  Curve mapRotationCurve;
  Ref<engine::Camera> cam;

 private:
  void OnAnchorMoved();
  void RealignStage(const Stage& stage);
  void MoveCameraToStage(const Stage& stage, engine::Quat startRotation, float t);
  BattleVisualSystem* battleVisualSystem_ = nullptr;
  VisualBoard* visualBoard_ = nullptr;
  engine::ScopedToken anchorMoved_;
};

// Two ships: the player's near, the other one far away.
class PvpBattleArena final : public Component, public IBattleArena {
 public:
  void fields(engine::Fields& f) override { f("friendPivot", friendPivot), f("enemyPivot", enemyPivot); }
  void BattleStarted(BattleVisualSystem& battleVisualSystem) override;
  std::int32_t StageCount() const override { return 1; }
  void ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                         std::int32_t stageIndex) override;
  void MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                       std::int32_t stageIndex) override;
  Step AnimateToStage(std::int32_t) override { co_return; }

  Ref<Place> friendPivot, enemyPivot;

 private:
  static bool IsFriendly(const BattleTargetState& state) { return state.Y < 15; }
  Vec3 PositionOf(const BattleTargetState& state) const;
  float zDeltaOffset_ = 0;  // of one row
};

}  // namespace DunmereGameBoard
