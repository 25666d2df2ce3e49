/*
 * Pins down the JSON layer at two levels: the lenient text reader and writer, and the serializer
 * that maps records to text through their fields functions. Most checks go through text, either
 * comparing what is written or reading a small document and looking at one member. The record
 * types in the middle exist to cover each kind of field, polymorphic pointers and the hooks around
 * reading and writing. Error state of the reader is kept per thread.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "engine/core/Environment.h"
#include "engine/math/Math.h"
#include "foundation/json/JsonSerializer.h"
#include "support/LogCatcher.h"

namespace JsonTests {

using namespace QuellarModules::JSON;

std::string again(std::string_view text) {
  return jsonEncode(jsonDecode(text));
}

TEST(MiniJson, ReadsLeniently) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {R"( {"a" : [1, -2.5e2, true, null] , "b":{}} )", R"({"a":[1,-250,true,null],"b":{}})"},
      {"[1,,2,]", "[1,2]"},
      {R"({"a":1 "b":2})", R"({"a":1,"b":2})"},
      {R"({"a":1,"a":2})", R"({"a":2})"},
      {R"({"a":[1,2})", R"({"a":null})"},           // a nested fault reads as null
      {R"({"a":{"b" 1},"c":2})", R"({"a":null})"},  // and reading goes on where it stopped
      {R"({1a":1,'b":2})", "null"},
      {R"({1a":1})", R"({"a":1})"},  // whatever opens a key
      {"{", "null"},
      {"truex", "true"},
      {R"("\x41\u0041\/\n\ud83d\udc1f\ud83d.")", R"("41A/\n\ud83d\udc1f\ufffd.")"},
      {"[1234567890123456,9007199254740993,123456789012345678901,1e-400]",
       "[1234567890123456,9007199254740993,1.23456789012346E+20,0]"},
  };
  for (const auto& [text, expected] : cases) {
    EXPECT_EQ(again(text), expected) << text;
    // Even the cases that read as null count as successful: a fault after a value has begun is not
    // reported here.
    EXPECT_TRUE(MiniJSON::lastDecodeSuccessful()) << text;
  }
}

TEST(MiniJson, TellsWhereNoValueStands) {
  for (std::string text : {"", "   ", "tru", "]", "nul"}) {
    EXPECT_TRUE(jsonDecode(text).isNull());
    EXPECT_EQ(MiniJSON::getLastErrorIndex(), 0) << text;
    EXPECT_EQ(MiniJSON::getLastErrorSnippet(), text);
  }
  // The failure just recorded belongs to this thread; a new thread starts out successful.
  std::thread([] { EXPECT_TRUE(MiniJSON::lastDecodeSuccessful()); }).join();
  // Malformed numbers, numbers too large for a double and bad hex digits throw instead of reading
  // as null.
  for (const char* broken : {"-", "1-2", "1.2.3", "[1e400]", R"("\u00g0")"})
    EXPECT_THROW(jsonDecode(broken), engine::FormatError) << broken;
  // Nesting this deep has to give null and a recorded failure, not exhaust the stack.
  EXPECT_TRUE(jsonDecode(std::string(100000, '[')).isNull());
  EXPECT_FALSE(MiniJSON::lastDecodeSuccessful());
}

TEST(MiniJson, WritesFifteenDigitsAndPlainAscii) {
  // Doubles get 15 significant digits, with an exponent from 1E+15 up and at 1E-05. A float is
  // widened first, so 0.1f shows its rounding. Integers are written in full.
  const std::pair<Value, std::string_view> cases[] = {{1.0 / 3, "0.333333333333333"},
                                                      {1e15, "1E+15"},
                                                      {0.0001, "0.0001"},
                                                      {0.00001, "1E-05"},
                                                      {0.1f, "0.100000001490116"},
                                                      {42, "42"},
                                                      {std::int64_t{1} << 60, "1152921504606846976"},
                                                      {"é/\"\\\x0b\x7f", R"("\u00e9/\"\\\u000b\u007f")"}};
  for (const auto& [value, expected] : cases) EXPECT_EQ(jsonEncode(value), expected);
  // Indented, an empty list stays on one line while an empty object takes two.
  EXPECT_EQ(jsonEncode(jsonDecode(R"({"a":[],"b":[1,{}]})"), true, 4),
            "{\n    \"a\": [],\n    \"b\": [\n        1,\n        {\n        }\n    ]\n}");
}

// One thread reads what another one drops.
TEST(MiniJson, ThousandsOfAnswersLeaveTheGameAsLargeAsTenLong) {
#if __has_feature(address_sanitizer)
  GTEST_SKIP() << "the sanitizer keeps what was freed, to find later uses of it";
#endif
  std::string answer = "[";
  for (int i = 0; i < 3000; ++i) answer += R"({"name":"somebody with a long name","score":[1,2,3]},)";
  answer += "]";
  // The second number in statm is the resident size in pages. With pages of 4096 bytes, 25600 of
  // them give 100 megabytes.
  auto megabytes = [] {
    std::ifstream statistics("/proc/self/statm");
    long pages = 0, resident = 0;
    statistics >> pages >> resident;
    return resident * 4096 >> 20;
  };
  long afterTen = 0;
  for (int i = 0; i < 2000; ++i) {
    Value read;
    // The worker allocates the tree and this thread frees it at the end of the round. The join
    // makes the result complete before it is used.
    std::thread([&] { read = jsonDecode(answer); }).join();
    if (i == 10) afterTen = megabytes();
  }
  // Each answer is about 159 kB of text, so keeping even a small part of every tree would exceed
  // 20 megabytes over the remaining rounds.
  EXPECT_LT(megabytes(), afterTen + 20);
}

// --- records ---------------------------------------------------------------------------------------------

enum class Weather { Unknown, Calm, Storm = 5 };
// Storm is 5 but stands third, so a mix-up of value and position would show.
ENUM(Weather, Unknown, Calm, Storm)
enum class Side { Left = 1, Right };
// Has neither Unknown nor a member with value 0, so an unreadable value ends as Side{0}, which
// names no member.
ENUM(Side, Left, Right)

struct Catch {
  virtual ~Catch() = default;
  std::int32_t weight = 0;
  // The same function serves reading and writing: it ties each key to a member, and the order of
  // calls is the order in the text.
  virtual void fields(Fields& f) { f("w", weight); }
};
struct Fish : Catch {
  std::string name;
  void fields(Fields& f) override {
    Catch::fields(f);
    f("n", name);
  }
};
TYPE(Fish, JsonId{"fish"})
struct OldBoot : Catch {};
// Has no id, so writing one through a Catch pointer throws.
TYPE(OldBoot)
struct Weed : Catch {};
// Is written like a plain Catch, without a type id, so the text does not tell them apart.
TYPE(Weed, JsonOmitValidatingPolymorphism{})

struct Trip {
  std::int32_t days = 3;
  std::uint32_t crew = 0;
  std::int64_t id = 0;
  float wind = 0;
  bool night = false;
  std::string port = "Dun";
  std::optional<std::string> note;
  std::optional<std::vector<std::int32_t>> stops;
  std::vector<std::int32_t> omitted;
  Weather weather = Weather::Calm;
  Side side = Side::Left;
  engine::Color flag{1, 0, 0, 1};
  engine::DateTime start;
  std::map<std::string, std::shared_ptr<Catch>> holds;
  std::vector<std::shared_ptr<Catch>> deck;
  std::shared_ptr<Catch> best;
  Value free;
  // Not listed in fields, so it stays out of the text and counts the reads of this object alone.
  int read = 0;

  void fields(Fields& f) {
    f("d", days), f("c", crew), f("i", id), f("wi", wind), f("ni", night), f("p", port), f("no", note),
        f("st", stops);
    f("om", omitted, engine::NullOmissionOption::AlwaysOmitNull), f("we", weather), f("si", side),
        f("fl", flag);
    f("t", start), f("h", holds), f("de", deck), f("b", best), f("fr", free);
  }
  // Encoding changes the object: a trip of 3 days is written as 4 and stays at 4.
  void PreSerialize() { ++days; }
  void PostDeserialize() { ++read; }
};

TEST(JsonSerializer, WritesEveryKindAndReadsItBack) {
  Trip trip;
  // The empty note, best and free are left out, as is the empty omitted list, while empty stops
  // are written as null and an empty deck as []. Enums are written as numbers.
  EXPECT_EQ(JsonSerializer::Encode(trip),
            R"({"d":4,"c":0,"i":0,"wi":0,"ni":false,"p":"Dun","st":null,"we":1,"si":1,"fl":"FF0000FF",)"
            R"("t":"01/01/0001 00:00:00","h":{},"de":[]})");
  auto fish = std::make_shared<Fish>();
  fish->weight = 7;
  fish->name = "cod";
  trip.id = 9007199254740993;
  trip.note = "";
  trip.stops = {1, 2};
  trip.omitted = {5};
  trip.best = fish;
  trip.holds["a"] = fish;
  // One entry of each sort: null, a derived type that needs its id, and the base type that goes
  // without.
  trip.deck = {nullptr, fish, std::make_shared<Catch>()};
  trip.free = engine::Table{{"x", 1}};
  // Ticks are 100 ns, so the 1 before the last seven zeros is the single second in 21:20:01. The
  // date puts the month first: 4 January.
  trip.start.ticks = 638400000010000000;
  std::string text = JsonSerializer::Encode(trip);
  EXPECT_NE(text.find(R"("de":[null,{"_type_":"fish","w":7,"n":"cod"},{"w":0}],"b":{"_type_":"fish",)"),
            text.npos)
      << text;
  EXPECT_NE(text.find(R"("t":"01/04/2024 21:20:01")"), text.npos) << text;

  std::shared_ptr<Trip> back = JsonSerializer::Decode<Trip>(text);
  ASSERT_TRUE(back);
  EXPECT_EQ(back->read, 1);
  EXPECT_EQ(static_cast<Fish&>(*back->holds.at("a")).name, "cod");
  // Encoding adds a day. trip was written twice, so days went from 3 to 5 and the text says 5;
  // back must start at 4 to give the same text.
  back->days = trip.days - 1;
  EXPECT_EQ(JsonSerializer::Encode(*back), text);
}

TEST(JsonSerializer, TypeIds) {
  Fish fish;
  EXPECT_EQ(JsonSerializer::Encode(fish), R"({"_type_":"fish","w":0,"n":""})");
  EXPECT_EQ(JsonSerializer::Encode(std::make_shared<Fish>()), JsonSerializer::Encode(fish));
  EXPECT_EQ(JsonSerializer::Encode(std::shared_ptr<Fish>()), "null");
  // Asked for as a Catch, the fish still gives its own fields but no type id.
  EXPECT_EQ(jsonEncode(JsonSerializer::ObjectToHashtable<Catch>(fish)), R"({"w":0,"n":""})");
  EXPECT_FALSE(JsonSerializer::Decode<Catch>(R"({"_type_":"whale"})"));
  // An unknown "_type_" does not end the search: "$type" is tried as well.
  EXPECT_TRUE(
      dynamic_cast<Fish*>(JsonSerializer::Decode<Catch>(R"({"_type_":"whale","$type":"fish"})").get()));
  // The id is known, but a Fish is no Trip, so the result is null.
  EXPECT_FALSE(JsonSerializer::Decode<Trip>(R"({"_type_":"fish"})"));
  EXPECT_FALSE(JsonSerializer::Decode<Catch>("[1]"));
  EXPECT_EQ(JsonSerializer::Encode(std::vector<std::shared_ptr<Catch>>{std::make_shared<Weed>()}),
            R"([{"w":0}])");
  EXPECT_THROW(JsonSerializer::Encode(std::vector<std::shared_ptr<Catch>>{std::make_shared<OldBoot>()}),
               JsonException);

  // A single object counts as a list of one.
  MiniJSONValue one{jsonDecode(R"({"w":1})")}, many{jsonDecode(R"([{"w":1},{"_type_":"fish"}])")};
  EXPECT_EQ(one.GetValues<Catch>().size(), 1u);
  EXPECT_EQ(many.GetValues<Catch>().size(), 2u);
}

TEST(JsonSerializer, ReadsOtherKindsWhereTheyFit) {
  LogCatcher log;
  auto read = [](std::string_view text) { return *JsonSerializer::Decode<Trip>(text); };
  // Halves go to the even neighbour: 2.5 gives 2 and 3.5 gives 4.
  EXPECT_EQ(read(R"({"d":2.5})").days, 2);
  EXPECT_EQ(read(R"({"d":3.5})").days, 4);
  EXPECT_EQ(read(R"({"d":"7"})").days, 7);
  // Text that is no number gives 0, not the member's default of 3.
  EXPECT_EQ(read(R"({"d":"x"})").days, 0);
  EXPECT_EQ(read(R"({"i":null})").id, 0);
  EXPECT_EQ(read(R"({"p":7})").port, "7");
  EXPECT_EQ(read(R"({"we":5})").weather, Weather::Storm);
  EXPECT_EQ(read(R"({"we":"Storm"})").weather, Weather::Storm);
  EXPECT_EQ(read(R"({"fl":"#00FF00"})").flag, (engine::Color{0, 1, 0, 1}));
  EXPECT_EQ(read(R"({"fl":"zz"})").flag, (engine::Color{0, 0, 0, 0}));
  // None of the conversions so far may log anything; only the enum fallbacks below do.
  EXPECT_TRUE(log.lines.empty());
  EXPECT_EQ(read(R"({"we":"Fog"})").weather, Weather::Unknown);
  EXPECT_TRUE(
      log.has("EnumEncoder: Unknown enum received for: JsonTests.Weather (object value: Fog). Defaulting "
              "value to 'Unknown', since enum has this defined."));
  EXPECT_EQ(read(R"({"si":9})").side, Side{0});
  EXPECT_TRUE(log.has("EnumEncoder: Could not parse enum: JsonTests.Side (int value: 9)"));
  // Refused rather than bent to fit: 3e9 exceeds 32 bits, -1 has no unsigned form, 1e19 exceeds 64
  // bits, and the rest are of the wrong kind.
  for (const char* wrong : {R"({"d":null})", R"({"d":3e9})", R"({"c":-1})", R"({"i":1e19})", R"({"ni":1})",
                            R"({"de":{}})", R"({"b":1})"})
    EXPECT_ANY_THROW(read(wrong)) << wrong;
}

struct Twice {
  std::int32_t a = 0, b = 0;
  void fields(Fields& f) { f("k", a), f("k", b); }
};
TEST(JsonSerializer, RefusesAKeyThatStandsTwice) {
  try {
    JsonSerializer::Encode(Twice());
    FAIL();
  } catch (const DuplicateSerializableNameException& e) {
    // The message names both the type and the key, so the clash can be found from the error alone.
    EXPECT_STREQ(e.what(), "Type: JsonTests.Twice contains duplicate keys for: k");
  }
}

}  // namespace JsonTests
