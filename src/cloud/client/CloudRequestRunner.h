/*
 * Declares the runner and the command that stores an installation id. The runner holds no state of
 * a single request: what belongs to one call lives in the parameters and locals of its steps, and
 * the members are references to services shared by all calls. The order of requests therefore
 * rests with the queue.
 */
#pragma once

#include <memory>

#include "cloud/client/RequestBuilder.h"
#include "cloud/client/RequestQueue.h"
#include "cloud/client/ResponseHandling.h"

namespace QuellarModules::QuellarCloud::RequestManagement {

// Takes a request through queue, signature, network and answer, and repeats it once when the service has
// moved on to another nonce.
class CloudRequestRunner final : public ICloudRequestRunner {
 public:
  // Keeps references only, so all eight objects must outlive the runner and any step still in
  // progress.
  CloudRequestRunner(const CloudRequestConfiguration& configuration, IRequestBuilder& requestBuilder,
                     IRequestQueue& requestQueue, ICloudRequestResultHandler& resultHandler,
                     IResponseFiller& responseFiller, const IAuthenticationProviderRepository& repository,
                     ICloudRequestProcessor& processor, IInstallId& installId)
      : configuration_(configuration),
        requestBuilder_(requestBuilder),
        requestQueue_(requestQueue),
        resultHandler_(resultHandler),
        responseFiller_(responseFiller),
        repository_(repository),
        processor_(processor),
        installId_(installId) {}

  Step ExecuteRequest(std::string endpoint, engine::Value parameters, RequestPriority priority,
                      AuthenticationMode mode, std::function<std::shared_ptr<ICloudResponse>()> emptyResponse,
                      ResponseHolder result) override;

 private:
  // One round trip, from building the body to handling the answer. It expects the caller to hold a
  // turn in the queue, and overwrites `result` each time.
  Step Attempt(std::string endpoint, engine::Value parameters, RequestPriority priority,
               AuthenticationMode mode, std::function<std::shared_ptr<ICloudResponse>()> emptyResponse,
               ResponseHolder result);

  const CloudRequestConfiguration& configuration_;
  IRequestBuilder& requestBuilder_;
  IRequestQueue& requestQueue_;
  ICloudRequestResultHandler& resultHandler_;
  IResponseFiller& responseFiller_;
  // Asked only whether credentials are available; the headers themselves come from the request
  // builder.
  const IAuthenticationProviderRepository& repository_;
  ICloudRequestProcessor& processor_;
  // Read before each use and written when an answer names an id while none is set.
  IInstallId& installId_;
};

// Takes over the installation's id from an answer that names one.
struct SetInstallIdFromHeaderCommand {
  // A reference, so Set reaches the caller's object.
  IInstallId& installId;
  // Does nothing for null or when the header is absent. It doesn't check whether an id is already
  // set; the runner does that.
  void Execute(const ICloudWebRequest* webRequest) const;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
