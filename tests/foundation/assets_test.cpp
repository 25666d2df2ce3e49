/*
 * Checks asset lookup and reflection against types registered here with TYPE and files written by
 * the tests themselves. The content tests write JSON into the fixture's folder, open it as
 * resources or as a bundle, and ask for components, interfaces or meta data by path and name. The
 * reflection tests go from the registered description of a type to the fields, methods and
 * attributes of a live object. Objects made in the current scene are cleared at the end of a test,
 * because that scene is shared.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/scene/Scene.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/assets/MetaData.h"
#include "foundation/spare/CompareUtils.h"
#include "foundation/spare/Instantiator.h"
#include "foundation/spare/Reflection.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

namespace assets_test {

using testing::ElementsAre;

// --- assets -----------------------------------------------------------------------------------------------

struct ItemMetaData {
  virtual ~ItemMetaData() = default;
  virtual void fields(Fields& f) { f("title", title); }
  std::string title;
};
struct SpecialMetaData : ItemMetaData {};
struct Settings {
  static constexpr const char* AssetPath = "Assets/Resources/Items/Settings.asset";
  void fields(Fields& f) { f("size", size); }
  int size = 0;
};
TYPE(ItemMetaData)
TYPE(SpecialMetaData)
TYPE(Settings)

class Content : public testing::Test {
 protected:
  // A destructor's body runs before the members are destroyed, so the resources switch back while
  // the test's folder still exists. An empty name means there is nothing to go back to.
  ~Content() override {
    if (!before.empty()) engine::resources::open(before);
  }
  // Initialised before a test body can open its own folder, so it holds the one that was open
  // until then.
  std::string before = engine::resources::folder();
  Folder folder;
};

struct IShown {
  virtual ~IShown() = default;
  virtual int Size() const = 0;
};
// IShown is neither a Component nor registered with TYPE, so asking for it tests the lookup by
// interface, while asking for ShownView tests the lookup by component.
struct ShownView : Component, IShown {
  void fields(Fields& f) override { f("size", size); }
  int Size() const override { return size; }
  int size = 0;
};
TYPE(ShownView)

TEST_F(Content, AssetModelsGiveTemplatesAndTheirInstances) {
  folder.write("resources/Shop/View.template.json",
               R"({"name": "View", "components": [{"type": "assets_test.ShownView", "size": 4}]})");
  engine::resources::open(folder.path());
  IShown* made = AssetModels::Create<IShown>("Shop/View");
  EXPECT_EQ(made->Size(), 4);
  // Create hands out a new instance, Get the template itself, so the two pointers differ. Two
  // calls of Get meet in the same object, whichever type is asked for.
  EXPECT_NE(made, AssetModels::Get<IShown>("Shop/View"));
  EXPECT_EQ(AssetModels::Get<IShown>("Shop/View"), AssetModels::Get<ShownView>("Shop/View"));
  // Returns the message of the engine error, or "none" if the call went through, so a call that
  // wrongly succeeds fails the comparison with a readable text.
  auto failure = [](auto call) -> std::string {
    try {
      call();
      return "none";
    } catch (const engine::Error& e) {
      return e.what();
    }
  };
  LogCatcher log;
  EXPECT_EQ(failure([] { AssetModels::Create<ItemMetaData>("Shop/View"); }),
            "No component on prefab implements interface assets_test.ItemMetaData");
  EXPECT_EQ(failure([] { AssetModels::Get<IShown>("Shop/Missing"); }),
            "Asset does not implement interface assets_test.IShown");
  engine::Scene::current().clear();
}

TEST_F(Content, MetaDataIsFoundByTheNameOfItsItem) {
  folder.write("resources/Items/rod.asset.json", R"({"type": "assets_test.ItemMetaData", "title": "Rod"})");
  folder.write("resources/Items/net.asset.json",
               R"({"type": "assets_test.SpecialMetaData", "title": "Net"})");
  folder.write("resources/Items/Settings.asset.json", R"({"type": "assets_test.Settings", "size": 3})");
  engine::resources::open(folder.path());
  // The files lie in resources/Items of the open folder, so the part of the path before Resources
  // plays no role in finding them. Settings lies there too but is no ItemMetaData, which is why
  // the count is 2 and not 3.
  ManagerWithMetaData<ItemMetaData> manager("Assets/[Items]/Resources/Items");
  EXPECT_EQ(manager.MetaDataCount(), 2);
  ASSERT_TRUE(manager.GetMetaData("rod"));
  EXPECT_EQ(manager.GetMetaData("rod")->title, "Rod");
  // The typed query gives nothing for an item of the base type: of rod and net, only net is a
  // SpecialMetaData.
  EXPECT_FALSE(manager.GetMetaData<SpecialMetaData>("rod"));
  EXPECT_EQ(manager.GetAllMetaData<SpecialMetaData>().size(), 1u);
  ASSERT_TRUE(SingletonAsset<Settings>::Instance());
  EXPECT_EQ(SingletonAsset<Settings>::Instance()->size, 3);
  LogCatcher log;
  EXPECT_FALSE(manager.GetMetaData("boat"));
  EXPECT_TRUE(log.has("No meta data asset found for 'boat' in folder 'Assets/[Items]/Resources/Items'"));
}

// --- reflection --------------------------------------------------------------------------------------------

struct Buoy : Component {
  // The counter rung is not listed, so reflection doesn't see it as a field and the test reads it
  // directly.
  void fields(engine::Fields& f) override { f("caption", caption), f("weight", weight); }
  void Ring() { ++rung; }
  std::string caption = "Reef";
  std::int32_t weight = 3;
  int rung = 0;
};
TYPE(Buoy, method("Ring", &Buoy::Ring), on("caption", Instantiator::SerializeLocalizableProperty()))
struct Barrel {
  std::string Label = "Rum";
  std::vector<std::int32_t> Litres{20, 40};
  void fields(engine::Fields& f) { f("Label", Label), f("Litres", Litres); }
};
TYPE(Barrel, on("Label", QuellarModules::JsonSchemaGeneration::TitleAttribute{"What is in it"}))

TEST(Reflection, ReadsWritesAndCallsWhatATypeLists) {
  using namespace QuellarModules::ReflectionUtilities;
  const Type barrel(*engine::types::find(typeid(Barrel))), buoy(*engine::types::find(typeid(Buoy)));
  Barrel one, other;
  ASSERT_EQ(barrel.Fields().size(), 2u);
  barrel.GetField("Label")->SetValue(&one, engine::Value("Water"));
  EXPECT_EQ(one.Label, "Water");
  EXPECT_EQ(barrel.GetField("Litres")->GetValue(&one).asList()->size(), 2u);
  EXPECT_FALSE(barrel.GetField("Colour"));
  EXPECT_EQ(barrel.Name(), "Barrel");
  EXPECT_EQ(barrel.Assembly().Name(), "tests");

  // The labels are "Water" and "Rum" here. Once the other one is "WATER", the objects count as
  // equal, as their Litres were the same from the start.
  EXPECT_FALSE(CompareUtils::AreObjectsEqual(one, other));
  other.Label = "WATER";
  EXPECT_TRUE(CompareUtils::AreObjectsEqual(one, other)) << "whatever their case";

  Buoy bell;
  buoy.GetMethod("Ring")->Invoke(&bell);
  EXPECT_EQ(bell.rung, 1);

  const AssembliesScanner scanner;
  auto titled = [&](AssemblyFilter filter) {
    return scanner.GetFields({filter, {&typeid(QuellarModules::JsonSchemaGeneration::TitleAttribute)}});
  };
  // Barrel belongs to the assembly "tests", so its titled field turns up under the filter for
  // tests and not under the one for the runtime.
  EXPECT_THAT(titled(AssemblyFilter::RuntimeTests), ElementsAre(*barrel.GetField("Label")));
  EXPECT_TRUE(titled(AssemblyFilter::Runtime).empty());
  EXPECT_FALSE(QuellarModules::RuntimeTools::AssemblyScanner().IterateRuntimeTypes().empty());
}

TEST(AssetModels, ListWhatATemplateCanBeHandedOutAs) {
  auto* object = Object::create("Sign");
  auto* sign = object->add<Buoy>();
  EXPECT_EQ(GameObjectHierarchy::GetPathFromComponent(*sign), "Sign");
  const AssetModels::TypeAndNameList list(*object);
  EXPECT_EQ(list.DisplayNames.front(), "Object");
  EXPECT_THAT(list.ReturnTypeNames, testing::Contains("assets_test.Buoy"));

  // Of the two fields of Buoy only caption was registered with the localizable attribute, so
  // weight isn't among the texts.
  const auto texts = Instantiator::GetSerializedLocalizableProperties(*object);
  ASSERT_EQ(texts.size(), 1u);
  EXPECT_EQ(texts[0].propertyInfo.Name(), "caption");
  engine::Scene::current().clear();
}

TEST_F(Content, AssetsOfABundleAreFoundByTheNameOfTheirFile) {
  folder.write("View.template.json",
               R"({"name": "View", "components": [{"type": "assets_test.ShownView", "size": 4}]})");
  auto bundle = engine::Bundle::openFile(folder.path());
  ASSERT_TRUE(bundle);
  // Changes the size from 4 to 5 on the loaded asset. The later lookup by interface passes no
  // callback and still reads 5, so both calls share one loaded object.
  auto bigger = [](Object& object) { object.get<ShownView>()->size = 5; };
  EXPECT_EQ(AssetModels::AssetLoader::GetAsset<ShownView>(*bundle, "Assets/Shop/View.prefab", bigger)->size,
            5);
  EXPECT_EQ(AssetModels::AssetLoader::GetAssetImplementingType<IShown>(*bundle, "View.prefab")->Size(), 5);
  EXPECT_THROW(AssetModels::AssetLoader::GetAsset<ShownView>(*bundle, "Door.prefab"), engine::Error);
}

}  // namespace assets_test
