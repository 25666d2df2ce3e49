#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "cloud/client/CloudResponse.h"
#include "engine/core/Event.h"

namespace QuellarModules::QuellarRequest {

enum class RequestPriority : std::int32_t { Default = 0, Interactive = 100 };  // the player waits for these
std::string_view NameOf(RequestPriority priority);

}  // namespace QuellarModules::QuellarRequest

namespace QuellarModules::QuellarCloud::RequestManagement {

using QuellarRequest::RequestPriority;

// Whose credentials an endpoint takes.
enum class AuthenticationMode : std::int32_t { None = 0, DeviceRegistration = 1, Device = 2, User = 3 };
std::string_view NameOf(AuthenticationMode mode);

class ICloudWebRequest;

struct RequestInfo {
  std::string Url;
  engine::Value Body;  // before it becomes text
};

struct ResponseInfo {
  std::string Url;
  std::shared_ptr<ICloudResponse> Response;
  std::shared_ptr<ICloudWebRequest> WebRequest;  // none after a time-out

  engine::Value Headers() const;  // the answer's metadata
  bool DidTimeOut() const { return !Response; }
  std::string Error() const { return Response ? Response->GetErrorInfo() : std::string(); }
  RequestManagement::ReturnCode ReturnCode() const { return Response->GetReturnCode(); }
  const std::string& ResponseBody() const { return Response->Body(); }
  engine::Value ResponseHeaders() const;
};

using ResponseHolder = EnumeratorResult<std::shared_ptr<ICloudResponse>>;

// Runs requests one after another and always ends with a response: whatever goes wrong is a return code.
class ICloudRequestRunner {
 public:
  virtual ~ICloudRequestRunner() = default;
  engine::Event<const RequestInfo&> OnRequestStarted;
  engine::Event<const ResponseInfo&> OnHeadersReceived;
  // `parameters` is the record that is sent, as a table; `emptyResponse` makes one for each attempt.
  virtual Step ExecuteRequest(std::string endpoint, engine::Value parameters, RequestPriority priority,
                              AuthenticationMode mode,
                              std::function<std::shared_ptr<ICloudResponse>()> emptyResponse,
                              ResponseHolder result) = 0;
};

template <class Result>
class ICloudRequest {
 public:
  virtual ~ICloudRequest() = default;
  virtual Step Execute() = 0;  // once
  // After Execute has ended.
  virtual const ICloudResponseGeneric<Result>& GetResponse() const = 0;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
