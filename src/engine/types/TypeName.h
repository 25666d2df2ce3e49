#pragma once

#include <string>
#include <string_view>
#include <typeinfo>

namespace engine {

std::string demangle(const char* symbol);
// Full name with its namespaces joined by dots, as log lines and fixed texts print it.
const std::string& typeName(const std::type_info& type);
// The last part of the full name.
std::string_view shortTypeName(const std::type_info& type);

}  // namespace engine
