/*
 * Places the pieces of a battle in four kinds of scene and keeps three of them lined up with an
 * anchor on the board. BattleStarted comes first: it stores the battle and listens to AnchorMoved,
 * or, in PvpBattleArena, works out the row spacing. ParentVisualPiece hangs a piece in the scene,
 * MoveVisualPiece changes its cell, and AnimateToStage brings a stage into view. Alignment sends
 * the anchor's ends through the board camera and the arena's camera onto a plane; BattleArena2d
 * instead copies the anchor's place and scale.
 */
#include "boardview/battles/BattleArenas.h"

#include <fmt/format.h>

#include "boardview/core/GameObjectPool.h"
#include "engine/core/Errors.h"

namespace DunmereGameBoard {

TYPE(BattleArena2d)
TYPE(LinearBattleArena)
TYPE(UnderwaterBattleArena)
TYPE(PvpBattleArena)

namespace {

void Hang(VisualPiece& visualPiece, Place& on) {
  visualPiece.place()->setParent(&on);
  LayerHelper::SetLayerRecursively(visualPiece.object(), on.object()->layer());
}

// A piece with its own movement component is told the target and moves itself; any other jumps
// there.
void MoveTo(VisualPiece& visualPiece, Vec3 localPosition) {
  if (auto* movement = visualPiece.object()->get<IVisualBattleTargetMovement>())
    movement->BattleTargetMovementChanged(localPosition);
  else
    visualPiece.place()->setPosition(localPosition);
}

Vec3 PlaneOf(const BattleTargetState& state) {
  return {static_cast<float>(state.X), static_cast<float>(state.Y), 0};
}

// The plane z = 0 of the root, where the anchor's ends are seen.
struct AnchorOnPlane {
  // A point is valid only if its flag is set, and is in the root's local space.
  bool leftMet = false, rightMet = false;
  Vec3 left, right;
};
AnchorOnPlane Project(const BattleVisualSystem& battle, Vec2 anchorSize, const engine::Camera& boardCamera,
                      const engine::Camera& camera, const Place& root) {
  auto meet = [&](Vec3 end, Vec3& point) {
    // Viewport coordinates are relative to a camera's picture, so the same spot can be looked up
    // in the other camera. The ray is then turned into the root's space, where the plane is simply
    // z = 0.
    const Vec2 seen = boardCamera.worldToViewport(battle.Anchor()->pointToWorld(end)).xy();
    const engine::Ray ray = AnchorTransformHelper::TransformRay(root, camera.viewportRay(seen));
    float distance = 0;
    if (!ray.meetsPlane({0, 0, -1}, {}, distance)) return false;
    point = ray.at(distance);
    return true;
  };
  AnchorOnPlane result;
  result.leftMet = meet({}, result.left);
  result.rightMet = meet({anchorSize, 0}, result.right);
  return result;
}

}  // namespace

namespace AnchorTransformHelper {

void SpanAnchor(Place& root, Vec3 min, Vec3 max) {
  // Both ends are converted before the root moves, since its own transform is part of the
  // conversion.
  const Vec3 left = root.pointToWorld(min), right = root.pointToWorld(max);
  root.setWorldPosition(left);
  // Ends 16 apart give scale 2, so 8 local units fill the span when no parent scales the root.
  root.setScale(engine::distance(left, right) * 0.125f);
}

engine::Ray TransformRay(const Place& localTransform, const engine::Ray& worldSpaceRay) {
  const engine::Mat4 toLocal = localTransform.fromWorld();
  return {toLocal.point(worldSpaceRay.origin), toLocal.direction(worldSpaceRay.direction)};
}

bool TryCalculateMinMax(const BattleVisualSystem& battleVisualSystem, Vec2 anchorSize,
                        const engine::Camera& boardCamera, const engine::Camera& camera, const Place& root,
                        Vec3& min, Vec3& max) {
  const AnchorOnPlane found = Project(battleVisualSystem, anchorSize, boardCamera, camera, root);
  const bool met = found.leftMet && found.rightMet;
  min = met ? found.left : Vec3{};
  max = met ? found.right : Vec3{};
  return met;
}

bool TryCalculateMinMax(const BattleVisualSystem& battleVisualSystem, const engine::Camera& boardCamera,
                        const engine::Camera& camera, const Place& root, Vec3& min, Vec3& max) {
  return TryCalculateMinMax(battleVisualSystem, {battleVisualSystem.Anchor()->sizeDelta().x, 0}, boardCamera,
                            camera, root, min, max);
}

}  // namespace AnchorTransformHelper

// --- side by side ---------------------------------------------------------------------------------------

void BattleArena2d::BattleCamera::SetPosition(Vec2 newPosition) {
  position = newPosition;
  // The root moves against the camera: offset (1,2), position (3,0) and scale 2 put it at (-5,2).
  // Offset.z is added to the present z on each call, so it has to stay 0 for the depth to hold.
  rootTransform->setPosition({Offset.xy() - position * scale, rootTransform->position().z + Offset.z});
  rootTransform->setScale({scale, scale, 1});
}

void BattleArena2d::BattleStarted(BattleVisualSystem& battleVisualSystem) {
  battleVisualSystem_ = &battleVisualSystem;
  camera_ = {&*rootTransform};
  anchorMoved_ = battleVisualSystem.AnchorMoved.add(Ref<Component>(this), [this] { OnAnchorMoved(); });
}

void BattleArena2d::OnAnchorMoved() {
  const Place &anchor = *battleVisualSystem_->Anchor(), *parent = rootTransform->parent();
  const Vec3 at = anchor.worldPosition();
  // Place and scale are taken relative to the parent because the root's are local: an anchor of
  // world scale 3 under a parent of 2 gives 1.5.
  camera_.Offset = {(parent ? parent->pointFromWorld(at) : at).xy(), 0};
  camera_.scale = anchor.worldScale().x / (parent ? parent->worldScale().x : 1);
  // The same position again, to apply the new offset and scale.
  camera_.SetPosition(camera_.position);
}

void BattleArena2d::ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                                      std::int32_t stageIndex) {
  Hang(visualPiece, *stages[static_cast<std::size_t>(stageIndex)]);
  visualPiece.place()->setPosition(PlaneOf(state));
}
void BattleArena2d::MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state, std::int32_t) {
  MoveTo(visualPiece, PlaneOf(state));
}

Step BattleArena2d::AnimateToStage(std::int32_t stageIndex) {
  const Ref<Place> stage = stages[static_cast<std::size_t>(stageIndex)];
  // Stage 0 is shown at once; later ones are approached from where the camera stands.
  const Vec2 start = stageIndex == 0 ? stage->position().xy() : camera_.position;
  camera_.SetPosition(start);
  if (stageIndex == 0) co_return;
  Ref<BattleArena2d> self = this;
  co_yield FiberAnimation::Animate(2, [=](float t) {
    if (self) self->camera_.SetPosition(engine::lerp(start, stage->position().xy(), t));
  });
}

// --- above the board ------------------------------------------------------------------------------------

void LinearBattleArena::BattleStarted(BattleVisualSystem& battleVisualSystem) {
  battleVisualSystem_ = &battleVisualSystem;
  anchorMoved_ = battleVisualSystem.AnchorMoved.add(Ref<Component>(this), [this] { OnAnchorMoved(); });
}

void LinearBattleArena::OnAnchorMoved() {
  Vec3 min, max;
  if (!AnchorTransformHelper::TryCalculateMinMax(*battleVisualSystem_, *visualBoard_->BoardCamera(), *cam,
                                                 *stagesRoot, min, max))
    throw engine::Error("Unable to get min max position in LinearBattleArena");
  AnchorTransformHelper::SpanAnchor(*stagesRoot, min, max);
}

void LinearBattleArena::ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                                          std::int32_t) {
  // The stage index plays no part: pieces of all stages share this root.
  Hang(visualPiece, *stagesRoot);
  visualPiece.place()->setPosition(PlaneOf(state));
}
void LinearBattleArena::MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                                        std::int32_t) {
  MoveTo(visualPiece, PlaneOf(state));
}

// --- under water ----------------------------------------------------------------------------------------

void UnderwaterBattleArena::BattleStarted(BattleVisualSystem& battleVisualSystem) {
  battleVisualSystem_ = &battleVisualSystem;
  anchorMoved_ = battleVisualSystem.AnchorMoved.add(Ref<Component>(this), [this] { OnAnchorMoved(); });
  std::int32_t made = 0;
  for (Stage& stage : stages) {
    // Stages with a pivot are left alone, also when a battle starts again. If just the first has
    // its own, the second gets the name Stage 1.
    if (stage.pivot) continue;
    stage.isAutomatic = true;
    Object* pivot = Object::createRect(fmt::format("Stage {}", ++made));
    // The pivot is posed in front of the camera while it has no parent, then attached keeping its
    // world pose.
    pivot->place()->setWorldPosition(cam->place()->pointToWorld({0, 0, 1}));
    pivot->place()->setWorldRotation(cam->place()->worldRotation());
    pivot->place()->setParent(&*mapRotatePivot, Place::Keep::World);
    LayerHelper::SetLayerRecursively(pivot, object()->layer());
    stage.pivot = pivot->place();
  }
}

void UnderwaterBattleArena::OnAnchorMoved() {
  // RealignStage turns the map to each stage in turn; the rotation on screen is put back
  // afterwards.
  const engine::Quat shown = mapRotatePivot->rotation();
  for (const Stage& stage : stages) RealignStage(stage);
  mapRotatePivot->setRotation(shown);
}

void UnderwaterBattleArena::RealignStage(const Stage& stage) {
  // The stage must be turned fully into view first, or the rays would meet its plane in the wrong
  // place.
  MoveCameraToStage(stage, {}, 1);
  const AnchorOnPlane found = Project(*battleVisualSystem_, {battleVisualSystem_->Anchor()->sizeDelta().x, 0},
                                      *visualBoard_->BoardCamera(), *cam, *stage.pivot);
  if (!found.leftMet || !found.rightMet)
    throw engine::Error(fmt::format("Unable to ray cast {} ray against plane for stage {}",
                                    found.leftMet ? "max" : "min", stage.pivot->object()->name()));
  AnchorTransformHelper::SpanAnchor(*stage.pivot, found.left, found.right);
}

void UnderwaterBattleArena::MoveCameraToStage(const Stage& stage, engine::Quat startRotation, float t) {
  // The map turns and the camera stays. From no rotation to 40 degrees, t = 0.5 gives 20; at t = 1
  // the start no longer matters.
  mapRotatePivot->setRotation(
      engine::slerp(startRotation, engine::Quat::euler({stage.mapRotationAngle, 0, 0}), t));
}

void UnderwaterBattleArena::ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState&,
                                              std::int32_t stageIndex) {
  // The cell is not applied here, only by MoveVisualPiece.
  Hang(visualPiece, *stages[static_cast<std::size_t>(stageIndex)].pivot);
}
void UnderwaterBattleArena::MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                                            std::int32_t) {
  visualPiece.place()->setPosition(PlaneOf(state));
}

Step UnderwaterBattleArena::AnimateToStage(std::int32_t stageIndex) {
  const auto index = static_cast<std::size_t>(stageIndex);
  if (index == 0) {
    MoveCameraToStage(stages[0], {}, 1);
    co_return;
  }
  Ref<UnderwaterBattleArena> self = this;
  const engine::Quat start = mapRotatePivot->rotation();
  co_yield FiberAnimation::Animate(0, mapRotationCurve, [=](float t) {
    // Captures the index and looks the stage up through self, which may be gone by then.
    if (self) self->MoveCameraToStage(self->stages[index], start, t);
  });
}

// --- ship to ship ---------------------------------------------------------------------------------------

void PvpBattleArena::BattleStarted(BattleVisualSystem&) {
  // PositionOf needs this. An enemy pivot 60 ahead of the friendly one gives 2 per row.
  zDeltaOffset_ = friendPivot->pointFromWorld(enemyPivot->worldPosition()).z / 30;
}

Vec3 PvpBattleArena::PositionOf(const BattleTargetState& state) const {
  // Enemy rows count back from 30 at their own pivot: with spacing 2, Y = 20 becomes row -10 and z
  // = -20, while a friendly Y = 10 lies at z = 20.
  const std::int32_t row = IsFriendly(state) ? state.Y : state.Y - 30;
  return {static_cast<float>(state.X), 0, zDeltaOffset_ * static_cast<float>(row)};
}

void PvpBattleArena::ParentVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state,
                                       std::int32_t) {
  Hang(visualPiece, IsFriendly(state) ? *friendPivot : *enemyPivot);
  visualPiece.place()->setPosition(PositionOf(state));
}
void PvpBattleArena::MoveVisualPiece(VisualPiece& visualPiece, const BattleTargetState& state, std::int32_t) {
  MoveTo(visualPiece, PositionOf(state));
}

}  // namespace DunmereGameBoard
