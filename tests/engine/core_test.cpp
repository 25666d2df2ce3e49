/*
 * Checks the engine's basic parts without starting an app: events whose handlers interfere with
 * the raise, curves, rotations and matrices, tables and the register of types. Each test builds
 * its own values, and only the types declared further down, with their ENUM and TYPE lines, are
 * registered for the whole program.
 */
#include <gtest/gtest.h>

#include <thread>

#include "engine/core/Event.h"
#include "engine/math/Curve.h"
#include "engine/math/Math.h"
#include "engine/types/Types.h"

namespace {

using namespace engine;

// The first raise gives a and c. In the second a, c and the d added earlier run, while the d added
// during it waits again.
TEST(Event, HandlersMayChangeTheListWhileItIsRaised) {
  Event<int> event;
  std::string seen;
  // Declared ahead of the first handler, which captures it by reference before it is assigned.
  EventToken second;
  event.add([&](int) {
    seen += 'a';
    event.add([&](int) { seen += 'd'; });  // waits for the next raise
    second.remove();                       // skipped in this one
  });
  second = event.add([&](int) { seen += 'b'; });
  event.add([&](int) { seen += 'c'; });
  event(1);
  EXPECT_EQ(seen, "ac");
  event(1);
  EXPECT_EQ(seen, "acacd");
  second.remove();
  Event<int> copy = event;
  copy(1);
  EXPECT_EQ(seen, "acacd") << "a copy has no handlers";
}

TEST(Event, SurvivesItsOwnEndInsideARaiseAndSkipsTheRestAfterAnException) {
  auto event = std::make_unique<Event<>>();
  int calls = 0;
  event->add([&] {
    // The handler goes on after its event is gone and still uses what it captured, so the raise
    // has to keep it alive until it returns.
    event.reset();
    ++calls;
  });
  event->add([&] { ++calls; });
  (*event)();
  EXPECT_EQ(calls, 1);
  Event<> failing;
  failing.add([] { throw 1; });
  failing.add([&] { ++calls; });
  EXPECT_THROW(failing(), int);
  EXPECT_EQ(calls, 1);
}

TEST(Curve, ReadsItsTextAndInterpolates) {
  Curve c("0=0/6 .18=1");
  // Without a mode the ends hold: before the first key and after the last the value stays.
  EXPECT_FLOAT_EQ(c.evaluate(-1), 0);
  EXPECT_FLOAT_EQ(c.evaluate(1), 1);
  EXPECT_GT(c.evaluate(.09f), .5f);
  EXPECT_EQ(Curve(c.text()), c);
  Curve wave("0=0 1=1 pingpong"), saw("0=0 1=1 loop");
  // Pingpong runs back from 1, so 1.5 reads as 0.5; loop starts over, so 2.25 reads as 0.25.
  EXPECT_NEAR(wave.evaluate(1.5f), .5f, 1e-6);
  EXPECT_NEAR(saw.evaluate(2.25f), saw.evaluate(.25f), 1e-6);
  EXPECT_THROW(Curve("0=x"), std::exception);
  EXPECT_THROW(Curve("1=0 0=1"), std::exception);
}

TEST(Math, RotationsRoundTripAndTurnTheRightWay) {
  EXPECT_EQ(Quat::euler({0, 0, 90}) * Vec3(1, 0, 0), Vec3(0, 1, 0));
  EXPECT_EQ(Quat::euler({90, 0, 0}) * Vec3(0, 1, 0), Vec3(0, 0, 1));
  Vec3 angles = Quat::euler({20, 40, 60}).toEuler();
  EXPECT_NEAR(angles.x, 20, 1e-3);
  EXPECT_NEAR(angles.y, 40, 1e-3);
  EXPECT_NEAR(angles.z, 60, 1e-3);
  EXPECT_EQ(Quat::look({1, 0, 0}) * Vec3(0, 0, 1), Vec3(1, 0, 0));
  // Direction and up are parallel here, which leaves the roll open; the result must still point
  // the right way.
  EXPECT_EQ(Quat::look({0, 1, 0}, {0, 1, 0}) * Vec3(0, 0, 1), Vec3(0, 1, 0));
  Mat4 flat = Mat4::place({1, 2, 3}, Quat::euler({0, 0, 30}), {2, 0, 1});
  EXPECT_TRUE(std::isfinite(flat.inverse().point({5, 5, 5}).x)) << "a zero scale has an inverse of zero";
  Mat4 m = Mat4::place({1, 2, 3}, Quat::euler({10, 20, 30}), {2, 3, 4});
  EXPECT_NEAR(distance(m.inverse().point(m.point({1, 1, 1})), Vec3(1, 1, 1)), 0, 1e-5);
}

TEST(Table, ManyThreadsMayReadOne) {
  Table table;
  for (int i = 0; i < 200; ++i) table.set("key" + std::to_string(i), i);
  for (int round = 0; round < 50; ++round) {
    // A new copy for each round, so that the three threads begin together on a table none of them
    // has read.
    const Table copy = table;
    std::vector<std::thread> readers;
    for (int t = 0; t < 3; ++t)
      readers.emplace_back([&] {
        for (int i = 0; i < 200; i += 7) EXPECT_EQ(copy.find("key" + std::to_string(i))->number(), i);
      });
    for (auto& r : readers) r.join();
  }
  for (int i = 0; i < 200; i += 2) EXPECT_TRUE(table.erase("key" + std::to_string(i)));
  EXPECT_FALSE(table.has("key42"));
  table.set("key42", 42);
  table.set("key43", 0);
  // 100 odd keys are left, key42 comes back, and key43 is replaced rather than added: 101.
  EXPECT_EQ(table.size(), 101u);
  EXPECT_EQ(table.find("key43")->number(), 0);
}

enum class Mode { Single, Layered = 5 };
// Layered is the second name but has the value 5, so a register that counted positions would give
// 1.
ENUM(Mode, Single, Layered)
struct Thing {
  virtual ~Thing() = default;
  virtual void fields(Fields& f) { f("mode", mode); }
  Mode mode = Mode::Single;
};
struct Other {
  virtual ~Other() = default;
  int x = 7;
};
// Thing is the second base and doesn't lie at the start of the object. Creating by Thing has to
// adjust the pointer, or writing mode would hit the wrong bytes.
struct Derived : Other, Thing {};
TYPE(Derived, JsonId{"D"})

TEST(Types, AreFoundByNameBaseAndAttribute) {
  const TypeEntry* entry = types::find("Derived");
  ASSERT_TRUE(entry);
  EXPECT_EQ(entry->attribute<JsonId>()->id, "D");
  ASSERT_EQ(types::derivedFrom<Thing>().size(), 1u);
  std::shared_ptr<Thing> made = types::create<Thing>(*entry);
  made->mode = Mode::Layered;
  EXPECT_EQ(dynamic_cast<Derived&>(*made).x, 7);
  EXPECT_EQ(*valueType<Mode>().names()->find("Layered"), 5);
}

}  // namespace
