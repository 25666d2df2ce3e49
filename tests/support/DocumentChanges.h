/*
 * Parses a text, picks one of its values by chance and removes, doubles or replaces something
 * there. The same generator state gives the same change.
 */
#pragma once

// Damages JSON documents in one place, so that the text stays a document.

#include <random>
#include <string>
#include <vector>

#include "engine/core/Errors.h"
#include "foundation/json/MiniJSON.h"

namespace mutator {

using engine::List;
using engine::Table;
using engine::Value;

// Text that is not JSON gives a null value instead of an error.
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
  // The document itself is in the list, so there is at least one value, and the whole document may
  // be the one replaced.
  Value& target = *all[random() % all.size()];
  const Value odd[] = {nullptr,        -1,           0,    1,   2,    3,  255,
                       2147483647,     -2147483647,  1e30, 0.5, true, "", "v",
                       Value(Table()), Value(List())};
  // A filled list or table is changed inside half the time. Otherwise the value is replaced, two
  // times in three by an odd one.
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
