/*
 * Defines the builder of the request factory's system through BUILDER.
 */
#include "cloud/api/RequestFactory.h"

#include "foundation/composition/Producer.h"

namespace QuellarModules::QuellarCloud::GameWebServiceApi {

BUILDER(QuellarLumoApiSystemBuilder)

}  // namespace QuellarModules::QuellarCloud::GameWebServiceApi
