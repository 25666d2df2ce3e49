/*
 * Defines the requests and factory methods of the profile endpoints.
 */
#include "cloud/api/Profiles.h"

#include "cloud/api/Requests.h"
#include "cloud/api/Users.h"

namespace QuellarModules::QuellarCloud::Api {

ENDPOINTS_OF_PROFILES(REQUEST)

}  // namespace QuellarModules::QuellarCloud::Api
