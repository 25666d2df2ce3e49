/*
 * Defines the requests and factory methods of the generic tournament endpoints.
 */
#include "cloud/api/GenericTournaments.h"

#include "cloud/api/Requests.h"
#include "cloud/api/Users.h"

namespace QuellarModules::QuellarCloud::Api {

ENDPOINTS_OF_GENERIC_TOURNAMENTS(REQUEST)

}  // namespace QuellarModules::QuellarCloud::Api
