/*
 * Draws a lamp as one additively blended square; the shader works out the fade from each pixel's
 * distance to the middle, so the corners come out black and add nothing.
 */
#include "engine/render/Light2D.h"

namespace engine {

TYPE(Light2D)

namespace {

SHADER(light, R"(
uniform float _Inner = 0;
uniform float _Intensity = 1;
)",
       R"(
  return colour * _Intensity * (1.0 - smoothstep(_Inner, 1.0, length(uv * 2.0 - 1.0)));
)")

const Material& glow() {
  // One material serves the lights that have none of their own. What differs between them goes
  // through `properties`, so nothing here may be changed for a single light.
  static const Material* material = [] {
    auto* made = new Material;
    made->shader = "light";
    made->blend = Material::Blend::Additive;
    return made;
  }();
  return *material;
}

}  // namespace

void Light2D::draw(DrawList& list, const Camera& camera) {
  if (intensity <= 0 || outerRadius <= 0 || !camera.sees(*object())) return;
  static const int inner = propertyId("_Inner"), strength = propertyId("_Intensity");
  // Never quite at the rim, where the fade would have no width.
  properties.set(inner, clamp(innerRadius / outerRadius, 0, 0.999f));
  // The inner radius was passed as a share of the outer one, 1 of 4 as 0.25, because the shader
  // measures from 0 in the middle to 1 at the rim.
  properties.set(strength, intensity);
  DrawState state = stateFor(camera);
  if (!state.material) state.material = &glow();
  list.begin(state);
  const Vec3 at = place()->worldPosition();
  const float r = outerRadius;
  list.quad({at + Vec3{-r, -r}, at + Vec3{-r, r}, at + Vec3{r, r}, at + Vec3{r, -r}}, {0, 0, 1, 1},
            toBytes(color));
}

bool Light2D::worldBox(Vec3& min, Vec3& max) const {
  const Vec3 reach{outerRadius, outerRadius};
  min = place()->worldPosition() - reach;
  max = place()->worldPosition() + reach;
  return outerRadius > 0;
}

}  // namespace engine
