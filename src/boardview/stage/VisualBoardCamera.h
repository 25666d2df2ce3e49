#pragma once

#include "boardview/core/VisualSystem.h"

namespace DunmereGameBoard {

// Frames the view at its sides and moves the board under the camera.
class VisualBoardCamera final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override { f("safeFrameMask", safeFrameMask); }
  void OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) override {
    visualBoard_ = &visualBoard;
    RefreshSafeArea();
  }
  void frame() override;
  void destroyed() override { DestroyMasks(); }

  void SetSafeArea(Vec2 size) {
    safeFrame_ = size;
    RefreshSafeArea();
  }
  // The point, in cells, comes to lie in the middle of the view.
  void CentreViewOnPoint(Vec2 point) {
    place()->setWorldPosition(place()->worldPosition() + GetRequiredOffsetToCentre(point));
  }
  Step PanViewToPoint(Vec2 point, float duration);
  Vec3 GetRequiredOffsetToCentre(Vec2 point) const;

  Ref<Object> safeFrameMask;

 private:
  void RefreshSafeArea();
  void DestroyMasks();
  VisualBoard* visualBoard_ = nullptr;
  std::vector<Ref<Object>> depthMasks_;
  Vec2 safeFrame_;
  int currentLayer_ = -1;
};

}  // namespace DunmereGameBoard
