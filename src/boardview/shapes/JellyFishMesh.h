#pragma once

#include "boardview/shapes/Tentacles.h"

// A jellyfish made at run time, bell and all, that swims by its pulse.
namespace DunmereGameBoard::JellyFishVisuals {

// The bell: one half of the profile, turned around the upright axis.
class JellyFishMesh final : public Component, public IVertexCollection {
 public:
  void fields(engine::Fields& f) override { f("meshFilter", meshFilter), f("segments", segments); }
  void Initialize(const JellyFishSimulation& simulation);
  void UpdateMesh();  // after the simulation has moved
  // In the space of the mesh.
  std::int32_t GetClosestVertexIndex(Vec3 position) const override {
    return std::max(0, ClosestVertex(meshBuilder_.vertices, position));
  }
  Vec3 GetVertexPosition(std::int32_t index) const override {
    return meshBuilder_.vertices.at(static_cast<std::size_t>(index));
  }
  Vec3 GetHeadLocalPosition() const { return GetVertexPosition(0); }

  Ref<engine::MeshRenderer> meshFilter;
  std::int32_t segments = 0;  // around the axis

 private:
  const JellyFishSimulation* simulation_ = nullptr;
  MeshBuilder meshBuilder_;  // the top, then rings from the rim up
  std::shared_ptr<engine::Mesh> mesh_;
};

// Swims along a closed path: each pulse pushes.
class JellyFishMovement final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("path", path), f("offset", offset), f("multiplier", multiplier), f("damping", damping),
        f("position", position), f("velocity", velocity);
  }
  void Move(const JellyFishSimulation& simulation);

  Ref<BezierSpline> path;  // in the space of this object's parent
  float offset = 0;        // how far ahead it looks
  float multiplier = 0;    // from the speed of the bell's top to that on the path
  float damping = 0.99f;
  float position = 0, velocity = 0;  // 1 is once round
};

class JellyFishVisuals final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("jellyFishSetup", jellyFishSetup), f("jellyFishMesh", jellyFishMesh), f("movement", movement),
        f("tentaclesSetup", tentaclesSetup), f("tentaclesMesh", tentaclesMesh);
  }
  void created() override;
  void fixedStep() override;

  JellyFishSetup jellyFishSetup;
  Ref<JellyFishMesh> jellyFishMesh;
  Ref<JellyFishMovement> movement;  // none: it stays
  TentaclesSetup tentaclesSetup;
  Ref<TentaclesMesh> tentaclesMesh;

 private:
  std::unique_ptr<JellyFishSimulation> jellyFishSimulation_;
  std::unique_ptr<TentaclesSimulation> tentaclesSimulation_;
};

class TurningTransform final : public Component {
 public:
  void fields(engine::Fields& f) override { f("speeds", speeds); }
  void fixedStep() override;
  Vec3 speeds;  // degrees a second
};

}  // namespace DunmereGameBoard::JellyFishVisuals

namespace DunmereGameBoard {

// Stands for a jellyfish where rays are cast.
class JellyFishBoundingSphere final : public Component {
 public:
  void fields(engine::Fields& f) override { f("radius", radius); }
  MeshRaycasting::BoundingSphere GetSphere() const { return {place()->worldPosition(), radius}; }
  bool TryRayCast(const engine::Ray& worldRay, MeshRaycasting::RayCastingHitInfo& hitInfo) const;
  float radius = 0;
};

}  // namespace DunmereGameBoard
