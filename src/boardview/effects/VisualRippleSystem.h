#pragma once

#include "boardview/core/VisualSystem.h"
#include "boardview/shapes/Water.h"

namespace DunmereGameBoard {

// Blasts and rockets send ripples through the water over the board, which bend its picture. Only strong
// devices have them.
class VisualRippleSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("segmentsPerUnit", segmentsPerUnit), f("damping", damping), f("waveSpeed", waveSpeed),
        f("rippleWaterPlane", rippleWaterPlane), f("dropDepth", dropDepth), f("radius", radius);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void fixedStep() override;
  void AddDrop(Vec3 worldPosition, float depth, float dropRadius);  // in cells
  void DropFromScreenPos(Vec2 screenPosition);

  std::int32_t segmentsPerUnit = 4;
  float damping = 0.97f, waveSpeed = 3;
  Ref<WaterSegmentedPlane> rippleWaterPlane;
  float dropDepth = 0, radius = 0;  // of drops on the screen

 private:
  void MakeGrabPass();
  bool IsStill() const;
  std::shared_ptr<WaterSimulation> waterSimulation_;
  VisualBoard* visualBoard_ = nullptr;
  bool shouldSimulate_ = true, disabled_ = false;
  bool moving_ = false;  // still water is neither simulated nor drawn
};

}  // namespace DunmereGameBoard
