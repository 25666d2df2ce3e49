/*
 * Declares two render features, each with its settings and the pass it owns. Create builds the
 * pass on a reference to the feature's own settings, and AddRenderPasses then decides for each
 * camera whether to hand it over, so Create has to come first. Within a pass, the textures are
 * held from Configure until FrameCleanup. The static switches and overrides are shared by all
 * instances of their class.
 */
#pragma once

#include "engine/render/Material.h"
#include "engine/render/RenderFeature.h"

// Two kinds of shadows: one as a lamp's camera sees things, one as a soft shape behind the characters.
namespace DunmereGameBoard::RenderFeature {

using engine::DrawList;
using engine::Ref;
using engine::RenderPass;

// Beside a camera: the one that looks as the light does.
class ShadowCasterCamera final : public Component {
 public:
  void fields(engine::Fields& f) override { f("shadowCasterCamera", shadowCasterCamera); }
  Ref<Camera> shadowCasterCamera;
  // Switches the shadow map for this camera alone; the feature's static Enabled does it for all of
  // them.
  bool Enabled = true;
};

struct ShadowMapPassSettings {
  void fields(engine::Fields& f) {
    f("renderPassEvent", renderPassEvent), f("shadowMapSize", shadowMapSize), f("shadowBias", shadowBias),
        f("shadowBiasMax", shadowBiasMax);
    f("shadowSampleOffset", shadowSampleOffset), f("layerMask", layerMask),
        f("shadowCasterShader", shadowCasterShader);
  }
  std::int32_t renderPassEvent = 200, shadowMapSize = 512;
  // The receiver mixes the two by the angle between surface and light: with a cosine of 0.5 the
  // bias is 0.0275.
  float shadowBias = 0.005f, shadowBiasMax = 0.05f;  // facing the light, and along it
  // In shares of the map: at 512 texels this is about half a texel to each side.
  float shadowSampleOffset = 0.001f;
  std::uint32_t layerMask = 0;
  std::string shadowCasterShader = "ShadowCaster";
};

class ShadowMapRenderPass final : public RenderPass {
 public:
  explicit ShadowMapRenderPass(const ShadowMapPassSettings& settings);
  void Configure(DrawList* cmd, const Camera& camera) override;
  void Execute(DrawList* cmd, const Camera& camera) override;
  void FrameCleanup(DrawList* cmd) override;

 private:
  // Belongs to the feature, so it must outlive the pass. Size, biases and layers are read anew for
  // each use, but the shader and renderPassEvent are taken once, in the constructor.
  const ShadowMapPassSettings& passSettings_;
  engine::Material shadowMapMaterial_;
  std::shared_ptr<engine::Texture> shadowMapTexture_;  // the depth, packed into its colours
};

class ShadowMapRenderFeature final : public engine::RenderFeature {
 public:
  using PassSettings = ShadowMapPassSettings;
  void fields(engine::Fields& f) override { f("passSettings", passSettings); }
  void Create() override;
  void AddRenderPasses(const Camera& camera, std::vector<RenderPass*>& passes) override;

  static inline bool Enabled = true, IsSupported = false;
  PassSettings passSettings;

 private:
  // Null until Create has run.
  std::unique_ptr<ShadowMapRenderPass> pass_;
};

}  // namespace DunmereGameBoard::RenderFeature

namespace QuellarModules::RemodraCharacters {

using engine::DrawList;

struct CharacterShadowsPassSettings {
  void fields(engine::Fields& f) {
    f("renderPassEvent", renderPassEvent), f("layerMask", LayerMask),
        f("layerMaskBlockers", LayerMaskBlockers), f("blurPasses", blurPasses);
    f("shadowMapSize", shadowMapSize), f("blurOffset", blurOffset), f("blurDownSize", blurDownSize),
        f("screenSpaceShadowMapSize", screenSpaceShadowMapSize);
  }
  std::int32_t renderPassEvent = 200;
  std::uint32_t LayerMask = 0, LayerMaskBlockers = 0;  // who casts a shadow, and what none falls on
  // blurPasses counts the rounds after the first, which is done in any case.
  std::int32_t blurPasses = 1, shadowMapSize = 512;
  float blurOffset = 2;
  // blurDownSize divides shadowMapSize for the texture between the two blur directions: 512 with 2
  // gives 256.
  std::int32_t blurDownSize = 1, screenSpaceShadowMapSize = 512;
};

class CharacterShadowsRenderPass final : public engine::RenderPass {
 public:
  explicit CharacterShadowsRenderPass(const CharacterShadowsPassSettings& settings);
  void Configure(DrawList* cmd, const Camera& camera) override;
  void Execute(DrawList* cmd, const Camera& camera) override;
  void FrameCleanup(DrawList* cmd) override;
  void DebugLogInfo();

  // -1 leaves the setting in force. For the passes 0 is a real value, meaning no further rounds; a
  // mask size of 0 is raised to 1.
  static inline std::int32_t DebugOverrideSize = -1, DebugOverrideBlurDownScale = -1,
                             DebugOverrideBlurPasses = -1, DebugOverrideScreenSpaceShadowMaskSize = -1;
  static inline float DebugOverrideBlurOffset = -1;
  static inline bool DebugLogInfoRequested = false;

 private:
  // Settings after overrides and limits; size, downscale and maskSize are at least 1 here.
  struct Values {
    std::int32_t size, downscale, passes, maskSize;
    float offset;
  };
  Values Effective() const;
  const CharacterShadowsPassSettings& passSettings_;
  engine::Material shadowOnlyMaterial_, maskMaterial_, blurMaterialHorizontal_, blurMaterialVertical_;
  std::shared_ptr<engine::Texture> screenSpaceShadowMask_, screenSpaceShadowMap_, blurTexture_;
};

class CharacterShadowsRenderFeature final : public engine::RenderFeature {
 public:
  using PassSettings = CharacterShadowsPassSettings;
  void fields(engine::Fields& f) override { f("passSettings", passSettings); }
  void Create() override { pass_ = std::make_unique<CharacterShadowsRenderPass>(passSettings); }
  void AddRenderPasses(const Camera& camera, std::vector<engine::RenderPass*>& passes) override;

  static inline bool EnableFeature = true;
  PassSettings passSettings;

 private:
  std::unique_ptr<CharacterShadowsRenderPass> pass_;
};

}  // namespace QuellarModules::RemodraCharacters
