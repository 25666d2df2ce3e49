/*
 * Checks the life of objects in a scene: copying templates, the order of component callbacks,
 * delayed removal, rectangle layout, reparenting and events. Most tests attach Tellers, which
 * append their callbacks to the shared string story, and then compare it with the exact sequence
 * expected. Destroying happens in two steps: destroy() makes references read as none at once,
 * while removeDestroyed() runs the last callbacks and ends the object. The fixture empties story
 * before a test and the current scene after it.
 */
#include <gtest/gtest.h>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/scene/Scene.h"

namespace {

using namespace engine;

// Shared by all Tellers, so it shows the order between components and not just within one.
std::string story;

struct Teller : Component {
  std::string name;
  Ref<Place> friendPlace;
  std::vector<Ref<Teller>> others;
  // Missing from fields(), so a copy starts at 0 even if the original stands at 5.
  int count = 0;  // run-time state
  void fields(Fields& f) override { f("name", name), f("friend", friendPlace), f("others", others); }
  void created() override { story += name + ":created "; }
  void enabledChanged(bool on) override { story += name + (on ? ":on " : ":off "); }
  void started() override { story += name + ":started "; }
  void frame() override {
    story += name + ":frame ";
    ++count;
  }
  void destroyed() override { story += name + ":destroyed "; }
};
TYPE(Teller)

struct Thrower : Component {
  // The exception must end up in the log and not reach the caller of add().
  void created() override { throw ArgumentError("no"); }
};
TYPE(Thrower)

class SceneTest : public ::testing::Test {
 protected:
  void SetUp() override { story.clear(); }
  void TearDown() override { Scene::current().clear(); }
  Scene& scene = Scene::current();
};

TEST_F(SceneTest, CopiesTemplatesWithReferencesIntoTheCopyAndCallsInOrder) {
  Object* rock = Scene::createTemplate("Rock", nullptr, false);
  Object* child = Scene::createTemplate("Child", rock->place(), false);
  auto *a = rock->add<Teller>(), *b = child->add<Teller>();
  a->name = "a";
  b->name = "b";
  a->friendPlace = child->place();
  // One reference leads to the child and one back to the component itself; in the copy both must
  // lead to the copied ones.
  a->others = {b, a};
  a->count = 5;
  EXPECT_EQ(story, "") << "templates are inert";
  Teller* copy = instantiate(a);
  // All components are created before the first is switched on, parent before child, so on arrival
  // in enabledChanged() the others are already there.
  EXPECT_EQ(story, "a:created b:created a:on b:on ");
  EXPECT_EQ(copy->friendPlace.get(), copy->place()->child(0));
  EXPECT_EQ(copy->others[1].get(), copy);
  EXPECT_EQ(copy->count, 0);
  scene.frame();
  scene.frame();
  // Both are started before the first frame() call, and the second frame starts nothing again.
  EXPECT_EQ(story, "a:created b:created a:on b:on a:started b:started a:frame b:frame a:frame b:frame ");
}

TEST_F(SceneTest, ADestroyedObjectReadsAsNoneButStaysReadableUntilTheEndOfTheFrame) {
  Object* o = Object::create("o");
  auto* teller = o->add<Teller>();
  teller->name = "t";
  Ref<Teller> ref = teller;
  destroy(o);
  EXPECT_FALSE(ref);
  EXPECT_EQ(ref->name, "t");
  EXPECT_EQ(scene.find("o"), nullptr);
  // Drops what add() told while the name was still empty, leaving only the callbacks of the
  // removal.
  story.clear();
  scene.removeDestroyed();
  EXPECT_EQ(story, "t:off t:destroyed ");
  // Once the object is removed, access through the reference throws instead of reaching freed
  // memory.
  EXPECT_THROW(ref->name.clear(), NullReferenceError);
}

TEST_F(SceneTest, ActivityPairsItsCallbacksAndFailuresStayInTheirCallback) {
  int exceptions = 0;
  // The handler writes to a local variable, so its token has to be removed before the test
  // returns.
  auto token = environment().logged.add(
      [&](LogType t, const std::string&, const std::string&) { exceptions += t == LogType::Exception; });
  // Silences the output while logged still reports; the old sink is put back below.
  auto quiet = std::exchange(environment().log, nullptr);
  Object* parent = Object::create("p");
  Object* o = Object::create("o", parent->place());
  parent->setActive(false);
  // Added below an inactive parent, so nothing is called, not even created(), until the parent is
  // switched on.
  auto* t = o->add<Teller>();
  t->name = "t";
  EXPECT_EQ(story, "");
  parent->setActive(true);
  t->setEnabled(false);
  // The component itself is off during this switch of its parent, so neither direction calls it;
  // only the later setEnabled(true) does.
  parent->setActive(false);
  parent->setActive(true);
  t->setEnabled(true);
  EXPECT_EQ(story, "t:created t:on t:off t:on ");
  o->add<Thrower>();
  EXPECT_EQ(exceptions, 1);
  environment().log = quiet;
  token.remove();
}

TEST_F(SceneTest, RectanglesFollowTheirAnchorsAtOnce) {
  Object* parent = Object::createRect("p");
  parent->rect()->setSizeDelta({200, 100});
  RectPlace* child = Object::createRect("c", parent->place())->rect();
  // The insets 10 and 30 take 40 from the width, 20 and 40 take 60 from the height: 200 x 100
  // leaves 160 x 40. The centre moves by (10 - 30) / 2 and (20 - 40) / 2, so by -10 each way.
  child->stretch(10, 20, 30, 40);
  EXPECT_EQ(child->size(), Vec2(160, 40));
  EXPECT_EQ(child->position(), Vec3(-10, -10, 0));
  // The insets stay, so the child follows to 300 - 40 = 260 without a frame in between.
  parent->rect()->setWidth(300);
  EXPECT_EQ(child->size(), Vec2(260, 40));
  // Both anchors and the pivot now sit in the parent's corner at (150, 50), so an anchored
  // position of (-5, -5) ends at (145, 45).
  child->setAnchors({1, 1}, {1, 1});
  child->setPivot({1, 1});
  child->setSizeDelta({50, 50});
  child->setAnchoredPosition({-5, -5});
  EXPECT_EQ(child->worldPosition(), Vec3(145, 45, 0));
  EXPECT_EQ(child->offsetMax(), Vec2(-5, -5));
  child->setPosition({0, 0, 3});
  EXPECT_EQ(child->worldPosition(), Vec3(0, 0, 3));
}

TEST_F(SceneTest, ReparentingKeepsLocalValuesOrTheWorldPlacement) {
  Place* a = Object::create("a")->place();
  a->setPosition({1, 2, 3});
  a->setScale(2);
  a->setEuler({0, 0, 90});
  Place* b = Object::create("b")->place();
  b->setPosition({5, 5, 5});
  b->setParent(a, Place::Keep::World);
  EXPECT_NEAR(distance(b->worldPosition(), Vec3(5, 5, 5)), 0, 1e-5);
  // Under a parent of scale 2, a local scale of one half keeps the world size at 1.
  EXPECT_NEAR(b->scale().x, .5f, 1e-6);
  Vec3 local = b->position();
  // Without Keep::World the local values stay and the world placement may jump.
  b->setParent(nullptr);
  EXPECT_EQ(b->position(), local);
  // A place can't be its own parent; the call changes nothing.
  a->setParent(a);
  EXPECT_EQ(a->parent(), nullptr);
}

struct Waker : Component {
  Ref<Component> sleeper;
  void frame() override { sleeper->setEnabled(true); }
};

// The waker was created first, so its frame() switches the Teller on in the middle of the phase.
// The Teller must still be started before its own frame() in that same pass.
TEST_F(SceneTest, OneSwitchedOnInAPhaseStartsBeforeItIsCalled) {
  auto* waker = Object::create("w")->add<Waker>();
  auto* t = Object::create("t")->add<Teller>();
  waker->sleeper = t;
  t->setEnabled(false);
  story.clear();
  scene.frame();
  EXPECT_EQ(story, ":on :started :frame ");
}

// Whatever hangs below a destroyed object shares its end, whether created there or moved there
// afterwards. Moving a child out again comes too late, so keeper ends up without children.
TEST_F(SceneTest, WhatIsPutBelowSomethingDestroyedEndsWithItAndNothingIsSaved) {
  Object *gone = Object::create("gone"), *child = Object::create("child", gone->place());
  Object *late = Object::create("late"), *keeper = Object::create("keeper");
  destroyNow(gone);
  Ref<Object> added = Object::create("added", gone->place()), moved = late;
  auto* t = added->add<Teller>();
  t->name = "t";
  late->place()->setParent(gone->place());
  child->place()->setParent(keeper->place());
  EXPECT_FALSE(moved);
  scene.removeDestroyed();
  EXPECT_EQ(story, ":created :on t:off t:destroyed ");
  EXPECT_FALSE(added);
  EXPECT_EQ(keeper->place()->childCount(), 0);
  scene.frame();
}

// The first handler destroys piece in the middle of the call. A handler tied by Ref is then
// skipped, while one tied by UntilGone still runs, as the object stays readable until
// removeDestroyed(). The second call reaches neither, so the name is told once.
TEST(Events, AHandlerMayHearOfWhatEndsItsOwner) {
  Event<> hit;
  Object* piece = Object::create("piece");
  std::string story;
  auto ends = hit.add([&] { destroy(piece); });
  hit.add(Ref<Object>(piece), [&] { story += "tied"; });
  hit.add(UntilGone<Object>(piece), [&] { story += piece->name(); });
  hit();
  // This handler holds a raw pointer to piece and must go before the object does.
  ends.remove();
  Scene::current().removeDestroyed();
  hit();
  EXPECT_EQ(story, "piece");
}

}  // namespace
