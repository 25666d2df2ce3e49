/*
 * Turns each hit on the piece into a bullet splash, a dent in the skin and a hit effect, and its
 * death into the escape animation with a knock-out effect. OnInitialized hooks both events and
 * fetches the camera that a hit needs to get from the board into the scene.
 */
#include "boardview/battles/JellyFishVisuals.h"

#include "boardview/battles/BattleArenas.h"

namespace DunmereGameBoard::Bosses {

TYPE(JellyFishVisuals)

using namespace BattleTargetVisuals;

void JellyFishVisuals::OnInitialized() {
  const engine::UntilGone<Component> self(this);
  Piece().WasHit.add(self, [this](const HitInfo& hit) { PieceOnWasHit(hit); });
  environmentCamera_ = VisualMarinescapeSystem::EnvironmentCameraOf(VisualBoard());
  Piece().DeathSequenceStarted.add(self, [this] { PieceOnDeathSequenceStarted(); });
  animation->play(idleAnimation);
}

void JellyFishVisuals::PieceOnWasHit(const HitInfo& hit) {
  SpawnBulletEffect(VisualBoard(), bulletEffect.get(), hit, hitEffectScreenOffset);
  // The camera may be gone before the boss; then the splash on the board is all that shows.
  if (!environmentCamera_) return;
  const engine::Ray behind = RayBehind(VisualBoard(), *environmentCamera_, hit.attackInfo.at);
  const engine::Ray ray = AnchorTransformHelper::TransformRay(*hitSphereTransform, behind);
  float distance = 0;
  // Only x of the point on the plane z = 0 is kept, so the dent sits on the x axis. A ray that
  // misses the plane makes no dent, yet the hit effect still follows.
  if (ray.meetsPlane({0, 0, -1}, {}, distance)) {
    const engine::Mat4& toWorld = hitSphereTransform->toWorld();
    jellyFishSkin->Hit(toWorld.point({ray.at(distance).x, 0, 0}),
                       std::abs(toWorld.direction({radius, 0, 0}).x), strength);
  }
  SpawnHitEffect(VisualBoard(), hitEffect.get(), *hitParentTransform, behind, object()->layer(), index_);
}

void JellyFishVisuals::PieceOnDeathSequenceStarted() {
  animation->play(escapeAnimation);
  SpawnKnockOutEffect(VisualBoard(), knockOutEffect.get(), knockOutEffectPosition.get(), object()->layer());
}

void JellyFishVisuals::SetIndex(std::int32_t index) {
  index_ = index;
  for (auto* renderer : object()->getAllBelow<engine::Renderer>(true)) SetRendererIndex(renderer, index);
}

}  // namespace DunmereGameBoard::Bosses
