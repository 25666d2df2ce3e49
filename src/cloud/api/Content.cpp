/*
 * Defines the requests and factory methods of the content endpoints.
 */
#include "cloud/api/Content.h"

#include "cloud/api/Requests.h"

namespace QuellarModules::QuellarCloud::Api {

ENDPOINTS_OF_CONTENT(REQUEST)

}  // namespace QuellarModules::QuellarCloud::Api
