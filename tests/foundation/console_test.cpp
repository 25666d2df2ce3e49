/*
 * Runs console lines against a sample command and checks the results, completions and error texts,
 * then does the same for type and method lookup by name. The macros CONSOLE_COMMAND and TYPE make
 * the samples known to the console and the reflection queries, and failureOf turns a line into its
 * output or its error text.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/types/Types.h"
#include "foundation/console/Console.h"
#include "foundation/reflection/AssembliesScanner.h"

namespace console_test {

using namespace QuellarModules::RuntimeConsole;
using testing::ElementsAre;

std::string given;
std::int32_t give(std::string item, std::int32_t amount, float share, bool now) {
  given = item;
  // The product is cut to a whole number before the flag adds one: 10 * 0.5 gives 5, plus true
  // gives 6.
  return static_cast<std::int32_t>(amount * share) + now;
}
std::vector<std::string> items() {
  return {"gold", "gems", "shells"};
}
CONSOLE_COMMAND("Test.Give", "Gives things", give, items)

std::string failureOf(std::string_view line) {
  try {
    return Console().Execute(line);
  } catch (const engine::Error& e) {
    return e.what();
  }
}

TEST(Console, RunsCommandsWithTypedArguments) {
  EXPECT_EQ(Console().Execute("Test.Give \"red 'gold'\"  10 0.5 true"), "6");
  EXPECT_EQ(given, "red 'gold'");
  // Quotes can make an empty argument, and the carriage return at the end is not part of "off".
  EXPECT_EQ(Console().Execute("Test.Give '' -10 1 off\r"), "-10");
  EXPECT_EQ(given, "");
  EXPECT_EQ(Console().Execute("  "), "");
  const char* usage = "Usage: Test.Give <text> <whole number> <number> <true or false>";
  // A wrong number of arguments gives the usage text. Otherwise the unreadable one is named:
  // 99999999999 does not fit 32 bits, and nan is refused although a float can hold it.
  struct {
    const char *line, *text;
  } cases[] = {
      {"Test.Take 1", "There is no command \"Test.Take\"; try help"},
      {"Test.Give gold 1 1", usage},
      {"Test.Give gold 1 1 1 1", usage},
      {"Test.Give gold 1.5 1 1", "\"1.5\" is no whole number"},
      {"Test.Give gold 99999999999 1 1", "\"99999999999\" is no whole number"},
      {"Test.Give gold 1 nan 1", "\"nan\" is no number"},
      {"Test.Give gold 1 1 maybe", "\"maybe\" is neither true nor false"},
  };
  for (auto& c : cases) EXPECT_EQ(failureOf(c.line), c.text) << c.line;
}

TEST(Console, CompletesCommandsAndArguments) {
  EXPECT_THAT(Console().Complete("Test.G"), ElementsAre("Test.Give"));
  EXPECT_THAT(Console().Complete("Test.Give g"), ElementsAre("gold", "gems"));
  // A trailing space starts a new argument, so the items are offered; the second argument has no
  // list and gets none.
  EXPECT_THAT(Console().Complete("Test.Give "), ElementsAre("gold", "gems", "shells"));
  EXPECT_THAT(Console().Complete("Test.Give gold "), ElementsAre());
  EXPECT_NE(Console().Execute("help").find("Test.Give <text>"), std::string::npos);
}

struct Called {
  static inline int calls = 0;
  void Call() { ++calls; }
  void CallWith(const std::string&) {}
};
struct Abstract {
  virtual ~Abstract() = default;
  virtual void f() = 0;
};
struct Marker {};
struct First : Abstract {
  void f() override {}
};
struct Second : First {};
// Twice stands for two methods on purpose, so that a lookup by this name is ambiguous.
TYPE(Called, method("Call", &Called::Call), method("CallWith", &Called::CallWith),
     method("Twice", &Called::Call), method("Twice", &Called::CallWith))
TYPE(First)
TYPE(Second, Marker())

TEST(Reflection, RunsMethodsByName) {
  EXPECT_EQ(failureOf("Reflection.ExecuteMethod console_test Called Call"), "");
  EXPECT_EQ(failureOf("Reflection.ExecuteMethod null Called Call"), "");
  EXPECT_EQ(Called::calls, 2);
  // null as the first argument sets no filter, whereas an empty one finds no type.
  struct {
    const char *arguments, *text;
  } cases[] = {
      {"'' Called Call", "Found no matching types"},
      {"null Called Missing", "Found no matching method"},
      {"null Called Twice", "Found ore than one matching method"},
      {"null Called CallWith", "Method takes parameters, this is not supported"},
  };
  for (auto& c : cases) EXPECT_EQ(failureOf(std::string("Reflection.ExecuteMethod ") + c.arguments), c.text);
}

TEST(Reflection, FindsTypesByWhatTheyAre) {
  using namespace QuellarModules::ReflectionUtilities;
  auto names = [](const TypeQueryObject& query) {
    std::vector<std::string> found;
    for (const engine::TypeEntry* type : GetTypes(query)) found.push_back(type->name());
    return found;
  };
  EXPECT_THAT(names({.InheritsFrom = &typeid(Abstract)}),
              ElementsAre("console_test.First", "console_test.Second"));
  // A type does not count as inheriting from itself, so First is left out.
  EXPECT_THAT(names({.InheritsFrom = &typeid(First)}), ElementsAre("console_test.Second"));
  EXPECT_THAT(names({.HasAttributes = {&typeid(Marker)}}), ElementsAre("console_test.Second"));
  EXPECT_TRUE(QuellarModules::RuntimeTools::GetTypesDerivedFrom<Abstract>().empty())
      << "types of tests stay out";
}

}  // namespace console_test
