/*
 * Finds where a ray first meets a triangle mesh, and where it enters a sphere. A world ray goes
 * through GetLocalRay first; DoMeshRayCast then tries the triangles one by one and keeps the
 * nearest hit.
 */
#include "boardview/shapes/MeshRaycasting.h"

#include <algorithm>
#include <cmath>
#include <limits>

using engine::Ray;
using engine::Vec3;

namespace DunmereGameBoard::MeshRaycasting {

Ray GetLocalRay(const engine::Place& transform, const Ray& ray) {
  const engine::Mat4 fromWorld = transform.fromWorld();
  // Normalized again because the transform may scale; distances along the result are therefore in
  // local units.
  return {fromWorld.point(ray.origin), engine::normalized(fromWorld.direction(ray.direction))};
}

bool TriangleRayIntersection(const Ray& ray, Vec3 a, Vec3 b, Vec3 c, float& hitDistance) {
  constexpr float epsilon = std::numeric_limits<float>::denorm_min();
  hitDistance = 0;
  const Vec3 e1 = b - a, e2 = c - a, p = cross(ray.direction, e2);
  const float det = dot(e1, p);
  // With the smallest positive float as epsilon, only a determinant of exactly 0 is turned away: a
  // ray parallel to the triangle, or a triangle without area.
  if (det > -epsilon && det < epsilon) return false;
  const Vec3 s = ray.origin - a;
  const float u = dot(s, p) / det;
  if (u < 0 || u > 1) return false;
  const Vec3 q = cross(s, e1);
  const float v = dot(ray.direction, q) / det;
  if (v < 0 || u + v > 1) return false;
  hitDistance = dot(e2, q) / det;
  return hitDistance > epsilon;
}

bool DoMeshRayCast(const Ray& localRay, const std::vector<Vec3>& vertices,
                   const std::vector<std::uint32_t>& triangles, RayCastingHitInfo& hitInfo) {
  float nearest = std::numeric_limits<float>::infinity();
  hitInfo = {};
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
    // A triangle that names a missing vertex is skipped, not read.
    if (std::max({triangles[i], triangles[i + 1], triangles[i + 2]}) >= vertices.size()) continue;
    const Vec3 a = vertices[triangles[i]], b = vertices[triangles[i + 1]], c = vertices[triangles[i + 2]];
    float distance = 0;
    if (!TriangleRayIntersection(localRay, a, b, c, distance) || distance >= nearest) continue;
    nearest = distance;
    hitInfo = {localRay.at(distance), engine::normalized(cross(b - a, c - a))};
  }
  return std::isfinite(nearest);
}

bool TryIntersectRaySphere(const Ray& ray, const BoundingSphere& sphere, float& t) {
  t = 0;
  const Vec3 m = ray.origin - sphere.center;
  // Needs a direction of length 1. From (0, 0, -3) along +z to a unit sphere at 0: b = -3, c = 8,
  // inside = 1, so t = 2. An origin inside gives t = 0.
  const float b = dot(m, ray.direction), c = dot(m, m) - sphere.radius * sphere.radius;
  const float inside = b * b - c;
  if ((c > 0 && b > 0) || inside < 0) return false;
  t = std::max(0.0f, -b - std::sqrt(inside));
  return true;
}

}  // namespace DunmereGameBoard::MeshRaycasting
