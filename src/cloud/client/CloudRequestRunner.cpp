/*
 * Drives a cloud request from the credentials check to the handled answer. ExecuteRequest checks
 * that credentials are available, waits for its turn in the queue and then runs Attempt once or
 * twice. Attempt builds and sends the request, fills a response and publishes it through the
 * shared result holder, then to listeners and the result handler. A time-out travels the same path
 * as a null web request, so the steps after the network call have to accept null.
 */
#include "cloud/client/CloudRequestRunner.h"

#include <fmt/format.h>

#include "engine/core/Errors.h"
#include "foundation/fibers/Fiber.h"

namespace QuellarModules::QuellarCloud::RequestManagement {

using Logging::LogCategory;
using QuellarLogging::Log;

engine::Value ResponseInfo::Headers() const {
  // Without a response, without a readable envelope or with metadata that is no table, listeners
  // get an empty table and needn't check.
  const CloudResponseObject* envelope = Response ? Response->GetDataAsObject() : nullptr;
  return envelope && envelope->MetaData.isTable() ? envelope->MetaData : engine::Value(engine::Table());
}

engine::Value ResponseInfo::ResponseHeaders() const {
  engine::Table headers;
  // These are the transport's headers, unlike the metadata inside the body; after a time-out the
  // table is empty.
  if (WebRequest)
    for (const auto& [name, value] : WebRequest->GetResponseHeaders()) headers.set(name, value);
  return headers;
}

IAuthenticationProvider* AuthenticationProviderRepository::find(AuthenticationMode mode) const {
  // Register refuses a second provider for a mode, so the first match is the only one.
  for (IAuthenticationProvider* provider : providers_)
    if (provider->GetAuthorizationMode() == mode) return provider;
  return nullptr;
}

IAuthenticationProvider& AuthenticationProviderRepository::GetAuthenticationProvider(
    AuthenticationMode mode) const {
  if (IAuthenticationProvider* provider = find(mode)) return *provider;
  throw engine::Error(fmt::format("No authentication provider for {} is registered!", NameOf(mode)));
}

void AuthenticationProviderRepository::Register(IAuthenticationProvider* authenticationProvider) {
  // The mode is asked for again on each search, so a provider must not change it after
  // registration. Only the pointer is kept, so the provider has to stay alive as long as the
  // repository is used.
  AuthenticationMode mode = authenticationProvider->GetAuthorizationMode();
  if (find(mode))
    throw engine::Error(fmt::format("Authentication provider for {} is already registered!", NameOf(mode)));
  providers_.push_back(authenticationProvider);
}

void SetInstallIdFromHeaderCommand::Execute(const ICloudWebRequest* webRequest) const {
  // Null stands for a request that timed out and has no headers.
  if (!webRequest) return;
  HeaderTable headers = webRequest->GetResponseHeaders();
  // The name is in lower case because the web request lowers all header names when it stores them.
  if (auto id = headers.find("x-quellar-install-id"); id != headers.end()) installId.Set(id->second);
}

Step CloudRequestRunner::ExecuteRequest(std::string endpoint, engine::Value parameters,
                                        RequestPriority priority, AuthenticationMode mode,
                                        std::function<std::shared_ptr<ICloudResponse>()> emptyResponse,
                                        ResponseHolder result) {
  // Both arguments go to each text, which picks them by position: {0} is the endpoint, {1} the
  // priority. The text arrives as a parameter, so fmt can't check it at compile time and needs
  // fmt::runtime.
  auto log = [&](std::string_view text) {
    Log::Info(LogCategory, [&] { return fmt::format(fmt::runtime(text), endpoint, NameOf(priority)); });
  };
  log("Starting request for '{0}' with priority '{1}'");
  // Checked before queueing, so a request that can't be signed takes no turn from others.
  if (mode != AuthenticationMode::None && !repository_.GetAuthenticationProvider(mode).IsAvailable()) {
    Log::Warning(LogCategory, [&] {
      return fmt::format(
          "Authentication unavailable for endpoint '{0}'. '{1}' is required for this endpoint!", endpoint,
          NameOf(mode));
    });
    std::shared_ptr<ICloudResponse> response = emptyResponse();
    // No web request exists here, so the response is filled from the message alone. This path
    // raises neither event and skips the result handler.
    co_yield responseFiller_.FillResponse(response, nullptr,
                                          "Authentication unavailable, request aborted...");
    result.set(response);
    co_return;
  }
  EnumeratorResult<RequestQueueData> ticket;
  // Registered before the wait, so the cleanup is in place before a turn can be granted. The
  // copied ticket has to share its value with the one that WaitForTurn fills.
  co_yield Fiber::OnExit{[this, ticket] { requestQueue_.RequestDone(ticket); }};
  log("Request '{0}' entering queue with priority '{1}'");
  co_yield requestQueue_.WaitForTurn(priority, ticket);
  log("Request '{0}' completed queue with priority '{1}'");
  // Both attempts run within one turn of the queue. If the first answer is -11, a second attempt
  // follows; if that brings -11 too, the loop ends and the second answer stands. Any other code
  // ends it after the first.
  for (int attempt = 0; attempt < 2; attempt++) {
    if (attempt) Log::Info(LogCategory, [&] { return "Retrying request " + endpoint; });
    co_yield Attempt(endpoint, parameters, priority, mode, emptyResponse, result);
    if (result.value()->GetReturnCode() != ReturnCode::AuthenticationFailedInvalidNonce) break;
  }
}

// The body is built anew each time: it holds the nonce that the last answer brought.
Step CloudRequestRunner::Attempt(std::string endpoint, engine::Value parameters, RequestPriority priority,
                                 AuthenticationMode mode,
                                 std::function<std::shared_ptr<ICloudResponse>()> emptyResponse,
                                 ResponseHolder result) {
  // Joined without a separator, so the slash must come from the host or the endpoint.
  const std::string url = configuration_.Host + endpoint;
  // Text and headers are both made from this one table, so that the headers fit the body that is
  // sent.
  const engine::Table body = requestBuilder_.GetRequestBody(parameters, endpoint);
  const std::string postData = requestBuilder_.GetPostData(body);
  const HeaderTable headers = requestBuilder_.GetHeaders(mode, endpoint, body);
  OnRequestStarted(RequestInfo{url, body});

  EnumeratorResult<std::shared_ptr<ICloudWebRequest>> sent;
  co_yield processor_.Run(url, postData, headers, priority, sent);
  // Null when the time was up first.
  std::shared_ptr<ICloudWebRequest> webRequest = sent.value();
  // Only an answer that comes while no id is set may supply one; later answers don't replace it.
  if (!installId_.IsSet()) SetInstallIdFromHeaderCommand{installId_}.Execute(webRequest.get());
  std::shared_ptr<ICloudResponse> response = emptyResponse();
  // Filled before it is published, so the caller and the listeners see a response that has been
  // read.
  co_yield responseFiller_.FillResponse(response, webRequest, "");
  result.set(response);
  OnHeadersReceived(ResponseInfo{url, response, webRequest});

  Log::Info(LogCategory, [&] {
    std::string code = NameOf(response->GetReturnCode());
    return response->WasSuccessful()
               ? fmt::format("Request '{0}' completed with success, response return code: '{1}'", endpoint,
                             code)
               : fmt::format(
                     "Request '{0}' completed with failure, response return code: '{1}', error: '{2}'",
                     endpoint, code, response->GetErrorInfo());
  });
  // Comes last, when the result is set and the listeners have run. It is called for failures too
  // and on each attempt, so also for the answer that causes a repeat.
  resultHandler_.HandleResponse(*response, endpoint);
}

}  // namespace QuellarModules::QuellarCloud::RequestManagement
