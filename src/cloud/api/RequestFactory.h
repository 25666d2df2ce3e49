#pragma once

#include <memory>

#include "cloud/api/Endpoints.h"
#include "cloud/client/CloudRequest.h"

namespace QuellarModules::QuellarCloud::Api {

using RequestManagement::ICloudRequest;
using RequestManagement::ICloudRequestRunner;
using RequestManagement::RequestPriority;

#define ENDPOINT(Name, Path, Mode, Parameters, Result) \
  struct Parameters;                                   \
  struct Result;
ENDPOINTS(ENDPOINT)
#undef ENDPOINT

// Makes a request for each endpoint: CreateGetProfileRequest({}, RequestPriority::Default) and so on. A
// request belongs to its caller, is run once from a fiber, and then has its typed answer. The records stand
// in the headers beside this one.
class IRequestFactory {
 public:
  virtual ~IRequestFactory() = default;
#define ENDPOINT(Name, Path, Mode, Parameters, Result)                                         \
  virtual std::shared_ptr<ICloudRequest<Result>> Create##Name##Request(Parameters requestBody, \
                                                                       RequestPriority requestPriority) = 0;
  ENDPOINTS(ENDPOINT)
#undef ENDPOINT
};

class RequestFactory final : public IRequestFactory {
 public:
  explicit RequestFactory(ICloudRequestRunner& runner) : cloudRequestRunner_(runner) {}
#define ENDPOINT(Name, Path, Mode, Parameters, Result)                                 \
  std::shared_ptr<ICloudRequest<Result>> Create##Name##Request(Parameters requestBody, \
                                                               RequestPriority requestPriority) override;
  ENDPOINTS(ENDPOINT)
#undef ENDPOINT

 private:
  ICloudRequestRunner& cloudRequestRunner_;
};

}  // namespace QuellarModules::QuellarCloud::Api

namespace QuellarModules::QuellarCloud::GameWebServiceApi {

struct QuellarLumoApiSystem {
  std::unique_ptr<Api::IRequestFactory> requestFactory;
};

struct QuellarLumoApiSystemBuilder {
  static QuellarLumoApiSystem Build(RequestManagement::ICloudRequestRunner* runner) {
    return {std::make_unique<Api::RequestFactory>(*runner)};
  }
};

}  // namespace QuellarModules::QuellarCloud::GameWebServiceApi
