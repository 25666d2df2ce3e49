/*
 * Builds a straight arm from scaled pieces, binds its vertices to a row of bones and bends them
 * along a spline. Rebuild makes the arm, copies it to the mesh and binds it at rest; late then
 * moves bones and vertices each frame and passes on the vertices. The rig writes into the arm's
 * own builder, so the arm must outlive it.
 */
#include "boardview/shapes/SquidArm.h"

#include <algorithm>
#include <cmath>

#include "boardview/shapes/MeshBuilderExtensions.h"
#include "engine/core/Errors.h"

namespace DunmereGameBoard::Bosses {

TYPE(VisualSquidArm)

using engine::Quat;
namespace Extensions = MeshBuilderExtensions;

SquidArmSegment::SquidArmSegment(const engine::Mesh& source) {
  Extensions::UpdateFromMesh(meshBuilder_, source);
  min_ = source.min();
  max_ = source.max();
  // Height is measured from y = 0, not from the lowest vertex.
  min_.y = 0;
  const Vec3 size = Size();
  // Written as a negation so that NaN is refused too; the sizes are divisors below.
  if (!(size.x > 0 && size.y > 0 && size.z > 0))
    throw engine::ArgumentError("A piece of a squid arm needs a width, a height and a length");
  for (Vec3& v : meshBuilder_.vertices)
    v = {(v.x - min_.x) / size.x - 0.5f, v.y / max_.y, (v.z - min_.z) / size.z};
}
void SquidArmSegment::AddToMeshBuilder(::MeshBuilder& dest, const Mat4& world) const {
  Extensions::CombineWithMatrix(dest, meshBuilder_, world);
}

SquidArm::SquidArm(const SquidArmSetup& setup) : setup_(setup), arm_(*setup.armMesh), end_(*setup.endMesh) {}

void SquidArm::RefreshMesh() {
  meshBuilder_.Clear();
  // A length of 5 with segments of 1.5 gives 3 pieces, each stretched to about 1.67. There is at
  // least one.
  const float pieces = std::max(1.0f, std::nearbyint(setup_.totalLength / setup_.segmentLength));
  const float length = setup_.totalLength / pieces;
  const Vec2 cross = setup_.crossSectionSize;
  // Both sources were brought to the same size, so this ratio gives the tip back its width and
  // height relative to the arm piece.
  const Vec3 tip{end_.Size().x / arm_.Size().x, end_.Size().y / arm_.Size().y, 1};
  for (float k = 0; k < pieces; ++k) {
    const bool last = k == pieces - 1;
    const Vec3 scale = Vec3{cross.x, cross.y, length} * (last ? tip : Vec3{1, 1, 1});
    (last ? end_ : arm_).AddToMeshBuilder(meshBuilder_, Mat4::place({0, 0, k * length}, {}, scale));
  }
}

void RiggedSquidArm::CreateBones() {
  bones_.clear();
  squidVertices_.clear();
  if (setup_.numBones < 1) return;
  // The bones reach both ends: 5 bones on a length of 5 stand 1.25 apart. A single bone stands at
  // 0.
  const auto gaps = static_cast<float>(std::max(1, setup_.numBones - 1));
  float z = 0;
  for (std::int32_t i = 0; i < setup_.numBones; ++i, z += squidArm_.Setup().totalLength / gaps) {
    SquidArmBone& bone = bones_.emplace_back();
    bone.PositionOnSpline = static_cast<float>(i) / gaps;
    bone.m23 = z;
  }
}

void RiggedSquidArm::BindMesh() {
  // Must run before the first UpdateVertices, which overwrites these resting positions.
  squidVertices_ = BindToBones(bones_, setup_.weightCurve, squidArm_.MeshBuilder().vertices);
}

void RiggedSquidArm::UpdateBones(float splineOffset) {
  if (!setup_.spline) return;
  TransformSpline& spline = *setup_.spline;
  for (SquidArmBone& bone : bones_) {
    const float t = bone.PositionOnSpline + splineOffset;
    float roll;
    Vec3 scale;
    Quat rotation;
    spline.GetRollAndScale(t, roll, scale, rotation);
    // Looks along the curve, with the spline's rotation giving the up direction, then rolls around
    // its own z axis.
    const Quat turned =
        Quat::look(spline.GetLocalVelocity(t), rotation * Vec3{0, 1, 0}) * Quat::axis(roll, {0, 0, 1});
    bone.CopyFromMatrix(Mat4::place(spline.GetLocalPoint(t), turned, scale));
  }
}

void RiggedSquidArm::UpdateVertices() {
  FollowBones(bones_, squidVertices_, squidArm_.MeshBuilder().vertices);
}

void VisualSquidArm::Rebuild() {
  built_ = true;  // also when it fails: a bad setup is told once
  if (!mesh_) {
    mesh_ = std::make_shared<engine::Mesh>();
    meshFilter->setMesh(mesh_);
  }
  // Dropped first because it refers to the arm replaced below. It is set again only after binding
  // succeeds, so a failed build leaves late() with nothing to move.
  riggedSquidArm_.reset();
  squidArm_ = std::make_unique<SquidArm>(squidArmSetup);
  squidArm_->RefreshMesh();
  Extensions::ApplyToMeshNoAlloc(squidArm_->MeshBuilder(), *mesh_);
  auto rigged = std::make_unique<RiggedSquidArm>(*squidArm_, riggedSquidArmSetup);
  rigged->CreateAndBind();
  riggedSquidArm_ = std::move(rigged);
}

void VisualSquidArm::late() {
  // The request is cleared before building, so a failure isn't repeated each frame. With
  // disableAutoRebuild the first build happens here.
  if (std::exchange(rebuild, false) || !built_) Rebuild();
  if (!riggedSquidArm_) return;
  riggedSquidArm_->Refresh(SplineOffset);
  Extensions::ApplyToVerticesNoAlloc(squidArm_->MeshBuilder(), *mesh_);
  mesh_->recalculateNormals();
}

}  // namespace DunmereGameBoard::Bosses
