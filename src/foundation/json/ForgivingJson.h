#pragma once

#include "foundation/json/JsonSerializer.h"

// Reads documents that people write: a member that can't be read keeps its default. Each fault is told with
// its place, such as "sd.b.m: null is no int"; so are keys that no record knows.
namespace QuellarModules::JSON::JsonSerializer {

void DecodeForgiving(void* value, const engine::ValueType& type, const Value& from,
                     std::vector<std::string>& faults);

template <class T>
std::shared_ptr<T> HashtableToObject(const Value& from, std::vector<std::string>& faults) {
  std::shared_ptr<T> object;
  if (from.isTable()) DecodeForgiving(&object, engine::valueType<std::shared_ptr<T>>(), from, faults);
  return object;
}

}  // namespace QuellarModules::JSON::JsonSerializer
