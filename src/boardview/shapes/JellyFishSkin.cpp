/*
 * Bends authored meshes by tying each vertex to one particle of a flat profile. At creation the
 * profile is built, its rest positions are stored and the meshes are bound; each frame
 * MoveParticles supplies offsets, from which the vertices are rebuilt on top of their bind
 * positions and dents. Fixed steps let the dents swing back, while Hit only sets their velocities.
 * The follower and the hitter use a skin solely through its base interface, by mesh and vertex
 * index.
 */
#include "boardview/shapes/JellyFishSkin.h"

#include <algorithm>
#include <limits>

#include "engine/core/Environment.h"

namespace DunmereGameBoard::JellyFishVisuals {

TYPE(JellyFishSkin)
TYPE(JellyFishSkinFollower)
TYPE(JellyFishHitter)

// Lit, with a smooth outline: where the surface turns away, and at open edges, which the mesh fades out.
SHADER(jelly, R"(
uniform vec4 _SunDirection = -0.4 0.75 -0.55 0;
uniform vec4 _OutlineColor = 0.43 0.11 0.3 1;
uniform float _OutlineWidth = 0.035;
uniform float _Shade = 0.5;
uniform float _AlphaMultiplier = 1;
float pixelsTo(float zeroAtEdge) {
  return zeroAtEdge / max(length(vec2(dFdx(zeroAtEdge), dFdy(zeroAtEdge))), 0.00001);
}
)",
       R"(
  float edge = min(pixelsTo(1.0 - dot(normal.xy, normal.xy)), pixelsTo(tint.a));
  float pixel = length(vec2(dFdx(position.x), dFdy(position.x)));
  vec4 c = texel(uv) * vec4(tint.rgb, 1.0);
  float light = dot(normalize(normal), normalize(_SunDirection.xyz));
  c.rgb *= mix(1.0, 0.55 + 0.6 * max(light, 0.0), _Shade);
  c.rgb = mix(_OutlineColor.rgb * c.a, c.rgb, clamp(edge - _OutlineWidth / pixel, 0.0, 1.0));
  return c * clamp(edge, 0.0, 1.0) * _AlphaMultiplier;
)")

void BoundJellyFishSkin::created() {
  simulation_ = std::make_unique<JellyFishSimulation>(jellyFishSetup);
  simulation_->CreateSimulation();
  // Rest positions are stored in the bell's space, the one in which JellyFishSkin later measures
  // its offsets, so an unchanged shape gives offsets of 0. Bind comes last because it searches the
  // particles.
  const engine::Mat4 toBell = simulation_->GetLocalWorld();
  for (const auto& particle : simulation_->Particles())
    particles_.push_back({toBell.point(particle.Position).xy(), {}});
  for (const auto& meshFilter : targetMeshes) Bind(*meshFilter);
}

void BoundJellyFishSkin::Bind(engine::MeshRenderer& meshFilter) {
  Skin& skin = skins_.emplace_back();
  skin.meshFilter = &meshFilter;
  // The renderer gets its own copy, since the vertices are overwritten every frame and the
  // authored mesh must stay as it was.
  skin.mesh = std::make_shared<engine::Mesh>(*meshFilter.mesh());
  skin.vertices = skin.mesh->vertices();
  meshFilter.setMesh(skin.mesh);

  const Place& shape = *jellyFishSetup.shapeCurve->place();
  const engine::Mat4 toShape = shape.fromWorld() * meshFilter.place()->toWorld();
  const engine::Mat4 toMesh = meshFilter.place()->fromWorld() * shape.toWorld();
  const auto& particles = simulation_->Particles();
  for (Vec3 v : skin.vertices) {
    const Vec3 p = toShape.point(v), outwards{p.x, 0, p.z};
    // Turns the vertex about the upright axis into the flat profile: (3, 2, 4) becomes (5, 2). The
    // first value is never negative, so vertices from all around the bell look for their particle
    // from the same side.
    const Vec2 onProfile{engine::length(outwards), p.y};
    auto nearer = [onProfile](const auto& a, const auto& b) {
      const Vec2 toA = a.Position - onProfile, toB = b.Position - onProfile;
      return dot(toA, toA) < dot(toB, toB);
    };
    BoundVertex& vertex = skin.boundVertices.emplace_back();
    vertex.particle =
        static_cast<std::size_t>(std::ranges::min_element(particles, nearer) - particles.begin());
    vertex.bindPosition = v;
    // Both directions are kept in mesh space, so that GetPosition can apply the flat offset
    // without any further transform.
    vertex.outwardsVector = toMesh.direction(engine::normalized(outwards));
    vertex.upVector = toMesh.direction({0, 1, 0});
  }
}

void BoundJellyFishSkin::fixedStep() {
  const float dt = engine::environment().fixedStep;
  for (Skin& skin : skins_)
    for (BoundVertex& v : skin.boundVertices) {
      // A damped spring towards no dent, with the new velocity used at once for the position. With
      // a dent of 0.1, no velocity, force 50, damping 0.9 and dt 0.02, the velocity becomes -0.09
      // and the dent 0.0982.
      v.hitVelocity = (v.hitVelocity - v.hitPosition * (dt * hitStraightenForce)) * hitDamping;
      v.hitPosition += v.hitVelocity * dt;
    }
}

void BoundJellyFishSkin::frame() {
  // The offsets must be ready before any skin is rebuilt, as all skins share them. Vertices start
  // from the bind position each time, so no error builds up over the frames.
  MoveParticles();
  for (Skin& skin : skins_) {
    for (std::size_t k = 0; k < skin.vertices.size(); ++k)
      skin.vertices[k] = skin.boundVertices[k].GetPosition(particles_);
    skin.mesh->setVertices(skin.vertices);
    skin.mesh->recalculateNormals();
    skin.mesh->recalculateBounds();
  }
}

std::int32_t ClosestVertex(const std::vector<Vec3>& vertices, Vec3 position) {
  std::int32_t closest = -1;
  float least = std::numeric_limits<float>::infinity();
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    const Vec3 way = vertices[i] - position;
    // Squared distances suffice for comparing, and of equally near vertices the first wins.
    if (dot(way, way) < least) {
      least = dot(way, way);
      closest = static_cast<std::int32_t>(i);
    }
  }
  return closest;
}

// Compares in the space of the mesh, against the vertices of the last rebuilt frame. A mesh
// without vertices gives -1, which GetVertexWorldPosition answers with an exception from at().
std::int32_t BoundJellyFishSkin::GetClosestVertexIndex(std::int32_t meshIndex, Vec3 worldPosition) const {
  const Skin& skin = SkinAt(meshIndex);
  return ClosestVertex(skin.vertices, skin.meshFilter->place()->pointFromWorld(worldPosition));
}
Vec3 BoundJellyFishSkin::GetVertexWorldPosition(std::int32_t meshIndex, std::int32_t vertexIndex) const {
  const Skin& skin = SkinAt(meshIndex);
  return skin.meshFilter->place()->pointToWorld(skin.vertices.at(static_cast<std::size_t>(vertexIndex)));
}

void BoundJellyFishSkin::Hit(Vec3 worldPosition, float radius, float strength) {
  for (Skin& skin : skins_) {
    const engine::Mat4 toMesh = skin.meshFilter->place()->fromWorld();
    const Vec3 centre = toMesh.point(worldPosition);
    // The radius is measured along x alone, which presumes a mesh scaled evenly on all axes.
    const float reach = engine::length(toMesh.direction({radius, 0, 0}));
    for (BoundVertex& v : skin.boundVertices) {
      const float distance = engine::distance(v.bindPosition, centre);
      // The push fades linearly towards the edge: at a quarter of the reach, strength 4 gives 3.
      // It replaces the vertex's velocity, so quick hits do not add up. A reach of 0 lets nothing
      // through and is never divided by.
      if (distance < reach) v.Hit(centre, (1 - distance / reach) * strength);
    }
  }
}

void JellyFishSkin::fixedStep() {
  simulation_->Simulate(engine::environment().fixedStep);
  BoundJellyFishSkin::fixedStep();
}

// Each pose is brought into the bell's space before the rest position is subtracted, so a chain
// that has moved or tilted as a whole gives no offset; only a change of shape reaches the
// vertices.
void JellyFishSkin::MoveParticles() {
  const engine::Mat4 toBell = simulation_->GetLocalWorld();
  for (std::size_t i = 0; i < particles_.size(); ++i)
    particles_[i].offset =
        toBell.point(simulation_->Particles()[i].Position).xy() - particles_[i].restPosition;
}

void JellyFishSkin::Hit(Vec3 worldPosition, float radius, float strength) {
  BoundJellyFishSkin::Hit(worldPosition, radius, strength);
  // The simulation takes no place or strength: the whole bell contracts, even if the hit reached
  // no vertex.
  simulation_->Hit();
}

void JellyFishSkinFollower::late() {
  const bool first = vertex_ < 0;
  if (first) vertex_ = jellyFishSkin->GetClosestVertexIndex(0, place()->worldPosition());
  Vec3 at = jellyFishSkin->GetVertexWorldPosition(0, vertex_);
  if (place()->parent()) at = place()->parent()->pointFromWorld(at);
  // The distance is taken once, so the first call leaves the object where it was. Later it follows
  // the vertex's movement but does not turn with the surface.
  if (first) rest_ = place()->position() - at;
  place()->setPosition(at + rest_);
}

void JellyFishHitter::frame() {
  auto hit = [this] { jellyFishSkin->Hit(place()->worldPosition(), radius, strength); };
  // The flag is cleared as it is read, so one request gives one hit; it neither needs AutoHit nor
  // resets its timer.
  if (std::exchange(Hit, false)) hit();
  if (!AutoHit) return;
  autoHitTime_ += engine::environment().delta;
  if (autoHitTime_ <= AutoHitInterval) return;
  // Time beyond the interval is dropped: with an interval of 1 and frames of 0.4, hits come every
  // 1.2 seconds.
  autoHitTime_ = 0;
  hit();
}

}  // namespace DunmereGameBoard::JellyFishVisuals
