/*
 * Checks components that compute a shape or a scale: a curling chain, a pushed node, a swaying
 * strip, a quad and a particle effect. The fixture gives each test a fresh game with one object.
 * Some tests call the component directly, while others step the game so that it updates itself,
 * and then read the transforms, vertices or values.
 */
#include <gtest/gtest.h>

#include "boardview/blockers/RetractableArm.h"
#include "boardview/effects/ParticleSystemScaler.h"
#include "boardview/shapes/WavyMesh.h"
#include "engine/core/Errors.h"
#include "support/Game.h"

using namespace DunmereGameBoard;
using engine::Quat;

class ProceduralTest : public testing::Test {
 protected:
  // Members are initialised in this order, so the game is up before the object is created.
  Game game;
  Object* object = engine::Object::create("object");
};

TEST_F(ProceduralTest, AChainRollsUpFromItsStart) {
  auto* curl = object->add<Visuals::CurlEffect>();
  for (int i = 0; i < 7; ++i)
    curl->transforms.push_back(engine::Object::create("node", object->place())->place());
  curl->deltaDistance = 2;
  curl->deltaAngle = 10;
  auto bends = [&](float start) {
    curl->distanceStart = start;
    curl->Refresh();
    std::vector<float> degrees;
    for (const auto& node : curl->transforms) {
      const Vec3 ahead = node->rotation() * Vec3{0, 0, 1};
      degrees.push_back(std::round(std::atan2(ahead.y, ahead.z) * 1800 / engine::pi) / 10);
    }
    return degrees;
  };
  EXPECT_EQ(bends(12), (std::vector<float>(7, 0)));
  EXPECT_EQ(curl->transforms[6]->position(), Vec3(0, 0, 12));
  // The nodes are 2 apart and bend 10 degrees per spacing, or 5 per unit past the start. The nodes
  // at 6, 8 and 10 would be 1, 3 and 5 past it, which gives 5, 15 and 25.
  EXPECT_EQ(bends(5), (std::vector<float>{0, 0, 0, 0, 5, 15, 25}));
  EXPECT_EQ(bends(-2)[0], 10);
}

TEST_F(ProceduralTest, AHitPushesTheNearestNodeAside) {
  auto* pusher = object->add<Visuals::HitOffsetAnimator>();
  Ref<Place> found;
  EXPECT_FALSE(pusher->TryFindTargetTransform({}, found));
  auto *left = engine::Object::create("left", object->place())->place(),
       *right = engine::Object::create("right", object->place())->place();
  left->setPosition({-1, 0, 0});
  right->setPosition({1, 0, 5});
  pusher->Initialize({left, right});
  // Depth doesn't count: right lies 5 away in z, yet wins with 0.9 against 1.1 across. At {0, 0}
  // both are 1 away, and the first in the list is taken.
  ASSERT_TRUE(pusher->TryFindTargetTransform({0.1f, 0}, found));
  EXPECT_EQ(found.get(), right);
  ASSERT_TRUE(pusher->TryFindTargetTransform({0, 0}, found));
  EXPECT_EQ(found.get(), left);
  HitInfo hit;
  hit.attackInfo.at = {3, 4};
  EXPECT_EQ(Visuals::HitOffsetAnimator::GetAttackingCoord(hit), Coord(3, 4));
}

TEST_F(ProceduralTest, AStripSwaysAboveItsFoot) {
  auto* strip = object->add<WavyMesh>();
  strip->segments = 2;
  const auto& vertices = [&]() -> const std::vector<Vec3>& {
    return object->get<engine::MeshRenderer>()->mesh()->vertices();
  };
  game.step(2);
  ASSERT_EQ(vertices().size(), 8u);
  auto parameters = std::make_shared<WavyMeshParameters>();
  // Without magnitude just the lean of the spring is left. A vertex at height y moves aside by 0.4
  // * y, so at y = 1 the edges stand at -0.1 and 0.9, and taking the lean off gives half the width
  // again.
  parameters->magnitude = 0;
  strip->SetParameters(parameters);
  strip->springAxis.pos = 0.4f;
  strip->extraWave = 1;
  game.step();
  for (const Vec3& v : vertices()) EXPECT_NEAR(std::abs(v.x - 0.4f * v.y), 0.5f, 1e-5f);
  EXPECT_FLOAT_EQ(strip->extraWave, 0.9f);
}

TEST_F(ProceduralTest, AStripSwingsAsFastOnEveryDisplay) {
  auto* strip = object->add<WavyMesh>();
  auto parameters = std::make_shared<WavyMeshParameters>();
  parameters->springDamping = 3;
  parameters->springCoefficient = 1;
  strip->SetParameters(parameters);
  auto afterHalfASecond = [&](int rate) {
    for (int i = 0; i < rate; ++i) engine::App::current().frame(1.0 / rate);  // it gets used to the pace
    strip->springAxis = {.pos = 0, .vel = 0.1f};
    strip->extraWave = 1;
    for (int i = 0; i < rate / 2; ++i) engine::App::current().frame(1.0 / rate);
    return std::pair(strip->springAxis.pos, strip->extraWave);
  };
  // Both runs last half a second, with 60 and 30 frames. The floats have to be exactly equal, so
  // it isn't enough that the spring comes close.
  EXPECT_EQ(afterHalfASecond(120), afterHalfASecond(60));
}

TEST_F(ProceduralTest, AQuadFillsItsRectangle) {
  auto* quad = engine::Object::createRect("quad");
  quad->rect()->setPivot({0, 0});
  quad->add<RectQuad>();
  // The size is set after the quad was added, so the mesh has to follow its rectangle in the next
  // step.
  quad->rect()->setSize({4, 2});
  game.step();
  const engine::Mesh& mesh = *quad->get<engine::MeshRenderer>()->mesh();
  EXPECT_EQ(mesh.vertices()[0], Vec3());
  EXPECT_EQ(mesh.vertices()[2], Vec3(4, 2, 0));
  EXPECT_EQ(mesh.max(), Vec3(2, 1, 0));
}

TEST_F(ProceduralTest, AnEffectScalesFromWhatWasRecorded) {
  auto* system = object->add<engine::ParticleSystem>();
  object->place()->setScale(0.5f);
  system->gravity = 1;
  auto* scaler = object->add<ParticleSystemScaler>();
  game.step();
  EXPECT_EQ(system->gravity, engine::ParticleValue(1));  // nothing recorded
  scaler->SaveDefaultState();
  // Going down from 3 to 2 shows that scaling starts from the recorded 0.5 and 1: the object gets
  // 1 and gravity 2. Building on the previous result would give gravity 6.
  for (float scale : {3.0f, 2.0f}) {
    scaler->scale = scale;
    game.step();
    EXPECT_EQ(object->place()->scale(), Vec3(scale / 2, scale / 2, scale / 2));
    EXPECT_EQ(system->gravity, engine::ParticleValue(scale));
  }
  scaler->particleSystemsScalingInfos[0].baseGravity.mode = engine::ParticleValue::Mode::Curve;
  EXPECT_THROW(scaler->ScaleParticleSystems(), engine::NotImplementedError);
}
