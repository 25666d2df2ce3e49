/*
 * Turns a set of cells into one textured mesh and can make it wobble. Build collects quads in a
 * MeshHelper: plain fills for cells, rim tiles picked by which of four neighbouring cells are
 * taken, and optional checker tiles on every other cell. It keeps a copy of the undisturbed
 * vertices, from which Deform computes the shifted ones, at once and then on each frame while the
 * wobble factor is positive.
 */
#include "boardview/shapes/TileMesh.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(TileMesh)
TYPE(TileMeshTesting)

void MeshHelper::AddQuad(Vec2 leftTop, Vec2 rightTop, Vec2 leftBottom, Vec2 rightBottom, const Vec2 (&uv)[4],
                         const engine::Color* color) {
  // Corners go in from the top row down while the texture coordinates start at the bottom, hence
  // the swapped order 2, 3, 0, 1. Colours are added only when given, so the quads of one helper
  // must all have one or all go without, or colours and vertices no longer pair up.
  auto s = static_cast<std::uint32_t>(Vertices.size());
  for (Vec2 v : {leftTop, rightTop, leftBottom, rightBottom}) Vertices.emplace_back(v);
  for (int i : {2, 3, 0, 1}) uvs_.push_back(uv[i]);
  if (color) colors_.insert(colors_.end(), 4, *color);
  for (std::uint32_t i : {0u, 1u, 2u, 1u, 3u, 2u}) triangles_.push_back(s + i);
}
void MeshHelper::Apply() {
  appliedToMesh_ = true;
  mesh_.clear();
  mesh_.setVertices(Vertices);
  mesh_.setUv(uvs_);
  mesh_.setColors(colors_);
  mesh_.setTriangles(triangles_);
}
void MeshHelper::Clear() {
  // Does nothing until Apply has run, so quads that were collected but not yet applied survive a
  // call.
  if (std::exchange(appliedToMesh_, false)) {
    mesh_.clear();
    Vertices.clear();
    uvs_.clear();
    triangles_.clear();
    colors_.clear();
  }
}
void MeshHelper::SetColor(engine::Color c) {
  // Goes straight to the mesh and leaves the collected colours alone; another Apply brings those
  // back.
  mesh_.setColors(std::vector(Vertices.size(), c));
}

namespace {

// Which corner set each tile of the atlas shows, from the lower left; the sixteenth is the checker.
constexpr std::array<int, 15> permutations{13, 14, 7, 11, 2, 3, 1, 6, 10, 15, 5, 9, 8, 12, 4};

void Corners4(Vec2 (&uv)[4], float u0, float v0, float u1, float v1) {
  uv[0] = {u0, v0};
  uv[1] = {u1, v0};
  uv[2] = {u0, v1};
  uv[3] = {u1, v1};
}

engine::MeshRenderer* RendererOf(const Component* c) {
  return c->object()->get<engine::MeshRenderer>();
}

// Quick answers to "is this cell taken".
class PointSet {
 public:
  // Sorts its own copy by row, then column. The lookup has to compare in the same order for its
  // binary search to work.
  explicit PointSet(const std::vector<Point>& points) : points_(points) {
    std::sort(points_.begin(), points_.end(),
              [](Point a, Point b) { return a.y != b.y ? a.y < b.y : a.x < b.x; });
  }
  bool has(Point p) const {
    auto at = std::lower_bound(points_.begin(), points_.end(), p,
                               [](Point a, Point b) { return a.y != b.y ? a.y < b.y : a.x < b.x; });
    return at != points_.end() && at->x == p.x && at->y == p.y;
  }

 private:
  std::vector<Point> points_;
};

}  // namespace

void TileMesh::Build(const std::vector<Point>& occupants, const RevealDeltas* revealDeltas, bool drawEdges,
                     float edgeBlend, RevealMode revealMode) {
  engine::MeshRenderer* renderer = RendererOf(this);
  if (!renderer) return;
  auto mesh = std::make_shared<engine::Mesh>();
  renderer->setMesh(mesh);
  orgVerts_.clear();
  if (occupants.empty()) return;
  // The range grows by one cell on each side, since a cell touches four lattice points. The upper
  // end is exclusive: for the single cell (3, 3) the loops visit x and y from 2 to 3.
  Point min = occupants[0], max = occupants[0];
  for (Point p : occupants) {
    min = {std::min(min.x, p.x - 1), std::min(min.y, p.y - 1)};
    max = {std::max(max.x, p.x + 1), std::max(max.y, p.y + 1)};
  }
  PointSet taken(occupants);
  auto progressOf = [&](Point p) -> const float* {
    if (revealDeltas)
      for (const auto& [at, progress] : *revealDeltas)
        if (at.x == p.x && at.y == p.y) return &progress;
    return nullptr;
  };
  // A cell in the reveal list counts as taken only once its progress reaches 1, whatever the
  // occupants say; other cells go by the occupants.
  auto has = [&](Point p) {
    const float* progress = progressOf(p);
    return progress ? *progress >= 1 : taken.has(p);
  };
  auto each = [&](auto visit) {
    for (std::int32_t y = min.y; y < max.y; ++y)
      for (std::int32_t x = min.x; x < max.x; ++x) visit(Point{x, y});
  };
  MeshHelper helper(*mesh);
  const engine::Color white, edge{1, 1, 1, edgeBlend};
  Vec2 s = cellWorldSize, uv[4];

  auto fill = [&](Point p, float progress) {
    if (progress <= 0) return;
    float left = s.x * static_cast<float>(p.x), right = left + s.x, bottom = s.y * static_cast<float>(p.y),
          top = bottom + s.y;
    // At progress 0.25 a cell 100 wide shows a strip 25 wide from its left side, or else a
    // rectangle a quarter as wide and high about its centre.
    if (progress < 1 && revealMode == RevealMode::LeftToRight) {
      right = left + progress * (right - left);
    } else if (progress < 1) {
      float x = (left + right) / 2, y = (bottom + top) / 2;
      left = x + progress * (left - x);
      right = x + progress * (right - x);
      bottom = y + progress * (bottom - y);
      top = y + progress * (top - y);
    }
    Corners4(uv, 0.259f, 0.509f, 0.49f, 0.74f);
    helper.AddQuad(left - 0.5f, bottom - 0.5f, right - 0.5f, top - 0.5f, uv, &white);
  };
  if (revealDeltas) {
    for (const auto& [at, progress] : *revealDeltas) fill(at, progress);
    // Fully opaque rim tiles need no fill beneath the settled cells. Cells in the reveal list were
    // filled just above and are skipped.
    if (!drawEdges || edgeBlend < 1)
      each([&](Point p) {
        if (has(p) && !progressOf(p)) fill(p, 1);
      });
  }
  if (drawEdges) {
    each([&](Point p) {
      // Each lattice point lies between four cells, and its quad reaches from the centre of cell p
      // to the centre of its upper right neighbour. A lone cell (3, 3) seen from point (2, 2)
      // gives TR, so 2, which is found at index 4: column 0, row 1 of the atlas.
      int corners = (has({p.x, p.y + 1}) ? TL : 0) | (has({p.x + 1, p.y + 1}) ? TR : 0) | (has(p) ? BL : 0) |
                    (has({p.x + 1, p.y}) ? BR : 0);
      if (!corners) return;
      // The table holds each value from 1 to 15 once and 0 has returned already, so the search
      // succeeds.
      auto i = static_cast<int>(std::find(permutations.begin(), permutations.end(), corners) -
                                permutations.begin());
      auto column = static_cast<float>(i % 4), row = static_cast<float>(i / 4);
      // The margin keeps samples off the neighbouring tiles; at 0.01 the first column runs from
      // 0.01 to 0.24.
      Corners4(uv, sampleMargin + 0.25f * column, sampleMargin + 0.25f * row,
               0.25f * (column + 1) - sampleMargin, 0.25f * (row + 1) - sampleMargin);
      float x = s.x * static_cast<float>(p.x), y = s.y * static_cast<float>(p.y);
      helper.AddQuad(x, y, x + s.x, y + s.y, uv, &edge);
    });
  } else if (!revealDeltas) {
    each([&](Point p) {
      if (has(p)) fill(p, 1);
    });
  }
  if (createTiles)
    each([&](Point p) {
      // Comparing with 0 also works for negative sums, whose odd remainder is -1.
      if (!has(p) || (p.x + p.y) % 2 == 0) return;
      Corners4(uv, 0.75f + tileSampleMargin, 0.75f + tileSampleMargin, 1 - tileSampleMargin,
               1 - tileSampleMargin);
      float x = s.x * static_cast<float>(p.x) - 0.5f * s.x, y = s.y * static_cast<float>(p.y) - 0.5f * s.y;
      helper.AddQuad(x, y, x + s.x, y + s.y, uv, &edge);
    });
  orgVerts_ = helper.Vertices;
  helper.Apply();
  Deform();
}

void TileMesh::Clear() {
  if (engine::MeshRenderer* r = RendererOf(this); r && r->mesh()) r->mesh()->clear();
}
void TileMesh::frame() {
  if (wobbleFactor > 0) Deform();
}
void TileMesh::Deform() {
  engine::MeshRenderer* r = RendererOf(this);
  if (wobbleFactor <= 0 || !r || !r->mesh()) return;
  // Starts from the undisturbed vertices each time, so shifts do not add up. The shift depends on
  // position and time alone, so corners that coincide move together and no gaps open between their
  // quads. A factor of 50 moves them by at most 0.5.
  std::vector<Vec3> moved = orgVerts_;
  auto t = static_cast<float>(engine::environment().sinceScene);
  for (Vec3& v : moved) v.x += wobbleFactor * 0.01f * std::sin(v.x + v.y * wobbleSpread + t * wobbleSpeed);
  r->mesh()->setVertices(std::move(moved));
}

}  // namespace DunmereGameBoard
