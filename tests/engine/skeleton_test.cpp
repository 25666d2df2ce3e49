/*
 * Plays two small skeletal animations, spawn and idle, through a SkeletalRenderer and checks their
 * timing, events, queueing, mixing and bone positions. The fixture writes the data files, starts
 * the app offscreen and steps it frame by frame, so times can be checked as exact frame counts at
 * 60 frames a second. Entries started with play() write their events and completions to story.
 * Tests that need poses rather than frames call player->update() with the seconds to advance. The
 * last test drives the same renderer through an Animator.
 */
#include <gtest/gtest.h>

#include "engine/animation/Animator.h"
#include "engine/animation/SkeletalRenderer.h"
#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

namespace {

using namespace engine;

// The events of spawn are listed out of order on purpose: they must still be raised by time. Its
// 0.35 seconds make 21 frames, the 0.5 of idle make 30.
constexpr const char* figure = R"({
  "bones": [{"name": "body", "at": [1, 0]}, {"name": "fin", "parent": "body", "at": [2, 0]}],
  "slots": [{"name": "fin"}],
  "animations": {
    "spawn": {"duration": 0.35, "keys": {"body": {"scale": "0=0 .35=2"}}, "events": [["half", 0.2], ["start", 0], ["end", 0.35]]},
    "idle": {"duration": 0.5, "keys": {"body": {"turn": "0=90 .5=90"}, "fin": {"alpha": "0=.5"}}, "events": [["beat", 0.1]]}
  }
})";

class SkeletonTest : public ::testing::Test {
 protected:
  void SetUp() override {
    folder.write("resources/figure.skeleton.json", figure);
    // Bone a names a parent that is listed after it, which must fail to load, as must the keys for
    // the bone "tail" that no list has.
    folder.write("resources/orphan.skeleton.json",
                 R"({"bones": [{"name": "a", "parent": "b"}, {"name": "b"}]})");
    folder.write("resources/stray.skeleton.json",
                 R"({"animations": {"a": {"duration": 1, "keys": {"tail": {"x": "0=1"}}}}})");
    folder.write("resources/states.animator.json", R"({"layers": [{"states": [
        {"name": "Rest", "figure": "idle", "loop": true},
        {"name": "Born", "figure": "spawn", "next": "Rest"}]}]})");
    App::Options options;
    options.offscreen = true;
    options.content = options.storage = folder.path();
    app.start(options);
    player = Object::create("figure")->add<SkeletalRenderer>();
    player->setData(resources::load<SkeletonData>("figure"));
  }
  void TearDown() override { app.reset(); }
  // Tests the condition before stepping, so it gives 0 if it already holds. The limit of 1000
  // turns a condition that never comes true into a wrong count instead of a hang.
  int framesUntil(const std::function<bool()>& condition) {
    int n = 0;
    while (!condition() && n < 1000) {
      app.step();
      ++n;
    }
    return n;
  }
  // The handlers are added after set(), which is early enough because even an event at time 0
  // waits for the first update that moves time.
  TrackEntryRef play(std::string_view name, bool loop = false) {
    TrackEntryRef entry = player->set(0, name, loop);
    entry->event.add([this](const std::string& e) { story += e + " "; });
    entry->completed.add([this] { story += "done "; });
    return entry;
  }
  Folder folder;
  LogCatcher log;
  App& app = App::current();
  SkeletalRenderer* player = nullptr;
  std::string story;
};

TEST_F(SkeletonTest, EntriesEndByTheirTimeAndRaiseTheirEventsInOrder) {
  TrackEntryRef spawn = play("spawn");
  // An update by no time raises nothing, not even "start" at 0.
  player->update(0);
  EXPECT_EQ(story, "");
  EXPECT_EQ(framesUntil([&] { return spawn->complete(); }), 21);
  // Stepping on past the end must not raise anything a second time.
  app.step(30);
  EXPECT_EQ(story, "start half end done ");

  story.clear();
  TrackEntryRef idle = play("idle", true);
  // 61 frames are just over a second: two rounds of 0.5 are done, and the third has not reached
  // "beat" at 0.1.
  app.step(61);
  EXPECT_EQ(story, "beat done beat done ");
  idle->setTime(0.2f);  // jumps over the event
  // Ten frames lead from 0.2 to about 0.37, short of the end of the round.
  app.step(10);
  EXPECT_EQ(story, "beat done beat done ");
}

TEST_F(SkeletonTest, QueuedEntriesFollowAtTheEndOrAfterTheRound) {
  play("idle", true);
  app.step(10);
  TrackEntryRef spawn = player->queue(0, "spawn", false), last = player->queue(0, "idle", true);
  EXPECT_FALSE(spawn->complete());
  // Idle is 10 frames into a round of 30, so the queued entry waits the remaining 20; spawn then
  // takes its full 21.
  EXPECT_EQ(framesUntil([&] { return player->current(0) == spawn; }), 20);
  EXPECT_EQ(framesUntil([&] { return player->current(0) == last; }), 21);
  EXPECT_TRUE(spawn->complete());
  // On an empty track a queued entry becomes the current one at once.
  EXPECT_EQ(player->queue(3, "spawn", false), player->current(3));
}

TEST_F(SkeletonTest, AReplacedEntryIsSilentButReadsComplete) {
  TrackEntryRef first = play("spawn");
  // Three frames pass "start" but not "half", which comes at 0.2 seconds, or frame 12.
  app.step(3);
  player->set(0, "idle", false);
  app.step(60);
  EXPECT_EQ(story, "start ");
  // Code that waits for an entry to complete would otherwise wait forever after a replacement.
  EXPECT_TRUE(first->complete());

  TrackEntryRef again = play("spawn");
  // Runs after the handler from play(), so "start" is still written before the tracks are cleared;
  // nothing may follow it.
  again->event.add([&](const std::string&) { player->clearTracks(); });  // ends it from within
  story.clear();
  app.step(60);
  EXPECT_EQ(story, "start ");
}

TEST_F(SkeletonTest, UnknownAnimationsTestAsNoneAndReadComplete) {
  // The result tests as false yet can be asked like a real entry: it reads complete with a
  // duration of 0, so a wait for it ends at once.
  TrackEntryRef none = player->set(0, "dance", true);
  EXPECT_FALSE(none);
  EXPECT_TRUE(none->complete());
  EXPECT_EQ(none->duration(), 0);
  EXPECT_TRUE(log.has("dance"));
  EXPECT_THROW(player->data()->events("dance"), MissingKeyError);
  EXPECT_TRUE(TrackEntryRef()->complete());
  EXPECT_EQ(resources::load<SkeletonData>("orphan"), nullptr);
  EXPECT_EQ(resources::load<SkeletonData>("stray"), nullptr);
  EXPECT_TRUE(log.has("orphan.skeleton.json") && log.has("tail"));
}

TEST_F(SkeletonTest, BonesFollowTheirParentsAndWhatIsNoLongerMovedRests) {
  Skeleton& s = *player->skeleton();
  // At its end spawn scales body by 2, so fin lies at 1 + 2 * 2 = 5.
  player->set(0, "spawn", false)->setTime(0.35f);
  player->update(0);
  EXPECT_EQ(s.bone("fin")->worldPosition, Vec2(5, 0));
  player->set(0, "idle", true);
  player->update(0);  // shows at once; the size is at rest again
  // Idle has no key for the scale, which falls back to 1. Turned by 90 degrees, the offset (2, 0)
  // becomes (0, 2), added to body at (1, 0).
  EXPECT_EQ(s.bone("fin")->worldPosition, Vec2(1, 2));
  EXPECT_EQ(s.slot("fin")->color.a, 0.5f);

  // The handler runs after the animation has set the local values and before world positions are
  // worked out, so its change shows in the same frame: (0, 1) turned by 90 degrees is (-1, 0),
  // plus (1, 0) gives (0, 0).
  auto token = player->localUpdate.add([&](SkeletalAnimation&) { s.bone("fin")->position = {0, 1}; });
  app.step();
  EXPECT_EQ(s.bone("fin")->worldPosition, Vec2(0, 0));
  token.remove();

  // Spawn has no key for the turn, so mixing leads from 90 to the rest value 0: 45 after half of
  // the 0.2 seconds.
  player->set(0, "spawn", false)->mixDuration = 0.2f;
  player->update(0.1f);  // half way from 90 degrees to none
  EXPECT_NEAR(s.bone("body")->turn, 45, 0.01f);
  player->update(0.1f);
  EXPECT_NEAR(s.bone("body")->turn, 0, 0.01f);
}

TEST_F(SkeletonTest, PlaysItsAuthoredAnimationFromTheStart) {
  player->animation = "idle";
  auto* copy = instantiate(player);
  // The copy is already playing and posed, without a frame in between.
  EXPECT_EQ(copy->current(0)->name(), "idle");
  EXPECT_EQ(copy->skeleton()->bone("body")->turn, 90);
  // A reference converted to the base type must notice the end of the object just the same.
  Ref<SkeletalAnimation> held = Ref<SkeletalRenderer>(copy);
  destroy(copy->object());
  EXPECT_FALSE(held);
  app.step();
}

TEST_F(SkeletonTest, AnimatorsPlayFiguresByTheNamesOfTheirStates) {
  auto* animator = player->object()->add<Animator>();
  animator->setStates(resources::load<AnimatorStates>("states"));
  // Rest stands first in the list and plays unasked. 45 frames are 0.75 seconds, or 1.5 rounds of
  // idle.
  app.step(45);
  EXPECT_EQ(player->current(0)->name(), "idle");
  EXPECT_NEAR(animator->normalizedTime(), 1.5f, 0.001f);
  // The fade is a share of the state being left: 0.2 * 0.5 = 0.1 seconds, not 0.2 * 0.35 = 0.07.
  animator->crossFade("Born", 0.2f);  // of half a second
  EXPECT_EQ(player->current(0)->name(), "spawn");
  EXPECT_NEAR(player->current(0)->mixDuration, 0.1f, 0.001f);
  // After 20 of its 21 frames Born is still current; two more carry it over the end into its
  // "next" state.
  app.step(20);
  EXPECT_TRUE(animator->is("Born"));
  app.step(2);
  EXPECT_TRUE(animator->is("Rest"));
  EXPECT_EQ(player->current(0)->name(), "idle");
}

}  // namespace
