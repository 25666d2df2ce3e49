/*
 * Counts the calls that lifecycle handlers get for components while their object is created,
 * switched on and off, stepped and cleared. Each Handler names one timing and tallies its calls.
 * The tests share the current scene, so both clear it at their end.
 */
#include <gtest/gtest.h>

#include "engine/scene/Scene.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace {

struct IServed {
  std::string story;
};
struct Served : Component, IServed {};

struct Handler final : ComponentLifecycleHandler<IServed> {
  using ComponentLifecycleHandler::ComponentLifecycleHandler;
  void InitializeComponent(IServed* c) override {
    c->story += "+";
    ++begun;
  }
  void TeardownComponent(IServed* c) override {
    c->story += "-";
    ++ended;
  }
  int begun = 0, ended = 0;
};

TEST(ComponentLifecycle, ServesComponentsAtTheMomentEachHandlerAskedFor) {
  using T = InitializationTiming;
  Handler creation(T::Creation), start(T::Start), toggled(T::EnableDisable);
  Object* served = Object::create("served");
  served->setActive(false);
  served->add<Served>();
  served->add<Served>();
  served->add<LifecycleBroadcaster>();
  // Neither this child nor the plain object counts: the handlers are expected to see just the two
  // Served beside the broadcaster.
  Object::create("child", served->place())->add<Served>();
  Object::create("plain")->add<Served>();
  EXPECT_EQ(creation.begun, 0);
  served->setActive(true);
  EXPECT_EQ(creation.begun, 2);
  EXPECT_EQ(start.begun, 0);
  EXPECT_EQ(toggled.begun, 2);
  served->setActive(false);
  served->setActive(true);
  EXPECT_EQ(toggled.begun, 4);
  EXPECT_EQ(toggled.ended, 2);
  engine::Scene::current().frame();
  EXPECT_EQ(start.begun, 2);
  // Disabled before the clear, so creation.ended stays 0, while toggled.ended rises from 2 to 4.
  creation.enabled = false;
  engine::Scene::current().clear();
  EXPECT_EQ(creation.ended, 0);
  EXPECT_EQ(start.ended, 2);
  EXPECT_EQ(toggled.ended, 4);
}

TEST(ComponentLifecycle, NobodyIsCalledAfterAReset) {
  Handler handler(InitializationTiming::Creation);
  LifecycleBroadcasting::ResetEvents();
  Object* o = Object::create("o");
  o->add<Served>();
  o->add<LifecycleBroadcaster>();
  EXPECT_EQ(handler.begun, 0);
  engine::Scene::current().clear();
}

}  // namespace
