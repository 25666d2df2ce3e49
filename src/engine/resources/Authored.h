#pragma once

#include <memory>
#include <string>

#include "engine/types/Types.h"

// Reads what designers write: records, settings assets and object trees. Faults are logged with the file's
// name and the place in it; what can be read is read.
namespace engine {
class Object;
}

namespace engine::authored {

// Fills a record from a table: absent keys keep the constructed values, an unknown one is a warning.
// `ignored` are keys that belong to whoever calls.
void read(void* record, void (*fields)(void*, Fields&), const Value& from, const std::string& file,
          std::initializer_list<std::string_view> ignored = {});
template <class T>
void read(T& record, const Value& from, const std::string& file,
          std::initializer_list<std::string_view> ignored = {}) {
  read(&record, [](void* r, Fields& f) { static_cast<T*>(r)->fields(f); }, from, file, ignored);
}

// One value alone, such as an animation sets it; references into a tree are not possible.
void write(void* value, const ValueType& type, const Value& from, const std::string& where);

// A template from its tree.
Object* readTemplate(const Value& tree, const std::string& file);
// Several, which may refer to each other.
std::vector<Object*> readScene(const List& trees, const std::string& file);

}  // namespace engine::authored
