/*
 * Declares a single web request, its factory and the processor that runs it against a time limit.
 * A request is created unsent, then sent, polled with IsDone and disposed; only then do its error,
 * text and headers hold the outcome. The processor takes care of that order, so its callers
 * receive a request that is ready to read, or null after a time-out.
 */
#pragma once

#include <map>
#include <memory>
#include <string>

#include "cloud/client/CloudRequest.h"
#include "foundation/logging/Logger.h"
#include "foundation/runtime/Platform.h"

namespace QuellarModules::QuellarCloud::GameWebServiceRequest::Logging {

// Shared by the logging code of the request classes, so their lines appear under one category.
inline constexpr QuellarLogging::LogCategory LogCategory{"Quellar LUMO Core"};

}  // namespace QuellarModules::QuellarCloud::GameWebServiceRequest::Logging

namespace QuellarModules::QuellarCloud::RequestManagement {

namespace Logging = GameWebServiceRequest::Logging;
using HeaderTable = std::map<std::string, std::string>;

// One request on the wire. What came back is read after Dispose.
class ICloudWebRequest {
 public:
  virtual ~ICloudWebRequest() = default;
  // Starts the transfer and returns without waiting; progress is seen through IsDone.
  virtual void Send() = 0;
  virtual bool IsDone() const = 0;
  virtual std::string GetError() const = 0;  // empty when there was none
  virtual const std::string& GetText() const = 0;
  virtual HeaderTable GetResponseHeaders() const = 0;  // names in lower case
  // Fixes the outcome and releases the transfer. It must be called even after success, since the
  // getters are filled here.
  virtual void Dispose() = 0;
};

class ICloudWebRequestFactory {
 public:
  virtual ~ICloudWebRequestFactory() = default;
  // The returned request has not been sent yet.
  virtual std::shared_ptr<ICloudWebRequest> Create(const std::string& url, const std::string& postData,
                                                   const HeaderTable& headers) = 0;
};
class CloudWebRequestFactory final : public ICloudWebRequestFactory {
 public:
  std::shared_ptr<ICloudWebRequest> Create(const std::string& url, const std::string& postData,
                                           const HeaderTable& headers) override;
};

struct RequestTimeoutSettings {
  // Whole seconds; a limit of 30 becomes 30 times ticksPerSecond in GetTimeout.
  std::map<RequestPriority, std::int32_t> timeoutsInSeconds;
  std::int64_t GetTimeout(RequestPriority priority) const;  // in ticks
};

class ICloudRequestProcessor {
 public:
  virtual ~ICloudRequestProcessor() = default;
  // Sends one request; gives none when its time is up first.
  virtual Step Run(std::string url, std::string postData, HeaderTable headers,
                   RequestPriority requestPriority,
                   EnumeratorResult<std::shared_ptr<ICloudWebRequest>> enumeratorResult) = 0;
};
class CloudRequestProcessor final : public ICloudRequestProcessor {
 public:
  // Settings are taken by value, so later changes to the caller's table have no effect. Factory
  // and clock are only referred to and must outlive the processor and its running steps.
  CloudRequestProcessor(RequestTimeoutSettings settings, ICloudWebRequestFactory& factory,
                        const IQuellarDateTime& clock)
      : settings_(std::move(settings)), factory_(factory), clock_(clock) {}
  Step Run(std::string url, std::string postData, HeaderTable headers, RequestPriority requestPriority,
           EnumeratorResult<std::shared_ptr<ICloudWebRequest>> enumeratorResult) override;

 private:
  RequestTimeoutSettings settings_;
  ICloudWebRequestFactory& factory_;
  // Measures how long a request has been waiting, so the limit follows this clock.
  const IQuellarDateTime& clock_;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
