/*
 * Sways an upright strip of quads and fits a single quad to its rectangle. The strip's frame
 * builds the rest shape when segments has changed, and otherwise bends it by a sine wave plus the
 * spring position that fixedStep advances. The quad is refreshed on creation and on each change of
 * size.
 */
#include "boardview/shapes/WavyMesh.h"

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(WavyMeshParameters)
TYPE(WavyMesh, needs<engine::MeshRenderer>())
TYPE(RectQuad, needs<engine::MeshRenderer>())

void WavyMesh::started() {
  mesh_ = std::make_shared<engine::Mesh>();
  auto* renderer = object()->get<engine::MeshRenderer>();
  renderer->setMesh(mesh_);
  if (sprite) renderer->texture = sprite->texture;
  randomPhase_ = engine::environment().random.value() * engine::pi * 2;
}

void WavyMesh::frame() {
  // currentSegments_ starts at 0, so the first frame builds the strip; a frame that rebuilds shows
  // it unbent.
  if (segments != currentSegments_) return Rebuild();
  if (!parameters_) return;
  const WavyMeshParameters& p = *parameters_;
  const float phase =
      (place()->worldPosition().x + randomPhase_ + static_cast<float>(engine::environment().real)) * p.speed +
      extraWave * p.shakefactor;
  for (std::size_t i = 0; i < original_.size(); ++i) {
    const Vec3 rest = helper_->Vertices[i];
    const float bend = p.magnitude * std::sin(phase + rest.y * p.frequency) + springAxis.pos;
    // Scaled by height, so the foot at 0 stays put: a bend of 0.2 moves the top by 0.2.
    original_[i] = rest + Vec3{rest.y * bend, 0};
  }
  mesh_->setVertices(original_);
}

void WavyMesh::fixedStep() {
  if (!parameters_) return;
  extraWave *= 0.9f;
  SpringPhysics::StepAxis(springAxis, engine::environment().fixedStep, parameters_->springDamping,
                          parameters_->springCoefficient);
}

void WavyMesh::Rebuild() {
  // 4 segments give 0.25, and quad 2 reaches from 0.5 to 0.75. The lower limit of 1 avoids a
  // division by zero.
  const float height = 1 / static_cast<float>(std::max(1, segments));
  const Rect uv = sprite ? sprite->uv() : Rect{0, 0, 1, 1};
  helper_.emplace(*mesh_);
  for (std::int32_t k = 0; k < segments; ++k) {
    const float low = static_cast<float>(k) * height, high = low + height;
    const float left = uv.min().x, right = uv.max().x, from = uv.y + low * uv.height,
                to = uv.y + high * uv.height;
    helper_->AddQuad(-0.5f, low, 0.5f, high, {{left, from}, {right, from}, {left, to}, {right, to}});
  }
  original_.assign(helper_->Vertices.size(), {});
  helper_->Apply();
  currentSegments_ = segments;
}

void RectQuad::Refresh() {
  const RectPlace* rectangle = object()->rect();
  if (!rectangle) return;
  // Colours, normals, uvs and triangles depend only on the order of the corners, so they are set
  // once; a resize moves the corners.
  if (!mesh_) {
    mesh_ = std::make_shared<engine::Mesh>();
    mesh_->setVertices(vertices_);
    mesh_->setColors(std::vector<engine::Color>(4));
    mesh_->setNormals(std::vector<Vec3>(4, Vec3{0, 0, -1}));
    mesh_->setUv({{0, 0}, {1, 0}, {1, 1}, {0, 1}});
    mesh_->setTriangles({0, 2, 1, 0, 3, 2});
    object()->get<engine::MeshRenderer>()->setMesh(mesh_);
  }
  const Rect r = rectangle->rect();
  vertices_ = {r.min(), {r.max().x, r.min().y}, r.max(), {r.min().x, r.max().y}};
  mesh_->setVertices(vertices_);
  mesh_->setBounds(-0.5f * Vec3(r.size()), 0.5f * Vec3(r.size()));
}

}  // namespace DunmereGameBoard
