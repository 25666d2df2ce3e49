/*
 * Declares the system that keeps the running rays and paints them into the mesh of rayRenderer.
 * Curves read over a ray's progress set its head, its length and its alpha, while
 * rayWidthOverLength is read along the ray itself.
 */
#pragma once

#include "board/view/audio/Feedback.h"
#include "board/view/core/VisualSystem.h"
#include "engine/render/MeshRenderer.h"

namespace DunmereGameBoard {

// All rays of the board in one mesh.
class VisualMagicRaySystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("rayRenderer", rayRenderer), f("tint", tint), f("maxWidth", maxWidth), f("quadDist", quadDist),
        f("distanceAnimation", distanceAnimation);
    f("lengthAnimation", lengthAnimation), f("rayWidthOverLength", rayWidthOverLength),
        f("alphaCurve", alphaCurve);
    f("animationDuration", animationDuration), f("hapticFeedbackWhenReached", hapticFeedbackWhenReached);
  }
  void OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) override;
  void frame() override;
  void StartRay(VisualPiece* magic, VisualPiece* target, float delay);

  Ref<engine::MeshRenderer> rayRenderer;
  engine::Color tint;
  float maxWidth = 1.5f, quadDist = 0.5f, animationDuration = 0.4f;
  Curve distanceAnimation, lengthAnimation, rayWidthOverLength, alphaCurve;
  HapticFeedbackType hapticFeedbackWhenReached = HapticFeedbackType::Light;

 private:
  // Pieces are held by Ref because they may go while the ray runs; Build() then skips the ray, but
  // its timer still runs out.
  struct Ray {
    Ref<VisualPiece> magic, target;
    float delay, timer = 0, progress = 0;
  };
  void Build();
  VisualBoard* visualBoard_ = nullptr;
  std::vector<Ray> rays_;
};

}  // namespace DunmereGameBoard
