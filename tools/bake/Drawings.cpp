#include "bake/Drawings.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "bake/Output.h"
#include "engine/types/JsonText.h"

namespace bake {
using engine::List;
using engine::Table;
using engine::Value;
namespace {

// The state that the number behind a letter stands for, and its key. Behind all others it is hit points.
const std::map<char, std::pair<const char*, const char*>> states{
    {'n', {"ColorableState", "hp"}},
    {'u', {"HitByColourState", "c"}},
    {'e', {"RbState", "d"}},
    {'r', {"RbState", "d"}},
    {'t', {"RbState", "d"}},
    {'w', {"CrumblingWallState", "i"}},
    {'y', {"DynamicMultiCellState", "i"}},
};

Table stateOf(char letter, int number) {
  const auto found = states.find(letter);
  const auto [state, key] = found == states.end() ? std::pair("HealthState", "hp") : found->second;
  return {{"_type_", state}, {key, number}};
}

List listOf(const Value& board, const char* key, const std::string& where) {
  if (board[key].isNull()) return {};
  if (!board[key].isList()) throw std::runtime_error(fmt::format("{}bd.{}: must be a list", where, key));
  return *board[key].asList();
}

// The cells or pieces of a board. Those that the level writes out come first: so the game finds a mistake in
// one under the number that it has in the file.
class Entries {
 public:
  explicit Entries(List written) : all_(std::move(written)), drawn_(all_.size()) {}

  // Whether one is written out for this sign, or for the cell itself. Each counts once.
  bool take(int x, int y, std::string_view sign = {}) {
    for (std::size_t i = 0; i < drawn_.size(); i++) {
      const std::string id = all_[i]["id"].text();
      if (drawn_[i] || !all_[i].isTable() || all_[i]["x"].number() != x || all_[i]["y"].number() != y ||
          (id.size() > 1 ? "*" : id) != sign)
        continue;
      return drawn_[i] = true;
    }
    return false;
  }
  void add(Table entry) { all_.push_back(std::move(entry)); }

  List all(const std::string& where) {
    for (std::size_t i = 0; i < drawn_.size(); i++)
      if (!drawn_[i])
        throw std::runtime_error(fmt::format("{}{} isn't drawn", where, engine::writeJson(all_[i])));
    return std::move(all_);
  }

 private:
  List all_;
  std::vector<bool> drawn_;
};

// What most levels have in common: their colours drop in at the top of each column, and a coloured piece
// without a colour draws one of them. A level's own records stay.
void addColours(const List& colours, List tops, const Value& sd, const std::string& where) {
  if (colours.empty()) throw std::runtime_error(where + "bd.colours: names no colour");
  List dropIn, drawn;
  for (const Value& colour : colours) {
    const double number = colour.number();
    if (number != 1 && number != 2 && number != 4 && number != 8 && number != 16)
      throw std::runtime_error(
          fmt::format("{}bd.colours: there is no colour {}", where, engine::writeJson(colour)));
    if (std::ranges::count(colours, colour) > 1)
      throw std::runtime_error(fmt::format("{}bd.colours: names {} twice", where, number));
    const List states{Table{{"_type_", "ColorableState"}, {"hp", colour}}};
    dropIn.push_back(Table{{"pid", "n"}, {"wt", 100}, {"sd", states}});
    drawn.push_back(Table{{"wt", 100}, {"sd", states}});
  }
  Table* records = sd.asTable();
  if (!records) throw std::runtime_error(where + "sd: must be a table");
  const Table spawner{{"st", 0}, {"c", std::move(tops)}, {"se", std::move(dropIn)}};
  const Table group{{"t", 0}, {"e", std::move(drawn)}};
  if (!records->has("SpawnC"))
    records->set("SpawnC", Table{{"_type_", "SpawnC"}, {"s", Table{{"s", List{spawner}}}}});
  if (!records->has("CGroupC"))
    records->set("CGroupC", Table{{"_type_", "CGroupC"}, {"g", Table{{"c", List{group}}}}});
}

Table readBoard(const Value& board, const Value& sd, const std::string& where) {
  static const std::regex word(R"(#|\.|(\*|[A-Za-z]\d{0,6})+)"), piece(R"((\*|[A-Za-z])(\d*))");
  checkKeys(board, where + "bd", {"colours", "rows", "cells", "pcs"});
  const List rows = listOf(board, "rows", where);
  Entries cells(listOf(board, "cells", where)), pieces(listOf(board, "pcs", where));
  List tops;
  std::set<int> begun;
  int width = 0, y = static_cast<int>(rows.size());
  for (const Value& row : rows) {
    const std::string place = fmt::format("{}row {}", where, rows.size() - static_cast<std::size_t>(--y));
    std::istringstream words(row.text());
    int x = 0;
    for (std::string drawn; words >> drawn; x++) {
      auto fail = [&](std::string_view what) {
        throw std::runtime_error(fmt::format("{}, column {}: {}", place, x + 1, what));
      };
      if (!std::regex_match(drawn, word)) fail(fmt::format("\"{}\" is no cell", drawn));
      if (drawn == "#") continue;
      if (begun.insert(x).second) tops.push_back(Table{{"x", x}, {"y", y}});
      if (!cells.take(x, y)) cells.add({{"x", x}, {"y", y}});
      for (std::sregex_iterator one(drawn.begin(), drawn.end(), piece), end; one != end; ++one) {
        const std::string sign = (*one)[1], number = (*one)[2];
        if (number.empty() && pieces.take(x, y, sign)) continue;
        if (sign == "*") fail("\"*\" isn't named in pcs");
        if (number.empty() && (sign == "e" || sign == "r" || sign == "t"))
          fail(fmt::format("\"{}\" needs a number: where the next link lies", drawn));
        if (!number.empty() && std::stoi(number) == 0 && !states.contains(sign[0]))
          fail(fmt::format("\"{}\" has no hit points", drawn));
        Table entry{{"x", x}, {"y", y}, {"id", sign}};
        if (!number.empty()) entry.set("sd", List{stateOf(sign[0], std::stoi(number))});
        pieces.add(std::move(entry));
      }
    }
    if (&row == &rows.front()) width = x;
    if (x != width)
      throw std::runtime_error(
          fmt::format("{}: must be as long as row 1: {} cells, not {}", place, width, x));
  }
  List allCells = cells.all(where), allPieces = pieces.all(where);
  if (allCells.empty()) throw std::runtime_error(where + "bd: no cell is drawn");
  if (!board["colours"].isNull()) addColours(listOf(board, "colours", where), std::move(tops), sd, where);
  return {{"width", width},
          {"height", static_cast<int>(rows.size())},
          {"cells", std::move(allCells)},
          {"pcs", std::move(allPieces)}};
}

// Further stages of a level are documents in it, each with a board of its own.
bool readBelow(Value& part, const std::string& file, const std::string& place) {
  bool found = false;
  if (List* list = part.asList())
    for (std::size_t i = 0; i < list->size(); i++)
      found |= readBelow((*list)[i], file, fmt::format("{}[{}]", place, i));
  if (Table* table = part.asTable())
    for (auto& [key, member] : *table) {
      if (key != "bd") {
        found |= readBelow(member, file, place.empty() ? key : place + '.' + key);
      } else if (member["width"].isNull() || !member["rows"].isNull()) {
        member = readBoard(member, part["sd"], file + ": " + (place.empty() ? "" : place + ": "));
        found = true;
      }
    }
  return found;
}

}  // namespace

bool readDrawings(Value& level, const std::string& file) {
  return readBelow(level, file, "");
}

}  // namespace bake
