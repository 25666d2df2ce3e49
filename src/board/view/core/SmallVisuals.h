#pragma once

#include "board/view/core/VisualBoard.h"
#include "board/view/stage/Marinescape.h"

// Small things that other visuals are made of.
namespace DunmereGameBoard {

class TileMesh;

namespace SpringPhysics {
struct Axis {
  float pos = 0, vel = 0, restPos = 0;
};
// Swings ever wider unless the coefficient stays below the damping.
inline void StepAxis(Axis& axis, float dt, float damping, float coefficient) {
  const Axis before = axis;
  axis.pos += before.vel;
  axis.vel += (-(before.pos - before.restPos) * coefficient - before.vel * damping) * dt;
}
}  // namespace SpringPhysics

// Lets an object grow and shrink around its size.
class SimpleScalePulsator final : public Component {
 public:
  void BeginPulsator(float pulsesPerSecond, float amplitude);
  void StopPulsate();
  void frame() override;

 private:
  Vec3 originalScale_;
  bool pulsate_ = false;
  float elapsed_ = 0, speed_ = 0, scaleMultiplier_ = 0;
};

class VisualMarinescapeSetLayer final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("layerIndex", layerIndex); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  std::int32_t layerIndex = 0;
};

// Frees something from the scale of the sea scene and sets it at the origin of the world.
class VisualMarinescapeWorldScaleIdentity final : public Component, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override { f("targetTransform", targetTransform); }
  void MarinescapeInitialized(VisualBoard& visualBoard) override;
  Ref<Place> targetTransform;
};

// One sheet of sand and the pieces that lie under it.
struct SandLayer {
  explicit SandLayer(DunmereGameBoard::TileMesh* tileMesh) : TileMesh(tileMesh) {}
  std::vector<Piece*> Pieces;
  std::int32_t PieceCountWhenLastUpdated = 0;
  DunmereGameBoard::TileMesh* TileMesh;
};

}  // namespace DunmereGameBoard
