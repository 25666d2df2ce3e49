/*
 * Checks that two sharers with one id end up with a single root. When the second stage wakes, the
 * first root moves below it, the listener of the first stage hears of the loss, and that of the
 * second swaps its reference for the matching part of the kept root.
 */
#include <gtest/gtest.h>

#include "boardview/core/GameObjectSharer.h"
#include "engine/scene/Scene.h"

using namespace DunmereGameBoard;

namespace {

struct Listener : Component, IGameObjectLostListener, IGameObjectReplacedListener {
  Ref<Place> arm;
  Object* lost = nullptr;
  void RootWillBeLost(Object* root) override { lost = root; }
  void RootWillBeReplaced(Object* oldRoot, Object* newRoot) override {
    arm = GameObjectSharerComponentHelper::FindCorrespondingComponent(oldRoot, newRoot, &*arm);
  }
};

struct Boss {
  explicit Boss(const char* parent) {
    stage = Object::create(parent);
    root = Object::create("Boss", stage->place());
    arm = Object::create("Arm", Object::create("Body", root->place())->place());
    // The stage sleeps while the sharer is filled in, so that it wakes with its id and roots
    // already set.
    stage->setActive(false);
    listener = stage->add<Listener>();
    listener->arm = arm->place();
    auto* sharer = stage->add<GameObjectSharer>();
    sharer->id = "boss";
    sharer->root = root;
    sharer->scriptsRoot = stage;
    stage->setActive(true);
  }
  Object *stage, *root, *arm;
  Listener* listener;
};

TEST(GameObjectSharer, TheFirstCopyTakesThePlaceOfTheSecond) {
  GameObjectSharerHandler handler;
  engine::Scene& scene = engine::Scene::current();
  Boss first("first");
  first.root->place()->setPosition({3, 0, 0});
  Boss second("second");
  EXPECT_EQ(first.listener->lost, first.root);
  EXPECT_EQ(second.listener->arm, Ref<Place>(first.arm->place()));
  // The replaced root outlives the exchange and goes only in scene.late(), so the listener could
  // still search it by its old arm.
  Ref<Object> replaced = second.root;
  EXPECT_TRUE(replaced);
  scene.late();
  EXPECT_FALSE(replaced);
  EXPECT_EQ(first.root->place()->parent(), second.stage->place());
  EXPECT_EQ(first.root->place()->worldPosition(), engine::Vec3(3, 0, 0));
  Place* stray = scene.find("second")->place();  // not below the old root: stays itself
  EXPECT_EQ(GameObjectSharerComponentHelper::FindCorrespondingComponent(first.root, first.root, stray),
            stray);
  scene.clear();
}

}  // namespace
