#include "cloud/api/Support.h"

#include "cloud/api/Requests.h"
#include "cloud/api/Users.h"

namespace QuellarModules::QuellarCloud::Api {

ENDPOINTS_OF_SUPPORT(REQUEST)

}  // namespace QuellarModules::QuellarCloud::Api
