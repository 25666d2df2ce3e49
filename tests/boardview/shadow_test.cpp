/*
 * Renders small scenes and reads pixels back to check character shadows, the shadow map of a
 * lamp's camera, and a soft 2D light. Tests place squares, call look() and then sample seen() at
 * fractions of the screen, which is 18 units wide. The feature switches are static and would carry
 * over, so the destructor or the end of a test puts them back.
 */
#include "boardview/stage/Light2dScaleValues.h"
#include "boardview/stage/ShadowPasses.h"
#include "engine/render/MeshRenderer.h"
#include "support/Screen.h"

using namespace engine;
using DunmereGameBoard::RenderFeature::ShadowCasterCamera;
using DunmereGameBoard::RenderFeature::ShadowMapRenderFeature;
using QuellarModules::RemodraCharacters::CharacterShadowsRenderFeature;

namespace {

class ShadowTest : public Screen {
 protected:
  ~ShadowTest() override {
    ShadowMapRenderFeature::IsSupported = false;
    setGlobalKeyword("KING_ENABLE_SHADOWS", false);
  }
  MeshRenderer* square(Vec3 at, float size) {
    auto mesh = std::make_shared<Mesh>();
    // Corners run from -1 to 1, so a size of 2 makes a square four units wide.
    mesh->setVertices({{-1, -1}, {-1, 1}, {1, 1}, {1, -1}});
    mesh->setTriangles({0, 1, 2, 0, 2, 3});
    auto* r = Object::create("square")->add<MeshRenderer>();
    r->setMesh(mesh);
    r->place()->setPosition(at);
    r->place()->setScale(size);
    return r;
  }
  Material ground;
};

}  // namespace

TEST_F(ShadowTest, ACharacterShadesTheGroundBehindIt) {
  ground.shader = "shadowReceiver";
  ground.set("_ShadowColor", Color{0, 0, 0, 1});
  // The square covers 0.28 to 0.5 of the screen's width. A shift of 0.25 puts its shadow at 0.53
  // to 0.75, so 0.64 is inside it, 0.9 is beyond it and 0.755 is on the blurred rim.
  ground.set("_ShadowShift", Color{0.25f, 0, 0, 0});
  square({0, 0, 30}, 20)->setMaterials({&ground});
  auto* character = square({-2, 0, 20}, 2);
  look();
  expectColor(seen(0.64f, 0.5f), {1, 1, 1, 1});
  character->object()->setLayer(layerNumber("Characters"));
  look();
  expectColor(seen(0.64f, 0.5f), {0, 0, 0, 1});
  expectColor(seen(0.9f, 0.5f), {1, 1, 1, 1});
  expectColor(seen(0.39f, 0.5f), {1, 1, 1, 1});  // itself
  const float rim = seen(0.755f, 0.5f).r;
  EXPECT_GT(rim, 0.05f);
  EXPECT_LT(rim, 0.95f);
  square({2.5f, 4, 25}, 2)->object()->setLayer(layerNumber("ShadowBlockers"));
  CharacterShadowsRenderFeature::EnableFeature = false;
  look();
  CharacterShadowsRenderFeature::EnableFeature = true;
  expectColor(seen(0.64f, 0.5f), {1, 1, 1, 1});
}

TEST_F(ShadowTest, ALampsCameraCastsAShadowMap) {
  ground.shader = "shadowReceiver";
  ground.set("_ShadowColor", Color{0, 0, 0, 1});
  square({0, 0, 30}, 20)->setMaterials({&ground});
  auto* character = square({-3, 0, 20}, 2);
  character->object()->setLayer(layerNumber("Characters"));
  // From the left, at 45 degrees: the shadow falls ten units to the right.
  auto* light = Object::create("Light")->add<Camera>();
  light->setEnabled(false);
  light->size = 20;
  light->near = 1;
  light->far = 60;
  // The ray through the character at (-3, 20) in x and z reaches the ground's depth of 30 at x =
  // 7, hence the sample at 7 / 18 from the middle.
  light->place()->setPosition({-23, 0, 0});
  light->place()->setEuler({0, 45, 0});
  auto* caster = camera->object()->add<ShadowCasterCamera>();
  caster->shadowCasterCamera = light;
  CharacterShadowsRenderFeature::EnableFeature = false;
  // The unsupported round comes first and shows the same spot white while the feature is off.
  for (bool supported : {false, true}) {
    ShadowMapRenderFeature::IsSupported = supported;
    setGlobalKeyword("KING_ENABLE_SHADOWS", supported);
    look();
    const float shade = supported ? 0.0f : 1.0f;
    expectColor(seen(0.5f + 7 / 18.0f, 0.5f), {shade, shade, shade, 1});
    expectColor(seen(0.5f, 0.5f), {1, 1, 1, 1});
  }
  CharacterShadowsRenderFeature::EnableFeature = true;
}

TEST_F(ShadowTest, ALampIsASoftDisc) {
  auto* light = Object::create("Lamp")->add<Light2D>();
  light->place()->setPosition({0, 0, 20});
  light->place()->setScale(2);
  light->color = {1, 0.5f, 0, 1};
  light->intensity = 0.5f;
  auto* scaled = light->object()->add<DunmereGameBoard::Lights::Light2dScaleValues>();
  // Both radii are multiplied by the scale of 2, giving 2 and 6.
  scaled->innerRadius = 1;
  scaled->outerRadius = 3;
  scaled->RefreshValues();
  EXPECT_EQ(light->outerRadius, 6);
  look();
  expectColor(seen(0.5f, 0.5f), {0.5f, 0.25f, 0, 1});
  // Four units out is half way between the radii 2 and 6, so half of the centre's colour is left.
  expectColor(seen(0.5f + 4 / 18.0f, 0.5f), {0.25f, 0.125f, 0, 1});
  expectColor(seen(0.5f + 7 / 18.0f, 0.5f), {0, 0, 0, 1});
}
