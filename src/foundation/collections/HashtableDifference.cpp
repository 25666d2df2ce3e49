/*
 * Walks two tables side by side and tells a callback the dotted path of each value that is new,
 * changed or gone. Nested tables are entered only when both sides have one. EnumerateDifferences
 * does the walking; the other functions on tables are callbacks around it, and a Break ends the
 * walk at all depths.
 */
#include "foundation/collections/HashtableDifference.h"

#include <algorithm>

#include "foundation/json/MiniJSON.h"

namespace HashtableDifference {

using engine::List;
using engine::Table;
using engine::Value;

namespace {

// Differing kinds can yield the same text: the boolean true and the text "True" compare as equal.
std::string textOf(const Value& value) {
  if (value.isBool()) return value.truth() ? "True" : "False";
  return value.isText() ? value.text() : jsonEncode(value);
}

bool isChanged(const Value& before, const Value& after) {
  return after.isList() ? !IsArrayListsEqual(before.asList(), after.asList()) : !IsValuesEqual(after, before);
}

}  // namespace

bool IsValuesEqual(const Value& a, const Value& b) {
  if (a.isNull() || b.isNull()) return a.isNull() && b.isNull();
  return a.isTable() == b.isTable() && a.isList() == b.isList() && textOf(a) == textOf(b);
}

bool IsArrayListsEqual(const List* a, const List* b) {
  if (!a || !b) return a == b;
  // Order and length count. Inner tables and lists are compared by address, so a separately made
  // copy with the same content is a change.
  return std::equal(a->begin(), a->end(), b->begin(), b->end(), [](const Value& x, const Value& y) {
    return x.isTable() || x.isList() ? x.asTable() == y.asTable() && x.asList() == y.asList() : x == y;
  });
}

bool EnumerateDifferences(const Table& currentTable, const Table& newTable, const std::string& rootPath,
                          const Callback& callback) {
  auto tell = [&](const std::string& path, bool isDeleted, const Value& value) {
    return callback(path, isDeleted, value) == CallbackResult::Continue;
  };
  for (const auto& [key, value] : newTable) {
    const Value* before = currentTable.find(key);
    std::string path = rootPath + key;
    bool goesOn = true;
    // With key "a" the inner walk gets the root "a.", so its key "b" is told as "a.b".
    if (before && before->isTable() && value.isTable())
      goesOn = EnumerateDifferences(*before->asTable(), *value.asTable(), path + ".", callback);
    else if (!before || isChanged(*before, value))
      goesOn = tell(path, false, value);
    if (!goesOn) return false;
  }
  // Removed keys come after all new and changed ones, with true in place of a value.
  for (const auto& entry : currentTable)
    if (!newTable.has(entry.first) && !tell(rootPath + entry.first, true, true)) return false;
  return true;
}

bool AnyDifference(const Table& currentTable, const Table& newTable) {
  return !EnumerateDifferences(currentTable, newTable, "", [](auto&&...) { return CallbackResult::Break; });
}

void CollectDiffPaths(const Table& currentTable, const Table& newTable, const std::string& rootPath,
                      Table& pathsToChange, Table& pathsToRemove) {
  EnumerateDifferences(currentTable, newTable, rootPath,
                       [&](const std::string& path, bool isDeleted, const Value& value) {
                         (isDeleted ? pathsToRemove : pathsToChange).set(path, value);
                         return CallbackResult::Continue;
                       });
}

}  // namespace HashtableDifference
