/*
 * Moves the profile's particles by curves over time and height instead of stepping the simulation.
 * The base class still builds the simulation, but only its rest positions are used here. A hit
 * dents the skin and starts a fiber that raises and lowers one shared value, which MoveParticles
 * advances and reads once a frame.
 */
#include "boardview/shapes/JellyFishSkinSineAnimation.h"

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard::JellyFishVisuals {

TYPE(JellyFishSkinSineAnimation)

void JellyFishSkinSineAnimation::created() {
  BoundJellyFishSkin::created();
  auto height = [](const Particle& p) { return p.restPosition.y; };
  // The base must have filled the particles, as minmax needs at least one. Heights from -1 to 3
  // put a particle at 0 at 0.25; a flat profile gives 0 throughout.
  const auto [lowest, highest] = std::ranges::minmax(particles_, {}, height);
  const float low = height(lowest), size = height(highest) - low;
  for (const Particle& p : particles_) heights_.push_back(size > 0 ? (height(p) - low) / size : 0);
}

void JellyFishSkinSineAnimation::MoveParticles() {
  hitFiber_.Step();
  time_ += contractionSpeed * engine::environment().delta;
  // Evaluated without a hit as well, so a curve that is not 0 at 0 shifts the bell permanently.
  const float hit = hitContractionCurve.evaluate(hitValue_);
  for (std::size_t i = 0; i < particles_.size(); ++i) {
    const float height = heights_[i], sum = hit + contractionCurve.evaluate(time_ + height * offset);
    particles_[i].offset = {sum * contractionWeight.evaluate(height),
                            sum * contractionHeightWeight.evaluate(height)};
  }
}

void JellyFishSkinSineAnimation::Hit(Vec3 worldPosition, float radius, float strength) {
  BoundJellyFishSkin::Hit(worldPosition, radius, strength);
  // A hit during the fade adds its dents but does not restart the fade.
  if (hitFiber_.IsTerminated()) hitFiber_.Start(DoHit());
}

Step JellyFishSkinSineAnimation::DoHit() {
  // Each yield waits for the next Step. Speed 4 and frames of 0.1 give 0.4, 0.8 and 1.2, after
  // which the descent starts from 1. Both speeds must be positive, or the fiber never ends and
  // later hits start no fade.
  for (; hitValue_ < 1; co_yield nullptr) hitValue_ += engine::environment().delta * hitFadeUpSpeed;
  for (hitValue_ = 1; hitValue_ > 0; co_yield nullptr)
    hitValue_ -= engine::environment().delta * hitFadeDownSpeed;
  hitValue_ = 0;
}

bool JellyFishSkinSineAnimation::TryRayCast(std::int32_t skinIndex, const engine::Ray& worldRay,
                                            RayCastingHitInfo& hitInfo) const {
  const Skin& skin = SkinAt(skinIndex);
  const Place& place = *skin.meshFilter->place();
  // The ray goes into mesh space, which is cheaper than taking every vertex to the world; the hit
  // is then converted back.
  if (!MeshRaycasting::DoMeshRayCast(MeshRaycasting::GetLocalRay(place, worldRay), skin.vertices,
                                     skin.mesh->triangles(), hitInfo))
    return false;
  hitInfo = {place.pointToWorld(hitInfo.position),
             engine::normalized(place.toWorld().direction(hitInfo.normal))};
  return true;
}

}  // namespace DunmereGameBoard::JellyFishVisuals
