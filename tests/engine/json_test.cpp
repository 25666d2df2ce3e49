/*
 * Feeds texts to readJson and checks the values it returns and, for faulty input, the exact
 * message with file, line and column, both counted from 1.
 */
#include <gtest/gtest.h>

#include "engine/core/Errors.h"
#include "engine/types/JsonText.h"

namespace {

using engine::readJson;

TEST(JsonText, ReadsEveryKindOfValue) {
  engine::Value v = readJson(
      R"({"a": [1, -2.5e2, true, null, "\u00e9\ud83d\udc1f\n"], "b": {"c": 9007199254740993}})", "f");
  const engine::List& a = *v["a"].asList();
  EXPECT_EQ(a[1].number(), -250);
  EXPECT_EQ(a[4].text(), "é🐟\n");
  EXPECT_EQ(*v["b"]["c"].asInteger(), 9007199254740993);
}

TEST(JsonText, NamesFileAndPlaceOfTheFirstFault) {
  const std::pair<std::string, const char*> cases[] = {
      {"", "f:1:1: the text ends too early"},
      {"{\"a\":\n 1,}", "f:2:4: expected a key"},
      {"[1 2]", "f:1:4: expected ']'"},
      {"\"abc", "f:1:5: a text without an end"},
      {"{\"a\":1,\"a\":2}", "f:1:11: the key \"a\" stands twice"},
      {"1 x", "f:1:3: text after the end of the value"},
      {"[nul]", "f:1:2: not a value"},
      {std::string(1000, '['), "f:1:258: nested too deeply"},
  };
  for (const auto& [text, message] : cases) {
    try {
      readJson(text, "f");
      ADD_FAILURE() << text;
    } catch (const engine::InputOutputError& e) {
      EXPECT_STREQ(e.what(), message);
    }
  }
}

}  // namespace
