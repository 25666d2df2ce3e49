/*
 * Simulates jellyfish bells, skins and tentacles over many frames and checks that they pulse, dent
 * and swim without drifting apart. The fixture supplies a Game, a bell-shaped profile spline and
 * one setup that the cases share. The profile drives a particle simulation, skins bind mesh
 * vertices to the profile, and tentacles hang from it or from a skin's vertex. Components are
 * filled in while their object is inactive and start once it is activated, so a field has to be
 * set inside the function given to make.
 */
#include <gtest/gtest.h>

#include "boardview/shapes/JellyFishMesh.h"
#include "boardview/shapes/JellyFishSkinSineAnimation.h"
#include "boardview/shapes/JellyFishSkinnedTentacle.h"
#include "support/Game.h"

using namespace DunmereGameBoard::JellyFishVisuals;
using engine::Curve;
using engine::MeshRenderer;
using engine::Vec2;
using engine::Vec3;

// The profile of a bell three units wide, and meshes to hang on it.
class JellyFish : public testing::Test {
 protected:
  JellyFish() {
    spline = engine::Object::create("shape")->add<BezierSpline>();
    spline->AddCurve();
    const Vec3 points[] = {{-1.5f, 0},  {-1.6f, 1}, {-.9f, 1.7f}, {0, 1.7f},
                           {.9f, 1.7f}, {1.6f, 1},  {1.5f, 0}};
    // The joints 0, 3 and 6 go first, because moving a joint drags its handles along; set in plain
    // order, handles placed earlier would be shifted again.
    for (int i : {0, 3, 6, 1, 2, 4, 5}) spline->SetControlPoint(i, points[i]);
    setup.shapeCurve = spline;
    setup.radialSegments = 24;
    setup.damping = .95f;
    // One beat lasts 1.5: it tightens until 0.45, relaxes for the rest and then repeats.
    setup.contractionCurve = Curve("0=0 .45=1 1.5=0 loop");
    setup.contractionWeightCurve = Curve("0=.3 1=.05");
    setup.contractionOffset = -.25f;
    setup.hitMultiplier = .6f;
  }
  static MeshRenderer* mesh(std::vector<Vec3> vertices, engine::Place* parent = nullptr) {
    auto* renderer = engine::Object::create("mesh", parent)->add<MeshRenderer>();
    auto shape = std::make_shared<engine::Mesh>();
    shape->setVertices(std::move(vertices));
    shape->setTriangles({0, 1, 2});
    renderer->setMesh(shape);
    return renderer;
  }
  template <class T, class F>
  static T* make(F set) {  // fields first, as from a template
    auto* object = engine::Object::create("part");
    object->setActive(false);
    T* component = object->add<T>();
    set(*component);
    object->setActive(true);
    return component;
  }
  // Distance between the ends of the profile.
  static float rim(const JellyFishSimulation& s) {
    return engine::distance(s.Particles().front().Position, s.Particles().back().Position);
  }

  Game game;
  BezierSpline* spline;
  JellyFishSetup setup;
};

TEST_F(JellyFish, PulsesSteadilyHoweverItIsHit) {
  JellyFishSimulation calm(setup), hit(setup);
  calm.CreateSimulation();
  hit.CreateSimulation();
  float least = 9, most = 0, tightest = 9;
  for (int step = 0; step < 40 * 60; ++step) {
    // The simulation has to depend only on the step it is given, so the frame time is made to jump
    // about without any effect on the pulse.
    engine::environment().delta = step % 5 == 0 ? .25f : .004f;  // frames of any length
    if (step % 7 == 0) hit.Hit();
    calm.Simulate(1 / 60.0f);
    hit.Simulate(1 / 60.0f);
    // The first two seconds are left out so that the start does not count towards the extremes.
    if (step < 120) continue;
    least = std::min(least, rim(calm) / 2);
    most = std::max(most, rim(calm) / 2);
    tightest = std::min(tightest, rim(hit) / 2);
  }
  // Half the distance between the profile's ends is the bell's radius: it opens to 1.5, as drawn
  // by the spline, and closes to about 1.05. Constant hitting may tighten it further, but must not
  // collapse it.
  EXPECT_NEAR(least, 1.05f, .05f);
  EXPECT_NEAR(most, 1.5f, .05f);
  EXPECT_GT(tightest, .7f);
  EXPECT_LT(tightest, least + .02f);
  // GetLocalWorld cancels the drift of the particles by putting the middle of the rim at the
  // origin, so the first particle lies half a rim to the left.
  const Vec3 first = calm.GetLocalWorld().point(calm.Particles().front().Position);
  EXPECT_NEAR(first.x, -rim(calm) / 2, 1e-3f);  // wherever the profile has drifted to
  EXPECT_NEAR(first.y, 0, 1e-3f);
}

TEST_F(JellyFish, AHitRisesToItsLimitAndFallsBack) {
  const JellyFishHitSimulationSetup usual;
  JellyFishHitSimulation once(usual), twice(usual);
  once.Hit(1 / 60.0f);
  twice.Hit(1 / 60.0f);
  twice.Hit(1 / 60.0f);
  float highest = 0;
  int steps = 0;
  // The position can still be 0 before the first step, so that step is always taken.
  for (; steps == 0 || once.Position() > 0; ++steps) {
    once.Simulate(1 / 60.0f);
    twice.Simulate(1 / 60.0f);
    // A second hit before the first step adds nothing, so hits do not pile up.
    ASSERT_EQ(once.Position(), twice.Position());
    highest = std::max(highest, once.Position());
    ASSERT_LT(steps, 100);
  }
  // Exactly 1, because the rise is cut off at the limit rather than merely approaching it.
  EXPECT_EQ(highest, 1);
  EXPECT_GT(steps, 15);
}

// Both kinds of skin bind and dent alike.
TEST_F(JellyFish, SkinsFollowTheirProfileAndSpringBackFromDents) {
  auto set = [this](BoundJellyFishSkin& skin, engine::Place* parent) {
    skin.jellyFishSetup = setup;
    skin.hitDamping = .9f;
    skin.hitStraightenForce = 60;
    // On the axis, at the rim, high on the side; the mesh is twice as large as the profile's space.
    skin.targetMeshes = {mesh({{0, .85f, 0}, {0, 0, -.75f}, {.6f, .6f, 0}}, parent)};
    skin.targetMeshes[0]->place()->setScale(2);
  };
  auto* simulated = make<JellyFishSkin>([&](auto& s) { set(s, nullptr); });
  auto* drawn = make<JellyFishSkinSineAnimation>([&](auto& s) {
    set(s, nullptr);
    s.contractionCurve = Curve("0=0 .5=1 1=0 loop");
    s.contractionWeight = Curve("0=-.4 1=0");
    s.contractionHeightWeight = Curve("0=0 1=.1");
    s.hitContractionCurve = Curve("0=0 1=.5");
    s.hitFadeUpSpeed = 8;
    s.hitFadeDownSpeed = 3;
  });
  for (BoundJellyFishSkin* skin :
       {static_cast<BoundJellyFishSkin*>(simulated), static_cast<BoundJellyFishSkin*>(drawn)}) {
    // Taken before any frame runs, so it serves as the resting place for the dent checks.
    const Vec3 side = skin->GetVertexWorldPosition(0, 2);
    // The scale of 2 puts vertex 1 at z = -1.5 in the world, which makes it the closest to this
    // point.
    EXPECT_EQ(skin->GetClosestVertexIndex(0, {0, .1f, -1.4f}), 1);
    float nearest = 9;
    for (int frame = 0; frame < 120; ++frame) {
      game.step();
      const Vec3 rim = skin->GetVertexWorldPosition(0, 1), top = skin->GetVertexWorldPosition(0, 0);
      // The rim vertex lies on negative z, so -z is its distance from the axis, and the least
      // value is the tightest moment of the pulse.
      nearest = std::min(nearest, -rim.z);
      ASSERT_NEAR(rim.x, 0, 1e-4f);
      ASSERT_EQ(Vec3(top.x, 0, top.z), Vec3());
    }
    EXPECT_LT(nearest, 1.2f);
    EXPECT_GT(nearest, .9f);
    // Dents reach no further than their radius, and end.
    skin->Hit(side + Vec3{.2f, 0, 0}, .5f, 8);
    float in = 9;
    // The dent springs back while the bell goes on pulsing, so the deepest of 20 frames is
    // compared, not the last one.
    for (int frame = 0; frame < 20; ++frame) {
      game.step();
      in = std::min(in, skin->GetVertexWorldPosition(0, 2).x);
    }
    EXPECT_LT(in, side.x - .1f);
    game.step(300);
    // The tolerance is wide because the pulse still moves this vertex after the dent has gone.
    EXPECT_NEAR(skin->GetVertexWorldPosition(0, 2).x, side.x, .3f);
  }
  RayCastingHitInfo hit;
  // The average of the three corners lies inside the triangle as it is bent now, so a ray through
  // it must hit. Only the drawn skin reports that hit; the simulated one answers false.
  const Vec3 middle = (drawn->GetVertexWorldPosition(0, 0) + drawn->GetVertexWorldPosition(0, 1) +
                       drawn->GetVertexWorldPosition(0, 2)) /
                      3;
  const engine::Ray ray{middle - Vec3{0, 0, 5}, {0, 0, 1}};
  EXPECT_FALSE(simulated->TryRayCast(0, ray, hit));
  ASSERT_TRUE(drawn->TryRayCast(0, ray, hit));
  EXPECT_LT(engine::distance(hit.position, middle), 1e-3f);
  EXPECT_FALSE(drawn->TryRayCast(0, {{9, 0, 0}, {0, 0, 1}}, hit));
}

TEST_F(JellyFish, SwimsOnItsPathWithItsTentacles) {
  auto* path = engine::Object::create("path")->add<BezierSpline>();
  path->SetControlPoint(0, {});
  path->SetControlPoint(1, {5, 5});
  path->SetControlPoint(2, {-5, 5});
  path->SetControlPoint(3, {});
  auto* swimmer = engine::Object::create("swimmer");
  // The pointer argument only tells the lambda which type to add, so a null one is enough.
  auto part = [&]<class T>(T*) { return engine::Object::create("part", swimmer->place())->add<T>(); };
  auto* bell = part(static_cast<JellyFishMesh*>(nullptr));
  bell->meshFilter = bell->object()->add<MeshRenderer>();
  bell->segments = 8;
  auto* ribbons = part(static_cast<TentaclesMesh*>(nullptr));
  ribbons->meshFilter = ribbons->object()->add<MeshRenderer>();
  ribbons->width = .1f;
  ribbons->alphaCurve = Curve("0=1 1=0");
  auto* movement = swimmer->add<JellyFishMovement>();
  movement->path = path;
  movement->multiplier = .02f;
  movement->offset = .01f;
  auto* jelly = make<class JellyFishVisuals>([&](auto& j) {
    j.jellyFishSetup = setup;
    j.jellyFishMesh = bell;
    j.tentaclesMesh = ribbons;
    j.movement = movement;
    j.tentaclesSetup.numTentacles = 5;
    j.tentaclesSetup.segmentsPerTentacle = 6;
    j.tentaclesSetup.maxLength = {1, 2};
    j.tentaclesSetup.damping = .96f;
    j.tentaclesSetup.gravity = {0, 3, 0};
    j.tentaclesSetup.shapeSpline = spline;
    j.tentaclesSetup.sineForceStrength = .5f;
    j.tentaclesSetup.sineForceSpeed = 2;
    j.tentaclesSetup.sineForceWaveLength = 2;
    j.tentaclesSetup.sineForceYMultiplier = 1;
  });
  const engine::Mesh& shown = *bell->meshFilter->mesh();
  // One vertex at the top, then 12 rings, half of the 24 radial segments because the profile
  // crosses the bell from rim to rim. Each ring has 8 + 1 vertices, the extra one closing the
  // seam.
  ASSERT_EQ(shown.vertices().size(), 1 + 12 * 9u);
  // Five tentacles of six segments have seven points each, with a vertex on either side of the
  // ribbon.
  EXPECT_EQ(ribbons->meshFilter->mesh()->vertices().size(), 5 * 7 * 2u);
  EXPECT_NEAR(bell->GetHeadLocalPosition().y, 1.7f, .01f);
  game.step(40 * 60);
  EXPECT_EQ(shown.vertices()[1], shown.vertices()[9]);  // rings are closed
  EXPECT_GT(movement->position, .1f);
  const Vec3 swims = swimmer->place()->worldRotation() * Vec3{0, 1, 0};
  // The swimmer faces the path slightly ahead of its position, by the offset of 0.01. The path is
  // a loop, so the sum wraps at 1.
  const Vec3 ahead = engine::normalized(path->GetLocalVelocity(std::fmod(movement->position + .01f, 1.0f)));
  EXPECT_LT(engine::distance(swims, ahead), .05f);
  for (Vec3 v : ribbons->meshFilter->mesh()->vertices()) {
    ASSERT_FALSE(std::isnan(v.x));
    // A tentacle reaches at most 2 from where it is attached to the bell, so a vertex much further
    // out means that its chain has broken.
    ASSERT_LT(engine::length(v), 4.5f) << "a tentacle has come off";
  }
  EXPECT_TRUE(jelly->activeAndEnabled());
}

TEST_F(JellyFish, AnArmHangsFromTheBell) {
  auto* line = engine::Object::create("line")->add<BezierSpline>();
  for (int i : {0, 3, 1, 2}) line->SetControlPoint(i, {0, 0, static_cast<float>(i)});
  auto* skin = make<JellyFishSkin>([&](auto& s) {
    s.jellyFishSetup = setup;
    s.targetMeshes = {mesh({{1.5f, 0, 0}, {0, 1.7f, 0}, {0, 0, 1.5f}})};
  });
  // The line runs from z = 0 to 3, and these vertices lie 0.1 beside it, within the 0.4 that the
  // weight curve covers.
  const std::vector<Vec3> rest{{0, .1f, 0}, {0, .1f, 1.5f}, {0, .1f, 3}};
  auto set = [&](JellyFishSkinnedTentacle& arm) {
    arm.setup.spline = line;
    arm.setup.meshFilter = mesh(rest);
    arm.setup.weightCurve = Curve("0=1 .4=0");
    arm.setup.upVector = {0, 1, 0};
    arm.setup.damping = .9f;
  };
  // Without a skin or a force nothing pulls on this arm, so it must keep its resting shape; it is
  // the control for the other one.
  auto* still = make<JellyFishSkinnedTentacle>(set);
  auto* arm = make<JellyFishSkinnedTentacle>([&](auto& a) {
    set(a);
    a.setup.skin = skin;
    a.setup.moveTopBoneSpeed = 60;
    // Equal limits leave a single possible force, which keeps the result predictable.
    a.setup.forceMin = a.setup.forceMax = {2, 0, 0};
  });
  const auto& moved = arm->setup.meshFilter->mesh()->vertices();
  game.step(40 * 60);
  for (std::size_t i = 0; i < rest.size(); ++i)
    EXPECT_LT(engine::distance(still->setup.meshFilter->mesh()->vertices()[i], rest[i]), .01f);
  // Its top keeps its place at the vertex, its tip gives way to the force.
  EXPECT_NEAR(moved[0].x, skin->GetVertexWorldPosition(0, 0).x - 1.5f, .1f);
  // The force is subtracted, so a push of +2 in x carries the tip towards negative x. The arm
  // swings without stretching: top and tip stay about 3 apart.
  EXPECT_LT(moved[2].x, moved[0].x - 1);
  EXPECT_NEAR(engine::distance(moved[0], moved[2]), 3, .5f);

  // Start-up is meant to fail here, so the exception has to be announced first and is then looked
  // for in the log.
  game.exceptionsExpected = true;
  make<JellyFishSkinnedTentacle>([&](auto& a) {
    set(a);
    // The first vertex lies 6 beyond the end of the line, far outside the curve's reach of 0.4, so
    // no bone can carry it.
    a.setup.meshFilter = mesh({{0, 0, 9}, {}, {}});
  });
  EXPECT_NE(game.log.back().text.find("No weights found for vertex (0.00, 0.00, 9.00)"), std::string::npos);
}
