/*
 * Keeps the names of properties excluded from localization, and separately collects the component
 * fields that carry a SerializeLocalizableProperty attribute.
 */
#include "foundation/spare/Instantiator.h"

#include <algorithm>

TYPE(Instantiator)

void Instantiator::SetDoNotLocalizeProperty(const std::string& propertyName, bool doNotLocalize) {
  // A name is added only when absent, so the list holds no duplicates and one erase is enough to
  // remove it.
  auto found = std::ranges::find(doNotLocalizeProperties_, propertyName);
  if (doNotLocalize && found == doNotLocalizeProperties_.end())
    doNotLocalizeProperties_.push_back(propertyName);
  else if (!doNotLocalize && found != doNotLocalizeProperties_.end())
    doNotLocalizeProperties_.erase(found);
}
bool Instantiator::GetDoNotLocalizeProperty(const std::string& propertyName) const {
  return std::ranges::count(doNotLocalizeProperties_, propertyName) > 0;
}

std::vector<Instantiator::ComponentPropertyInfo> Instantiator::GetSerializedLocalizableProperties(
    const Object& instance) {
  std::vector<ComponentPropertyInfo> found;
  for (Component* component : instance.components()) {
    // Looks up the component's dynamic type, not the Component base; types without an entry are
    // skipped.
    const engine::TypeEntry* type = engine::types::find(typeid(*component));
    if (!type) continue;
    for (const std::any& a : type->attributes)
      if (auto* one = std::any_cast<engine::attributes::OfField>(&a);
          one && one->attribute.type() == typeid(SerializeLocalizableProperty))
        found.push_back({{*type, one->field}, component});
  }
  return found;
}
