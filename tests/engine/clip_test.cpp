/*
 * Plays clips and animators on a small tree of objects, offscreen, and checks what they write to
 * it. SetUp writes the clips and the animator's states as files, starts the app on their folder
 * and builds Sea with the children Fish and Bubble. Players and animators are added to Sea, and
 * the tracks find their targets by path below it. The tests move time on with app.step, whose
 * frames last a sixtieth of a second, so that step(15) is a quarter of a second.
 */
#include <gtest/gtest.h>

#include "engine/animation/Animator.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/core/App.h"
#include "engine/resources/Resources.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

namespace {

using namespace engine;

// The swim clip keys this field by number, so Calm and Wild have to keep the values 0 and 1.
enum class Mood : std::int32_t { Calm = 0, Wild = 1 };
ENUM(Mood, Calm, Wild)

struct Fish : Component {
  struct Fin {
    float angle = 0;
    void fields(Fields& f) { f("angle", angle); }
  };
  float offset = 0;
  Color color{1, 1, 1, 1};
  Mood mood = Mood::Calm;
  std::string word = "none";
  Fin fin;
  int told = 0;
  std::string heard;
  // A track finds its field by these names, also in steps as with fin.angle and color.a. What
  // isn't listed, like told and heard, is out of a clip's reach.
  void fields(Fields& f) override {
    f("offset", offset), f("color", color), f("mood", mood), f("word", word), f("fin", fin);
  }
  // Counts the writes, so that a test can tell a clip that goes on writing from one that has
  // ended.
  void fieldsWritten() override { ++told; }
  // Appends, so that the text shows the order of the calls as well as their number.
  void hear(const Value& what) { heard += what.text("?"); }
};
TYPE(Fish, method("Hear", &Fish::hear))

class ClipTest : public ::testing::Test {
 protected:
  void SetUp() override {
    // The number after a slash is a slope in units per second: from 0 to 1 in 0.5 s makes 2, a
    // straight line. The later event stands first in the list, yet events have to come by time.
    folder.write("resources/swim.clip.json", R"({"length": 0.5, "tracks": [
      {"path": "Fish", "field": "position", "keys": ["0=0/2 .5=1/2", null]},
      {"path": "Fish", "field": "scale", "keys": "0=1 .5=2"},
      {"path": "Fish", "field": "rotation.z", "keys": "0=0/360 .5=180/360"},
      {"path": "Fish", "type": "Fish", "field": "offset", "keys": "0=3 .5=5"},
      {"path": "Fish", "type": "Fish", "field": "color.a", "keys": "0=1 .5=0"},
      {"path": "Fish", "type": "Fish", "field": "fin.angle", "keys": "0=7"},
      {"path": "Fish", "type": "Fish", "field": "mood", "keys": [[0, 0], [0.2, 1]]},
      {"path": "Fish", "type": "Fish", "field": "word", "keys": [[0, "a"], [0.2, "b"]]},
      {"path": "Bubble", "type": "Object", "field": "active", "keys": [[0, false], [0.4, true]]}],
      "events": [{"time": 0.5, "method": "Hear", "argument": "end"}, {"time": 0.1, "method": "Hear", "argument": "go "}]})");
    folder.write(
        "resources/rest.clip.json",
        R"({"length": 1, "loop": true, "tracks": [{"path": "Fish", "field": "scale", "keys": "0=3"}]})");
    // Swim and Fast share one clip. At speed 2 its 0.5 s pass in 15 frames, and only Swim names a
    // state to follow.
    folder.write("resources/fish.animator.json", R"({"layers": [{"name": "Base", "states": [
      {"name": "Rest", "clip": "@rest"}, {"name": "Swim", "clip": "@swim", "next": "Rest"}, {"name": "Fast", "clip": "@swim", "speed": 2}]}],
      "triggers": {"Go": "Swim"}})");
    folder.write("resources/bad.clip.json", R"({"length": 1, "tracks": [{"field": "scale", "keys": 3}]})");
    folder.write("resources/bad.animator.json", R"({"layers": [{"states": [{"name": "A", "next": "B"}]}]})");
    folder.write("resources/lost.clip.json",
                 R"({"length": 1, "tracks": [{"path": "Whale", "field": "scale", "keys": "0=3"},
      {"path": "Fish", "type": "Fish", "field": "tail", "keys": "0=3"}]})");
    App::Options options;
    options.offscreen = true;
    options.content = options.storage = folder.path();
    app.start(options);
    sea = Object::create("Sea");
    // This one sits beside the player, where the events arrive; the tracks write to the other
    // Fish, one level below.
    ear = sea->add<Fish>();
    fish = Object::create("Fish", sea->place())->add<Fish>();
    bubble = Object::create("Bubble", sea->place());
  }
  void TearDown() override { app.reset(); }
  Folder folder;
  LogCatcher log;
  App& app = App::current();
  Object *sea = nullptr, *bubble = nullptr;
  Fish *fish = nullptr, *ear = nullptr;
};

TEST_F(ClipTest, WritesPlacesFlagsAndFieldsAndCallsMethods) {
  auto* player = sea->add<ClipPlayer>();
  player->add(resources::load<AnimationClip>("swim"), "_");
  EXPECT_TRUE(player->has("_"));
  player->play("_");
  // Writes the values of the present moment at once, without a frame having passed.
  player->sample();
  EXPECT_FALSE(bubble->active());
  EXPECT_EQ(fish->offset, 3);
  EXPECT_EQ(fish->word, "a");
  // Now at 0.25 s, the middle of the clip: curves are half way, as with 90 of 180 degrees, while
  // listed keys jump, so mood and word changed fully at 0.2 s.
  app.step(15);
  EXPECT_NEAR(fish->place()->position().x, 0.5f, 1e-4);
  EXPECT_NEAR(fish->place()->euler().z, 90, 0.01);
  EXPECT_NEAR(fish->color.a, 0.5f, 1e-4);
  EXPECT_EQ(fish->color.g, 1);
  EXPECT_EQ(fish->fin.angle, 7);
  EXPECT_EQ(fish->mood, Mood::Wild);
  EXPECT_EQ(fish->word, "b");
  EXPECT_GT(fish->told, 10);
  EXPECT_TRUE(player->playing());
  app.step(15);
  EXPECT_FALSE(player->playing());
  EXPECT_TRUE(bubble->active());
  EXPECT_EQ(fish->place()->scale(), Vec3(2, 2, 2));
  EXPECT_EQ(ear->heard, "go end");
  // A clip that has ended must leave the fields alone, or it would overwrite what others set
  // later.
  int told = fish->told;
  app.step(5);
  EXPECT_EQ(fish->told, told);

  player->play("_");
  player->sample();
  player->stop();  // its first moment, and no more
  app.step(5);
  EXPECT_EQ(fish->offset, 3);
}

TEST_F(ClipTest, FaultsAreToldOnceAndHarmNothing) {
  EXPECT_EQ(resources::load<AnimationClip>("bad"), nullptr);
  EXPECT_EQ(resources::load<AnimatorStates>("bad"), nullptr);
  EXPECT_TRUE(log.has("bad.clip.json") && log.has("bad.animator.json"));
  log.lines.clear();
  auto* player = sea->add<ClipPlayer>();
  player->add(resources::load<AnimationClip>("lost"), "lost");
  player->play("lost");
  app.step(10);
  // One error for the path Whale and one for the field tail, although ten frames went by.
  EXPECT_EQ(log.count(LogType::Error), 2);
  player->play("nothing");
  EXPECT_EQ(log.count(LogType::Warning), 1);
  player->add(resources::load<AnimationClip>("swim"), "swim");
  player->play("swim");
  app.step(3);
  // The target goes after 3 of the clip's 30 frames; the player has to run to its end without it.
  destroy(fish->object());
  app.step(30);
  EXPECT_FALSE(player->playing());
}

TEST_F(ClipTest, ThatItsObjectGoesAsItBeginsIsNoFault) {
  auto* player = sea->add<ClipPlayer>();
  player->add(resources::load<AnimationClip>("swim"), "swim");
  player->play("swim");
  // The clip was started but no frame has passed yet, so the first step meets a player whose
  // object is going.
  destroy(sea);
  app.step();
  EXPECT_EQ(log.count(LogType::Error), 0);
}

TEST_F(ClipTest, AnimatorsShowStatesByTime) {
  auto* animator = sea->add<Animator>();
  animator->setStates(resources::load<AnimatorStates>("fish"));
  // The first state shows as soon as the states are set, before any frame.
  EXPECT_EQ(fish->place()->scale(), Vec3(3, 3, 3));
  // Rest lasts 1 s and loops; its normalized time counts on past 1, so 90 frames give 1.5.
  app.step(90);
  EXPECT_NEAR(animator->normalizedTime(), 1.5f, 0.001f);

  animator->play("Swim");
  EXPECT_EQ(animator->current(), "Swim");
  EXPECT_EQ(animator->normalizedTime(), 0);
  EXPECT_EQ(fish->place()->scale(), Vec3(1, 1, 1));
  app.step(15);
  animator->play("Swim");  // goes on
  EXPECT_NEAR(animator->normalizedTime(), 0.5f, 0.001f);
  // Swim reaches its 0.5 s here. Its event at the very end still has to be called before Rest
  // takes over.
  app.step(15);
  EXPECT_EQ(animator->current(), "Rest");  // follows, and what only the other moved is as before
  EXPECT_EQ(fish->offset, 0);
  EXPECT_EQ(ear->heard, "go end");

  // Begins at normalized time 1, the end of the clip, where offset is 5.
  animator->play("Fast", 0, 1);
  EXPECT_EQ(animator->normalizedTime(), 1);
  EXPECT_EQ(fish->offset, 5);
  animator->play("Fast", "Base");
  app.step(15);
  EXPECT_EQ(animator->normalizedTime(), 1);
  animator->trigger("Go");
  EXPECT_TRUE(animator->is("Swim"));
  // Each clip is named once, though two states use swim, and its length is that of the clip,
  // whatever a state's speed.
  EXPECT_EQ(animator->clipNames(), (std::vector<std::string>{"rest", "swim"}));
  EXPECT_EQ(animator->clipLength("swim"), 0.5f);
  animator->play("Sleep");
  animator->play("Swim", 4);
  animator->trigger("Stop");
  animator->crossFade("Sleep", 1);
  // One each for the unknown state, the layer 4 of an animator with one, the unknown trigger and
  // the unknown goal of a cross-fade.
  EXPECT_EQ(log.count(LogType::Warning), 4);
}

TEST_F(ClipTest, CrossFadesTakeAShareOfTheStateThatIsLeft) {
  auto* animator = sea->add<Animator>();
  animator->setStates(resources::load<AnimatorStates>("fish"));
  // The share is taken of Rest, which lasts 1 s, and not of the shorter Fast: 0.5 * 1 s is 30
  // frames.
  animator->crossFade("Fast", 0.5f);  // half a second
  EXPECT_EQ(animator->current(), "Fast");
  EXPECT_EQ(fish->place()->scale(), Vec3(3, 3, 3));
  // Fast has run for 0.25 s at double speed and stands at its last scale, 2, while the fade is
  // half done.
  app.step(15);
  EXPECT_NEAR(fish->place()->scale().x, 2.5f, 0.01f);  // from 3 half way to 2
  app.step(15);
  EXPECT_EQ(fish->place()->scale(), Vec3(2, 2, 2));
  sea->setActive(false);
  sea->setActive(true);  // from a pool: begins anew
  EXPECT_EQ(animator->current(), "Rest");
  EXPECT_EQ(fish->place()->scale(), Vec3(3, 3, 3));
  EXPECT_EQ(fish->offset, 0);
}

}  // namespace
