#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <regex>
#include <sstream>

#include "engine/resources/Resources.h"

namespace {

namespace fs = std::filesystem;

// What each pattern finds in the text, by its groups.
std::vector<std::smatch> all(const std::string& text, const std::regex& pattern) {
  return {std::sregex_iterator(text.begin(), text.end(), pattern), {}};
}

// The rooms and the folders of the board in the order of docs/architecture.md: a table with two columns lists
// rooms, one with four the folders of two of them.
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
  // "board/rules" of "board/rules/Gravity.h", and "board" of both.
  auto folder = [](const std::string& file) { return file.substr(0, file.find('/', file.find('/') + 1)); };
  auto room = [](const std::string& file) { return file.substr(0, file.find('/')); };
  int seen = 0;
  for (const auto& entry : fs::recursive_directory_iterator("src")) {
    const std::string file = fs::relative(entry.path(), "src").generic_string();
    if (!entry.is_regular_file() || file.find('/') == file.npos) continue;  // main.cpp stands below all rooms
    ASSERT_TRUE(order.contains(room(file))) << file << ": docs/architecture.md doesn't know this room";
    if (room(file).starts_with("board"))
      ASSERT_TRUE(order.contains(folder(file))) << file << ": docs/architecture.md doesn't know this folder";
    std::istringstream text(engine::resources::readFile(entry.path().string()));
    for (std::string line; std::getline(text, line);) {
      if (!line.starts_with("#include ")) continue;
      const std::string other = line.substr(10, line.find_first_of("\">", 10) - 10);
      if (!order.contains(room(other))) continue;  // a library's
      ++seen;
      EXPECT_LE(order.at(room(other)), order.at(room(file))) << file << " includes " << other;
      if (room(other) == room(file) && order.contains(folder(file)) && order.contains(folder(other)))
        EXPECT_LE(order.at(folder(other)), order.at(folder(file))) << file << " includes " << other;
    }
  }
  EXPECT_GT(seen, 1000);
}

}  // namespace
