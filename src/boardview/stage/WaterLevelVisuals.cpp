/*
 * Draws the water line as a strip whose upper edge is a row of springs. VisualWaterLevelSystem
 * builds the strip over the enabled columns of a board, keeps it at the water's row and passes
 * each removed piece on as a splash. Splashes change spring velocities; the strip's frame() then
 * steps the springs and copies their positions into the mesh. Build must come first: until then
 * frame() and AddForce do nothing.
 */
#include "boardview/stage/WaterLevelVisuals.h"

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(Water2DMesh, needs<engine::MeshRenderer>())
TYPE(VisualWaterLevelSystem)

void SpringLine::Step(float dt) {
  constexpr std::ptrdiff_t reach = 5;
  const auto count = static_cast<std::ptrdiff_t>(springs_.size());
  for (std::ptrdiff_t i = 0; i < count; ++i) {
    Spring& spring = springs_[static_cast<std::size_t>(i)];
    // The copy keeps the spring force on the old position and velocity, though pos has already
    // moved.
    const Spring before = spring;
    spring.pos += before.vel;
    spring.vel += (-(before.pos - before.t) * coefficient - before.vel * damping) * dt;
    // Up to five neighbours on each side pull, the fifth with a fifth of the strength. Skipping j
    // == 0 also avoids a division by zero; points past the ends are left out.
    for (std::ptrdiff_t j = -reach; j <= reach; ++j) {
      if (j == 0 || i + j < 0 || i + j >= count) continue;
      spring.vel -= (spring.pos - springs_[static_cast<std::size_t>(i + j)].pos) *
                    (propagateFactor / static_cast<float>(std::abs(j))) * dt;
    }
  }
}

void Water2DMesh::Build(std::int32_t x0, std::int32_t x1, std::int32_t, std::int32_t) {
  // X() and the texture step divide by segments, so it is at least 1.
  segments = std::max(1, segments);
  width_ = static_cast<float>(x1 - x0 + 1);
  // One point more than segments: 50 segments need 51 springs and 102 vertices.
  springLine_.emplace(static_cast<std::size_t>(segments) + 1);
  BuildMesh();
}
void Water2DMesh::BuildMesh() {
  mesh_ = std::make_shared<engine::Mesh>();
  object()->get<engine::MeshRenderer>()->setMesh(mesh_);
  meshBuilder_.Clear();
  const float step = tiling / static_cast<float>(segments);
  for (std::uint32_t k = 0; k <= static_cast<std::uint32_t>(segments); ++k) {
    for (float y : {0.0f, 1.0f}) {
      meshBuilder_.vertices.emplace_back(X(k), y);
      meshBuilder_.uvs.push_back({step * static_cast<float>(k), y});
      meshBuilder_.colors.emplace_back();
    }
    if (k == 0) continue;
    // Point k owns vertices 2k (lower) and 2k + 1 (upper). For k = 1, a is 2 and the triangles are
    // 0, 1, 2 and 1, 3, 2.
    const std::uint32_t a = 2 * k;
    for (std::uint32_t corner : {a - 2, a - 1, a, a - 1, a + 1, a}) meshBuilder_.triangles.push_back(corner);
  }
  meshBuilder_.ApplyToMesh(*mesh_);
}

void Water2DMesh::frame() {
  if (!springLine_) return;
  springLine_->coefficient = stiffness;
  springLine_->damping = damping;
  springLine_->propagateFactor = propagation;
  springLine_->Step(engine::environment().delta);
  const float scrolled = static_cast<float>(engine::environment().real) * offsetSpeed;
  const float step = tiling / static_cast<float>(segments);
  for (std::size_t k = 0; k < springLine_->Springs().size(); ++k) {
    // Only the upper vertices move; the lower edge stays at y = 0, while the texture scrolls on
    // both.
    meshBuilder_.vertices[2 * k + 1].y = springLine_->Springs()[k].pos;
    meshBuilder_.uvs[2 * k].x = meshBuilder_.uvs[2 * k + 1].x = scrolled + step * static_cast<float>(k);
  }
  mesh_->setVertices(meshBuilder_.vertices);
  mesh_->setUv(meshBuilder_.uvs);
}

void Water2DMesh::AddForce(Vec2 cellCoord, float splashStrength) {
  if (!springLine_) return;
  // Springs are measured from the strip's own origin, so the cell is brought there too.
  const Vec2 at = cellCoord - place()->position().xy();
  for (std::size_t k = 0; k < springLine_->Springs().size(); ++k) {
    SpringLine::Spring& spring = springLine_->Springs()[k];
    const float distance = engine::distance(Vec2{X(k), spring.pos}, at);
    if (distance >= 1) continue;
    // Strength 0.02 at distance 0.5 adds 0.04; nearer points add more, up to maxForce, which a
    // distance of zero gets without dividing.
    spring.vel += distance > 0 ? engine::clamp(splashStrength / distance, 0, maxForce) : maxForce;
  }
}

void VisualWaterLevelSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  waterMesh_ = visualBoard.object()->getBelow<Water2DMesh>(true);
  waterLogic_ = gameBoard.GetSystem<WaterLevelSystem>();
  if (!waterMesh_) return;
  waterMesh_->object()->setActive(waterLogic_ != nullptr);
  if (!waterLogic_) return;
  removed_ = gameBoard.Pieces.PieceRemoved.add(Ref<Component>(this), [this](Piece* piece) {
    if (Cell* cell = piece->GetCell(); cell && waterMesh_)
      waterMesh_->AddForce(cell->coord.ToVector2(), splashStrength);
  });
  // Starts inside out, so the first enabled cell replaces both corners.
  Coord min(999, 999), max(-999, -999);
  gameBoard.Cells.Iterate(OnlyEnabledCells, [&](const Cell* cell) {
    min = {std::min(min.x, cell->coord.x), std::min(min.y, cell->coord.y)};
    max = {std::max(max.x, cell->coord.x), std::max(max.y, cell->coord.y)};
  });
  waterMesh_->Build(min.x, max.x, min.y, max.y);
  // Cells are centred on whole numbers: a first column of 0 puts the left edge at -0.5.
  x_ = static_cast<float>(min.x) - 0.5f;
  // Places the strip at once instead of waiting for the next frame.
  frame();
}
void VisualWaterLevelSystem::OnGameBoardLeaving(GameBoard&, VisualBoard&) {
  removed_.remove();
  // Stops frame() from moving the strip.
  waterLogic_ = nullptr;
}
void VisualWaterLevelSystem::frame() {
  if (waterLogic_ && waterMesh_)
    waterMesh_->place()->setPosition(
        {x_, static_cast<float>(waterLogic_->AtRow()) + 0.5f, place()->position().z});
}

}  // namespace DunmereGameBoard
