#pragma once

#include "engine/render/Renderer.h"

namespace engine {

// A lamp of the flat world: a soft disc that brightens what lies behind it, full up to the inner radius and
// gone at the outer one. Its radii are units of the world.
class Light2D final : public Renderer {
 public:
  void fields(Fields& f) override {
    Renderer::fields(f);
    f("intensity", intensity), f("innerRadius", innerRadius), f("outerRadius", outerRadius),
        f("normalDistance", normalDistance), f("color", color);
  }
  void draw(DrawList& list, const Camera& camera) override;
  bool worldBox(Vec3& min, Vec3& max) const override;

  float intensity = 1, innerRadius = 0, outerRadius = 1;
  float normalDistance = 3;  // kept, and without effect
  Color color;
};

}  // namespace engine
