/*
 * Expands the list of competition endpoints with the REQUEST macro.
 */
#include "cloud/api/Competitions.h"

#include "cloud/api/Requests.h"
#include "cloud/api/Users.h"

namespace QuellarModules::QuellarCloud::Api {

ENDPOINTS_OF_COMPETITIONS(REQUEST)

}  // namespace QuellarModules::QuellarCloud::Api
