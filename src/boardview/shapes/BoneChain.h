#pragma once

#include <vector>

#include "engine/math/Curve.h"
#include "engine/math/Math.h"

// Meshes along +z that bend with a row of bones: the arms of squids and jellyfish.
namespace DunmereGameBoard {

struct ChainBone {
  engine::Mat4 GetMatrix() const;
  void CopyFromMatrix(const engine::Mat4& m);
  float PositionOnSpline = 0;
  // The upper rows of its matrix, column by column; the last column is where it stands.
  float m00 = 1, m10 = 0, m20 = 0, m01 = 0, m11 = 1, m21 = 0, m02 = 0, m12 = 0, m22 = 1, m03 = 0, m13 = 0,
        m23 = 0;
};
struct BoneWeight {
  std::int32_t BoneIndex = 0;
  float Weight = 0;
  engine::Vec3 LocalPosition;  // of the vertex, as seen from the bone at rest
};
struct BoneVertex {
  void Normalize();
  std::vector<BoneWeight> weights;
};

// Those that move a vertex, by their distance along the chain.
std::vector<BoneWeight> FindBoneWeights(const std::vector<ChainBone>& bones, const engine::Curve& weightCurve,
                                        engine::Vec3 position);
// Throws when a vertex is too far from every bone.
std::vector<BoneVertex> BindToBones(const std::vector<ChainBone>& bones, const engine::Curve& weightCurve,
                                    const std::vector<engine::Vec3>& vertices);
void FollowBones(const std::vector<ChainBone>& bones, const std::vector<BoneVertex>& bound,
                 std::vector<engine::Vec3>& vertices);

}  // namespace DunmereGameBoard
