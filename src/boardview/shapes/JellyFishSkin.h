#pragma once

#include "boardview/shapes/JellyFishSimulation.h"
#include "boardview/shapes/MeshRaycasting.h"
#include "engine/render/MeshRenderer.h"

namespace DunmereGameBoard::JellyFishVisuals {

using MeshRaycasting::RayCastingHitInfo;

// Vertices that tentacles hang from.
class IVertexCollection {
 public:
  virtual std::int32_t GetClosestVertexIndex(Vec3 position) const = 0;
  virtual Vec3 GetVertexPosition(std::int32_t index) const = 0;

 protected:
  ~IVertexCollection() = default;
};

std::int32_t ClosestVertex(const std::vector<Vec3>& vertices, Vec3 position);  // -1 without any

// The soft meshes of a jellyfish, whatever moves them. An index names one of them; places are in the world.
class JellyFishSkinBase : public Component {
 public:
  virtual std::int32_t GetClosestVertexIndex(std::int32_t meshIndex, Vec3 worldPosition) const = 0;
  virtual Vec3 GetVertexWorldPosition(std::int32_t meshIndex, std::int32_t vertexIndex) const = 0;
  virtual void Hit(Vec3 worldPosition, float radius, float strength) = 0;
  virtual bool TryRayCast(std::int32_t skinIndex, const engine::Ray& worldRay,
                          RayCastingHitInfo& hitInfo) const = 0;
};

// Authored meshes whose vertices follow the nearest particle of a profile. Hits leave dents that spring back.
class BoundJellyFishSkin : public JellyFishSkinBase {
 public:
  void fields(engine::Fields& f) override {
    f("targetMeshes", targetMeshes), f("jellyFishSetup", jellyFishSetup), f("hitDamping", hitDamping),
        f("hitStraightenForce", hitStraightenForce);
  }
  void created() override;
  void fixedStep() override;
  void frame() override;

  std::int32_t GetClosestVertexIndex(std::int32_t meshIndex, Vec3 worldPosition) const override;
  Vec3 GetVertexWorldPosition(std::int32_t meshIndex, std::int32_t vertexIndex) const override;
  void Hit(Vec3 worldPosition, float radius, float strength) override;

  std::vector<Ref<engine::MeshRenderer>> targetMeshes;
  JellyFishSetup jellyFishSetup;
  float hitDamping = 0, hitStraightenForce = 0;

 protected:
  struct Particle {
    Vec2 restPosition, offset;  // in the bell's own space
  };
  // In the space of its mesh.
  struct BoundVertex {
    Vec3 GetPosition(const std::vector<Particle>& particles) const {
      const Vec2 offset = particles[particle].offset;
      return bindPosition + outwardsVector * offset.x + upVector * offset.y + hitPosition;
    }
    void Hit(Vec3 fromPosition, float movementImpulse) {
      hitVelocity = engine::normalized(bindPosition - fromPosition) * movementImpulse;
    }
    std::size_t particle = 0;
    Vec3 bindPosition, outwardsVector, upVector;
    Vec3 hitPosition, hitVelocity;  // the dent
  };
  struct Skin {
    Ref<engine::MeshRenderer> meshFilter;
    std::shared_ptr<engine::Mesh> mesh;  // shown in place of the authored one
    std::vector<Vec3> vertices;
    std::vector<BoundVertex> boundVertices;
  };
  virtual void MoveParticles() = 0;  // gives each its offset for this frame
  const Skin& SkinAt(std::int32_t index) const { return skins_.at(static_cast<std::size_t>(index)); }

  std::vector<Particle> particles_;
  std::unique_ptr<JellyFishSimulation> simulation_;

 private:
  void Bind(engine::MeshRenderer& meshFilter);
  std::vector<Skin> skins_;
};

// Moved by the simulation of its profile.
class JellyFishSkin final : public BoundJellyFishSkin {
 public:
  void fixedStep() override;
  void Hit(Vec3 worldPosition, float radius, float strength) override;
  bool TryRayCast(std::int32_t, const engine::Ray&, RayCastingHitInfo& hitInfo) const override {
    hitInfo = {};
    return false;
  }

 private:
  void MoveParticles() override;
};

// Moves its object along with the nearest vertex of a skin's first mesh: a face on its bell.
class JellyFishSkinFollower final : public Component {
 public:
  void fields(engine::Fields& f) override { f("jellyFishSkin", jellyFishSkin); }
  void late() override;
  Ref<JellyFishSkinBase> jellyFishSkin;

 private:
  std::int32_t vertex_ = -1;
  Vec3 rest_;  // from the vertex, in the space of the object's parent
};

// Hits a skin when asked to, or again and again.
class JellyFishHitter final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("jellyFishSkin", jellyFishSkin), f("radius", radius), f("strength", strength), f("autoHit", AutoHit),
        f("autoHitInterval", AutoHitInterval), f("hit", Hit);
  }
  void frame() override;

  Ref<JellyFishSkinBase> jellyFishSkin;
  float radius = 0, strength = 0;
  bool AutoHit = false;
  float AutoHitInterval = 0;  // seconds
  bool Hit = false;           // once, in the next frame

 private:
  float autoHitTime_ = 0;
};

}  // namespace DunmereGameBoard::JellyFishVisuals
