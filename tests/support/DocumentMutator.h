#pragma once

// For fuzz targets that read JSON documents: changes one value into another, so that the text stays a
// document. Included once by a target.

#include <cstring>
#include <random>
#include <string>
#include <vector>

#include "engine/core/Errors.h"
#include "foundation/json/MiniJSON.h"

// The target's own: a whole document to start from.
std::string startingDocument(unsigned random);

namespace mutator {

using engine::List;
using engine::Table;
using engine::Value;

inline Value decode(std::string_view text) {
  try {
    return jsonDecode(text);
  } catch (const engine::Error&) {
    return {};
  }
}

// Every value of a document, the outermost first.
inline void collect(Value& value, std::vector<Value*>& all) {
  all.push_back(&value);
  if (Table* table = value.asTable())
    for (auto& [key, member] : *table) collect(member, all);
  if (List* list = value.asList())
    for (Value& element : *list) collect(element, all);
}

inline void change(Value& document, std::minstd_rand& random) {
  std::vector<Value*> all;
  collect(document, all);
  Value& target = *all[random() % all.size()];
  const Value odd[] = {nullptr,        -1,           0,    1,   2,    3,  255,
                       2147483647,     -2147483647,  1e30, 0.5, true, "", "v",
                       Value(Table()), Value(List())};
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
    target = decode(jsonEncode(*all[random() % all.size()]));  // a copy: a value must not hold itself
  }
}

}  // namespace mutator

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t most);

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t most,
                                               unsigned seed) {
  std::minstd_rand random(seed);
  std::string text(reinterpret_cast<const char*>(data), size);
  mutator::Value document = mutator::decode(text);
  if (!document.isTable()) document = mutator::decode(startingDocument(seed));
  if (!document.isTable() || random() % 16 == 0) return LLVMFuzzerMutate(data, size, most);
  for (unsigned changes = random() % 3 + 1; changes > 0; --changes) mutator::change(document, random);
  text = jsonEncode(document);
  if (text.size() > most) return LLVMFuzzerMutate(data, size, most);
  std::memcpy(data, text.data(), text.size());
  return text.size();
}
