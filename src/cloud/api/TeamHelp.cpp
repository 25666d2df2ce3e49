#include "cloud/api/TeamHelp.h"

#include "cloud/api/Requests.h"
#include "cloud/api/Users.h"

namespace QuellarModules::QuellarCloud::Api {

ENDPOINTS_OF_TEAM_HELP(REQUEST)

}  // namespace QuellarModules::QuellarCloud::Api
