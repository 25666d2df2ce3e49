#pragma once

#include <cstdint>
#include <typeinfo>
#include <vector>

#include "engine/types/Types.h"

// Questions to the table of the program's types: every type with a TYPE line.
namespace QuellarModules::ReflectionUtilities {

enum class AssemblyFilter : std::int32_t { Runtime = 0, RuntimeTests = 3, All = 6 };

// A type must meet all of these; it is never an answer to its own name.
struct TypeQueryObject {
  ReflectionUtilities::AssemblyFilter AssemblyFilter = ReflectionUtilities::AssemblyFilter::All;
  std::vector<const std::type_info*> HasAttributes;  // exactly these classes
  const std::type_info* InheritsFrom = nullptr;
  std::vector<const std::type_info*> ImplementsInterfaces;
  bool CanBeAbstract = false;  // and others that can't be made without arguments
};

bool MatchesMultiFilter(std::string_view module, AssemblyFilter filter);
std::vector<const engine::TypeEntry*> GetTypes(const TypeQueryObject& query);

}  // namespace QuellarModules::ReflectionUtilities

namespace QuellarModules::RuntimeTools {

// Every class of the game, without those of its tests, that is a kind of T.
template <class T>
std::vector<const engine::TypeEntry*> GetTypesDerivedFrom() {
  return ReflectionUtilities::GetTypes({ReflectionUtilities::AssemblyFilter::Runtime, {}, &typeid(T), {}});
}

}  // namespace QuellarModules::RuntimeTools
