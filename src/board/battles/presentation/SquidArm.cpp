/*
 * Builds a bendable arm from two source meshes and moves it along a spline. `SquidArm` lines up
 * scaled copies of the segment and the tip into one straight mesh. `RiggedSquidArm` spreads bones
 * along it and binds the vertices to them by distance; after that, bones follow the spline and
 * vertices follow the bones. `VisualSquidArm` rebuilds on request and refreshes the shared mesh
 * late in the frame. Binding has to come before any bone moves, as it measures from the rest pose.
 */
#include "board/battles/presentation/SquidArm.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "board/piecevisuals/procedural/MeshBuilderExtensions.h"
#include "engine/core/Errors.h"

namespace DunmereGameBoard::Bosses {

TYPE(VisualSquidArm)

using engine::Quat;
namespace Extensions = MeshBuilderExtensions;

SquidArmSegment::SquidArmSegment(const engine::Mesh& source) {
  Extensions::UpdateFromMesh(meshBuilder_, source);
  min_ = source.min(), max_ = source.max();
  // Height counts from 0, not from the lowest vertex, so y = 0 in the source stays at 0.
  min_.y = 0;
  const Vec3 size = Size();
  // Written as a negation so that NaN sizes fail too. The divisions below rely on it.
  if (!(size.x > 0 && size.y > 0 && size.z > 0))
    throw engine::ArgumentError("A piece of a squid arm needs a width, a height and a length");
  // Scales to a unit piece: x centred from -0.5 to 0.5, z from 0 to 1. With x from -2 to 2, a
  // vertex at 1 lands at 3 / 4 - 0.5 = 0.25.
  for (Vec3& v : meshBuilder_.vertices)
    v = {(v.x - min_.x) / size.x - 0.5f, v.y / max_.y, (v.z - min_.z) / size.z};
}
void SquidArmSegment::AddToMeshBuilder(::MeshBuilder& dest, const Mat4& world) const {
  Extensions::CombineWithMatrix(dest, meshBuilder_, world);
}

SquidArm::SquidArm(const SquidArmSetup& setup) : setup_(setup), arm_(*setup.armMesh), end_(*setup.endMesh) {}

void SquidArm::RefreshMesh() {
  meshBuilder_.Clear();
  // A whole number of pieces, at least one. Length 10 with segments of 3 gives 3 pieces of 3.33
  // each, so they fill the arm without a gap.
  const float pieces = std::max(1.0f, std::nearbyint(setup_.totalLength / setup_.segmentLength));
  const float length = setup_.totalLength / pieces;
  const Vec2 cross = setup_.crossSectionSize;
  // Unit pieces have lost their proportions; this gives the tip back its width and height relative
  // to the segment. Its length stays that of the other pieces.
  const Vec3 tip{end_.Size().x / arm_.Size().x, end_.Size().y / arm_.Size().y, 1};
  for (float k = 0; k < pieces; ++k) {
    const bool last = k == pieces - 1;
    const Vec3 scale = Vec3{cross.x, cross.y, length} * (last ? tip : Vec3{1, 1, 1});
    (last ? end_ : arm_).AddToMeshBuilder(meshBuilder_, Mat4::place({0, 0, k * length}, {}, scale));
  }
}

Mat4 SquidArmBone::GetMatrix() const {
  Mat4 m;
  // `Mat4` is indexed by column first, while the bone's fields are named row first. Each line here
  // is therefore one column, the last being the translation.
  const float rows[4][4] = {{m00, m10, m20, 0}, {m01, m11, m21, 0}, {m02, m12, m22, 0}, {m03, m13, m23, 1}};
  std::copy(&rows[0][0], &rows[0][0] + 16, &m.m[0][0]);
  return m;
}
void SquidArmBone::CopyFromMatrix(const Mat4& m) {
  m00 = m.m[0][0], m10 = m.m[0][1], m20 = m.m[0][2];
  m01 = m.m[1][0], m11 = m.m[1][1], m21 = m.m[1][2];
  m02 = m.m[2][0], m12 = m.m[2][1], m22 = m.m[2][2];
  m03 = m.m[3][0], m13 = m.m[3][1], m23 = m.m[3][2];
}

void SquidVertex::Normalize() {
  // Needs at least one weight, or the sum is 0. Weights of 0.6 and 0.2 become 0.75 and 0.25, so a
  // vertex isn't pulled towards the origin.
  float sum = 0;
  for (const SquidBoneWeight& w : weights) sum += w.Weight;
  for (SquidBoneWeight& w : weights) w.Weight /= sum;
}

void RiggedSquidArm::CreateBones() {
  bones_.clear(), squidVertices_.clear();
  if (setup_.numBones < 1) return;
  // Five bones have four gaps and sit at 0, 0.25, 0.5, 0.75 and 1. A single bone still gets 1
  // here, which avoids dividing by zero.
  const auto gaps = static_cast<float>(std::max(1, setup_.numBones - 1));
  float z = 0;
  for (std::int32_t i = 0; i < setup_.numBones; ++i, z += squidArm_.Setup().totalLength / gaps) {
    SquidArmBone& bone = bones_.emplace_back();
    bone.PositionOnSpline = static_cast<float>(i) / gaps;
    // At rest a bone is only shifted along z; `FindWeightsFromPosition` counts on that when it
    // subtracts `m23`.
    bone.m23 = z;
  }
}

std::vector<SquidBoneWeight> RiggedSquidArm::FindWeightsFromPosition(Vec3 position) const {
  std::vector<SquidBoneWeight> weights;
  for (std::size_t i = 0; i < bones_.size(); ++i) {
    const float weight = setup_.weightCurve.evaluate(GetDistanceToBone(bones_[i], position));
    // Bones with next to no pull are left out, which shortens the sum that `UpdateVertices` forms
    // for each vertex.
    if (weight > 0.001f)
      weights.push_back({static_cast<std::int32_t>(i), weight, position - Vec3{0, 0, bones_[i].m23}});
  }
  return weights;
}

void RiggedSquidArm::BindMesh() {
  // Bound in mesh order: entry `k` of `squidVertices_` belongs to vertex `k`, and `UpdateVertices`
  // depends on that match.
  for (Vec3 p : squidArm_.MeshBuilder().vertices) {
    SquidVertex vertex{FindWeightsFromPosition(p)};
    if (vertex.weights.empty())
      throw engine::Error(fmt::format("No weights found for vertex ({:.2f}, {:.2f}, {:.2f})", p.x, p.y, p.z));
    vertex.Normalize();
    squidVertices_.push_back(std::move(vertex));
  }
}

void RiggedSquidArm::UpdateBones(float splineOffset) {
  if (!setup_.spline) return;
  TransformSpline& spline = *setup_.spline;
  for (SquidArmBone& bone : bones_) {
    // The offset slides the whole arm along the spline, so `t` can leave the range 0 to 1.
    const float t = bone.PositionOnSpline + splineOffset;
    float roll;
    Vec3 scale;
    Quat rotation;
    spline.GetRollAndScale(t, roll, scale, rotation);
    // Faces along the curve with the spline's up direction, then rolls about the arm's own forward
    // axis. The roll stands on the right so that it acts in that local frame.
    const Quat turned =
        Quat::look(spline.GetLocalVelocity(t), rotation * Vec3{0, 1, 0}) * Quat::axis(roll, {0, 0, 1});
    bone.CopyFromMatrix(Mat4::place(spline.GetLocalPoint(t), turned, scale));
  }
}

void RiggedSquidArm::UpdateVertices() {
  std::vector<Vec3>& vertices = squidArm_.MeshBuilder().vertices;
  for (std::size_t k = 0; k < squidVertices_.size(); ++k) {
    // Blends where each bone would carry the vertex. It starts from the stored local positions,
    // not last frame's vertices, so errors don't build up.
    Vec3 sum;
    for (const SquidBoneWeight& w : squidVertices_[k].weights) {
      const SquidArmBone& b = bones_[static_cast<std::size_t>(w.BoneIndex)];
      const Vec3 p = w.LocalPosition;
      sum += w.Weight * Vec3{b.m00 * p.x + b.m01 * p.y + b.m02 * p.z + b.m03,
                             b.m10 * p.x + b.m11 * p.y + b.m12 * p.z + b.m13,
                             b.m20 * p.x + b.m21 * p.y + b.m22 * p.z + b.m23};
    }
    vertices[k] = sum;
  }
}

void VisualSquidArm::Rebuild() {
  built_ = true;  // also when it fails: a bad setup is told once
  if (!mesh_) {
    mesh_ = std::make_shared<engine::Mesh>();
    meshFilter->setMesh(mesh_);
  }
  // Dropped first because it refers to the `SquidArm` that the next line replaces.
  riggedSquidArm_.reset();
  squidArm_ = std::make_unique<SquidArm>(squidArmSetup);
  squidArm_->RefreshMesh();
  Extensions::ApplyToMeshNoAlloc(squidArm_->MeshBuilder(), *mesh_);
  auto rigged = std::make_unique<RiggedSquidArm>(*squidArm_, riggedSquidArmSetup);
  rigged->CreateAndBind();
  // Assigned only after binding has succeeded; if that throws, the pointer stays null and `late`
  // leaves the mesh alone.
  riggedSquidArm_ = std::move(rigged);
}

void VisualSquidArm::late() {
  // The exchange comes first so that a pending request is cleared on the first build too, instead
  // of causing a second one.
  if (std::exchange(rebuild, false) || !built_) Rebuild();
  if (!riggedSquidArm_) return;
  riggedSquidArm_->Refresh(SplineOffset);
  Extensions::ApplyToVerticesNoAlloc(squidArm_->MeshBuilder(), *mesh_);
  // Bending moves the vertices, so normals from the previous pose no longer fit.
  mesh_->recalculateNormals();
}

}  // namespace DunmereGameBoard::Bosses
