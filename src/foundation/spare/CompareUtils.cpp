/*
 * Compares two engine values by content, calling itself for the items of lists and the members of
 * tables. Null, text, list and table are dealt with in that order, so the plain == at the end only
 * sees values of other kinds.
 */
#include "foundation/spare/CompareUtils.h"

#include <algorithm>

#include "engine/core/Errors.h"

namespace CompareUtils {

static bool sameText(const std::string& a, const std::string& b) {
  // The bytes go in as unsigned because tolower is undefined for negative values.
  return std::ranges::equal(a, b, [](unsigned char x, unsigned char y) { return tolower(x) == tolower(y); });
}

bool AreObjectsEqual(const engine::Value& a, const engine::Value& b) {
  if (a.isNull() || b.isNull()) return false;
  if (a.isText()) return b.isText() && sameText(*a.asText(), *b.asText());
  if (const engine::List* first = a.asList()) {
    const engine::List* second = b.asList();
    if (!second) return false;
    for (std::size_t i = 0; i < first->size(); ++i) {
      if (i == second->size()) throw engine::IndexError("The second list is shorter");
      if (!AreObjectsEqual((*first)[i], (*second)[i])) return false;
    }
    return true;
  }
  // Members are paired by key, so their order does not matter.
  if (const engine::Table* members = a.asTable())
    return b.isTable() && std::ranges::all_of(*members, [&](const auto& member) {
             return AreObjectsEqual(member.second, b[member.first]);
           });
  return a == b;
}

}  // namespace CompareUtils
