#pragma once

#include "boardview/shapes/BoneChain.h"
#include "boardview/shapes/TransformSpline.h"
#include "engine/math/Curve.h"
#include "engine/resources/Asset.h"
#include "foundation/geometry/MeshBuilder.h"

// A tentacle: pieces of mesh laid end to end, bent along a spline in every frame.
namespace DunmereGameBoard::Bosses {

using engine::Asset;
using engine::Curve;
using engine::Mat4;
using engine::Ref;
using engine::Vec2;
using engine::Vec3;
using ExposedGameBoard::TransformSplines::TransformSpline;

struct SquidArmSetup {
  void fields(engine::Fields& f) {
    f("armMesh", armMesh), f("endMesh", endMesh), f("segmentLength", segmentLength),
        f("totalLength", totalLength), f("crossSectionSize", crossSectionSize);
  }
  Asset<engine::Mesh> armMesh, endMesh;  // the piece that repeats, and the tip
  float segmentLength = 1;               // roughly: a whole number of them fills the arm
  float totalLength = 5;
  Vec2 crossSectionSize{1, 1};
};

struct RiggedSquidArmSetup {
  void fields(engine::Fields& f) {
    f("numBones", numBones), f("weightCurve", weightCurve), f("spline", spline);
  }
  std::int32_t numBones = 2;
  Curve weightCurve;  // how much a bone moves a vertex, by their distance along the arm
  Ref<TransformSpline> spline;
};

// One source mesh, brought to length and height 1 and a width of 1 around the middle.
class SquidArmSegment {
 public:
  explicit SquidArmSegment(const engine::Mesh& source);
  Vec3 Min() const { return min_; }
  Vec3 Max() const { return max_; }
  Vec3 Size() const { return max_ - min_; }
  void AddToMeshBuilder(::MeshBuilder& dest, const Mat4& world) const;

 private:
  ::MeshBuilder meshBuilder_;
  Vec3 min_, max_;  // of the source; its foot counts as 0
};

// The arm at rest, along +z.
class SquidArm {
 public:
  explicit SquidArm(const SquidArmSetup& setup);
  const SquidArmSetup& Setup() const { return setup_; }
  ::MeshBuilder& MeshBuilder() { return meshBuilder_; }
  void RefreshMesh();

 private:
  SquidArmSetup setup_;
  SquidArmSegment arm_, end_;
  ::MeshBuilder meshBuilder_;
};

using SquidArmBone = ChainBone;
using SquidBoneWeight = BoneWeight;
using SquidVertex = BoneVertex;

class RiggedSquidArm {
 public:
  RiggedSquidArm(SquidArm& squidArm, const RiggedSquidArmSetup& setup) : squidArm_(squidArm), setup_(setup) {}
  void CreateAndBind() {
    CreateBones();
    BindMesh();
  }
  void CreateBones();
  void BindMesh();  // throws when a vertex is too far from every bone
  void Refresh(float splineOffset) {
    UpdateBones(splineOffset);
    UpdateVertices();
  }
  void UpdateBones(float splineOffset);
  void UpdateVertices();
  std::vector<SquidBoneWeight> FindWeightsFromPosition(Vec3 position) const {
    return FindBoneWeights(bones_, setup_.weightCurve, position);
  }

  const std::vector<SquidArmBone>& Bones() const { return bones_; }
  const std::vector<SquidVertex>& Vertices() const { return squidVertices_; }

 private:
  SquidArm& squidArm_;
  RiggedSquidArmSetup setup_;
  std::vector<SquidArmBone> bones_;
  std::vector<SquidVertex> squidVertices_;
};

class VisualSquidArm final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("squidArmSetup", squidArmSetup), f("riggedSquidArmSetup", riggedSquidArmSetup),
        f("meshFilter", meshFilter), f("splineOffset", SplineOffset);
    f("rebuild", rebuild), f("disableAutoRebuild", disableAutoRebuild);
  }
  void created() override {
    if (!disableAutoRebuild) Rebuild();
  }
  void late() override;  // after animations have moved the spline
  void Rebuild();

  SquidArmSetup squidArmSetup;
  RiggedSquidArmSetup riggedSquidArmSetup;
  Ref<engine::MeshRenderer> meshFilter;
  float SplineOffset = 0;  // slides the arm along its spline
  bool rebuild = false;    // on the next frame
  bool disableAutoRebuild = false;

 private:
  std::unique_ptr<SquidArm> squidArm_;
  std::unique_ptr<RiggedSquidArm> riggedSquidArm_;
  std::shared_ptr<engine::Mesh> mesh_;
  bool built_ = false;
};

}  // namespace DunmereGameBoard::Bosses
