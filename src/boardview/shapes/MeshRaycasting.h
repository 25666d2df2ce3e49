#pragma once

#include <cstdint>
#include <vector>

#include "engine/scene/Place.h"

// Where a ray meets a mesh: for touches on soft bodies.
namespace DunmereGameBoard::MeshRaycasting {

struct RayCastingHitInfo {
  engine::Vec3 position, normal;
};
struct BoundingSphere {
  engine::Vec3 center;
  float radius = 0;
};

engine::Ray GetLocalRay(const engine::Place& transform, const engine::Ray& ray);
// Ray and mesh in the same space. Triangles count from both sides; among equally near ones the first.
bool DoMeshRayCast(const engine::Ray& localRay, const std::vector<engine::Vec3>& vertices,
                   const std::vector<std::uint32_t>& triangles, RayCastingHitInfo& hitInfo);
bool TriangleRayIntersection(const engine::Ray& ray, engine::Vec3 a, engine::Vec3 b, engine::Vec3 c,
                             float& hitDistance);
bool TryIntersectRaySphere(const engine::Ray& ray, const BoundingSphere& sphere, float& t);

}  // namespace DunmereGameBoard::MeshRaycasting
