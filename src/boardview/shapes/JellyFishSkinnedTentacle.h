#pragma once

#include "boardview/shapes/BoneChain.h"
#include "boardview/shapes/JellyFishSkin.h"

namespace DunmereGameBoard::JellyFishVisuals {

struct JellyFishSkinnedTentacleSetup {
  void fields(engine::Fields& f) {
    f("damping", damping), f("iterations", iterations), f("stiffness", stiffness), f("segments", segments),
        f("spline", spline), f("meshFilter", meshFilter), f("forceMin", forceMin), f("forceMax", forceMax),
        f("noiseOrigin", noiseOrigin), f("noiseSpeed", noiseSpeed), f("upVector", upVector),
        f("weightCurve", weightCurve), f("skinMeshIndex", skinMeshIndex),
        f("moveTopBoneSpeed", moveTopBoneSpeed), f("skin", skin);
  }
  float damping = 0.99f;
  std::int32_t iterations = 2;
  float stiffness = 0.5f;
  std::int32_t segments = 10;            // one less than bones
  Ref<BezierSpline> spline;              // its line at rest, from the top to the tip
  Ref<engine::MeshRenderer> meshFilter;  // along +z, like the spline
  Vec3 forceMin, forceMax;               // is subtracted: a positive y pulls down
  Vec2 noiseOrigin, noiseSpeed;          // where between the two forces it is, and how fast that changes
  Vec3 upVector;
  Curve weightCurve;  // how much a bone moves a vertex, by their distance along the arm
  std::int32_t skinMeshIndex = 0;
  float moveTopBoneSpeed = 0;  // share of the way to its vertex, a second
  Ref<JellyFishSkin> skin;     // the top follows it; none: it stays
};

// A thick arm: an authored mesh on a swinging chain of bones.
class JellyFishSkinnedTentacle final : public Component {
 public:
  void fields(engine::Fields& f) override { f("setup", setup); }
  void created() override;
  void fixedStep() override;
  void late() override;

  JellyFishSkinnedTentacleSetup setup;

 private:
  void UpdateBoneMatrices();
  void FollowSkin(float dt);

  Verlet::VerletSimulation simulation_;
  std::vector<Verlet::VerletParticle> particles_;  // of the bones, the top first
  std::vector<ChainBone> bones_;
  std::vector<BoneVertex> vertices_;
  std::vector<Vec3> meshVertices_;
  std::shared_ptr<engine::Mesh> mesh_;  // shown in place of the authored one
  std::int32_t attachVertexIndex_ = -1;
  Vec3 attachOffset_;
  Vec2 noisePosition_;
};

}  // namespace DunmereGameBoard::JellyFishVisuals
