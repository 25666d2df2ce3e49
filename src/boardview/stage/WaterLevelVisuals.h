#pragma once

#include "board/areas/WaterLevelSystem.h"
#include "boardview/core/VisualBoard.h"
#include "foundation/geometry/MeshBuilder.h"

// The line of the water in levels where it rises.
namespace DunmereGameBoard {

// Points that swing up and down and pull at their neighbours.
class SpringLine {
 public:
  struct Spring {
    float pos = 1, vel = 0, t = 1;  // t: where it rests
  };
  explicit SpringLine(std::size_t segments) : springs_(segments) {}
  std::vector<Spring>& Springs() { return springs_; }
  void Step(float dt);
  float coefficient = 0.025f, damping = 1, propagateFactor = 0.01f;

 private:
  std::vector<Spring> springs_;
};

// A strip whose upper edge is a line of springs.
class Water2DMesh final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("segments", segments), f("damping", damping), f("stiffness", stiffness), f("propagation", propagation);
    f("tiling", tiling), f("maxForce", maxForce), f("offsetSpeed", offsetSpeed);
  }
  void frame() override;
  void Build(std::int32_t x0, std::int32_t x1, std::int32_t y0, std::int32_t y1);  // columns of cells
  void AddForce(Vec2 cellCoord, float splashStrength);
  SpringLine* Line() { return springLine_ ? &*springLine_ : nullptr; }

  std::int32_t segments = 50;
  float damping = 1, stiffness = 0.05f, propagation = 0.01f, tiling = 1, maxForce = 0.1f, offsetSpeed = 1;

 private:
  void BuildMesh();
  float X(std::size_t point) const {
    return width_ / static_cast<float>(segments) * static_cast<float>(point);
  }
  float width_ = 0;
  std::shared_ptr<engine::Mesh> mesh_;
  MeshBuilder meshBuilder_;
  std::optional<SpringLine> springLine_;
};

// Keeps the strip at the row of the water and splashes where pieces go.
class VisualWaterLevelSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("splashStrength", splashStrength); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void OnGameBoardLeaving(GameBoard&, VisualBoard&) override;
  void frame() override;
  float splashStrength = 1;

 private:
  WaterLevelSystem* waterLogic_ = nullptr;
  Ref<Water2DMesh> waterMesh_;
  float x_ = 0;
  engine::ScopedToken removed_;
};

}  // namespace DunmereGameBoard
