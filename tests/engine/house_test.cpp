#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <regex>

#include "engine/resources/Resources.h"

namespace {

namespace fs = std::filesystem;

// What each pattern finds in the text, by its groups.
std::vector<std::smatch> all(const std::string& text, const std::regex& pattern) {
  return {std::sregex_iterator(text.begin(), text.end(), pattern), {}};
}

// The rooms and the folders of the board in the order of docs/architecture.md: a table with two columns lists rooms, one
// with four the folders of two of them.
std::map<std::string, std::ptrdiff_t> orderOfTheHouse() {
  std::map<std::string, std::ptrdiff_t> order;
  const std::string page = engine::resources::readFile("docs/architecture.md");
  const std::regex row(R"(\n\|([^|\n]*)\|[^|\n]*\|(?:([^|\n]*)\|[^|\n]*\|)?(?=\n))"), name("`(\\w+)`");
  for (const std::smatch& cells : all(page, row)) {
    const std::string first = cells[1], third = cells[2];
    for (const std::smatch& room : all(first, name))
      order.emplace((cells[2].matched ? "board/" : "") + room.str(1), order.size());
    for (const std::smatch& room : all(third, name)) order.emplace("boardview/" + room.str(1), order.size());
  }
  return order;
}

TEST(House, ARoomIncludesOnlyThoseAboveIt) {
  const auto order = orderOfTheHouse();
  const std::regex include("#include \"((\\w+)/(\\w+)[^\"]*)\"");
  int seen = 0;
  for (const auto& entry : fs::recursive_directory_iterator("src")) {
    const std::string file = fs::relative(entry.path(), "src").generic_string();
    const auto parts = all(file, std::regex("^(\\w+)/(\\w+)"));
    if (!entry.is_regular_file() || parts.empty()) continue;  // main.cpp stands below all rooms
    const std::string room = parts[0][1], folder = parts[0][0];
    ASSERT_TRUE(order.contains(room)) << file << ": docs/architecture.md doesn't know this room";
    const std::string text = engine::resources::readFile(entry.path().string());
    for (const std::smatch& line : all(text, include)) {
      const std::string other = line[2], within = other + "/" + line.str(3);
      if (!order.contains(other)) continue;  // a library's
      ++seen;
      EXPECT_LE(order.at(other), order.at(room)) << file << " includes " << line[1];
      if (other == room && order.contains(folder) && order.contains(within))
        EXPECT_LE(order.at(within), order.at(folder)) << file << " includes " << line[1];
    }
  }
  EXPECT_GT(seen, 1000);
}

}  // namespace
