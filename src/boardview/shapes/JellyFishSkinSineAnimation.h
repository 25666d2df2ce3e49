#pragma once

#include "boardview/shapes/JellyFishSkin.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard::JellyFishVisuals {

// Moved by curves, not simulated: cheaper, and it answers ray casts.
class JellyFishSkinSineAnimation final : public BoundJellyFishSkin {
 public:
  void fields(engine::Fields& f) override {
    BoundJellyFishSkin::fields(f);
    f("contractionCurve", contractionCurve), f("contractionWeight", contractionWeight),
        f("contractionHeightWeight", contractionHeightWeight), f("offset", offset),
        f("hitFadeUpSpeed", hitFadeUpSpeed), f("hitFadeDownSpeed", hitFadeDownSpeed),
        f("hitContractionCurve", hitContractionCurve), f("contractionSpeed", contractionSpeed);
  }
  void created() override;
  void Hit(Vec3 worldPosition, float radius, float strength) override;
  bool TryRayCast(std::int32_t skinIndex, const engine::Ray& worldRay,
                  RayCastingHitInfo& hitInfo) const override;

  Curve contractionCurve;                            // over time
  Curve contractionWeight, contractionHeightWeight;  // outwards and upwards, from the lowest part to the top
  float offset = 0;                                  // by which the top is ahead of the lowest part
  float hitFadeUpSpeed = 0, hitFadeDownSpeed = 0;    // a second
  Curve hitContractionCurve;                         // over the hit's fade, 0 to 1 and back
  float contractionSpeed = 1;

 private:
  void MoveParticles() override;
  Step DoHit();

  std::vector<float> heights_;  // of the particles, 0 to 1
  float time_ = 0, hitValue_ = 0;
  Fiber hitFiber_;
};

}  // namespace DunmereGameBoard::JellyFishVisuals
