#include "cloud/api/Teams.h"

#include "cloud/api/Requests.h"
#include "cloud/api/Users.h"

namespace QuellarModules::QuellarCloud::Api {

ENDPOINTS_OF_TEAMS(REQUEST)

}  // namespace QuellarModules::QuellarCloud::Api
