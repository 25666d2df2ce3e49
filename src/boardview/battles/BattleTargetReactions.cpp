/*
 * Lets a battle target react to hits and to its death, with animations on the figure and pooled
 * effects on the board and in the sea scene. The hit animator and the effect spawner listen to the
 * piece's hits on their own, while the death animator shuts the hit animator off before its own
 * state plays. The functions at the end carry points between the board's camera and the scene's
 * camera, with the viewport as the space they share. Each target's index reaches both its own
 * renderers and its hit effects as a stencil value.
 */
#include "boardview/battles/BattleTargetReactions.h"

#include <algorithm>

#include "board/kernel/Colors.h"
#include "boardview/battles/BattleArenas.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(BattleTargetHitAnimator)
TYPE(BattleTargetDeathAnimator)
TYPE(BattleTargetHitEffectSpawner)

using GameObjectSharerComponentHelper::FindCorrespondingComponent;

void BattleTargetHitAnimator::OnInitialized() {
  battleTargetState_ = Piece().States.GetState<BattleTargetState>();
  Enable();
}

// Without a VisualPiece no subscription is made, though the flag is still cleared. The token is
// kept so that Disable can end the subscription before the component goes.
void BattleTargetHitAnimator::Enable() {
  if (VisualPiece)
    wasHit_ = Piece().WasHit.add(engine::UntilGone<Component>(this),
                                 [this](const HitInfo& hit) { PieceOnWasHit(hit); });
  isDisabled_ = false;
}

void BattleTargetHitAnimator::Disable() {
  wasHit_.remove();
  isDisabled_ = true;
}

void BattleTargetHitAnimator::PieceOnWasHit(const HitInfo& hit) {
  if (isDisabled_ || !battleTargetState_) return;
  // Columns count from the target's left edge: a hit at x 7 on a target at X 5 looks for the entry
  // with x 2. If the list has none, defaultHit is used.
  const std::int32_t column = hit.attackInfo.at.x - battleTargetState_->X;
  const auto found = std::ranges::find(hitAnimations, column, &HitAnimationAtLocation::x);
  PlayHitAnimation(found == hitAnimations.end() ? defaultHit : *found);
}

void BattleTargetHitAnimator::PlayHitAnimation(const HitAnimationAtLocation& hit) {
  // An empty list means no reaction. It has to be caught here, since there would be no element to
  // pick below.
  if (hit.animations.empty()) return;
  const auto count = static_cast<std::int32_t>(hit.animations.size());
  const std::string& state =
      hit.animations[static_cast<std::size_t>(engine::environment().random.range(0, count))];
  // The state is drawn once and sent to all animators, so each additional animator needs states of
  // the same names.
  animator->crossFade(state, transitionDuration);
  for (const auto& additional : additionalAnimators) additional->crossFade(state, transitionDuration);
}

void BattleTargetHitAnimator::RootWillBeReplaced(Object* oldRoot, Object* newRoot) {
  // Looks up the counterparts while the old root can still be searched. A component that holds on
  // to its old animator would go on driving the replaced figure.
  animator = FindCorrespondingComponent(oldRoot, newRoot, &*animator);
  for (auto& additional : additionalAnimators)
    additional = FindCorrespondingComponent(oldRoot, newRoot, &*additional);
  isDisabled_ = false;
}

void BattleTargetDeathAnimator::OnInitialized() {
  deathStarted_ = Piece().DeathSequenceStarted.add(engine::UntilGone<Component>(this),
                                                   [this] { PieceOnDeathSequenceStarted(); });
}

void BattleTargetDeathAnimator::PieceOnDeathSequenceStarted() {
  // Comes before the death state starts, so that a later hit can't cross-fade away from it. The
  // hit animator is optional.
  if (hitAnimator) hitAnimator->Disable();
  animator->play(deathAnimation);
}

void BattleTargetHitEffectSpawner::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo& hit) { PieceOnWasHit(hit); });
  environmentCamera_ = VisualMarinescapeSystem::EnvironmentCameraOf(VisualBoard());
}

void BattleTargetHitEffectSpawner::PieceOnWasHit(const HitInfo& hit) {
  using namespace BattleTargetVisuals;
  SpawnBulletEffect(VisualBoard(), bulletEffect.get(), hit, hitEffectScreenOffset);
  // The splash on the board needs no scene camera, but the hit on the figure does, so it is left
  // out when the camera is gone.
  if (environmentCamera_)
    SpawnHitEffect(VisualBoard(), hitEffect.get(), *hitParentTransform,
                   RayBehind(VisualBoard(), *environmentCamera_, hit.attackInfo.at), object()->layer(),
                   index_);
}

void BattleTargetHitEffectSpawner::SetIndex(std::int32_t index) {
  // Kept for hit effects spawned later; the renderers that already exist get the value now.
  index_ = index;
  for (auto* renderer : object()->getAllBelow<engine::Renderer>(true))
    BattleTargetVisuals::SetRendererIndex(renderer, index);
}

namespace BattleTargetVisuals {

engine::Ray RayBehind(VisualBoard& visualBoard, const engine::Camera& environmentCamera, Coord at) {
  // The cell goes from board space to world, then to the board camera's viewport. That point is
  // where the scene camera's ray starts its way, so both cameras must cover the same part of the
  // screen.
  const Vec3 world = visualBoard.BoardRoot()->pointToWorld(Vec3{at.ToVector2()});
  return environmentCamera.viewportRay(visualBoard.BoardCamera()->worldToViewport(world).xy());
}

Vec3 OnBoard(const VisualBoard& visualBoard, const engine::Camera* environmentCamera, Vec3 world) {
  const engine::Camera* board = visualBoard.BoardCamera();
  // Hands on the whole vector, third component included, where RayBehind keeps just x and y. With
  // either camera absent the point comes back unchanged.
  return environmentCamera && board ? board->viewportToWorld(environmentCamera->worldToViewport(world))
                                    : world;
}

void SpawnBulletEffect(VisualBoard& visualBoard, const BoardEffect* bulletEffect, const HitInfo& hit,
                       Vec3 offset) {
  const Piece* attacker = hit.attackInfo.attacker;
  const auto* colors = attacker ? attacker->States.GetState<ColorableState>() : nullptr;
  // The colours come from the attacker's ColorableState, so a hit without an attacker, or from one
  // without that state, makes no splash.
  if (!bulletEffect || !colors) return;
  visualBoard.Pool().SpawnEffectInstance(bulletEffect, Vec3{hit.attackInfo.at.ToVector2()} + offset,
                                         visualBoard.BoardRoot()->object()->layer(), {colors->GetColors()});
}

void SpawnHitEffect(VisualBoard& visualBoard, const BoardEffect* hitEffect, Place& parent,
                    const engine::Ray& worldRay, std::int32_t layer, std::int32_t stencilIndex) {
  // In the parent's own space the plane is simply z = 0 through the origin, and the point found
  // below can be used as a local position.
  const engine::Ray ray = AnchorTransformHelper::TransformRay(parent, worldRay);
  float distance = 0;
  if (!ray.meetsPlane({0, 0, -1}, {}, distance)) return;
  BoardEffect* effect = visualBoard.Pool().SpawnEffectInstance(hitEffect, {}, layer);
  if (!effect) return;
  // The pool's parent has to be read before the effect is moved, or it couldn't be given back.
  Place *place = effect->place(), *before = place->parent();
  place->setParent(&parent);
  place->setPosition(ray.at(distance));
  place->setRotation({});
  place->setScale(1);
  // Position, rotation and scale were set in the target parent's space; keeping the world
  // placement preserves them under the old parent.
  place->setParent(before, Place::Keep::World);
  SetRendererIndex(effect->object()->getBelow<engine::Renderer>(true), stencilIndex);
}

void SpawnKnockOutEffect(VisualBoard& visualBoard, const BoardEffect* knockOutEffect, Place* at,
                         std::int32_t layer) {
  if (!knockOutEffect || !at) return;
  BoardEffect* effect = visualBoard.Pool().SpawnEffectInstance(knockOutEffect, {}, layer);
  if (!effect) return;
  Place* place = effect->place();
  place->setParent(at);
  place->setPosition({});
  place->setScale(1);
  place->setRotation({});
  place->setParent(visualBoard.Pool().EffectsParent(), Place::Keep::World);
}

void SetRendererIndex(engine::Renderer* renderer, std::int32_t stencilIndex) {
  static const int stencil = engine::propertyId("_Stencil");
  if (!renderer || !renderer->material() || !renderer->material()->has("_Stencil")) return;
  // Shifted by one: index 0 draws with 1 and index 3 with 4, which leaves 0 to no target counted
  // from 0.
  renderer->ownMaterial().properties.set(stencil, stencilIndex + 1);
}

}  // namespace BattleTargetVisuals

}  // namespace DunmereGameBoard
