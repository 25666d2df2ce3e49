/*
 * Turns type symbols into readable dotted names and keeps each full name for the life of the
 * program.
 */
#include "engine/types/TypeName.h"

#include <cxxabi.h>

#include <cstdlib>
#include <map>
#include <mutex>
#include <typeindex>

namespace engine {

std::string demangle(const char* symbol) {
  int status = 0;
  char* text = abi::__cxa_demangle(symbol, nullptr, nullptr, &status);
  // Null when the symbol can't be demangled; it then stands for itself.
  std::string result = text ? text : symbol;
  std::free(text);
  return result;
}

const std::string& typeName(const std::type_info& type) {
  static std::mutex guard;
  static std::map<std::type_index, std::string> names;
  std::lock_guard lock(guard);
  // Map nodes never move, so the returned reference outlives the lock.
  std::string& name = names[type];
  if (name.empty()) {
    std::string full = demangle(type.name());
    for (std::size_t i = 0; i < full.size(); ++i) {
      if (full.compare(i, 2, "::") == 0) {
        name += '.';
        ++i;
      } else
        name += full[i];
    }
  }
  return name;
}

std::string_view shortTypeName(const std::type_info& type) {
  std::string_view name = typeName(type);
  // Dots inside template arguments don't count: "a.B<c.D>" gives "B<c.D>".
  std::size_t end = name.find('<');
  std::size_t dot = name.rfind('.', end);
  return dot == std::string_view::npos ? name : name.substr(dot + 1);
}

}  // namespace engine
