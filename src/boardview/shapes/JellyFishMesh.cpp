/*
 * Builds and animates a jellyfish whose bell is an outline turned about an axis. Initialize lays
 * out triangles and texture coordinates once; UpdateMesh then rewrites the vertex positions from
 * the simulated particles in the same order, so segments and the number of rings must not change
 * in between. JellyFishVisuals owns the simulations and sets the order of a fixed step: bell,
 * mesh, movement along the path, tentacles. TurningTransform and the bounding sphere work on their
 * own.
 */
#include "boardview/shapes/JellyFishMesh.h"

#include <cmath>

#include "boardview/shapes/MeshBuilderExtensions.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard::JellyFishVisuals {

TYPE(JellyFishMesh)
TYPE(JellyFishMovement)
TYPE(JellyFishVisuals)
TYPE(TurningTransform)

using engine::Quat;

namespace {

// Calls `place` with sine and cosine for each vertex of a ring; the last lies on the first.
template <class F>
void Around(std::int32_t segments, F place) {
  for (std::int32_t j = 0; j <= segments; ++j) {
    // The modulo gives the closing vertex an angle of exactly 0, which the sine of 2 * pi in
    // floats would miss slightly.
    const float angle = static_cast<float>(j % segments) / static_cast<float>(segments) * 2 * engine::pi;
    place(std::sin(angle), std::cos(angle));
  }
}

}  // namespace

// The texture lies on it like a disc seen from above.
void JellyFishMesh::Initialize(const JellyFishSimulation& simulation) {
  simulation_ = &simulation;
  meshBuilder_.Clear();
  segments = std::max(3, segments);
  auto add = [this](float x, float z) {
    meshBuilder_.vertices.push_back({x, 0, z});
    meshBuilder_.uvs.push_back({x, z});
    meshBuilder_.colors.push_back({});
  };
  add(0.5f, 0.5f);
  const std::int32_t rings = simulation.RadialSegments() / 2;
  const auto row = static_cast<std::uint32_t>(segments) + 1;
  for (std::int32_t i = 0; i < rings; ++i) {
    const float radius = 0.5f - 0.5f * static_cast<float>(i) / static_cast<float>(rings);
    const auto first = static_cast<std::uint32_t>(meshBuilder_.vertices.size());
    Around(segments, [&](float sine, float cosine) { add(0.5f + radius * sine, 0.5f + radius * cosine); });
    // With 3 segments a row has 4 vertices, so vertex 1 gives the triangles 1, 6, 5 and 1, 2, 6.
    // The closing vertex of a row starts none. The indices may point into the next ring before it
    // is added; the last ring is joined to vertex 0 instead.
    for (std::uint32_t c = first; c < first + row - 1; ++c)
      if (i + 1 < rings)
        for (std::uint32_t corner : {c, c + row + 1, c + row, c, c + 1, c + row + 1})
          meshBuilder_.triangles.push_back(corner);
      else
        for (std::uint32_t corner : {c, c + 1, 0u}) meshBuilder_.triangles.push_back(corner);
  }
  mesh_ = std::make_shared<engine::Mesh>();
  meshFilter->setMesh(mesh_);
  MeshBuilderExtensions::ApplyToMeshNoAlloc(meshBuilder_, *mesh_);
  // Given as constants, because the vertices are still a flat disc here.
  mesh_->setBounds({-0.5f, 0, -0.5f}, {0.5f, 1, 0.5f});
}

void JellyFishMesh::UpdateMesh() {
  const engine::Mat4 toBell = simulation_->GetLocalWorld();
  const auto& particles = simulation_->Particles();
  meshBuilder_.vertices[0] = toBell.point(simulation_->HeadParticle().Position);
  std::size_t vertex = 1;
  // The first half of the particles forms the outline: x becomes the ring's radius and y its
  // height, so (0.3, 0.8) lands on (0.3, 0.8, 0) at a quarter turn.
  for (std::size_t i = 0; i < particles.size() / 2; ++i) {
    const Vec3 q = toBell.point(particles[i].Position);
    Around(segments, [&](float sine, float cosine) {
      meshBuilder_.vertices[vertex++] = {q.x * sine, q.y, q.x * cosine};
    });
  }
  MeshBuilderExtensions::ApplyToVerticesNoAlloc(meshBuilder_, *mesh_);
  mesh_->recalculateNormals();
}

void JellyFishMovement::Move(const JellyFishSimulation& simulation) {
  const auto& head = simulation.HeadParticle();
  const float push = velocity + engine::distance(head.Position, head.OldPosition) * multiplier;
  position += push;
  // With a multiplier and a damping of 0.5, a head that moves by 0.02 once pushes by 0.01 and in
  // the next step by 0.005, so the body glides on. The position keeps growing and is wrapped only
  // where the path is read.
  velocity = push * damping;
  place()->setPosition(path->GetLocalPoint(std::fmod(position, 1.0f)));
  const Vec3 ahead = path->GetLocalVelocity(std::fmod(position + offset, 1.0f));
  place()->setRotation(Quat::look(ahead, {0, 0, 1}) * Quat::axis(90, {1, 0, 0}));
}

void JellyFishVisuals::created() {
  jellyFishSimulation_ = std::make_unique<JellyFishSimulation>(jellyFishSetup);
  jellyFishSimulation_->CreateSimulation();
  jellyFishMesh->Initialize(*jellyFishSimulation_);
  // Gives the mesh the bell's shape before the tentacles are built on it.
  jellyFishMesh->UpdateMesh();
  tentaclesSimulation_ = std::make_unique<TentaclesSimulation>(tentaclesSetup, *jellyFishMesh);
  tentaclesSimulation_->CreateTentacles();
  tentaclesMesh->Initialize(tentaclesSimulation_->Tentacles());
}

void JellyFishVisuals::fixedStep() {
  const float dt = engine::environment().fixedStep;
  jellyFishSimulation_->Simulate(dt);
  jellyFishMesh->UpdateMesh();
  if (movement) movement->Move(*jellyFishSimulation_);
  tentaclesSimulation_->Update();
  tentaclesSimulation_->Simulate(dt);
  tentaclesMesh->UpdateMesh();
}

void TurningTransform::fixedStep() {
  // Multiplied from the right, so it turns about its own axes.
  place()->setRotation(place()->rotation() * Quat::euler(speeds * engine::environment().fixedStep));
}

}  // namespace DunmereGameBoard::JellyFishVisuals

namespace DunmereGameBoard {

TYPE(JellyFishBoundingSphere)

bool JellyFishBoundingSphere::TryRayCast(const engine::Ray& worldRay,
                                         MeshRaycasting::RayCastingHitInfo& hitInfo) const {
  hitInfo = {};
  // Tested in the object's own space, where the sphere lies at the origin, so the hit point also
  // gives the direction of the normal.
  const engine::Ray ray = MeshRaycasting::GetLocalRay(*place(), worldRay);
  float t = 0;
  if (!MeshRaycasting::TryIntersectRaySphere(ray, {{}, radius}, t)) return false;
  const engine::Vec3 at = ray.at(t);
  const engine::Mat4& toWorld = place()->toWorld();
  hitInfo = {toWorld.point(at), engine::normalized(toWorld.direction(engine::normalized(at)))};
  return true;
}

}  // namespace DunmereGameBoard
