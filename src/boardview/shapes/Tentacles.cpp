/*
 * Builds hanging tentacles as ropes of particles, lets them sway and turns them into flat ribbons
 * facing a fixed direction. The first fixed step creates the ropes from the bell's profile and
 * hands their list to the mesh, which keeps a pointer to it, so list and mesh have to stay in
 * step. Each fixed step then moves the particles and puts the heads back on their skin vertices,
 * and the late pass rewrites the ribbon vertices from the particles. Still ribbons along splines
 * use the same mesh class without a simulation.
 */
#include "boardview/shapes/Tentacles.h"

#include <cmath>

#include "boardview/shapes/MeshBuilderExtensions.h"
#include "engine/core/Environment.h"

namespace DunmereGameBoard::JellyFishVisuals {

TYPE(TentaclesMesh)
TYPE(JellyFishSkinTentacles)
TYPE(TentacleSplineMesh, method("UpdateMesh", &TentacleSplineMesh::UpdateMesh))

using engine::lerpUnclamped;
using Verlet::VerletParticle;

void TentaclesSimulation::CreateTentacles() {
  engine::Random random(static_cast<std::uint64_t>(setup_.seed));
  // One point of the profile is turned about the y axis to give evenly spread places: with 4
  // tentacles at 0, 90, 180 and 270 degrees. Each is then snapped to the closest vertex, so
  // tentacles can share one on a coarse skin.
  const Vec3 p = setup_.shapeSpline->GetLocalPoint(setup_.startPosition);
  for (std::int32_t i = 0; i < setup_.numTentacles; ++i) {
    const float angle = static_cast<float>(i) / static_cast<float>(setup_.numTentacles) * 2 * engine::pi;
    const float c = std::cos(angle), s = std::sin(angle);
    const std::int32_t vertex =
        vertexCollection_.GetClosestVertexIndex({c * p.x - s * p.z, p.y, s * p.x + c * p.z});
    const Vec3 start = vertexCollection_.GetVertexPosition(vertex);
    const float length = lerpUnclamped(setup_.maxLength.x, setup_.maxLength.y, random.value());
    CreateTentacle(start, start - Vec3{0, length, 0}, vertex);
  }
}

void TentaclesSimulation::CreateTentacle(Vec3 start, Vec3 end, std::int32_t vertexIndex) {
  const std::int32_t segments = std::max(1, setup_.segmentsPerTentacle);
  std::vector<VerletParticle> particles;
  for (std::int32_t k = 0; k <= segments; ++k)
    particles.emplace_back(lerpUnclamped(start, end, static_cast<float>(k) / static_cast<float>(segments)));
  // A second loop, because the addresses taken here would dangle if the vector still grew.
  for (std::size_t k = 0; k < particles.size(); ++k) {
    simulation_.Particles().push_back(&particles[k]);  // they stay where they are when the list moves
    if (k > 0) simulation_.Springs().emplace_back(particles[k - 1], particles[k]);
  }
  tentacles_.push_back({std::move(particles), vertexIndex});
}

void TentaclesSimulation::Simulate(float dt) {
  // Reduced to one turn first: a float is too coarse for the phase of a game that has run for hours.
  const auto phase = static_cast<float>(std::fmod(
      (engine::environment().now + setup_.sineForceOffset) * setup_.sineForceSpeed, 2 * engine::pi));
  const float perHeight = setup_.sineForceYMultiplier * setup_.sineForceWaveLength;
  // Only the position is shifted, not the old one, so the integration that follows takes the push
  // for speed and carries a share of it on.
  for (VerletParticle* p : simulation_.Particles())
    p->Position.x += setup_.sineForceStrength * std::sin(p->Position.y * perHeight + phase) * dt;
  simulation_.Simulate(dt, setup_.gravity, 10, setup_.damping);
}

void TentaclesSimulation::Update() {
  // Heads are simulated like the other particles and drift off, so this has to follow Simulate.
  for (Tentacle& t : tentacles_)
    t.Particles.front().Position = vertexCollection_.GetVertexPosition(t.VertexIndex);
}

void TentaclesMesh::Initialize(const std::vector<Tentacle>& tentacles) {
  tentacles_ = &tentacles;
  meshBuilder_.Clear();
  for (const Tentacle& tentacle : tentacles) {
    const std::size_t count = tentacle.Particles.size();
    for (std::size_t k = 0; k < count; ++k) {
      const auto c = static_cast<std::uint32_t>(meshBuilder_.vertices.size());
      // Divides by zero unless a tentacle has two particles or more; both builders ensure that by
      // making at least one segment.
      const float t = static_cast<float>(k) / static_cast<float>(count - 1);
      for (float u : {0.0f, 1.0f}) {
        meshBuilder_.vertices.push_back({});
        meshBuilder_.uvs.push_back({u, t});
        meshBuilder_.colors.push_back({1, 1, 1, alphaCurve.evaluate(t)});
      }
      // Joins this pair of vertices to the next one: for the first particle, triangles 0, 3, 2 and
      // 0, 1, 3.
      if (k + 1 < count)
        for (std::uint32_t corner : {c, c + 3, c + 2, c, c + 1, c + 3})
          meshBuilder_.triangles.push_back(corner);
    }
  }
  mesh_ = std::make_shared<engine::Mesh>();
  meshFilter->setMesh(mesh_);
  MeshBuilderExtensions::ApplyToMeshNoAlloc(meshBuilder_, *mesh_);
}

void TentaclesMesh::UpdateMesh() {
  std::size_t vertex = 0;
  for (const Tentacle& tentacle : *tentacles_) {
    const std::vector<VerletParticle>& particles = tentacle.Particles;
    for (std::size_t k = 0; k < particles.size(); ++k) {
      // The direction comes from both neighbours, at the ends from the one there is. A stretch
      // that runs along cameraVector gets no width, as the cross product vanishes.
      const Vec3 before = particles[k == 0 ? 0 : k - 1].Position;
      const Vec3 after = particles[std::min(k + 1, particles.size() - 1)].Position;
      const Vec3 side = cross(engine::normalized(after - before), cameraVector) * width;
      const Vec3 centre = particles[k].Position + worldOffset;
      // Relies on the order in which Initialize added the pairs, and on unchanged particle counts.
      meshBuilder_.vertices[vertex++] = centre + side;
      meshBuilder_.vertices[vertex++] = centre - side;
    }
  }
  MeshBuilderExtensions::ApplyToVerticesNoAlloc(meshBuilder_, *mesh_);
  mesh_->recalculateBounds();
}

void JellyFishSkinTentacles::fixedStep() {
  if (!tentaclesSimulation_) {
    tentaclesSimulation_ = std::make_unique<TentaclesSimulation>(setup, *this);
    tentaclesSimulation_->CreateTentacles();
    tentaclesMesh->Initialize(tentaclesSimulation_->Tentacles());
  }
  tentaclesSimulation_->Simulate(engine::environment().fixedStep);
  tentaclesSimulation_->Update();
}
void JellyFishSkinTentacles::late() {
  if (tentaclesSimulation_) tentaclesMesh->UpdateMesh();
}
// Takes a point in the spline's space, whereas GetVertexPosition answers in this object's space;
// both pass through world space.
std::int32_t JellyFishSkinTentacles::GetClosestVertexIndex(Vec3 position) const {
  return jellyFishSkin->GetClosestVertexIndex(skinIndex, setup.shapeSpline->place()->pointToWorld(position));
}
Vec3 JellyFishSkinTentacles::GetVertexPosition(std::int32_t index) const {
  return place()->pointFromWorld(jellyFishSkin->GetVertexWorldPosition(skinIndex, index));
}

void TentacleSplineMesh::UpdateMesh() {
  tentacles_.clear();
  const engine::Mat4 toMesh = mesh->place()->fromWorld();
  const std::int32_t gaps = std::max(1, nodesOnSpline - 1);
  for (const auto& spline : splines) {
    Tentacle& tentacle = tentacles_.emplace_back();
    for (std::int32_t i = 0; i <= gaps; ++i)
      tentacle.Particles.emplace_back(
          toMesh.point(spline->GetPoint(static_cast<float>(i) / static_cast<float>(gaps))));
  }
  // Must come first: it sizes the buffers and leaves the vertices at zero for UpdateMesh to fill.
  mesh->Initialize(tentacles_);
  mesh->UpdateMesh();
}

}  // namespace DunmereGameBoard::JellyFishVisuals
