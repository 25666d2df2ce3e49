/*
 * Shows a simulated sheet of water and lets other things follow it. WaterSurface sets the pace: it
 * makes the simulation, shares it with the plane and the disturbance, and on its fixed steps drops
 * waves, advances the grid and has the plane rewrite its vertices. The plane calls its followers
 * last, since the edge strip, the underside and the floating objects read heights from its
 * MeshBuilder, not from the simulation. WaterPivotMover stands apart and moves its object along x
 * by a curve.
 */
#include "boardview/shapes/Water.h"

#include <algorithm>
#include <cmath>

#include "boardview/shapes/MeshBuilderExtensions.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(WaterSegmentedPlane)
TYPE(WaterDisturbance)
TYPE(WaterSurface)
TYPE(WaterEdgeMesh)
TYPE(WaterUnderside)
TYPE(WaterPivotAligner)
TYPE(WaterPivotMover)

using engine::Quat;
namespace Extensions = MeshBuilderExtensions;

namespace {

// Darker towards the far rim, brighter where a wave leans to the light, with a glint on its crest.
SHADER(water, R"(
uniform vec4 _NearColor = 0.35 0.82 0.86 0.9;
uniform vec4 _FarColor = 0.08 0.45 0.68 0.95;
uniform vec4 _SunDirection = -0.35 0.8 -0.5 0;
uniform float _Contrast = 1;
)",
       R"(
#ifdef ONE_SIDED
  if (gl_FrontFacing) discard;  // faces go with the clock here
#endif
  vec4 water = mix(_NearColor, _FarColor, uv.y);
  vec3 n = normalize(normal);
  vec3 sun = normalize(_SunDirection.xyz);
  float lean = dot(n, sun);
  water.rgb *= 1.0 + _Contrast * (lean - 0.85);
  water.rgb += pow(max(lean, 0.0), 48.0) * 0.35 * _Contrast;
  return vec4(water.rgb * water.a, water.a) * colour.a;
)")

}  // namespace

// --- the surface ----------------------------------------------------------------------------------------

void WaterSegmentedPlane::Initialize(std::shared_ptr<DunmereGameBoard::WaterSimulation> waterSimulation) {
  mesh_ = std::make_shared<engine::Mesh>();
  if (meshFilter) meshFilter->setMesh(mesh_);
  waterSimulation_ = std::move(waterSimulation);
  // All of it without an end, and never more than there is.
  const WaterSegments most = waterSimulation_->Segments();
  // Start is clamped before End because it is End's lower limit. On a 48 by 48 grid, Start 10, 0
  // and End 0, 0 give End 48, 48, so 38 by 48 cells.
  if (End.X == 0 && End.Y == 0) End = most;
  Start = {std::clamp(Start.X, 0, most.X), std::clamp(Start.Y, 0, most.Y)};
  End = {std::clamp(End.X, Start.X, most.X), std::clamp(End.Y, Start.Y, most.Y)};
  BuildFromSimulation(*waterSimulation_);
  initialized(*this);
  for (const auto& follower : followers)
    if (follower) follower->Initialize(*this);
}

// Lays out vertices row by row, in the order GetIndex counts them. Positions are plain cell
// numbers here; the first UpdateFromSimulation turns them into shares of the unit square, while
// uvs and triangles stay as built.
void WaterSegmentedPlane::BuildFromSimulation(const DunmereGameBoard::WaterSimulation&) {
  meshBuilder_.Clear();
  const std::int32_t cx = CountX(), cy = CountY();
  for (std::int32_t i = 0; i <= cy; ++i)
    for (std::int32_t j = 0; j <= cx; ++j) {
      const auto x = static_cast<float>(j), y = static_cast<float>(i);
      meshBuilder_.vertices.emplace_back(x, y);
      meshBuilder_.colors.emplace_back();
      meshBuilder_.uvs.push_back({x / static_cast<float>(cx), y / static_cast<float>(cy)});
    }
  for (std::int32_t i = 0; i < cy; ++i)
    for (std::int32_t j = 0; j < cx; ++j) {
      // With 2 columns a row has 3 vertices, so cell 1, 0 has a = 1 and gives the triangles 1, 5,
      // 2 and 1, 4, 5.
      const auto a = static_cast<std::uint32_t>(GetIndex(j, i)), row = static_cast<std::uint32_t>(cx) + 1;
      for (std::uint32_t corner : {a, a + row + 1, a + 1, a, a + row, a + row + 1})
        meshBuilder_.triangles.push_back(corner);
    }
  Extensions::ApplyToMeshNoAlloc(meshBuilder_, *mesh_);
  mesh_->setBounds({}, {1, 1});  // from the first update on
}

void WaterSegmentedPlane::UpdateFromSimulation(const DunmereGameBoard::WaterSimulation& simulation) {
  const std::int32_t cx = CountX(), cy = CountY();
  const WaterSegments all = simulation.Segments();
  // Walks the vertices in the order they were built, so Start and End must not change after
  // Initialize.
  Vec3* vertex = meshBuilder_.vertices.data();
  for (std::int32_t i = 0; i <= cy; ++i) {
    // Smoothed over what lies around each point; the last row lies flat.
    const std::int32_t low = std::max(i - 1, 0), high = std::min({i + 1, all.Y - 1, all.Y - Start.Y});
    for (std::int32_t j = 0; j <= cx; ++j, ++vertex) {
      // Stops where Start.X + x would pass the grid. An inner point averages 9 heights: a sum of
      // 1.8 gives 0.5 * 0.2 = 0.1.
      const std::int32_t left = std::max(j - 1, 0), right = std::min({j + 1, all.X - 1, all.X - Start.X});
      float sum = 0;
      int count = 0;
      if (i < cy)
        for (std::int32_t x = left; x <= right; ++x)
          for (std::int32_t y = low; y <= high; ++y, ++count) sum += simulation.Get(Start.X + x, Start.Y + y);
      *vertex = {static_cast<float>(j) / static_cast<float>(cx),
                 static_cast<float>(i) / static_cast<float>(cy),
                 count > 0 ? 0.5f * sum / static_cast<float>(count) : 0};
    }
  }
  Extensions::ApplyToVerticesNoAlloc(meshBuilder_, *mesh_);
  mesh_->recalculateNormals();
  updated(*this);
  for (const auto& follower : followers)
    if (follower) follower->Updated(*this);
}

void WaterSurface::started() {
  waterSimulation_ = std::make_shared<WaterSimulation>(segments, damping, waveSpeed);
  if (waterPlane) waterPlane->Initialize(waterSimulation_);
  if (disturbance) disturbance->SetSimulation(waterSimulation_);
  // Comes after SetSimulation, as each pass also steps the disturbance. 50 frames run one second
  // of water before any is shown.
  for (std::int32_t i = 0; i < prewarmFrames; ++i) SimulateOnce(0.02f);
}
void WaterSurface::fixedStep() {
  // At updateEvery 3, two calls return here and the third advances the water by a single
  // fixedStep.
  if (++frame_ < updateEvery) return;
  frame_ = 0;
  SimulateOnce(engine::environment().fixedStep);
  if (waterPlane) waterPlane->UpdateFromSimulation(*waterSimulation_);
}
void WaterSurface::SimulateOnce(float dt) {
  if (disturbance) disturbance->Simulate();
  waterSimulation_->Simulate(dt);
}

// Starts an endless fiber for each point, so a second call would add another set.
void WaterDisturbance::SetSimulation(std::shared_ptr<WaterSimulation> simulation) {
  simulation_ = std::move(simulation);
  for (const Point& point : points) fibers_.Run(Disturb(point));
}
// Takes the point by value, because the coroutine lives on after the call that made it. Each round
// picks a new depth, which the curve scales: 0.4 at a curve value of 0.5 sets the disc to 0.2.
Step WaterDisturbance::Disturb(Point point) {
  while (true) {
    co_yield FiberHelper::Wait(point.Delay);
    const float depth = engine::environment().random.range(minStrength, maxStrength);
    co_yield FiberAnimation::Animate(
        0, curve, [=, this](float share) { simulation_->Drop(point.X, point.Y, depth * share, radius); });
  }
}

// --- what follows it ------------------------------------------------------------------------------------

void WaterEdgeMesh::BuildFromPlane(const WaterSegmentedPlane& plane) {
  meshBuilder_.Clear();
  const auto columns = static_cast<std::uint32_t>(plane.CountX());
  // u is a share of the whole simulation's width, not the plane's: 24 columns on a grid of 48 end
  // at 0.5.
  const auto all = static_cast<float>(plane.WaterSimulation()->Segments().X);
  for (std::uint32_t j = 0; j <= columns; ++j)
    for (float v : {0.0f, 1.0f}) {
      meshBuilder_.vertices.emplace_back();
      meshBuilder_.uvs.push_back({static_cast<float>(j) / all, v});
      meshBuilder_.colors.emplace_back();
    }
  for (std::uint32_t a = 0; a < columns * 2; a += 2)
    for (std::uint32_t corner : {a, a + 1, a + 3, a, a + 3, a + 2}) meshBuilder_.triangles.push_back(corner);
  mesh_ = std::make_shared<engine::Mesh>();
  if (meshFilter) meshFilter->setMesh(mesh_);
}
void WaterEdgeMesh::UpdateFromPlane(const WaterSegmentedPlane& plane) {
  for (std::size_t j = 0; j + 1 < meshBuilder_.vertices.size(); j += 2) {
    // Vertices j and j + 1 hang on column j / 2 of the plane's first row. With height 1, offset 0
    // and v.z 0.1 they lie at -0.6 and 0.4, so the strip keeps its height.
    const Vec3 v = plane.MeshBuilder().vertices[j / 2];
    meshBuilder_.vertices[j] = {v.x, offset - 0.5f * height - v.z, v.y};
    meshBuilder_.vertices[j + 1] = {v.x, offset + 0.5f * height - v.z, v.y};
  }
  Extensions::ApplyToMeshNoAlloc(meshBuilder_, *mesh_);
}

// Needs the plane's mesh data already built. The triangles are turned once here; Updated only
// takes over the vertices.
void WaterUnderside::Initialize(WaterSegmentedPlane& plane) {
  mesh_ = std::make_shared<engine::Mesh>();
  if (meshFilter) meshFilter->setMesh(mesh_);
  meshBuilder_.Clear();
  Extensions::CopyFrom(meshBuilder_, plane.MeshBuilder());
  Extensions::FlipTriangles(meshBuilder_);
  Extensions::ApplyToMeshNoAlloc(meshBuilder_, *mesh_);
  mesh_->setBounds({}, {1, 1});
}
void WaterUnderside::Updated(WaterSegmentedPlane& plane) {
  meshBuilder_.vertices = plane.MeshBuilder().vertices;
  Extensions::ApplyToVerticesNoAlloc(meshBuilder_, *mesh_);
}

// Finds the vertex nearest to the object. With 48 by 48 cells, a local point 0.26, 0.5 gives 12 +
// 24 * 49 = 1188. Beside the plane the index may fall outside the list, which GetWorldPosition
// catches; xPosition is handed back unclamped.
std::int32_t WaterPivotAligner::GetIndex(const WaterSegmentedPlane& plane, float& xPosition) const {
  const Vec3 at = plane.place()->pointFromWorld(transformToAlign->worldPosition());
  xPosition = at.x;
  auto nearest = [](float share, std::int32_t count) {
    return static_cast<std::int32_t>(std::nearbyint(engine::clamp(share, -1, 2) * static_cast<float>(count)));
  };
  return plane.GetIndex(nearest(at.x, plane.CountX()), nearest(at.y, plane.CountY()));
}
Vec3 WaterPivotAligner::GetWorldPosition(const WaterSegmentedPlane& plane, std::int32_t index) {
  const auto& vertices = plane.MeshBuilder().vertices;
  const auto last = static_cast<std::int32_t>(vertices.size()) - 1;
  return plane.place()->pointToWorld(vertices.at(static_cast<std::size_t>(std::clamp(index, 0, last))));
}
void WaterPivotAligner::Updated(WaterSegmentedPlane& plane) {
  if (!transformToAlign) return;
  float x = 0;
  const std::int32_t index = GetIndex(plane, x);
  const Vec3 a = GetWorldPosition(plane, index - 1), b = GetWorldPosition(plane, index);
  // The share of the gap closed in one update: 0.9 at a fixed step of 0.02 closes 1.8 percent.
  const float blend = blendSpeed * engine::environment().fixedStep;
  Vec3 at = transformToAlign->worldPosition();
  at.y += (b.y - at.y) * blend;
  transformToAlign->setWorldPosition(at);
  if (x < disabledPositions.x || x > disabledPositions.y) return;
  // The normal of the line from a to b, in the xy plane. Level water with a to the left gives 90
  // degrees, so a rotationOffset of -90 keeps the object upright.
  const Vec3 across = engine::normalized(cross(a - b, {0, 0, 1}));
  const float angle = std::atan2(across.y, across.x) * 180 / engine::pi + rotationOffset;
  transformToAlign->setRotation(
      engine::slerpUnclamped(transformToAlign->rotation(), Quat::axis(angle, {0, 0, 1}), blend));
}

void WaterPivotMover::frame() {
  const auto now = static_cast<float>(engine::environment().now);
  // Looks 0.05 seconds ahead for the direction: 0.6 now and 0.55 next means going back, which sets
  // the x scale to -1. A standstill counts as forward.
  const float share = movementCurve.evaluate(now), next = movementCurve.evaluate(now + 0.05f);
  if (flipTransform) {
    const Vec3 scale = flipTransform->scale();
    flipTransform->setScale({share > next ? -1.0f : 1.0f, scale.y, scale.z});
  }
  Vec3 at = transformToMove->worldPosition();
  at.x = engine::lerpUnclamped(startPivot->worldPosition().x, endPivot->worldPosition().x, share);
  transformToMove->setWorldPosition(at);
}

}  // namespace DunmereGameBoard
