#include "engine/render/Material.h"

// The shaders that more than one part of the game draws with. Those of a single thing stand beside it.
namespace engine {
namespace {

// Tinted and faded as a whole, over the colours of its vertices.
SHADER(tinted, R"(
uniform vec4 _TintColor = 1 1 1 1;
uniform float _AlphaMultiplier = 1;
)",
       R"(
  return colour * vec4(_TintColor.rgb, 1.0) * _TintColor.a * _AlphaMultiplier;
)")

// Flashes white when it is hit.
SHADER(blink, "uniform float _BlinkStrength = 0;", R"(
  colour.rgb = mix(colour.rgb, vec3(colour.a), clamp(_BlinkStrength, 0.0, 1.0));
  return colour;
)")

// Rounded by the light that falls on its mesh.
SHADER(lit, R"(
uniform vec4 _SunDirection = -0.35 0.6 -0.7 0;
uniform float _Shade = 0.55;
)",
       R"(
  float light = dot(normalize(normal), normalize(_SunDirection.xyz));
  colour.rgb *= mix(1.0, 0.5 + 0.6 * max(light, 0.0), _Shade);
  return colour;
)")

// Darkens everything except what is highlighted.
SHADER(highlightOverlay, R"(
uniform sampler2D _TutorialHighlights;
uniform float _multiplier = 1;
)",
       R"(
  return colour * _multiplier * (1.0 - texture(_TutorialHighlights, screen).a);
)")

// Shows nothing, but marks its shape for materials that draw inside or outside of it.
SHADER(mask, "", R"(
  if (colour.a < 0.5) discard;
  return vec4(0.0);
)")

}  // namespace
}  // namespace engine
