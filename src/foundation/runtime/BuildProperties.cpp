/*
 * Loads the settings asset "BuildProperties" from the resources and hands it on as an interface
 * pointer in a small struct that doesn't own it.
 */
#include "foundation/runtime/BuildProperties.h"

#include "engine/resources/Resources.h"
#include "foundation/composition/Producer.h"

TYPE(BuildProperties)

namespace QuellarModules::BuildSupport {

struct BuildSupportSystem {
  IBuildProperties* buildProperties;
};

struct BuildSupportSystemBuilder {
  static BuildSupportSystem Build() { return {engine::resources::load<BuildProperties>("BuildProperties")}; }
};
BUILDER(BuildSupportSystemBuilder)

}  // namespace QuellarModules::BuildSupport
