/*
 * Draws two kinds of shadow textures and hands them to the ground's shader through global
 * properties and keywords. The shadow map pass renders depth from a light's camera, and the
 * receiver compares its own depth with it. The character pass draws silhouettes from the viewing
 * camera, wipes out what blockers cover and blurs the rest; the receiver reads that picture with a
 * shift on the screen. For both, Configure takes the textures, Execute fills and publishes them,
 * and FrameCleanup lets them go and resets the globals.
 */
#include "boardview/stage/ShadowPasses.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "foundation/console/Console.h"

using engine::Material;
using engine::Properties;
using engine::Texture;
using engine::Vec3;
using engine::Vec4;

namespace {

void needCommands(const engine::DrawList* cmd) {
  if (!cmd) throw engine::ArgumentError("Value cannot be null. Parameter name: cmd");
}
Material materialOf(std::string shader, Material::Blend blend) {
  Material made;
  made.shader = std::move(shader);
  made.blend = blend;
  return made;
}

// The depth in three bytes: every device can draw into those.
[[maybe_unused]] const bool casterShader = engine::addShader("ShadowCaster", "", R"(
  if (colour.a < 0.5) discard;
  highp vec3 parts = fract(min(gl_FragCoord.z, 0.999999) * vec3(1.0, 255.0, 65025.0));
  return vec4(parts - parts.yzz * vec3(1.0 / 255.0, 1.0 / 255.0, 0.0), 1.0);
)");
[[maybe_unused]] const bool shadowShader =
    engine::addShader("RemodraCharacters/UnlitShadowOnly", "", "  return vec4(vec3(0.0), colour.a);");
// Writes alpha into the colours as well, so an opaque blocker comes out white, which the receiver
// reads as lit.
[[maybe_unused]] const bool blockerShader =
    engine::addShader("Hidden/NonShadowPassMask", "", "  return vec4(colour.a);");

// The weights add up to one, 0.3 + 2 * 0.23 + 2 * 0.12, so an evenly coloured area keeps its
// brightness. Samples lie one and two offsets to either side.
constexpr const char* blur = R"(
vec4 blurred(highp vec2 at, highp vec2 offset) {
  return texel(at) * 0.3 + (texel(at + offset) + texel(at - offset)) * 0.23 +
         (texel(at + offset * 2.0) + texel(at - offset * 2.0)) * 0.12;
}
uniform float _BlurOffset = 2;
)";
// Dividing by the picture's width turns texels into shares of it: an offset of 2 at 512 texels is
// about 0.0039.
[[maybe_unused]] const bool horizontalShader =
    engine::addShader("Hidden/ShadowBlurHorizontal", blur,
                      "  return blurred(uv, vec2(_BlurOffset / float(textureSize(picture, 0).x), 0.0));");
// Does the same along the height; run after the horizontal one it spreads the blur in both
// directions, with five samples each instead of 25 together.
[[maybe_unused]] const bool verticalShader =
    engine::addShader("Hidden/ShadowBlurVertical", blur,
                      "  return blurred(uv, vec2(0.0, _BlurOffset / float(textureSize(picture, 0).y)));");

// Ground on which both kinds of shadows fall. _ShadowShift: where the shape behind a character lies, in
// shares of the screen.
SHADER(shadowReceiver, R"(
uniform vec4 _ShadowColor = 0.35 0.45 0.65 1;
uniform vec4 _ShadowShift = 0.02 -0.015 0 0;
uniform sampler2D _CharacterShadowMap;
uniform highp sampler2D _ShadowTex;
uniform highp mat4 _ShadowMatrix;
uniform vec4 _LightDirection = 0 0 -1 0;
uniform float _ShadowBias = 0.005;
uniform float _ShadowBiasMax = 0.05;
uniform float _ShadowSampleOffset = 0.001;
float lightAt(highp vec3 at, float bias) {
  highp vec3 depth = texture(_ShadowTex, at.xy).rgb * vec3(1.0, 1.0 / 255.0, 1.0 / 65025.0);
  return step(at.z - bias, depth.x + depth.y + depth.z);
}
)",
       R"(
  float lit = 1.0;
#ifdef _CHARACTER_SCREENSPACE_SHADOW
  lit = texture(_CharacterShadowMap, screen - _ShadowShift.xy).r;
#endif
#ifdef KING_ENABLE_SHADOWS
  highp vec4 seen = _ShadowMatrix * vec4(position, 1.0);
  highp vec3 at = seen.xyz / seen.w;
  float bias = mix(_ShadowBiasMax, _ShadowBias, abs(dot(normal, _LightDirection.xyz)));
  highp float o = _ShadowSampleOffset;
  lit *= (lightAt(at + vec3(o, o, 0.0), bias) + lightAt(at + vec3(-o, o, 0.0), bias) +
          lightAt(at + vec3(o, -o, 0.0), bias) + lightAt(at + vec3(-o, -o, 0.0), bias)) / 4.0;
#endif
  colour.rgb *= mix(_ShadowColor.rgb, vec3(1.0), lit);
  return colour;
)")

}  // namespace

namespace DunmereGameBoard::RenderFeature {

TYPE(ShadowCasterCamera)
TYPE(ShadowMapRenderFeature)

ShadowMapRenderPass::ShadowMapRenderPass(const ShadowMapPassSettings& settings)
    : passSettings_(settings),
      shadowMapMaterial_(materialOf(settings.shadowCasterShader, Material::Blend::None)) {
  renderPassEvent = settings.renderPassEvent;
  shadowMapMaterial_.queue = 2000;  // the nearest counts, whatever is drawn last
}

void ShadowMapRenderPass::Configure(DrawList* cmd, const Camera&) {
  needCommands(cmd);
  // A size of zero or less from the settings still gives a texture of one texel.
  const std::int32_t size = std::max(1, passSettings_.shadowMapSize);
  shadowMapTexture_ = Texture::temporary(size, size, true, false);
}

// Renders the light's view and publishes it with the matrix and biases the receiver needs. A
// camera without a light camera beside it leaves the globals as they were.
void ShadowMapRenderPass::Execute(DrawList* cmd, const Camera& camera) {
  auto* caster = camera.object()->get<ShadowCasterCamera>();
  if (!caster || !caster->shadowCasterCamera) return;
  Camera& light = *caster->shadowCasterCamera;
  // The map is square, so the light's view has to be too.
  light.setAspect(1);
  // White unpacks to a depth of at least 1, so spots on which no caster is drawn stay lit.
  static constexpr engine::Color far{1, 1, 1, 1};
  std::shared_ptr<Texture> shown = shadowMapTexture_;
  // When nothing was drawn, plain white stands in for the map. The pointer is built on an empty
  // owner, so dropping it never deletes the shared white texture.
  if (!engine::Drawing::layers(*cmd, light, passSettings_.layerMask, *shown, &shadowMapMaterial_, &far))
    shown = {std::shared_ptr<void>(), &Texture::white()};
  // Moves the -1 to 1 of clip space to the 0 to 1 of texture coordinates and stored depth: -1
  // becomes 0, and 0 becomes 0.5.
  const engine::Mat4 toShares = engine::Mat4::place({0.5f, 0.5f, 0.5f}, {}, {0.5f, 0.5f, 0.5f});
  const Vec3 towards = -light.place()->forward();
  Properties& global = Properties::global();
  // Read from right to left: world to the light's view, then to clip space, then to shares of the
  // map.
  global.set("_ShadowMatrix", toShares * light.projection() * light.worldToCamera());
  global.set("_ShadowTex", shown);
  global.set("_ShadowBias", passSettings_.shadowBias);
  global.set("_ShadowBiasMax", passSettings_.shadowBiasMax);
  global.set("_ShadowSampleOffset", passSettings_.shadowSampleOffset);
  global.set("_LightDirection", Vec4{towards.x, towards.y, towards.z, 0});
}

void ShadowMapRenderPass::FrameCleanup(DrawList* cmd) {
  needCommands(cmd);
  shadowMapTexture_.reset();
  // Later draws must not go on reading this frame's map.
  Properties::global().set("_ShadowTex", Texture::nothing());
}

// Starts with support and the keyword off: receivers leave out the map lookup, and AddRenderPasses
// holds the pass back while IsSupported is false.
void ShadowMapRenderFeature::Create() {
  pass_ = std::make_unique<ShadowMapRenderPass>(passSettings);
  IsSupported = false;
  engine::setGlobalKeyword("KING_ENABLE_SHADOWS", false);
}

void ShadowMapRenderFeature::AddRenderPasses(const Camera& camera, std::vector<RenderPass*>& passes) {
  auto* caster = camera.object()->get<ShadowCasterCamera>();
  if (!caster) return;
  const Vec3 towards = -caster->place()->forward();
  // Set even when the pass is held back. If it runs, Execute replaces this with the direction of
  // the light's own camera.
  Properties::global().set("_LightDirection", Vec4{towards.x, towards.y, towards.z, 0});
  // Three switches must agree: support, the global one for the feature and the one beside this
  // camera.
  if (IsSupported && Enabled && caster->Enabled) passes.push_back(pass_.get());
}

namespace {

void enableShadowMap(bool enabled) {
  ShadowMapRenderFeature::Enabled = enabled;
}
CONSOLE_COMMAND("ShadowMap.Enable", "Switch the shadow map on or off", enableShadowMap)

void tellShadowMapSupport() {
  engine::logInfo(std::string("Shadow map supported? :") +
                  (ShadowMapRenderFeature::IsSupported ? "True" : "False"));
}
CONSOLE_COMMAND("ShadowMap.IsSupported", "Tell whether the shadow map is supported", tellShadowMapSupport)

}  // namespace
}  // namespace DunmereGameBoard::RenderFeature

namespace QuellarModules::RemodraCharacters {

TYPE(CharacterShadowsRenderFeature)

CharacterShadowsRenderPass::CharacterShadowsRenderPass(const CharacterShadowsPassSettings& settings)
    : passSettings_(settings),
      shadowOnlyMaterial_(materialOf("RemodraCharacters/UnlitShadowOnly", Material::Blend::Normal)),
      maskMaterial_(materialOf("Hidden/NonShadowPassMask", Material::Blend::Normal)),
      blurMaterialHorizontal_(materialOf("Hidden/ShadowBlurHorizontal", Material::Blend::None)),
      blurMaterialVertical_(materialOf("Hidden/ShadowBlurVertical", Material::Blend::None)) {
  renderPassEvent = settings.renderPassEvent;
}

// Merges the debug overrides into the settings. Sizes and downscale are overridden from 1 up, the
// mask size and passes from 0, the offset only above 0; the default of -1 leaves the setting in
// force.
CharacterShadowsRenderPass::Values CharacterShadowsRenderPass::Effective() const {
  const auto& s = passSettings_;
  Values v{DebugOverrideSize >= 1 ? DebugOverrideSize : s.shadowMapSize,
           DebugOverrideBlurDownScale >= 1 ? DebugOverrideBlurDownScale : s.blurDownSize,
           DebugOverrideBlurPasses >= 0 ? DebugOverrideBlurPasses : s.blurPasses,
           DebugOverrideScreenSpaceShadowMaskSize >= 0 ? DebugOverrideScreenSpaceShadowMaskSize
                                                       : s.screenSpaceShadowMapSize,
           DebugOverrideBlurOffset > 0 ? DebugOverrideBlurOffset : s.blurOffset};
  v.size = std::max(1, v.size);
  // The size has to be corrected first, as it is the upper bound here. Size 4 with downscale 8
  // gives 4, so the blur texture keeps one texel instead of dividing down to none.
  v.downscale = std::clamp(v.downscale, 1, v.size);
  v.maskSize = std::max(1, v.maskSize);
  return v;
}

void CharacterShadowsRenderPass::Configure(DrawList* cmd, const Camera&) {
  needCommands(cmd);
  const Values v = Effective();
  // Set anew in each Configure, so a changed setting or override takes effect without rebuilding
  // the pass.
  blurMaterialHorizontal_.set("_BlurOffset", v.offset);
  blurMaterialVertical_.set("_BlurOffset", v.offset);
  screenSpaceShadowMask_ = Texture::temporary(v.maskSize, v.maskSize);
  screenSpaceShadowMap_ = Texture::temporary(v.size, v.size, false);
  // Held before the next one is taken, so that both are never the same.
  blurTexture_ = Texture::temporary(v.size / v.downscale, v.size / v.downscale, false);
  if (DebugLogInfoRequested) DebugLogInfo();
}

// Goes from silhouettes to mask to blurred map, and publishes both the sharp and the soft picture.
void CharacterShadowsRenderPass::Execute(DrawList* cmd, const Camera& camera) {
  using engine::Drawing;
  // The mask starts white, meaning lit, and the characters are drawn black into it.
  static constexpr engine::Color white{1, 1, 1, 1};
  Properties& global = Properties::global();
  // Without a character there is nothing to draw and nothing in the shade.
  if (!Drawing::layers(*cmd, camera, passSettings_.LayerMask & camera.layerMask, *screenSpaceShadowMask_,
                       &shadowOnlyMaterial_, &white)) {
    // White keeps the receiver at full light while its keyword is still on.
    global.set("_CharacterShadowMap", Texture::white());
    global.set("_CharacterShadowMask", Texture::white());
    return;
  }
  // Comes after the characters and passes no clearing colour, so blockers paint over the
  // silhouettes instead of starting a fresh mask.
  if (const std::uint32_t blockers = passSettings_.LayerMaskBlockers & camera.layerMask)
    Drawing::layers(*cmd, camera, blockers, *screenSpaceShadowMask_, &maskMaterial_);
  // This first round runs whatever the pass count. It brings the mask into the smaller blur
  // texture and from there into the map, leaving the mask itself sharp.
  Drawing::copy(*cmd, *screenSpaceShadowMask_, *blurTexture_, blurMaterialHorizontal_);
  Drawing::copy(*cmd, *blurTexture_, *screenSpaceShadowMap_, blurMaterialVertical_);
  // Further rounds blur the map itself, by way of the blur texture, as a picture isn't read and
  // written in one copy. With passes at 1 there are two rounds in total, with 0 just the one
  // above.
  for (std::int32_t i = Effective().passes; i > 0; --i) {
    Drawing::copy(*cmd, *screenSpaceShadowMap_, *blurTexture_, blurMaterialHorizontal_);
    Drawing::copy(*cmd, *blurTexture_, *screenSpaceShadowMap_, blurMaterialVertical_);
  }
  global.set("_CharacterShadowMap", screenSpaceShadowMap_);
  global.set("_CharacterShadowMask", screenSpaceShadowMask_);
}

void CharacterShadowsRenderPass::FrameCleanup(DrawList* cmd) {
  needCommands(cmd);
  screenSpaceShadowMask_.reset();
  screenSpaceShadowMap_.reset();
  blurTexture_.reset();
  // White instead of nothing, so a receiver drawn afterwards finds itself lit.
  Properties::global().set("_CharacterShadowMap", Texture::white());
  Properties::global().set("_CharacterShadowMask", Texture::white());
}

void CharacterShadowsRenderPass::DebugLogInfo() {
  // Cleared first, so one request gives one line in the log.
  DebugLogInfoRequested = false;
  const Values v = Effective();
  engine::logInfo(fmt::format("CharacterShadowSettings Size:{0} Passes:{1} Offset{2} DownScale{3} ", v.size,
                              v.passes, v.offset, v.downscale));
}

void CharacterShadowsRenderFeature::AddRenderPasses(const Camera& camera,
                                                    std::vector<engine::RenderPass*>& passes) {
  engine::setGlobalKeyword("_DISABLE_CHARACTER_LIGHTING", false);
  // The camera must draw at least one casting layer and want shadows; otherwise the textures would
  // be made for nothing.
  const bool wanted = EnableFeature && (camera.layerMask & passSettings.LayerMask) && camera.rendersShadows;
  if (wanted) passes.push_back(pass_.get());
  // Written for both outcomes, so a camera without the pass doesn't inherit the keyword from the
  // one before.
  engine::setGlobalKeyword("_CHARACTER_SCREENSPACE_SHADOW", wanted);
}

}  // namespace QuellarModules::RemodraCharacters
