/*
 * Writes small JSON files into a folder, opens it as the resource root and checks what loading
 * makes of them: settings, templates, scenes and bundles. The types at the top name their members
 * in fields(), which is how JSON keys find them, and TYPE or ENUM makes the names known that the
 * files use. Tests that load by name write their files first, then call open(), then load. Faults
 * in the files come out as log lines, so the tests look at the caught log as well as at the loaded
 * values.
 */
#include <gtest/gtest.h>

#include "engine/core/Errors.h"
#include "engine/math/Curve.h"
#include "engine/resources/Bundle.h"
#include "engine/scene/Binding.h"
#include "engine/scene/Scene.h"
#include "engine/storage/Codecs.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"
#include "support/Zip.h"

namespace {

using namespace engine;

// Big is 4 rather than 1, so a reader that took the place in the list for the value would fail on
// "Big".
enum class Size { Small, Big = 4 };
ENUM(Size, Small, Big)
struct Step2 {
  int x = 0, y = 0;
  // A JSON list fills the fields in this order: [0,1] gives x = 0 and y = 1.
  void fields(Fields& f) { f("x", x), f("y", y); }
};
struct Part {
  virtual ~Part() = default;
  virtual void fields(Fields&) {}
};
struct Wheel : Part {
  int spokes = 3;
  void fields(Fields& f) override { f("spokes", spokes); }
};
TYPE(Wheel)
struct Settings : Part {
  Size size = Size::Small;
  Curve curve;
  Step2 direction;
  std::vector<std::shared_ptr<Part>> parts;
  std::optional<std::string> note;
  Color color;
  // The first test's file leaves this out, so it must keep 4; the bundle's file sets it to 9.
  float untouched = 4;
  void fields(Fields& f) override {
    f("size", size), f("curve", curve), f("direction", direction), f("parts", parts), f("note", note);
    f("color", color), f("untouched", untouched);
  }
};
TYPE(Settings)
struct Sign : Component {
  Ref<Place> pivot;
  Ref<Sign> other;
  Asset<Settings> settings;
  std::string text;
  Binding press;
  // Not named in fields(), so no file can set it; it counts the calls that arrive through a
  // Binding.
  int pressed = 0;
  void fields(Fields& f) override {
    f("pivot", pivot), f("other", other), f("settings", settings), f("text", text), f("press", press);
  }
  void count() { ++pressed; }
};
// "Count" is the name by which a Binding written in JSON reaches count().
TYPE(Sign, method("Count", &Sign::count))

class ResourcesTest : public ::testing::Test {
 protected:
  // The current scene is shared by all tests, so objects left in it could be found by the next
  // one.
  void TearDown() override { Scene::current().clear(); }
  void open() { resources::open(folder.path()); }
  Folder folder;
  LogCatcher log;
};

TEST_F(ResourcesTest, ReadsSettingsOfEveryKind) {
  // Two faults are planted: a part of an unknown type and a key without a field. Each must be
  // logged with its place, while the rest of the asset still loads.
  folder.write(
      "resources/Shop/Set.asset.json",
      R"({"type":"Settings","size":"Big","curve":"0=0 1=2","direction":[0,1],"note":"hi","color":"#FF0000",
                   "parts":[{"type":"Wheel","spokes":5},{"type":"Nothing"}],"typo":1})");
  open();
  auto* s = resources::load<Settings>("Shop/Set");
  ASSERT_TRUE(s);
  EXPECT_EQ(s->size, Size::Big);
  EXPECT_EQ(s->curve.evaluate(1), 2);
  EXPECT_EQ(s->direction.y, 1);
  EXPECT_EQ(dynamic_cast<Wheel&>(*s->parts[0]).spokes, 5);
  EXPECT_EQ(s->note, "hi");
  EXPECT_EQ(s->untouched, 4);
  // A second load gives the same object, not a fresh copy.
  EXPECT_EQ(resources::load<Settings>("Shop/Set"), s);
  EXPECT_EQ(resources::nameOf(s), "Set");
  EXPECT_TRUE(log.has("no field \"typo\""));
  EXPECT_TRUE(log.has("Set.asset.json: parts[1]"));
  // Case matters in these names, unlike in the names inside a bundle.
  EXPECT_EQ(resources::load<Settings>("Shop/set"), nullptr);
}

TEST_F(ResourcesTest, TemplatesReferInsideThemselvesTakeOverOthersAndCallByName) {
  folder.write("resources/Set.asset.json", R"({"type":"Settings"})");
  // "#Arm/Hand" is a path from this template's own root, and "@Set" names another resource. Both
  // must still hold when the template is used inside Post.
  folder.write(
      "resources/Sign.template.json",
      R"({"rect":{"size":[30,20]},"components":[{"type":"Sign","pivot":"#Arm/Hand","settings":"@Set","text":"old"}],
                   "children":[{"name":"Arm","children":[{"name":"Hand","place":{"p":[1,2,3]}}]}]})");
  // Board takes over Sign and changes only what it names: the text becomes "new" while pivot and
  // settings stay, the rect gets a position but keeps the size 30 by 20, and the existing Arm,
  // matched by name, is switched off.
  folder.write(
      "resources/Post.template.json",
      R"({"name":"Post","components":[{"type":"Sign","other":"#Board","press":{"target":"#Board","method":"Count"}}],
                   "children":[{"template":"@Sign","name":"Board","rect":{"pos":[5,5]},
                                "components":[{"type":"Sign","text":"new"}],
                                "children":[{"name":"Arm","active":false}]}]})");
  open();
  auto* post = resources::load<Sign>("Post");
  ASSERT_TRUE(post) << log.lines.size();
  Sign* copy = instantiate(post);
  ASSERT_TRUE(copy->other);
  EXPECT_EQ(copy->other->text, "new");
  EXPECT_EQ(copy->other->pivot->position(), Vec3(1, 2, 3));
  // The reference must lead to the Hand inside the copy, not to the one in the template it was
  // made from.
  EXPECT_TRUE(copy->other->pivot->isBelow(copy->place()));
  EXPECT_EQ(copy->other->settings.get(), resources::load<Settings>("Set"));
  EXPECT_FALSE(copy->other->place()->find("Arm")->object()->active());
  EXPECT_EQ(copy->other->object()->rect()->sizeDelta(), Vec2(30, 20));
  copy->press.call();
  EXPECT_EQ(copy->other->pressed, 1);
  EXPECT_EQ(log.lines.size(), 0u);
}

TEST_F(ResourcesTest, BrokenFilesGiveOneLineThatNamesThemAndNothing) {
  folder.write("resources/A.template.json", R"({"components":[{"type":"Sign", )");
  // An unknown component and a dead reference cost only themselves: B still loads with its Sign.
  folder.write("resources/B.template.json",
               R"({"components":[{"type":"Absent"},{"type":"Sign","pivot":"#Nowhere","text":7}]})");
  // C contains itself; unless loading notices that, it never ends.
  folder.write("resources/C.template.json", R"({"children":[{"template":"@C"}]})");
  folder.write("resources/D.asset.json", R"({"type":"Absent"})");
  open();
  EXPECT_EQ(resources::load<Object>("A"), nullptr);
  EXPECT_TRUE(log.has("A.template.json:1:32: the text ends too early"));
  EXPECT_NE(resources::load<Sign>("B"), nullptr);
  EXPECT_TRUE(log.has("there is no component \"Absent\""));
  EXPECT_TRUE(log.has("\"#Nowhere\" leads to no"));
  EXPECT_EQ(resources::load<Object>("C"), nullptr);
  EXPECT_TRUE(log.has("refers to itself"));
  EXPECT_EQ(resources::load<Settings>("D"), nullptr);
  EXPECT_TRUE(log.has("there is no type \"Absent\""));
}

TEST_F(ResourcesTest, ScenesComeAndGoByName) {
  // One points at Two/Arm, which comes later in the file, so references can be resolved only after
  // the scene's objects exist.
  folder.write("resources/Scenes/Reef.scene.json", R"({"objects":[
                   {"name":"One","components":[{"type":"Sign","pivot":"#Two/Arm"}]},{"name":"Two","children":[{"name":"Arm"}]}]})");
  open();
  EXPECT_TRUE(resources::loadSceneOperation("Reef")->done());
  EXPECT_EQ(Scene::current().roots("Reef").size(), 2u);
  EXPECT_EQ(Scene::current().find("One")->get<Sign>()->pivot.get(),
            Scene::current().find("Two/Arm")->place());
  resources::unloadScene("Reef");
  EXPECT_FALSE(Scene::current().find("One"));
  // A missing scene still gives an operation to ask, with the reason in error().
  EXPECT_NE(resources::loadSceneOperation("Nowhere")->error(), "");
}

TEST_F(ResourcesTest, BundlesAreFoldersOrZips) {
  const char* list = R"({"name":"levels","assets":[{"name":"Set","path":"map/set.asset.json"}],"scenes":[]})";
  folder.write("x.assetbundle/bundle.json", list);
  folder.write("x.assetbundle/map/set.asset.json", R"({"type":"Settings","untouched":9})");
  folder.write("y.assetbundle", zipOf(folder.path() + "/x.assetbundle"));
  for (const char* file : {"/x.assetbundle", "/y.assetbundle"}) {
    // Two bundles opened from the same file keep separate objects: a repeated load from a gives
    // the same one, a load from b another.
    auto a = Bundle::openFile(folder.path() + file), b = Bundle::openFile(folder.path() + file);
    ASSERT_TRUE(a) << file;
    auto* set = a->load<Settings>("SET");
    ASSERT_TRUE(set) << file;
    EXPECT_EQ(set->untouched, 9);
    EXPECT_EQ(a->load<Settings>("map/Set.asset.json"), set);
    EXPECT_NE(b->load<Settings>("set"), set);
    // Asking for the wrong type gives null and, like the missing bundle below, logs nothing.
    EXPECT_EQ(a->load<Sign>("set"), nullptr);
  }
  EXPECT_EQ(Bundle::openFile(folder.path() + "/none"), nullptr);
  EXPECT_EQ(log.lines.size(), 0u);
  std::string zip = resources::readFile(folder.path() + "/y.assetbundle");
  // A zip keeps its directory at the end, so the first half comes without it.
  folder.write("cut", zip.substr(0, zip.size() / 2));
  EXPECT_EQ(Bundle::openFile(folder.path() + "/cut"), nullptr);
  // The path leads out of the bundle's folder, which refuses the whole bundle and not just this
  // asset.
  folder.write("out.assetbundle/bundle.json", R"({"assets":[{"name":"P","path":"../../etc/passwd"}]})");
  EXPECT_EQ(Bundle::openFile(folder.path() + "/out.assetbundle"), nullptr);
  EXPECT_EQ(log.lines.size(), 2u);
}

}  // namespace
