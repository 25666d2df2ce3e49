#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

#include "engine/types/Fields.h"
#include "foundation/fibers/Step.h"

// Requests to the game web service and their answers.
namespace QuellarModules::QuellarCloud::RequestManagement {

// Codes from 0 on mean success; an answer may carry others than these.
enum class ReturnCode : std::int32_t {
  NoErrorAlreadyLatestVersion = 1,
  NoError = 0,
  UnexpectedError = -1,  // also for an answer that is empty or no JSON object
  UnexpectedMongoDbError = -2,
  InvalidDeviceInContext = -3,
  InvalidUserInContext = -4,
  MissingDeviceInContext = -5,
  MissingUserInContext = -6,
  InvalidOrMissingDataInBody = -7,
  NotLatestVersion = -8,
  ValidationError = -9,
  AuthenticationFailed = -10,  // also for a request whose credentials aren't there
  AuthenticationFailedInvalidNonce = -11,
  AuthenticatedDataNotAllowed = -12,
  InvalidFacebookAccessToken = -13,
  ExternalConnectionError = -14,
  TimedOut = -15,
  NotAllowedOperation = -18,
  ProfileMissing = -19,
  Incompatible = -20,
  NotFound = -404,
  DevelopmentNotImplemented = -1000,
  ClientConnectionError = -10000,  // no answer came
};
std::string NameOf(ReturnCode code);  // the number where it has no name

// What the service expects to be sent with the next request.
struct NonceData {
  std::string Session, Value;
  void fields(engine::Fields& f) { f("session", Session), f("value", Value); }
};

// What every answer carries beside its own data.
struct CloudResponseObject {
  std::int32_t ServerTime = 0;  // seconds since 1970; 0: not told
  engine::Value MetaData;
  std::shared_ptr<NonceData> Nonce;
  std::int32_t Code = 0;  // a plain number, since the service may know more codes than the game
  std::string ErrorInfo;
  void fields(engine::Fields& f) {
    f("time", ServerTime), f("metaData", MetaData), f("nonce", Nonce), f("returnCode", Code),
        f("errorInfo", ErrorInfo);
  }
  RequestManagement::ReturnCode ReturnCode() const { return RequestManagement::ReturnCode(Code); }
};

class ICloudResponse {
 public:
  virtual ~ICloudResponse() = default;
  virtual const CloudResponseObject* GetDataAsObject() const = 0;  // none: the body was no JSON object
  virtual const std::string& Body() const = 0;
  virtual Step SetBody(std::string body) = 0;  // keeps and reads it; ends when that is done
  virtual ReturnCode GetReturnCode() const = 0;
  virtual bool WasSuccessful() const = 0;
  virtual std::string GetErrorInfo() const = 0;
};

template <class Result>
class ICloudResponseGeneric : public virtual ICloudResponse {
 public:
  virtual const Result* GetResult() const = 0;  // none: the body was no JSON object
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
