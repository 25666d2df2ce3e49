#include <algorithm>
#include <cstring>
#include <random>

#include "board/factory/GameBoardFactory.h"
#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "foundation/json/MiniJSON.h"

using engine::List;
using engine::Table;
using engine::Value;

// Any text as a level document: it is refused with an error of the game, or gives a board that runs.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    auto level = BoardEngine::ReadLevelData({reinterpret_cast<const char*>(data), size});
    if (!level) return 0;
    BoardEngine::WriteLevelData(*level);
    DunmereGameBoard::MovesTracker moves(5);
    auto board = DunmereGameBoard::CollectGoalGameBoardFactory().CreateGameBoard(1, *level, moves);
    board->LoadBoard(level);
    if (board->Cells.Columns() * board->Cells.Rows() > 400) return 0;
    board->Start();
    for (int i = 0; i < 60; ++i) {
      ++engine::environment().frameNumber;
      if (i % 20 == 10) board->Input.HandleInput({{i / 20, 1}, {i / 20 + 1, 1}});
      board->Tick();
    }
  } catch (const engine::Error&) {
  }
  return 0;
}

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  engine::resources::open("assets");
  engine::environment().log = [](auto, auto, auto) {};
  return 0;
}

// --- changes that keep the text a document: a value in it becomes another ----------------------------------

namespace {

Value Decode(std::string_view text) {
  try {
    return jsonDecode(text);
  } catch (const engine::Error&) {
    return {};
  }
}

// Every value of a document, the outermost first.
void Collect(Value& value, std::vector<Value*>& all) {
  all.push_back(&value);
  if (Table* table = value.asTable())
    for (auto& [key, member] : *table) Collect(member, all);
  if (List* list = value.asList())
    for (Value& element : *list) Collect(element, all);
}

}  // namespace

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t most);

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t most, unsigned seed) {
  std::minstd_rand random(seed);
  Value document = Decode({reinterpret_cast<const char*>(data), size});
  if (!document.isTable() || random() % 16 == 0) return LLVMFuzzerMutate(data, size, most);
  std::vector<Value*> all;
  Collect(document, all);
  Value& target = *all[random() % all.size()];
  const Value odd[] = {nullptr, -1, 0, 1, 2, 3, 255, 2147483647, -2147483647, 1e30, 0.5, true, "", "v", Value(Table()), Value(List())};
  if (List* list = target.asList(); list && !list->empty() && random() % 2) {
    std::size_t at = random() % list->size();
    if (random() % 2)
      list->erase(list->begin() + static_cast<std::ptrdiff_t>(at));
    else
      list->push_back(Value((*list)[at]));
  } else if (Table* table = target.asTable(); table && !table->empty() && random() % 2) {
    table->erase((table->begin() + static_cast<std::ptrdiff_t>(random() % table->size()))->first);
  } else if (random() % 3) {
    target = odd[random() % std::size(odd)];
  } else {
    target = Decode(jsonEncode(*all[random() % all.size()]));  // a copy: a value must not hold itself
  }
  std::string text = jsonEncode(document);
  if (text.size() > most) return LLVMFuzzerMutate(data, size, most);
  std::memcpy(data, text.data(), text.size());
  return text.size();
}
