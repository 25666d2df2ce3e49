/*
 * Checks small helpers that stand apart from one another: random sources and lotteries, list
 * functions, table differences, texts, mesh building and plane geometry. Most tests are a call
 * with its expected value, and much of what they pin down lies at the edges, such as empty lists,
 * malformed input and upper bounds. Where chance is involved, a scripted or seeded source makes
 * the result repeatable. Where a failure is logged instead of thrown, a LogCatcher is set up
 * before the call.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/render/Texture.h"
#include "foundation/collections/CollectionExtensions.h"
#include "foundation/collections/HashtableDifference.h"
#include "foundation/geometry/MeshBuilder.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/random/Lottery.h"
#include "foundation/runtime/Platform.h"
#include "foundation/spare/BetterList.h"
#include "foundation/spare/Geometry.h"
#include "foundation/spare/RandomHelper.h"
#include "foundation/text/Texts.h"
#include "support/LogCatcher.h"

namespace toolbox_test {

using testing::ElementsAre;
using testing::Pair;

// --- random -----------------------------------------------------------------------------------------------

struct Draws final : QuellarModules::Random::IRandom {
  // Hands out the given numbers in order. Asking for more than were given throws from at(), so a
  // test also notices when code draws more often than planned.
  explicit Draws(std::vector<float> d) : draws(std::move(d)) {}
  float GetNextFloat() override { return draws.at(next++); }
  std::int32_t Range(std::int32_t min, std::int32_t max) override {
    // The cast cuts off the fraction, so max is not reached by draws below 1: 0.99 in a range from
    // 0 to 4 gives 3.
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
  // Keeps b level with a, which used up one step on its empty range.
  b.GetNextValue();
  EXPECT_EQ(a.GetNextValue(), b.GetNextValue()) << "an empty range moves on as well";
  EXPECT_EQ(NoiseRNGMath::GetDoubleFromUint(0xFFFFFFFF), 1.0);
  // The largest input maps to exactly 1.0, which alone would give 9; the upper bound is exclusive,
  // so the result must stay at 8.
  EXPECT_EQ(NoiseRNGMath::GetIntInRangeFromUint(0xFFFFFFFF, 2, 9), 8);
  EXPECT_EQ(NoiseRNGMath::GetIntInRangeFromUint(0, 2, 9), 2);
  EXPECT_THROW(EngineRandomFactory().MakeRandom(1), engine::ArgumentError);
}

TEST(Lottery, PicksByWeight) {
  // The weights add up to 4. A draw of 0.25 lands on 1, which still belongs to a; 0.26 lands on
  // 1.04, which is b's.
  Draws random({0.25f, 0.26f, 0, 0.5f, 0.9f, 0.9f});
  SeededLottery<std::string> lottery(random);
  lottery.Add(1, "a");
  lottery.Add(3, "b");
  EXPECT_EQ(lottery.PickRandomItem(), "a");
  EXPECT_EQ(lottery.PickRandomItem(), "b");
  // Weights are modified when picking, so a now has 0 and the total is 3. The stored entries stay
  // as they are.
  lottery.ChanceModifier = [](const std::string& item, float chance) { return item == "a" ? 0 : chance; };
  EXPECT_EQ(lottery.PickRandomItem(), "a") << "a draw of exactly 0 takes the first";
  // The argument true takes the picked item out, which leaves one.
  EXPECT_EQ(lottery.PickRandomItem(true), "b");
  EXPECT_EQ(lottery.Count(), 1);
  // A lottery made from another does not take over its ChanceModifier.
  EXPECT_FALSE(Lottery<std::string>(lottery).ChanceModifier);
  lottery.Clear();
  EXPECT_EQ(lottery.PickRandomItem(), "");
}

TEST(RandomHelper, RepeatsForASeed) {
  RandomHelper::SetMainSeed(5);
  // The string is drawn before the name, and the second round must ask in the same order to get
  // the same values.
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
  // Two items have just one order in which neither keeps its place, so no scripted draws are
  // needed.
  ShuffleNoSameIndices(two);
  EXPECT_THAT(two, ElementsAre(2, 1));
  Draws random({0.99f, 0, 0.99f});
  Shuffle(none, random);
  // Three draws suffice for four items, and the empty list took none. Going from the front, 0.99
  // swaps index 0 with 3, 0 leaves index 1 alone, and 0.99 swaps index 2 with 3.
  Shuffle(four, random);
  EXPECT_THAT(four, ElementsAre(4, 2, 1, 3));
  // The numbers are items, not indices: 2 moves to the front, 3 is already last and stays, and 4
  // moves one place back.
  ListExtensions::MoveUp(four, 2);
  ListExtensions::MoveDown(four, 3);
  ListExtensions::MoveDown(four, 4);
  EXPECT_THAT(four, ElementsAre(2, 1, 4, 3));
  EXPECT_THROW(Last(none), engine::Error);
  std::vector<std::string> current{"a", "b"};
  AddNewAndPruneOld(current, std::vector<std::string>{"B", "C"},
                    [](const std::string& c, const std::string& n) { return std::toupper(c[0]) == n[0]; });
  // The kept entry stays the old "b" and is not replaced by the "B" it matched; "a" had no match
  // and is dropped.
  EXPECT_THAT(current, ElementsAre("b", "C"));
  EXPECT_THAT(GetItemsNotIn(four, two, std::equal_to<int>()), ElementsAre(4, 3));
  LogCatcher log;
  Swap(four, 4, 9);
  EXPECT_TRUE(log.has("does not exist"));
}

TEST(HashtableDifference, TellsWhatChangedAndWhatIsGone) {
  using namespace HashtableDifference;
  // Returns the changed values and the removed paths as one JSON text. On the way it checks that
  // AnyDifference, which answers without collecting, agrees with the collected tables.
  auto differences = [](const char* before, const char* after) {
    engine::Value a = jsonDecode(before), b = jsonDecode(after);
    engine::Table changed, removed;
    CollectDiffPaths(*a.asTable(), *b.asTable(), "root.", changed, removed);
    EXPECT_EQ(AnyDifference(*a.asTable(), *b.asTable()), !changed.empty() || !removed.empty());
    return jsonEncode(changed) + jsonEncode(removed);
  };
  // An added key counts as changed and carries its new value, while a removed one is listed with
  // true. Nested tables are compared key by key, but arrays are replaced whole, as is a table that
  // turns into a number. Key order does not matter, the number 1 equals the text "1", and a value
  // that becomes null is changed, not removed.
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

TEST(BetterList, KeepsItsStorageWhenEmptied) {
  QuellarModules::CollectionUtilities::BetterList<int> list;
  EXPECT_THROW(list.Pop(), engine::IndexError);
  for (int i = 0; i < 33; ++i) list.Add(i);
  // 33 items no longer fit into 32, and doubling the buffer gives 64.
  EXPECT_EQ(list.buffer.size(), 64u);
  EXPECT_EQ(list.Pop(), 32);
  const int* storage = list.buffer.data();
  list.Clear();
  list.AddRange(std::vector{1, 2, 1});
  EXPECT_EQ(list.buffer.data(), storage);
  // Removes just the first 1, leaving 2 and 1. The RemoveAt below is out of range and changes
  // nothing.
  list.Remove(1);
  list.RemoveAt(7);
  list.InsertRange(std::vector{8, 9}, 1);
  EXPECT_THAT(std::vector(list.begin(), list.end()), ElementsAre(8, 9, 2, 1)) << "always in front";
  EXPECT_FALSE(list.Contains(5));
  // The copy is as large as the count of 4, not as the buffer of 64.
  EXPECT_EQ(list.ToArray().capacity(), 4u);
}

// --- texts ------------------------------------------------------------------------------------------------

TEST(Texts, PathsAddressesAndLists) {
  using namespace StringExtensions;
  EXPECT_EQ(AssetPathUtility::AssetPathToResourcePath("Assets/Resources/Shop/Icons.asset"), "Shop/Icons");
  EXPECT_EQ(AssetPathUtility::AssetPathToUniqueIdentifier("Assets/Art/Icon.png"), "Assets_Art_Icon");
  // A plus becomes a space and %2B a plus; an escape that is malformed or cut short is kept as
  // written.
  EXPECT_EQ(URLHelper::UrlDecode("a%20b+c%2B%zz%4"), "a b c+%zz%4");
  // Text up to the question mark is dropped, a key without a value gets an empty one, and just the
  // first equals sign splits.
  engine::Table query = URLHelper::ParseQueryParams("x?a=1&b&c=2=3");
  EXPECT_EQ(jsonEncode(query), R"({"a":"1","b":"","c":"2=3"})");
  EXPECT_THROW(URLHelper::ParseQueryParams("a=1&a=2"), engine::ArgumentError);
  EXPECT_EQ(StringUtils::StripEmojis("Ahoy \xF0\x9F\x90\x9F \xC3\xA9!"), "Ahoy  \xC3\xA9!");
  EXPECT_TRUE(IsBase64String(" YWJj\n"));
  // Five characters are not a multiple of four. The spaces around the text above do no harm.
  EXPECT_FALSE(IsBase64String("YWJjZ"));
  EXPECT_THAT(*Base64StringToDictionary("eyJrZXkiID0gMSA7IG90aGVyPXR3bzt9"),
              ElementsAre(Pair("key", "1"), Pair("other", "two")));
  EXPECT_EQ(ToConcatenatedString({"1", "", "3"}), "1,,3");
  // The full text has 8 characters, over the limit of 6. It is cut after a whole entry, and with
  // its dots takes 5.
  EXPECT_EQ(ToConcatenatedString({"10", "20", "30"}, 6), "10...");
  EXPECT_EQ(Md5Utilities::CreateMd5("abc"), "900150983CD24FB0D6963F7D28E17F72");
  // Characters outside ASCII are hashed as question marks, one per UTF-16 unit: one for the
  // accented letter and two for the emoji.
  EXPECT_EQ(Md5Utilities::CreateMd5("\xC3\xA9\xF0\x9F\x90\x9F"), Md5Utilities::CreateMd5("???"));
  LogCatcher log;
  EXPECT_FALSE(Base64StringToDictionary("?"));
  EXPECT_TRUE(log.has("Length 1"));
}

// --- geometry ---------------------------------------------------------------------------------------------

TEST(MeshBuilder, BuildsQuads) {
  using namespace engine;
  MeshBuilder builder, other;
  // The size is half the width and height, so 0.5 reaches from -0.5 to 0.5. Corners run
  // counterclockwise from the lower left, triangles clockwise.
  builder.AddQuad(Mat4(), {0.5f, 0.5f}, {0, 0, 1, 1}, Color());
  EXPECT_THAT(builder.vertices,
              ElementsAre(Vec3(-0.5f, -0.5f), Vec3(0.5f, -0.5f), Vec3(0.5f, 0.5f), Vec3(-0.5f, 0.5f)));
  EXPECT_THAT(builder.uvs, ElementsAre(Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}, Vec2{0, 1}));
  EXPECT_THAT(builder.triangles, ElementsAre(0, 2, 1, 0, 3, 2));
  // Adds four outer corners and four inner ones, drawn in by 0.5. The inner ones take the first
  // colour, the outer ones the transparent second, which gives a soft edge.
  other.AddInsetQuad(Mat4::place({1, 0}, Quat(), {1, 1, 1}), {1, 1}, {0, 0, 1, 1}, Color(),
                     Color().withAlpha(0), 0.5f, true);
  builder.Combine(other);
  // Four vertices of the first quad and four outer corners come before it; the inner corner lies
  // at 1 - 0.5 and 0 - 0.5.
  EXPECT_EQ(builder.vertices[8], Vec3(0.5f, -0.5f));
  EXPECT_EQ(builder.colors[4].a, 0);
  EXPECT_EQ(builder.colors[8].a, 1);
  // 6 indices for the plain quad and 30 for the inset one, which is five quads. Combine shifts the
  // added indices by the 4 vertices already there.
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
  // The rectangles hold position and size, so the second spans x from -2 to -1 and y from 0.5 to
  // 3.5.
  engine::Rect bounds = RectUtils::GetBounds({{0, 0, 1, 1}, {-2, 0.5f, 1, 3}});
  EXPECT_EQ(bounds.min(), (engine::Vec2{-2, 0}));
  EXPECT_EQ(bounds.max(), (engine::Vec2{1, 3.5f}));
  // A height of zero gives 0 instead of a division by zero.
  EXPECT_EQ(Vector2Extensions::Aspect({4, 0}), 0);
  EXPECT_EQ(Vector2Extensions::GetNormal({2, 0}), (engine::Vec2{0, 1}));
}

}  // namespace toolbox_test
