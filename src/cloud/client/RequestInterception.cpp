/*
 * Holds a request back for device registration when the gate refuses its endpoint, then passes it
 * unchanged to the inner runner, whose events are raised again here.
 */
#include "cloud/client/RequestInterception.h"

#include "cloud/client/RequestBuilder.h"
#include "foundation/fibers/Fiber.h"

namespace QuellarModules::QuellarCloud::RequestManagement::RequestInterception {

bool DeviceRegistrationRequestGate::CanBeProcessed(const std::string& endpoint) const {
  // A path such as /devices/abc/create-or-update passes without an installation id; other
  // endpoints need one.
  return EndpointWildcardMatcher::IsMatch(endpoint, "/devices/*/create-or-update") || installId_.IsSet();
}

CloudRequestRunnerInterceptor::CloudRequestRunnerInterceptor(ICloudRequestRunner& runner,
                                                             const IDeviceRegistrationRequestGate& gate)
    : cloudRequestRunner_(runner), requestGate_(gate) {
  // The handlers capture this, so the interceptor must stay in place while the runner can raise
  // events.
  runner.OnHeadersReceived.add([this](const ResponseInfo& info) { OnHeadersReceived(info); });
  runner.OnRequestStarted.add([this](const RequestInfo& info) { OnRequestStarted(info); });
}

Step CloudRequestRunnerInterceptor::ExecuteRequest(
    std::string endpoint, engine::Value parameters, RequestPriority priority, AuthenticationMode mode,
    std::function<std::shared_ptr<ICloudResponse>()> emptyResponse, ResponseHolder result) {
  // Without a registrator, requests go straight through. The gate is not asked again after
  // Register: the request goes out next.
  if (deviceRegistrator_ && !requestGate_.CanBeProcessed(endpoint)) co_yield deviceRegistrator_->Register();
  co_yield cloudRequestRunner_.ExecuteRequest(endpoint, parameters, priority, mode, emptyResponse, result);
}

}  // namespace QuellarModules::QuellarCloud::RequestManagement::RequestInterception
