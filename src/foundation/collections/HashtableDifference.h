#pragma once

#include <functional>
#include <string>

#include "engine/types/Value.h"

// Compares two documents: which dotted paths have a new value, and which are gone. A changed list counts as a
// whole.
namespace HashtableDifference {

enum class CallbackResult : std::int32_t { Continue = 0, Break = 1 };
using Callback =
    std::function<CallbackResult(const std::string& path, bool isDeleted, const engine::Value& value)>;

// False when the callback broke it off.
bool EnumerateDifferences(const engine::Table& currentTable, const engine::Table& newTable,
                          const std::string& rootPath, const Callback& callback);
bool AnyDifference(const engine::Table& currentTable, const engine::Table& newTable);
void CollectDiffPaths(const engine::Table& currentTable, const engine::Table& newTable,
                      const std::string& rootPath, engine::Table& pathsToChange,
                      engine::Table& pathsToRemove);

bool IsValuesEqual(const engine::Value& a, const engine::Value& b);  // compares what they are as text
// Tables and lists in a list are equal only to themselves.
bool IsArrayListsEqual(const engine::List* a, const engine::List* b);

}  // namespace HashtableDifference
