/*
 * Turns the outcome of a web request into a response body, then takes from the parsed response
 * what outlasts it. FillResponse uses the service's text or builds a JSON body with a return code
 * of the client's own. HandleResponse gives the envelope to the nonce and server time handlers,
 * which store what they find, and raises the metadata event. Last, it logs the response if its
 * return code is negative.
 */
#include "cloud/client/ResponseHandling.h"

#include <fmt/format.h>

#include "cloud/client/CloudWebRequest.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/runtime/DateHelper.h"

namespace QuellarModules::QuellarCloud::RequestManagement {
namespace {

std::string ownBody(ReturnCode code, std::string text) {
  return JSON::MiniJsonExtensions::toJson(
      engine::Table{{"returnCode", std::int32_t(code)}, {"errorInfo", std::move(text)}});
}

// The order decides: no request, then a transport error, then the text. An error wins even if text
// arrived, and empty text is replaced by an UnexpectedError body so that the response still has a
// return code to read.
std::string bodyOf(const ICloudWebRequest* request, const std::string& additionalInfo) {
  if (!request)
    return additionalInfo.empty()
               ? ownBody(ReturnCode::ClientConnectionError, "Client timeout. Request timed out...")
               : ownBody(ReturnCode::AuthenticationFailed, additionalInfo);
  if (std::string error = request->GetError(); !error.empty())
    return ownBody(ReturnCode::ClientConnectionError, std::move(error));
  const std::string& text = request->GetText();
  return text.empty() ? ownBody(ReturnCode::UnexpectedError, "Unexpected error...") : text;
}

}  // namespace

Step ResponseFiller::FillResponse(std::shared_ptr<ICloudResponse> cloudResponse,
                                  std::shared_ptr<ICloudWebRequest> webRequest, std::string additionalInfo) {
  co_yield cloudResponse->SetBody(bodyOf(webRequest.get(), additionalInfo));
}

// Puts a sentence for the code in front of resultText: TimedOut with the body {} gives "Task timed
// out on server:", a line break and {}.
std::string ErrorMessages::GetErrorMessage(ReturnCode returnCode, const std::string& resultText) const {
  using enum ReturnCode;
  std::string text;
  switch (returnCode) {
    case UnexpectedError:
      text = "Unexpected error received from server:\n";
      break;
    case UnexpectedMongoDbError:
      text = "Unexpected mongodb related error received from server:\n";
      break;
    case InvalidDeviceInContext:
      text = "An invalid device was specified in context - client logic error!\n";
      break;
    case InvalidUserInContext:
      text = "An invalid user was specified in context - client logic error!\n";
      break;
    case MissingDeviceInContext:
      text = "Device was missing from the context - client logic error!\n";
      break;
    case MissingUserInContext:
      text = "User was missing from the context - client logic error!\n";
      break;
    case InvalidOrMissingDataInBody:
      text = "Something was missing from the request body - client logic error!\n";
      break;
    case NotLatestVersion:
      text = "Not latest version error received from server:\n";
      break;
    case ValidationError:
      text = "Validation error received from server:\n";
      break;
    case AuthenticatedDataNotAllowed:
      // Returns at once, unlike the other cases, so resultText is left out of this message.
      return "Tried to access data not available for the authenticated user/device - client logic error!\n";
    case InvalidFacebookAccessToken:
      text = "Facebook access token was invalid:\n";
      break;
    case ExternalConnectionError:
      text = "The server was unable to reach an external source from the server:\n";
      break;
    case TimedOut:
      text = "Task timed out on server:\n";
      break;
    case NotAllowedOperation:
      text = "The current state of the object does not allow this operation:\n";
      break;
    case DevelopmentNotImplemented:
      text = "Something was not implemented on the server - client logic error!\n";
      break;
    case ClientConnectionError:
      text = "Client side connection error. No response received.\n";
      break;
    default:
      // Codes without a case, AuthenticationFailed among them, end up here and are reported by
      // name.
      text = fmt::format("An unknown error return code ({}) was received - client/server logic error!\n",
                         NameOf(returnCode));
  }
  return text + resultText;
}

namespace {

// A broken answer is logged whole, but for what signs the user's requests.
std::string withoutSecrets(std::string body) {
  constexpr std::string_view key = "\"authSecret\"";
  // Empties the value and keeps the key: {"authSecret":"abc"} becomes {"authSecret":""}. The key
  // is found at 1, the search goes on from 13, the opening quote is at 14, and the three
  // characters from 15 are erased. Moving past the key each time lets the loop reach further
  // occurrences and end.
  for (std::size_t at = 0; (at = body.find(key, at)) != body.npos;) {
    const std::size_t from = body.find('"', at += key.size());
    // Without a closing quote the count is larger than what remains, and erase then cuts the body
    // to its end.
    if (from != body.npos) body.erase(from + 1, body.find('"', from + 1) - from - 1);
  }
  return body;
}

}  // namespace

void Nonce::HandleNonceData(const CloudResponseObject& data) {
  // Session and value count only as a pair: if either is empty, both stored ones stay as they
  // were.
  if (!data.Nonce || data.Nonce->Session.empty() || data.Nonce->Value.empty()) return;
  persistedStateHandler_.SetNonceSession(data.Nonce->Session);
  persistedStateHandler_.SetNonceValue(data.Nonce->Value);
}

void ServerTime::HandleServerTime(const CloudResponseObject& data) {
  // Zero means that no time was given and leaves the stored times alone.
  if (data.ServerTime == 0) return;
  persistedStateHandler_.SetServerTime(data.ServerTime);
  // Read from the device's clock, which ties the server's time to a local one. Both are stored
  // before the event, so a listener that reads the state finds the new pair.
  persistedStateHandler_.SetServerTimeReceived(std::int32_t(DateTimeExtensions::ToUtcEpoch(clock_.UtcNow())));
  ServerTimeUpdated(data.ServerTime);
}

CloudRequestResultHandler::CloudRequestResultHandler(const IErrorMessages& errorMessages, INonce& nonce,
                                                     IServerTime& serverTime)
    : errorMessages_(errorMessages), nonce_(nonce), serverTime_(serverTime) {
  // Raises the handler's event again, so that listeners need to know only this object.
  serverTime.ServerTimeUpdated.add([this](std::int32_t time) { ServerTimeUpdated(time); });
}

void CloudRequestResultHandler::HandleResponse(const ICloudResponse& response, const std::string& endpoint) {
  if (const CloudResponseObject* envelope = response.GetDataAsObject()) {
    // Runs for failed answers too, as the return code is looked at further down. The nonce is
    // stored before the metadata listeners run, the server time after them, so during that event
    // they still read the former time.
    nonce_.HandleNonceData(*envelope);
    if (const engine::Table* metaData = envelope->MetaData.asTable(); metaData && !metaData->empty())
      MetaDataReceived(envelope->MetaData, endpoint);
    serverTime_.HandleServerTime(*envelope);
  }
  const ReturnCode code = response.GetReturnCode();
  // Negative codes are failures; zero and above end here without a log entry.
  if (std::int32_t(code) >= 0) return;
  auto text = [&] {
    return endpoint + " - " + errorMessages_.GetErrorMessage(code, withoutSecrets(response.Body()));
  };
  // The one failure that is kept out of the error log.
  if (code == ReturnCode::AuthenticationFailedInvalidNonce)
    QuellarLogging::Log::Info(Logging::LogCategory, text);
  else
    QuellarLogging::Log::Error(Logging::LogCategory, text);
}

}  // namespace QuellarModules::QuellarCloud::RequestManagement
