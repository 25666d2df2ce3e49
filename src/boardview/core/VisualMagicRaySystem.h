/*
 * Offers two ways to draw a ray that flies to a piece: a board system that gathers many rays in
 * one mesh, and a component that draws a single ray in its own. StartRay only queues a ray, and
 * the system's frame does the rest. MagicRay needs its Animate steps advanced by the caller, while
 * its frame turns the current values into a mesh.
 */
#pragma once

#include "boardview/core/Feedback.h"
#include "boardview/core/VisualSystem.h"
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
  // maxWidth is laid out to both sides of the middle line, so 1.5 at a curve value of 1 makes a
  // ray 3 units wide.
  float maxWidth = 1.5f, quadDist = 0.5f, animationDuration = 0.4f;
  // Distance, length and alpha are read at the ray's progress in time; the width curve is read
  // along the ray, from 0 at the tail to 1 at the head.
  Curve distanceAnimation, lengthAnimation, rayWidthOverLength, alphaCurve;
  HapticFeedbackType hapticFeedbackWhenReached = HapticFeedbackType::Light;

 private:
  struct Ray {
    // Refs, because a piece may be destroyed while its ray is still waiting or flying.
    Ref<VisualPiece> magic, target;
    float delay, timer = 0, progress = 0;
  };
  void Build();
  VisualBoard* visualBoard_ = nullptr;
  std::vector<Ray> rays_;
};

// One ray with a mesh of its own, from where it stands to its target.
class MagicRay final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("tint", tint), f("maxWidth", maxWidth), f("quadDist", quadDist);
    f("DistanceAnimation", DistanceAnimation), f("LengthAnimation", LengthAnimation);
    f("RayWidthOverLength", RayWidthOverLength), f("alphaCurve", alphaCurve);
    f("currentLengthNormalised", currentLengthNormalised),
        f("currentDistanceNormalised", currentDistanceNormalised);
    f("animationDuration", animationDuration), f("hapticFeedbackWhenReached", hapticFeedbackWhenReached);
  }
  void created() override {
    // Each ray gets a mesh of its own, which Clear and Build then use without a test.
    object()->get<engine::MeshRenderer>()->setMesh(std::make_shared<engine::Mesh>());
  }
  void frame() override;
  Step Animate(VisualPiece* target, float delay, IHapticFeedback* hapticFeedback);
  // Empties the mesh only; as long as the current distance is above 0, the next frame draws the
  // ray again.
  void Clear() { object()->get<engine::MeshRenderer>()->mesh()->clear(); }
  float AnimationDuration() const { return animationDuration; }
  Vec2 StartPos() const { return place()->position().xy(); }
  // Keeps the depth the ray already has.
  void SetStartPos(Vec2 at) { place()->setPosition({at, place()->position().z}); }

  engine::Color tint;
  float maxWidth = 1.5f, quadDist = 0.5f, animationDuration = 0.4f;
  Curve DistanceAnimation, LengthAnimation, RayWidthOverLength, alphaCurve;
  HapticFeedbackType hapticFeedbackWhenReached = HapticFeedbackType::Light;
  // At 1 and 1 the head is at the end and the tail at the start, so the ray spans the whole way
  // until Animate sets both to 0.
  float currentLengthNormalised = 1, currentDistanceNormalised = 1;

 private:
  void Build();
  Ref<VisualPiece> target_;
  Vec2 endPos_;
  float progress_ = 0;
};

}  // namespace DunmereGameBoard
