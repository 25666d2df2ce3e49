/*
 * Swings an authored mesh on a chain of particles joined by springs. Creation lays the chain along
 * the spline and binds the vertices to its bones. Fixed steps pull the top after the skin and
 * simulate the rest under a force chosen by noise; late then turns particles into bones and bones
 * into vertices.
 */
#include "boardview/shapes/JellyFishSkinnedTentacle.h"

#include "engine/core/Environment.h"

namespace DunmereGameBoard::JellyFishVisuals {

TYPE(JellyFishSkinnedTentacle)

using engine::Mat4;
using engine::Quat;

void JellyFishSkinnedTentacle::created() {
  const std::int32_t segments = std::max(1, setup.segments);
  // Runs to segments inclusive: 10 segments give 11 particles and bones, at 0, 0.1 and so on to 1.
  for (std::int32_t i = 0; i <= segments; ++i) {
    const float t = static_cast<float>(i) / static_cast<float>(segments);
    particles_.emplace_back(setup.spline->GetLocalPoint(t));
    bones_.emplace_back().PositionOnSpline = t;
  }
  particles_.front().Enabled = false;  // the skin alone moves it
  for (std::size_t i = 0; i < particles_.size(); ++i) {
    simulation_.Particles().push_back(&particles_[i]);
    if (i > 0)
      simulation_.Springs().emplace_back(particles_[i - 1], particles_[i]).Elasticity = setup.stiffness;
  }
  // The bones need their rest pose before the vertices are bound to them.
  UpdateBoneMatrices();
  mesh_ = std::make_shared<engine::Mesh>(*setup.meshFilter->mesh());
  setup.meshFilter->setMesh(mesh_);
  meshVertices_ = mesh_->vertices();
  vertices_ = BindToBones(bones_, setup.weightCurve, meshVertices_);
}

void JellyFishSkinnedTentacle::UpdateBoneMatrices() {
  const std::size_t last = bones_.size() - 1;
  for (std::size_t k = 0; k <= last; ++k) {
    // The tip has no next particle and takes the direction of the segment before it: of 11 bones,
    // bone 10 uses 9 to 10. This needs two bones, which created ensures.
    const std::size_t from = std::min(k, last - 1);
    const Vec3 along = particles_[from + 1].Position - particles_[from].Position;
    bones_[k].CopyFromMatrix(
        Mat4::place(particles_[k].Position, Quat::look(along, setup.upVector), {1, 1, 1}));
  }
}

void JellyFishSkinnedTentacle::FollowSkin(float dt) {
  Vec3& top = particles_.front().Position;
  const bool first = attachVertexIndex_ < 0;
  if (first)
    attachVertexIndex_ = setup.skin->GetClosestVertexIndex(setup.skinMeshIndex, place()->pointToWorld(top));
  const Vec3 vertex =
      place()->pointFromWorld(setup.skin->GetVertexWorldPosition(setup.skinMeshIndex, attachVertexIndex_));
  if (first) attachOffset_ = vertex - top;
  // Covers a share of the remaining way: speed 5 and dt 0.02 give a tenth. Above 1 / dt it would
  // overshoot. On the first call the target is the top itself, so nothing jumps.
  top += (vertex - attachOffset_ - top) * (setup.moveTopBoneSpeed * dt);
}

void JellyFishSkinnedTentacle::fixedStep() {
  const float dt = engine::environment().fixedStep;
  // The top moves first, so the springs already pull the chain towards its new place in this step.
  if (setup.skin) FollowSkin(dt);
  noisePosition_ += setup.noiseSpeed * dt;
  const Vec2 at = noisePosition_ + setup.noiseOrigin;
  // One noise value serves the whole arm: between a y of 1 and 3, noise of 0.25 gives 1.5.
  // Different origins let arms with equal speeds swing differently.
  const Vec3 force = lerpUnclamped(setup.forceMin, setup.forceMax, engine::perlinNoise(at.x, at.y));
  simulation_.Simulate(dt, force, setup.iterations, setup.damping);
}

void JellyFishSkinnedTentacle::late() {
  if (!mesh_) return;  // it could not be set up, and has told why
  // Only the particles have moved so far; the bones must catch up before FollowBones uses them.
  UpdateBoneMatrices();
  FollowBones(bones_, vertices_, meshVertices_);
  mesh_->setVertices(meshVertices_);
  mesh_->recalculateNormals();
}

}  // namespace DunmereGameBoard::JellyFishVisuals
