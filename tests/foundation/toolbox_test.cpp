#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/core/App.h"
#include "engine/core/FileError.h"
#include "engine/core/Workers.h"
#include "engine/render/Texture.h"
#include "engine/scene/Scene.h"
#include "engine/storage/Storage.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/assets/Instantiator.h"
#include "foundation/assets/MetaData.h"
#include "foundation/collections/BetterList.h"
#include "foundation/collections/CollectionExtensions.h"
#include "foundation/collections/CompareUtils.h"
#include "foundation/collections/HashtableDifference.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/geometry/Geometry.h"
#include "foundation/geometry/MeshBuilder.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/random/Lottery.h"
#include "foundation/random/RandomHelper.h"
#include "foundation/reflection/Reflection.h"
#include "foundation/runtime/DateHelper.h"
#include "foundation/runtime/Files.h"
#include "foundation/runtime/Platform.h"
#include "foundation/runtime/SingleInstance.h"
#include "foundation/runtime/ThreadEnumerator.h"
#include "foundation/runtime/Timers.h"
#include "foundation/text/Texts.h"
#include "support/Folder.h"
#include "support/LogCatcher.h"

namespace toolbox_test {

using testing::ElementsAre;
using testing::Pair;

// --- random -----------------------------------------------------------------------------------------------

struct Draws final : QuellarModules::Random::IRandom {
  explicit Draws(std::vector<float> d) : draws(std::move(d)) {}
  float GetNextFloat() override { return draws.at(next++); }
  std::int32_t Range(std::int32_t min, std::int32_t max) override {
    return min + static_cast<std::int32_t>(GetNextFloat() * static_cast<float>(max - min));
  }
  float RangeFloat(float min, float max) override { return min + GetNextFloat() * (max - min); }
  std::vector<float> draws;
  std::size_t next = 0;
};

TEST(Random, NoiseIsAHashOfPositionAndSeed) {
  using namespace QuellarModules::Random;
  NoiseRNG a(7), b(7);
  EXPECT_EQ(NoiseRNG().GetNextValue(), NoiseRNGMath::Value(1, 0));
  EXPECT_EQ(a.Range(5, 5), 5);
  b.GetNextValue();
  EXPECT_EQ(a.GetNextValue(), b.GetNextValue()) << "an empty range moves on as well";
  EXPECT_EQ(NoiseRNGMath::GetDoubleFromUint(0xFFFFFFFF), 1.0);
  EXPECT_EQ(NoiseRNGMath::GetIntInRangeFromUint(0xFFFFFFFF, 2, 9), 8);
  EXPECT_EQ(NoiseRNGMath::GetIntInRangeFromUint(0, 2, 9), 2);
  EXPECT_THROW(EngineRandomFactory().MakeRandom(1), engine::ArgumentError);
}

TEST(Lottery, PicksByWeight) {
  Draws random({0.25f, 0.26f, 0, 0.5f, 0.9f, 0.9f});
  SeededLottery<std::string> lottery(random);
  lottery.Add(1, "a"), lottery.Add(3, "b");
  EXPECT_EQ(lottery.PickRandomItem(), "a");
  EXPECT_EQ(lottery.PickRandomItem(), "b");
  lottery.ChanceModifier = [](const std::string& item, float chance) { return item == "a" ? 0 : chance; };
  EXPECT_EQ(lottery.PickRandomItem(), "a") << "a draw of exactly 0 takes the first";
  EXPECT_EQ(lottery.PickRandomItem(true), "b");
  EXPECT_EQ(lottery.Count(), 1);
  EXPECT_FALSE(Lottery<std::string>(lottery).ChanceModifier);
  lottery.Clear();
  EXPECT_EQ(lottery.PickRandomItem(), "");
}

TEST(RandomHelper, RepeatsForASeed) {
  RandomHelper::SetMainSeed(5);
  std::string text = RandomHelper::RandomString(), name = RandomHelper::RandomName();
  EXPECT_GE(text.size(), 5u);
  EXPECT_LT(text.size(), 10u);
  RandomHelper::SetMainSeed(5);
  EXPECT_EQ(RandomHelper::RandomString(), text);
  EXPECT_EQ(RandomHelper::RandomName(), name);
  EXPECT_EQ(RandomHelper::RandomName(199 + 3), "Keith");
  LogCatcher log;
  EXPECT_EQ(RandomHelper::RandomPortrait(), nullptr);
  EXPECT_TRUE(log.has("A list of portraits hasn't been provided"));
}

// --- collections ------------------------------------------------------------------------------------------

TEST(Collections, ShuffleMoveAndMerge) {
  using namespace CollectionExtensions;
  std::vector<int> two{1, 2}, none, four{1, 2, 3, 4};
  ShuffleNoSameIndices(two);
  EXPECT_THAT(two, ElementsAre(2, 1));
  Draws random({0.99f, 0, 0.99f});
  Shuffle(none, random);
  Shuffle(four, random);
  EXPECT_THAT(four, ElementsAre(4, 2, 1, 3));
  ListExtensions::MoveUp(four, 2), ListExtensions::MoveDown(four, 3), ListExtensions::MoveDown(four, 4);
  EXPECT_THAT(four, ElementsAre(2, 1, 4, 3));
  EXPECT_THROW(Last(none), engine::Error);
  std::vector<std::string> current{"a", "b"};
  AddNewAndPruneOld(current, std::vector<std::string>{"B", "C"},
                    [](const std::string& c, const std::string& n) { return std::toupper(c[0]) == n[0]; });
  EXPECT_THAT(current, ElementsAre("b", "C"));
  EXPECT_THAT(GetItemsNotIn(four, two, std::equal_to<int>()), ElementsAre(4, 3));
  LogCatcher log;
  Swap(four, 4, 9);
  EXPECT_TRUE(log.has("does not exist"));
}

TEST(HashtableDifference, TellsWhatChangedAndWhatIsGone) {
  using namespace HashtableDifference;
  auto differences = [](const char* before, const char* after) {
    engine::Value a = jsonDecode(before), b = jsonDecode(after);
    engine::Table changed, removed;
    CollectDiffPaths(*a.asTable(), *b.asTable(), "root.", changed, removed);
    EXPECT_EQ(AnyDifference(*a.asTable(), *b.asTable()), !changed.empty() || !removed.empty());
    return jsonEncode(changed) + jsonEncode(removed);
  };
  struct {
    const char *before, *after, *changed, *removed;
  } cases[] = {
      {R"({"a":1,"b":{"c":2,"d":3}})", R"({"a":1,"b":{"c":4},"e":[1]})", R"({"root.b.c":4,"root.e":[1]})",
       R"({"root.b.d":true})"},
      {R"({"a":1,"b":2})", R"({"b":2,"a":1})", "{}", "{}"},
      {R"({"a":1,"b":null,"c":[1,"x"]})", R"({"a":"1","b":null,"c":[1,"x"]})", "{}", "{}"},
      {R"({"a":{"b":1},"c":1})", R"({"a":1,"c":{"b":1}})", R"({"root.a":1,"root.c":{"b":1}})", "{}"},
      {R"({"a":[1,2]})", R"({"a":[1]})", R"({"root.a":[1]})", "{}"},
      {R"({"a":true})", R"({"a":null})", R"({"root.a":null})", "{}"},
  };
  for (auto& c : cases) EXPECT_EQ(differences(c.before, c.after), std::string(c.changed) + c.removed);
}

// --- dates ------------------------------------------------------------------------------------------------

class Dates : public testing::Test {
 protected:
  Dates() {
    environment.utc = [this] { return now; };
    environment.zoneOffset = [](std::int64_t& ticks) { return ticks = 2 * DateHelper::ticksPerHour, true; };
  }
  static engine::DateTime at(const char* text) {
    return DateHelper::ParseDateTimeCultureSafe(text, "yyyy-MM-dd HH:mm:ss");
  }
  engine::DateTime now = {at("2024-03-07 12:00:00").ticks, engine::DateTime::Kind::Utc};
  engine::Environment environment;
  engine::Environment::Use use{environment};
};

TEST_F(Dates, AreReadInTheFormGiven) {
  using namespace DateHelper;
  EXPECT_EQ(at("2024/03/07T18.05.09").ticks,
            Date(2024, 3, 7).ticks + (18 * 3600 + 5 * 60 + 9) * ticksPerSecond);
  EXPECT_EQ(GetDateTimeFromString("7.3.2024 250", "d.M.yyyy fff").ticks,
            Date(2024, 3, 7).ticks + ticksPerSecond / 4);
  for (const char* broken :
       {"2024-03-07 18:05", "2024-3-07 18:05:09", "2024-02-30 00:00:00", "2024-03-07 24:00:00", ""})
    EXPECT_THROW(at(broken), engine::FormatError) << broken;
  EXPECT_EQ(GetDateTimeFromString("2024-03-07x", "yyyy-MM-dd"), engine::DateTime());
}

TEST_F(Dates, CountDaysAndSeconds) {
  using namespace DateHelper;
  EXPECT_EQ(GetDayIDFromDate(at("2014-01-02 00:00:01")), 1);
  EXPECT_EQ(GetDayIDFromDate(at("2013-12-31 23:00:00")), 0);
  EXPECT_EQ(GetHourID() / 24, GetDayID());
  EXPECT_EQ(GetLocalTimeFromDayID(31), at("2014-02-01 00:00:00"));
  EXPECT_EQ(DifferenceInDays(at("2024-03-07 12:00:00"), at("2024-03-04 00:00:00"), false), -3);
  EXPECT_EQ(DifferenceInDays(at("2024-03-07 12:00:00"), at("2024-03-04 00:00:00"), true), 3);
  engine::DateTime early = DateTimeExtensions::ToDateTimeFromEpoch(1);
  early.ticks += 9 * ticksPerSecond / 10;
  EXPECT_EQ(GetUnixTimestampFromDateTime(early), 1);
  EXPECT_EQ(GetUnixTimestampFromDateTime(GetDateTimeFromUnixTimestamp(7200)), 0)
      << "without a kind it is local time";
  using namespace JoinableEventHelper;
  EXPECT_TRUE(JoinWindowOpen(86400, "2024-03-07"));
  EXPECT_FALSE(JoinWindowOpen(3600, "2024-03-07"));
  EXPECT_FALSE(JoinWindowOpen(86400, "2024-03-08"));
  EXPECT_EQ(SecondsLeft(now, 86400, 60, "2024-03-07"), 60);
  EXPECT_EQ(SecondsLeft(now, 3600, 60, "2024-03-07"), -11 * 3600);
}

TEST_F(Dates, ReadWellAsAge) {
  struct {
    int seconds;
    const char* text;
  } cases[] = {{-12 * 3600, "just now"},    {59, "just now"},          {90, "1 minute ago"},
               {59 * 60, "59 minutes ago"}, {3600, "1 hour ago"},      {86399, "23 hours ago"},
               {86400, "yesterday"},        {6 * 86400, "6 days ago"}, {7 * 86400, "1 weeks ago"},
               {13 * 86400, "2 weeks ago"}, {31 * 86400, nullptr},     {-2 * 86400, nullptr}};
  for (auto& c : cases) {
    engine::DateTime then = DateHelper::LocalNow();
    then.ticks -= c.seconds * DateHelper::ticksPerSecond;
    auto text = PrettyDate::GetPrettyDate(then);
    EXPECT_EQ(text.value_or("none"), c.text ? c.text : "none") << c.seconds;
  }
}

// --- texts ------------------------------------------------------------------------------------------------

TEST(Texts, PathsAddressesAndLists) {
  using namespace StringExtensions;
  EXPECT_EQ(AssetPathUtility::AssetPathToResourcePath("Assets/Resources/Shop/Icons.asset"), "Shop/Icons");
  EXPECT_EQ(AssetPathUtility::AssetPathToUniqueIdentifier("Assets/Art/Icon.png"), "Assets_Art_Icon");
  EXPECT_EQ(URLHelper::UrlDecode("a%20b+c%2B%zz%4"), "a b c+%zz%4");
  engine::Table query = URLHelper::ParseQueryParams("x?a=1&b&c=2=3");
  EXPECT_EQ(jsonEncode(query), R"({"a":"1","b":"","c":"2=3"})");
  EXPECT_THROW(URLHelper::ParseQueryParams("a=1&a=2"), engine::ArgumentError);
  EXPECT_EQ(StringUtils::StripEmojis("Ahoy \xF0\x9F\x90\x9F \xC3\xA9!"), "Ahoy  \xC3\xA9!");
  EXPECT_TRUE(IsBase64String(" YWJj\n"));
  EXPECT_FALSE(IsBase64String("YWJjZ"));
  EXPECT_THAT(*Base64StringToDictionary("eyJrZXkiID0gMSA7IG90aGVyPXR3bzt9"),
              ElementsAre(Pair("key", "1"), Pair("other", "two")));
  EXPECT_EQ(ToConcatenatedString({"1", "", "3"}), "1,,3");
  EXPECT_EQ(ToConcatenatedString({"10", "20", "30"}, 6), "10...");
  EXPECT_EQ(Md5Utilities::CreateMd5("abc"), "900150983CD24FB0D6963F7D28E17F72");
  EXPECT_EQ(Md5Utilities::CreateMd5("\xC3\xA9\xF0\x9F\x90\x9F"), Md5Utilities::CreateMd5("???"));
  LogCatcher log;
  EXPECT_FALSE(Base64StringToDictionary("?"));
  EXPECT_TRUE(log.has("Length 1"));
}

// --- geometry ---------------------------------------------------------------------------------------------

TEST(MeshBuilder, BuildsQuads) {
  using namespace engine;
  MeshBuilder builder, other;
  builder.AddQuad(Mat4(), {0.5f, 0.5f}, {0, 0, 1, 1}, Color());
  EXPECT_THAT(builder.vertices,
              ElementsAre(Vec3(-0.5f, -0.5f), Vec3(0.5f, -0.5f), Vec3(0.5f, 0.5f), Vec3(-0.5f, 0.5f)));
  EXPECT_THAT(builder.uvs, ElementsAre(Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}));
  EXPECT_THAT(builder.triangles, ElementsAre(0, 2, 1, 0, 3, 2));
  other.AddInsetQuad(Mat4::place({1, 0}, Quat(), {1, 1, 1}), {1, 1}, {0, 0, 1, 1}, Color(),
                     Color().withAlpha(0), 0.5f, true);
  builder.Combine(other);
  EXPECT_EQ(builder.vertices[8], Vec3(0.5f, -0.5f));
  EXPECT_EQ(builder.colors[4].a, 0);
  EXPECT_EQ(builder.colors[8].a, 1);
  EXPECT_EQ(builder.triangles.size(), 36u);
  EXPECT_EQ(builder.triangles[6], 4u);
  Mesh mesh;
  builder.ApplyToMesh(mesh);
  EXPECT_EQ(mesh.vertices().size(), 12u);
  EXPECT_EQ(mesh.max(), Vec3(2, 1));
}

TEST(Geometry, AnglesAveragesBounds) {
  EXPECT_FLOAT_EQ(MathExtensions::DirectionToDegrees({0, -1}), 270);
  EXPECT_FLOAT_EQ(MathExtensions::Average(std::vector<int>{1, 2}), 1.5f);
  EXPECT_TRUE(std::isnan(MathExtensions::Average(std::vector<float>())));
  engine::Rect bounds = RectUtils::GetBounds({{0, 0, 1, 1}, {-2, 0.5f, 1, 3}});
  EXPECT_EQ(bounds.min(), (engine::Vec2{-2, 0}));
  EXPECT_EQ(bounds.max(), (engine::Vec2{1, 3.5f}));
  EXPECT_EQ(Vector2Extensions::Aspect({4, 0}), 0);
  EXPECT_EQ(Vector2Extensions::GetNormal({2, 0}), (engine::Vec2{0, 1}));
}

// --- files and the platform -------------------------------------------------------------------------------

TEST(Files, AreWrittenListedAndRemoved) {
  Folder folder;
  Wrappers::FileSystem files;
  std::string root = folder.path();
  files.WriteAllText(root + "/new/a.txt", "one");
  files.WriteAllText(root + "/new/b.bin", "two");
  files.WriteAllText(root + "/new/deep/c.txt", "three");
  EXPECT_THAT(files.EnumerateFiles(root + "/new", "*.txt", Wrappers::PathMode::NameOnly),
              ElementsAre("a.txt"));
  EXPECT_THAT(files.EnumerateFiles(root, "?.txt", Wrappers::PathMode::FullPath, true),
              ElementsAre(root + "/new/a.txt", root + "/new/deep/c.txt"));
  EXPECT_THAT(files.EnumerateDirectories(root + "/new", "*", Wrappers::PathMode::NameOnly),
              ElementsAre("deep"));
  EXPECT_GE(files.FileCreationTimeUtc(root + "/new/a.txt"), DateHelper::Date(2020, 1, 1));
  EXPECT_FALSE(files.ReadAllBytesNoThrow(root + "/none"));
  files.DeleteFile(root + "/new/none");
  for (auto fail :
       std::vector<std::function<void()>>{[&] { files.ReadAllText(root + "/none"); },
                                          [&] { engine::storage::replaceFile(root + "/none/a", "x"); },
                                          [&] { files.CreateFileStream(root + "/none", std::ios::in); }})
    try {
      fail();
      ADD_FAILURE() << "a missing file is an error";
    } catch (const engine::FileError& e) {
      EXPECT_TRUE(e.missing()) << e.what();
      EXPECT_FALSE(e.denied() || e.diskFull());
    }
  EXPECT_THROW(files.DeleteFile(root + "/none/a"), engine::InputOutputError);
  EXPECT_THROW(files.DeleteFile(root + "/new"), engine::InputOutputError);
  EXPECT_THROW(files.DeleteDirectory(root + "/new", false), engine::InputOutputError);

  FileDirectory directory = FileDirectory(root).GetSubDirectory("new");
  FileWrapper a = directory.GetFile("a.txt"), renamed = a.Rename("z.txt");
  EXPECT_FALSE(a.Exists());
  EXPECT_EQ(renamed.ReadAllBytes(), "one");
  EXPECT_THROW(renamed.Rename("b.bin"), engine::InputOutputError);
  EXPECT_EQ(directory.IterateFiles("*").size(), 2u);
  std::filesystem::create_directory_symlink("/etc", root + "/new/link");
  directory.Delete();
  directory.Delete();
  EXPECT_FALSE(files.DirectoryExists(directory.Path()));
  EXPECT_TRUE(files.DirectoryExists("/etc"));
  EXPECT_THROW(directory.GetFile("x").WriteAllBytes("x"), engine::InputOutputError);
  EXPECT_THROW(FileDirectory(""), engine::ArgumentError);
}

TEST(Platform, AsksTheDevice) {
  using namespace engine::device;
  Facts before = facts();
  std::string opened;
  facts() = {[] { return Reachability::NotReachable; }, [] { return Orientation::LandscapeRight; },
             [&](const std::string& address) { opened = address; }};
  EXPECT_FALSE(InternetConnectionStatus().IsConnected());
  EXPECT_EQ(ScreenOrientationGetter().GetOppositeOrientation(), Orientation::Portrait);
  URLHelper::OpenURL("https://example.com");
  EXPECT_EQ(opened, "https://example.com");
  facts() = before;
}

TEST(ThreadEnumerator, CarriesTheWorkAndItsFailure) {
  auto result = std::make_shared<int>(0);
  Fiber fiber;
  auto runs = [&](Step step) {
    fiber.Start(std::move(step));
    while (fiber.Step()) engine::workers::waitForNew();
  };
  auto threads = ThreadEnumeratorFactory().CreateThreadEnumerator();
  runs(threads->Run([result] { *result = 1; }));
  EXPECT_EQ(*result, 1);
  EXPECT_THROW(runs(threads->Run([] { throw engine::FormatError("broken"); })), engine::FormatError);
  fiber.Start(ThreadEnumeratorMainThread().Run([result] { *result = 2; }));
  EXPECT_FALSE(fiber.Step());
  EXPECT_EQ(*result, 2);
}

TEST(UISafeTimer, EndsWithItsOwner) {
  engine::Environment environment;
  engine::Environment::Use use(environment);
  environment.delta = 0.5f;
  Object* owner = Object::create("owner");
  int calls = 0;
  UISafeTimer(owner, [&] { ++calls; }, 1).Run();
  EXPECT_EQ(calls, 0);
  for (int i = 0; i < 3; ++i) FiberCtrl::ForceUpdate();
  EXPECT_EQ(calls, 2);
  engine::destroy(owner);
  for (int i = 0; i < 3; ++i) FiberCtrl::ForceUpdate();
  EXPECT_EQ(calls, 2);
}

// --- assets -----------------------------------------------------------------------------------------------

struct One : SingleInstance<One> {};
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

TEST(SingleInstance, AllowsOneAtATime) {
  {
    One one;
    EXPECT_THROW(One(), engine::Error);
  }
  One again;
}

class Content : public testing::Test {
 protected:
  ~Content() override {
    if (!before.empty()) engine::resources::open(before);
  }
  std::string before = engine::resources::folder();
  Folder folder;
};

struct IShown {
  virtual ~IShown() = default;
  virtual int Size() const = 0;
};
struct ShownView : Component, IShown {
  void fields(Fields& f) override { f("size", size); }
  int Size() const override { return size; }
  int size = 0;
};
TYPE(ShownView)

TEST_F(Content, AssetModelsGiveTemplatesAndTheirInstances) {
  folder.write("resources/Shop/View.template.json",
               R"({"name": "View", "components": [{"type": "toolbox_test.ShownView", "size": 4}]})");
  engine::resources::open(folder.path());
  IShown* made = AssetModels::Create<IShown>("Shop/View");
  EXPECT_EQ(made->Size(), 4);
  EXPECT_NE(made, AssetModels::Get<IShown>("Shop/View"));
  EXPECT_EQ(AssetModels::Get<IShown>("Shop/View"), AssetModels::Get<ShownView>("Shop/View"));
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
            "No component on prefab implements interface toolbox_test.ItemMetaData");
  EXPECT_EQ(failure([] { AssetModels::Get<IShown>("Shop/Missing"); }),
            "Asset does not implement interface toolbox_test.IShown");
  engine::Scene::current().clear();
}

TEST_F(Content, MetaDataIsFoundByTheNameOfItsItem) {
  folder.write("resources/Items/rod.asset.json", R"({"type": "toolbox_test.ItemMetaData", "title": "Rod"})");
  folder.write("resources/Items/net.asset.json",
               R"({"type": "toolbox_test.SpecialMetaData", "title": "Net"})");
  folder.write("resources/Items/Settings.asset.json", R"({"type": "toolbox_test.Settings", "size": 3})");
  engine::resources::open(folder.path());
  ManagerWithMetaData<ItemMetaData> manager("Assets/[Items]/Resources/Items");
  EXPECT_EQ(manager.MetaDataCount(), 2);
  ASSERT_TRUE(manager.GetMetaData("rod"));
  EXPECT_EQ(manager.GetMetaData("rod")->title, "Rod");
  EXPECT_FALSE(manager.GetMetaData<SpecialMetaData>("rod"));
  EXPECT_EQ(manager.GetAllMetaData<SpecialMetaData>().size(), 1u);
  ASSERT_TRUE(SingletonAsset<Settings>::Instance());
  EXPECT_EQ(SingletonAsset<Settings>::Instance()->size, 3);
  LogCatcher log;
  EXPECT_FALSE(manager.GetMetaData("boat"));
  EXPECT_TRUE(log.has("No meta data asset found for 'boat' in folder 'Assets/[Items]/Resources/Items'"));
}

// --- lists and comparisons ---------------------------------------------------------------------------------

TEST(BetterList, KeepsItsStorageWhenEmptied) {
  QuellarModules::CollectionUtilities::BetterList<int> list;
  EXPECT_THROW(list.Pop(), engine::IndexError);
  for (int i = 0; i < 33; ++i) list.Add(i);
  EXPECT_EQ(list.buffer.size(), 64u);
  EXPECT_EQ(list.Pop(), 32);
  const int* storage = list.buffer.data();
  list.Clear();
  list.AddRange(std::vector{1, 2, 1});
  EXPECT_EQ(list.buffer.data(), storage);
  list.Remove(1), list.RemoveAt(7);
  list.InsertRange(std::vector{8, 9}, 1);
  EXPECT_THAT(std::vector(list.begin(), list.end()), ElementsAre(8, 9, 2, 1)) << "always in front";
  EXPECT_FALSE(list.Contains(5));
  EXPECT_EQ(list.ToArray().capacity(), 4u);
}

// --- reflection --------------------------------------------------------------------------------------------

struct Buoy : Component {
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
  EXPECT_THAT(list.ReturnTypeNames, testing::Contains("toolbox_test.Buoy"));

  const auto texts = Instantiator::GetSerializedLocalizableProperties(*object);
  ASSERT_EQ(texts.size(), 1u);
  EXPECT_EQ(texts[0].propertyInfo.Name(), "caption");
  engine::Scene::current().clear();
}

TEST_F(Content, AssetsOfABundleAreFoundByTheNameOfTheirFile) {
  folder.write("View.template.json",
               R"({"name": "View", "components": [{"type": "toolbox_test.ShownView", "size": 4}]})");
  auto bundle = engine::Bundle::openFile(folder.path());
  ASSERT_TRUE(bundle);
  auto bigger = [](Object& object) { object.get<ShownView>()->size = 5; };
  EXPECT_EQ(AssetModels::AssetLoader::GetAsset<ShownView>(*bundle, "Assets/Shop/View.prefab", bigger)->size,
            5);
  EXPECT_EQ(AssetModels::AssetLoader::GetAssetImplementingType<IShown>(*bundle, "View.prefab")->Size(), 5);
  EXPECT_THROW(AssetModels::AssetLoader::GetAsset<ShownView>(*bundle, "Door.prefab"), engine::Error);
}

}  // namespace toolbox_test
