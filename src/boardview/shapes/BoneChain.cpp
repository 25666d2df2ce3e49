/*
 * Binds mesh vertices to a chain of bones and moves them with it. BindToBones runs with the bones
 * at rest and stores for each vertex its weights and its position as seen from each bone that
 * moves it; FollowBones turns these back into positions with the bones as they stand now. The
 * bones must keep their order in between, since weights refer to them by index.
 */
#include "boardview/shapes/BoneChain.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Errors.h"

namespace DunmereGameBoard {

using engine::Mat4;
using engine::Vec3;

Mat4 ChainBone::GetMatrix() const {
  Mat4 m;
  const float rows[4][4] = {{m00, m10, m20, 0}, {m01, m11, m21, 0}, {m02, m12, m22, 0}, {m03, m13, m23, 1}};
  std::copy(&rows[0][0], &rows[0][0] + 16, &m.m[0][0]);
  return m;
}
void ChainBone::CopyFromMatrix(const Mat4& m) {
  m00 = m.m[0][0];
  m10 = m.m[0][1];
  m20 = m.m[0][2];
  m01 = m.m[1][0];
  m11 = m.m[1][1];
  m21 = m.m[1][2];
  m02 = m.m[2][0];
  m12 = m.m[2][1];
  m22 = m.m[2][2];
  m03 = m.m[3][0];
  m13 = m.m[3][1];
  m23 = m.m[3][2];
}

void BoneVertex::Normalize() {
  float sum = 0;
  for (const BoneWeight& w : weights) sum += w.Weight;
  // Weights of 0.6 and 0.2 become 0.75 and 0.25; with no weights nothing is divided.
  for (BoneWeight& w : weights) w.Weight /= sum;
}

std::vector<BoneWeight> FindBoneWeights(const std::vector<ChainBone>& bones, const engine::Curve& weightCurve,
                                        Vec3 position) {
  std::vector<BoneWeight> weights;
  for (std::size_t i = 0; i < bones.size(); ++i) {
    const float weight = weightCurve.evaluate(std::abs(bones[i].m23 - position.z));
    if (weight > 0.001f)
      weights.push_back(
          {static_cast<std::int32_t>(i), weight, bones[i].GetMatrix().inverse().point(position)});
  }
  return weights;
}

std::vector<BoneVertex> BindToBones(const std::vector<ChainBone>& bones, const engine::Curve& weightCurve,
                                    const std::vector<Vec3>& vertices) {
  std::vector<BoneVertex> bound;
  for (Vec3 p : vertices) {
    BoneVertex& vertex = bound.emplace_back(FindBoneWeights(bones, weightCurve, p));
    if (vertex.weights.empty())
      throw engine::Error(fmt::format("No weights found for vertex ({:.2f}, {:.2f}, {:.2f})", p.x, p.y, p.z));
    vertex.Normalize();
  }
  return bound;
}

void FollowBones(const std::vector<ChainBone>& bones, const std::vector<BoneVertex>& bound,
                 std::vector<Vec3>& vertices) {
  // The vertices must already have at least as many entries as bound, since none are added here.
  for (std::size_t k = 0; k < bound.size(); ++k) {
    Vec3 sum;
    for (const BoneWeight& w : bound[k].weights) {
      const ChainBone& b = bones[static_cast<std::size_t>(w.BoneIndex)];
      const Vec3 p = w.LocalPosition;
      // The matrix product, written out. If two bones weigh 0.75 and 0.25 and only the second
      // moves up by 4, the vertex goes up by 1.
      sum += w.Weight * Vec3{b.m00 * p.x + b.m01 * p.y + b.m02 * p.z + b.m03,
                             b.m10 * p.x + b.m11 * p.y + b.m12 * p.z + b.m13,
                             b.m20 * p.x + b.m21 * p.y + b.m22 * p.z + b.m23};
    }
    vertices[k] = sum;
  }
}

}  // namespace DunmereGameBoard
