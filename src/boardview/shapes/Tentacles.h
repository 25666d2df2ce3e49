#pragma once

#include "boardview/shapes/JellyFishSkin.h"
#include "foundation/geometry/MeshBuilder.h"

// Thin tentacles: ropes that hang from a bell and sway, drawn together as flat ribbons.
namespace DunmereGameBoard::JellyFishVisuals {

struct TentaclesSetup {
  void fields(engine::Fields& f) {
    f("damping", damping), f("numTentacles", numTentacles), f("segmentsPerTentacle", segmentsPerTentacle),
        f("seed", seed), f("maxLength", maxLength), f("startPosition", startPosition), f("gravity", gravity),
        f("shapeSpline", shapeSpline), f("sineForceStrength", sineForceStrength),
        f("sineForceSpeed", sineForceSpeed), f("sineForceWaveLength", sineForceWaveLength),
        f("sineForceYMultiplier", sineForceYMultiplier), f("sineForceOffset", sineForceOffset);
  }
  float damping = 0;
  std::int32_t numTentacles = 0, segmentsPerTentacle = 1;
  std::int32_t seed = 0;          // of their lengths
  Vec2 maxLength;                 // from the shortest to the longest
  float startPosition = 0;        // on the spline: where they hang
  Vec3 gravity;                   // is subtracted: a positive y pulls down
  Ref<BezierSpline> shapeSpline;  // the bell's profile
  // The current that sways them sideways; its phase depends on height and time.
  float sineForceStrength = 0, sineForceSpeed = 0, sineForceWaveLength = 0, sineForceYMultiplier = 0,
        sineForceOffset = 0;
};

struct Tentacle {
  const Verlet::VerletParticle& Head() const { return Particles.front(); }
  std::vector<Verlet::VerletParticle> Particles;
  std::int32_t VertexIndex = 0;  // that its head hangs from
};

class TentaclesSimulation {
 public:
  TentaclesSimulation(const TentaclesSetup& setup, const IVertexCollection& vertexCollection)
      : setup_(setup), vertexCollection_(vertexCollection) {}
  TentaclesSimulation(const TentaclesSimulation&) = delete;
  void CreateTentacles();
  void Simulate(float dt);
  void Update();  // brings the heads to their vertices
  const std::vector<Tentacle>& Tentacles() const { return tentacles_; }

 private:
  void CreateTentacle(Vec3 start, Vec3 end, std::int32_t vertexIndex);
  const TentaclesSetup& setup_;
  const IVertexCollection& vertexCollection_;
  Verlet::VerletSimulation simulation_;
  std::vector<Tentacle> tentacles_;
};

class TentaclesMesh final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("meshFilter", meshFilter), f("width", width), f("alphaCurve", alphaCurve),
        f("cameraVector", cameraVector), f("worldOffset", worldOffset);
  }
  void Initialize(const std::vector<Tentacle>& tentacles);
  void UpdateMesh();  // after the tentacles have moved

  Ref<engine::MeshRenderer> meshFilter;
  float width = 0;             // half of it
  Curve alphaCurve;            // from head (0) to tip (1)
  Vec3 cameraVector{0, 0, 1};  // the ribbons face it
  Vec3 worldOffset;

 private:
  const std::vector<Tentacle>* tentacles_ = nullptr;
  MeshBuilder meshBuilder_;
  std::shared_ptr<engine::Mesh> mesh_;
};

// Hangs tentacles from one mesh of a skin.
class JellyFishSkinTentacles final : public Component, public IVertexCollection {
 public:
  void fields(engine::Fields& f) override {
    f("setup", setup), f("jellyFishSkin", jellyFishSkin), f("tentaclesMesh", tentaclesMesh),
        f("skinIndex", skinIndex);
  }
  void fixedStep() override;
  void late() override;
  std::int32_t GetClosestVertexIndex(Vec3 position) const override;
  Vec3 GetVertexPosition(std::int32_t index) const override;

  TentaclesSetup setup;
  Ref<JellyFishSkinBase> jellyFishSkin;
  Ref<TentaclesMesh> tentaclesMesh;
  std::int32_t skinIndex = 0;

 private:
  std::unique_ptr<TentaclesSimulation> tentaclesSimulation_;  // from the first step on
};

// Ribbons that lie still along splines.
class TentacleSplineMesh final : public Component, public IVertexCollection {
 public:
  void fields(engine::Fields& f) override {
    f("splines", splines), f("nodesOnSpline", nodesOnSpline), f("mesh", mesh);
  }
  void UpdateMesh();
  std::int32_t GetClosestVertexIndex(Vec3) const override { return 0; }
  Vec3 GetVertexPosition(std::int32_t) const override { return {}; }

  std::vector<Ref<BezierSpline>> splines;
  std::int32_t nodesOnSpline = 2;
  Ref<TentaclesMesh> mesh;

 private:
  std::vector<Tentacle> tentacles_;
};

}  // namespace DunmereGameBoard::JellyFishVisuals
