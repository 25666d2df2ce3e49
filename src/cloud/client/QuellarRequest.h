#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "cloud/client/CloudRequest.h"
#include "engine/core/Errors.h"
#include "engine/web/WebRequest.h"
#include "foundation/fibers/Fiber.h"

// Requests to any address, so many at a time. The client of the game web service has a queue of its own.
namespace QuellarModules::QuellarRequest {

class IWebRequest {
 public:
  virtual ~IWebRequest() = default;
  virtual std::string Error() const = 0;
  virtual std::string Text() const = 0;
  virtual std::string Url() const = 0;
  virtual bool IsDone() const = 0;
  virtual std::string Bytes() const = 0;
  virtual std::map<std::string, std::string> ResponseHeaders() const = 0;
  virtual void Dispose() = 0;
  virtual Step WaitForCompletion() = 0;
};
using Form = std::vector<engine::web::FormPart>;
using Headers = std::map<std::string, std::string>;

class IWebRequestFactory {
 public:
  virtual ~IWebRequestFactory() = default;
  virtual std::shared_ptr<IWebRequest> CreateRequest(const std::string& url) = 0;
  virtual std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const Form& form) = 0;
  virtual std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const std::string& postData) = 0;
  virtual std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const std::string& postData,
                                                     const Headers& headers) = 0;
};
// Its requests are under way as soon as they are made.
class LegacyWebRequestFactory final : public IWebRequestFactory {
 public:
  std::shared_ptr<IWebRequest> CreateRequest(const std::string& url) override;
  std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const Form& form) override;
  std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const std::string& postData) override;
  std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const std::string& postData,
                                             const Headers& headers) override;
};
// Its requests are sent by who waits for them.
class StandardWebRequestFactory final : public IWebRequestFactory {
 public:
  std::shared_ptr<IWebRequest> CreateRequest(const std::string& url) override;
  std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const Form& form) override;
  std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const std::string& postData) override;
  std::shared_ptr<IWebRequest> CreateRequest(const std::string& url, const std::string& postData,
                                             const Headers& headers) override;
};

struct QuellarRequestConfiguration {
  float requestTimeout = 0, interactiveRequestTimeout = 0;  // seconds
  std::int32_t maxRequests = 1;                             // of those nobody waits for
  std::function<bool()> pauseRequests;                      // may be none
};

// By the GUID of each request.
class IRequestEvents {
 public:
  virtual ~IRequestEvents() = default;
  engine::Event<const std::string&> RequestEnteredQueue, RequestStarted;
  engine::Event<const std::string&, IWebRequest&> RequestCompleted, RequestTimedOut;
};

class IQuellarRequest {
 public:
  // With null for a request that had not finished in its time.
  using Callback = std::function<void(IWebRequest*)>;
  virtual ~IQuellarRequest() = default;
  virtual Step Run(std::string url, Callback callback, RequestPriority priority) = 0;
  virtual Step Run(std::string url, Form form, Callback callback, RequestPriority priority) = 0;
  virtual Step Run(std::string url, std::string postData, Callback callback, RequestPriority priority) = 0;
  virtual Step Run(std::string url, std::string postData, Headers headers, Callback callback,
                   RequestPriority priority) = 0;
  virtual Step Run(std::string url, std::string postData, Headers headers, RequestPriority priority,
                   Callback callback) = 0;
};

class QuellarRequestException : public engine::Error {
 public:
  using Error::Error;
  const char* kindName() const override { return "QuellarRequestException"; }
};

class QuellarRequest final : public IQuellarRequest, public IRequestEvents {
 public:
  QuellarRequest(IWebRequestFactory& factory, QuellarRequestConfiguration configuration);
  ~QuellarRequest() override { disposal_->Terminate(); }
  Step Run(std::string url, Callback callback, RequestPriority priority) override;
  Step Run(std::string url, Form form, Callback callback, RequestPriority priority) override;
  Step Run(std::string url, std::string postData, Callback callback, RequestPriority priority) override;
  Step Run(std::string url, std::string postData, Headers headers, Callback callback,
           RequestPriority priority) override;
  Step Run(std::string url, std::string postData, Headers headers, RequestPriority priority,
           Callback callback) override;

 private:
  using Make = std::function<std::shared_ptr<IWebRequest>()>;
  Step RunRequest(Make make, RequestPriority priority, Callback callback);
  Step DisposeRequests();
  bool IsPaused() const { return configuration_.pauseRequests && configuration_.pauseRequests(); }
  void Exit(std::shared_ptr<IWebRequest> request, RequestPriority priority);
  IWebRequestFactory& factory_;
  QuellarRequestConfiguration configuration_;
  std::int32_t requestsRunning_ = 0;
  std::vector<std::shared_ptr<IWebRequest>> requestsToDispose_;
  std::shared_ptr<Fiber> disposal_;
};

struct QuellarRequestSystem {
  std::shared_ptr<void> parts;  // owns the rest
  IQuellarRequest* quellarRequest;
  IRequestEvents* requestEvents;
};
struct QuellarRequestSystemBuilder {
  static QuellarRequestSystem Build(QuellarRequestConfiguration* configuration);
};

}  // namespace QuellarModules::QuellarRequest
