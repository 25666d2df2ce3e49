#pragma once

#include "board/kernel/Coord.h"
#include "boardview/shapes/SliceInfo.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/SpriteRenderer.h"

namespace DunmereGameBoard {

using engine::Component;
using engine::Rect;
using engine::Vec2;
using engine::Vec3;

// Collects quads into a mesh.
class MeshHelper {
 public:
  explicit MeshHelper(engine::Mesh& mesh) : mesh_(mesh) {}
  // Texture coordinates: left bottom, right bottom, left top, right top.
  void AddQuad(Vec2 leftTop, Vec2 rightTop, Vec2 leftBottom, Vec2 rightBottom, const Vec2 (&texCoords)[4],
               const engine::Color* color = nullptr);
  void AddQuad(float left, float bottom, float right, float top, const Vec2 (&texCoords)[4],
               const engine::Color* color = nullptr) {
    AddQuad({left, top}, {right, top}, {left, bottom}, {right, bottom}, texCoords, color);
  }
  // Upside down: the rectangle's bottom is its first row.
  void AddQuad(const SliceInfo::FloatRectOffset& rect, const Vec2 (&texCoords)[4],
               const engine::Color* color = nullptr) {
    AddQuad({rect.left, rect.bottom}, {rect.right, rect.bottom}, {rect.left, rect.top},
            {rect.right, rect.top}, texCoords, color);
  }
  void Apply();
  void Clear();
  void SetColor(engine::Color c);
  std::vector<Vec3> Vertices;

 private:
  engine::Mesh& mesh_;
  std::vector<Vec2> uvs_;
  std::vector<std::uint32_t> triangles_;
  std::vector<engine::Color> colors_;
  bool appliedToMesh_ = false;
};

// Draws a set of cells as one surface with rounded rims, from an atlas of sixteen tiles.
class TileMesh final : public Component {
 public:
  enum class RevealMode : std::int32_t { FromCentre = 0, LeftToRight = 1 };
  enum Corners : std::int32_t {
    TL = 1,
    TR = 2,
    BL = 4,
    BR = 8
  };  // of a lattice point: which cells around it are taken
  using RevealDeltas = std::vector<std::pair<Point, float>>;

  void fields(engine::Fields& f) override {
    f("sampleMargin", sampleMargin), f("wobbleFactor", wobbleFactor), f("wobbleSpeed", wobbleSpeed),
        f("wobbleSpread", wobbleSpread);
    f("cellWorldSize", cellWorldSize), f("createTiles", createTiles), f("tileSampleMargin", tileSampleMargin);
  }
  void frame() override;
  void Build(const std::vector<Point>& occupants, const RevealDeltas* revealDeltas = nullptr,
             bool drawEdges = true, float edgeBlend = 1, RevealMode revealMode = RevealMode::FromCentre);
  void Clear();

  float sampleMargin = 0.01f, wobbleFactor = 0, wobbleSpeed = 0, wobbleSpread = 1, tileSampleMargin = 0.01f;
  Vec2 cellWorldSize{100, 100};
  bool createTiles = false;

 private:
  void Deform();
  std::vector<Vec3> orgVerts_;
};

// Builds a mesh anew at a tick in the inspector, for trying one out.
class TileMeshTesting final : public Component {
 public:
  void fields(engine::Fields& f) override { f("tileMesh", tileMesh), f("coords", coords), f("Test", Test); }
  void frame() override {
    if (!std::exchange(Test, false)) return;
    std::vector<Point> points;
    for (BoardEngine::Coord at : coords) points.push_back({at.x, at.y});
    tileMesh->Build(points);
  }
  engine::Ref<TileMesh> tileMesh;
  BoardEngine::CoordFormation coords;
  bool Test = false;
};

}  // namespace DunmereGameBoard
