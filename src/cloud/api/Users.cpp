#include "cloud/api/Users.h"

#include "cloud/api/Requests.h"

namespace QuellarModules::QuellarCloud::Api {

ENDPOINTS_OF_USERS(REQUEST)

}  // namespace QuellarModules::QuellarCloud::Api
