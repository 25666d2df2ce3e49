/*
 * Fills the pointer members that an object lists for itself, asking a resolve function given by
 * the caller for each one by its static type.
 */
#include "ui/screens/PropertyInjector.h"

#include <fmt/format.h>

#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"

void* MemberInjector::Resolved(const std::type_info& type) const {
  try {
    return resolve_(type);
  } catch (const std::exception&) {
    // The caught message is dropped for one that names both the wanted type and the class that
    // wants it; exceptions not derived from std::exception pass through unchanged.
    throw engine::Error(fmt::format("Can't inject '{}' field into '{}'. Consider Resolving it at boot.",
                                    engine::shortTypeName(type), engine::shortTypeName(owner_)));
  }
}

void PropertyInjector::Inject(IControllerInjected* obj, const std::type_info& type,
                              const MemberInjector::Resolve& resolveMethod) {
  // The dynamic_cast in InjectPropertiesForObject gives null for an object that asks for no
  // injection, so such objects are left as they are.
  if (!obj) return;
  MemberInjector inject(type, resolveMethod);
  obj->InjectMembers(inject);
}
