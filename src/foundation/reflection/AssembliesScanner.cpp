/*
 * Searches the engine's type registry for the types that meet all conditions of a query, and
 * returns them in the registry's order. Empty lists and a null base class set no condition.
 */
#include "foundation/reflection/AssembliesScanner.h"

#include <algorithm>

namespace QuellarModules::ReflectionUtilities {

bool MatchesMultiFilter(std::string_view module, AssemblyFilter filter) {
  // Apart from All, RuntimeTests takes only the module "tests", and any other filter takes only
  // the rest.
  return filter == AssemblyFilter::All || (module == "tests") == (filter == AssemblyFilter::RuntimeTests);
}

std::vector<const engine::TypeEntry*> GetTypes(const TypeQueryObject& query) {
  std::vector<const engine::TypeEntry*> found;
  for (const engine::TypeEntry* type : engine::types::all()) {
    auto derives = [&](const std::type_info* base) {
      // A type doesn't count as derived from itself, so a query for a base leaves the base out.
      return *base != *type->info && engine::types::isKind(*type->info, *base);
    };
    auto has = [&](const std::type_info* attribute) {
      return std::any_of(type->attributes.begin(), type->attributes.end(),
                         [&](const std::any& a) { return a.type() == *attribute; });
    };
    // Types without a `create` function pass only when the query allows abstract ones.
    if (MatchesMultiFilter(type->module, query.AssemblyFilter) && (type->create || query.CanBeAbstract) &&
        std::all_of(query.HasAttributes.begin(), query.HasAttributes.end(), has) &&
        (!query.InheritsFrom || derives(query.InheritsFrom)) &&
        std::all_of(query.ImplementsInterfaces.begin(), query.ImplementsInterfaces.end(), derives))
      found.push_back(type);
  }
  return found;
}

}  // namespace QuellarModules::ReflectionUtilities
