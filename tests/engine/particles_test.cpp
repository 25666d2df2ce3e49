/*
 * Checks how particle systems live, emit and move by stepping an offscreen app in frames of a
 * sixtieth of a second. SetUp gives each test a system with one burst of six at time 0, which the
 * tests then change. Nothing is emitted until play is called, and play keeps the particles that
 * are already there, which is why some tests stop and clear first.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "engine/core/App.h"
#include "engine/particles/ParticleSystem.h"
#include "support/Folder.h"

namespace {

using namespace engine;

class ParticlesTest : public ::testing::Test {
 protected:
  void SetUp() override {
    App::Options options;
    options.offscreen = true;
    options.content = options.storage = folder.path();
    folder.write("resources/a.txt", "");
    app.start(options);
    system = Object::create("system")->add<ParticleSystem>();
    system->duration = 0.1f;
    system->lifetime = 0.35f;
    system->bursts = {{0, 6}};
  }
  void TearDown() override { app.reset(); }
  // Gives up after 1000 frames, so that a system that never ends fails its test instead of hanging
  // it.
  int framesAlive() {
    int n = 0;
    while (system->alive() && n < 1000) {
      app.step();
      ++n;
    }
    return n;
  }
  // With a single particle in the system the lower corner of the box is that particle's place.
  Vec3 first() {
    Vec3 min, max;
    EXPECT_TRUE(system->worldBox(min, max));
    return min;
  }
  Folder folder;
  App& app = App::current();
  ParticleSystem* system = nullptr;
};

TEST_F(ParticlesTest, LivesExactlyAsLongAsItsLastParticle) {
  EXPECT_FALSE(system->alive());
  system->play();
  // 0.35 s at 60 frames a second.
  EXPECT_EQ(framesAlive(), 21);
  system->startDelay = 0.2f;
  system->play();
  app.step(12);
  EXPECT_EQ(system->count(), 0);
  EXPECT_EQ(framesAlive(), 21);
  system->lifetime = 0.01f;  // shorter than the duration: that counts
  system->play();
  // Delay and duration, 0.2 + 0.1 s, are 18 frames; the particles are gone well before.
  EXPECT_EQ(framesAlive(), 18);

  system->loop = true;
  system->startDelay = 0;
  system->lifetime = 0.35f;
  system->play();
  app.step(100);
  EXPECT_TRUE(system->alive());
  system->stop();
  EXPECT_LE(framesAlive(), 21);
  // Duration and lifetime together, 0.1 + 0.35 s; the delay is 0 by now.
  EXPECT_EQ(system->longest(), 0.45f);
}

TEST_F(ParticlesTest, PlaysStopsAndAsksWithEverythingBelow) {
  auto* child = Object::create("child", system->place())->add<ParticleSystem>();
  child->duration = 0.1f;
  child->lifetime = 1;
  child->bursts = {{0.05f, 1}};
  system->play();
  app.step(30);
  // Its own six are gone after half a second, but playing also asks the child.
  EXPECT_EQ(system->count(), 0);
  EXPECT_TRUE(system->playing());
  // The child's particle is born at 0.05 s and lives for 1 s: 63 frames, of which 30 have passed.
  EXPECT_EQ(framesAlive(), 33);
  system->play();
  app.step(5);
  system->object()->setActive(false);  // pooled: comes back empty
  system->object()->setActive(true);
  EXPECT_FALSE(system->alive());
  system->playOnEnable = true;
  system->object()->setActive(false);
  system->object()->setActive(true);
  EXPECT_TRUE(system->alive());
}

TEST_F(ParticlesTest, RatesHoldWhateverTheFrameAndEmissionCanBeSwitched) {
  system->bursts.clear();
  system->rate = 40;
  system->duration = 1;
  // Longer than the 3.5 s this test steps through, so no death disturbs the counts.
  system->lifetime = 5;
  system->play();
  app.step(60);
  EXPECT_EQ(system->count(), 40);
  system->loop = true;
  system->rateFactor = 0.5f;
  system->play();
  app.step(60);
  // The 40 from before stay, and half the rate adds 20 in one second.
  EXPECT_NEAR(system->count(), 60, 1);
  system->emits = false;
  int before = system->count();
  app.step(30);
  EXPECT_EQ(system->count(), before);
  system->emits = true;
  // The limit counts the living: three more fit, then emission waits.
  system->most = before + 3;
  app.step(60);
  EXPECT_EQ(system->count(), before + 3);
}

TEST_F(ParticlesTest, GravityPullsInUnitsOfTheWorldAndSpacesCarryParticles) {
  system->bursts = {{0, 1}};
  system->speed = 0;
  system->lifetime = 5;
  system->gravity = 1;
  system->place()->setScale(2);
  system->play();
  app.step(60);
  // Half of 9.8 after one second. If the scale of 2 counted too, it would be near -9.8.
  EXPECT_NEAR(first().y, -4.9f, 0.1f);
  system->place()->setPosition({10, 0, 0});
  EXPECT_NEAR(first().x, 10, 0.001f);  // local: they come along

  system->stop();
  system->clear();
  system->gravity = 0;
  system->space = ParticleSystem::Space::World;
  system->play();
  app.step();
  system->place()->setPosition({20, 0, 0});
  EXPECT_NEAR(first().x, 10, 0.001f);
  system->stop();
  system->clear();
  Object* board = Object::create("board");
  // Particles now follow the board instead of the system: born at x = 20, they rise by 3 when the
  // board does.
  system->setSpace(board->place());
  system->play();
  app.step(10);
  board->place()->setPosition({0, 3, 0});
  EXPECT_EQ(first(), Vec3(20, 3, 0));
}

TEST_F(ParticlesTest, ATrailLeftByAFastObjectHasNoGaps) {
  system->bursts.clear();
  // Ten a frame, while the object moves 1 a frame: births have to be spread along the way, 0.1
  // apart, and not heaped where a frame ends.
  system->rate = 600;
  system->speed = 0;
  system->lifetime = 5;
  system->duration = 1;
  system->space = ParticleSystem::Space::World;
  system->play();
  for (int i = 1; i <= 10; ++i) {
    app.step();
    system->place()->setPosition({static_cast<float>(i), 0, 0});
  }
  std::vector<Vertex> vertices;
  std::vector<std::uint32_t> indices;
  system->bake(vertices, indices, false);
  std::vector<float> places;
  // Four corners a particle; the middle between two opposite ones is its centre.
  for (std::size_t i = 0; i < vertices.size(); i += 4)
    places.push_back((vertices[i].position.x + vertices[i + 2].position.x) / 2);
  std::sort(places.begin(), places.end());
  // Leaves out the first frame's particles, which were born before the object moved and lie in one
  // spot.
  for (std::size_t i = 12; i < places.size(); ++i) EXPECT_NEAR(places[i] - places[i - 1], 0.1f, 0.01f);
  EXPECT_EQ(indices.size(), vertices.size() / 4 * 6);
}

TEST(ParticleValue, IsReadInEveryModeAndKeepsItsFactor) {
  struct Case {
    Value written;
    float atHalfLife;
  };
  for (const Case& c : {Case{2, 2},
                        {List{1, 3}, 1.5f},
                        {"0=0/4 1=4/4", 2},
                        {List{"0=0", "0=4"}, 1},
                        {Table{{"value", List{1, 3}}, {"factor", 2}}, 3}}) {
    ParticleValue v;
    ASSERT_TRUE(fromValue(c.written, v));
    // Half of life has passed and the random share is 0.25: between 1 and 3 that is 1 + 0.25 * 2 =
    // 1.5, and a factor of 2 makes it 3.
    EXPECT_FLOAT_EQ(v.evaluate(0.5f, 0.25f), c.atHalfLife);
    ParticleValue again;
    ASSERT_TRUE(fromValue(toValue(v), again));
    EXPECT_EQ(v, again);
  }
  ParticleValue kept = 7;
  // One number in a list is no range; a failed read must leave the old value.
  EXPECT_FALSE(fromValue(List{1}, kept));
  EXPECT_EQ(kept, ParticleValue(7));
}

}  // namespace
