#pragma once

#include <string>

#include "cloud/client/ServiceState.h"

namespace QuellarModules::QuellarCloud::RequestManagement {

// Gives a response its body: the service's, or one of the client's own when no answer came.
class IResponseFiller {
 public:
  virtual ~IResponseFiller() = default;
  // No web request: it timed out or, with `additionalInfo`, was never sent.
  virtual Step FillResponse(std::shared_ptr<ICloudResponse> cloudResponse,
                            std::shared_ptr<ICloudWebRequest> webRequest, std::string additionalInfo) = 0;
};
class ResponseFiller final : public IResponseFiller {
 public:
  Step FillResponse(std::shared_ptr<ICloudResponse> cloudResponse,
                    std::shared_ptr<ICloudWebRequest> webRequest, std::string additionalInfo) override;
};

class IErrorMessages {
 public:
  virtual ~IErrorMessages() = default;
  virtual std::string GetErrorMessage(ReturnCode returnCode, const std::string& resultText) const = 0;
};
class ErrorMessages final : public IErrorMessages {
 public:
  std::string GetErrorMessage(ReturnCode returnCode, const std::string& resultText) const override;
};

class ICloudResponseEvents {
 public:
  virtual ~ICloudResponseEvents() = default;
  engine::Event<const engine::Value& /*metaData*/, const std::string& /*endpoint*/> MetaDataReceived;
  engine::Event<std::int32_t> ServerTimeUpdated;
};

class ICloudRequestResultHandler {
 public:
  virtual ~ICloudRequestResultHandler() = default;
  virtual void HandleResponse(const ICloudResponse& response, const std::string& endpoint) = 0;
};

// Keeps what an answer carries besides its data, and logs failures.
class CloudRequestResultHandler final : public ICloudRequestResultHandler, public ICloudResponseEvents {
 public:
  CloudRequestResultHandler(const IErrorMessages& errorMessages, INonce& nonce, IServerTime& serverTime);
  void HandleResponse(const ICloudResponse& response, const std::string& endpoint) override;

 private:
  const IErrorMessages& errorMessages_;
  INonce& nonce_;
  IServerTime& serverTime_;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
