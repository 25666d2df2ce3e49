#include "cloud/client/QuellarRequest.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/storage/Codecs.h"
#include "foundation/composition/Producer.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::QuellarRequest {
namespace {

constexpr QuellarLogging::LogCategory LogCategory{"QuellarRequest"};

class EngineRequest final : public IWebRequest {
 public:
  EngineRequest(engine::web::Request request, bool sendNow)
      : request_(std::move(request)), url_(request_.address) {
    if (sendNow) Send();
  }
  std::string Error() const override { return IsDone() ? answer_->error() : std::string(); }
  std::string Text() const override { return Bytes(); }
  std::string Url() const override { return url_; }
  bool IsDone() const override { return answer_ && answer_->done(); }
  std::string Bytes() const override { return IsDone() ? answer_->bytes() : std::string(); }
  Headers ResponseHeaders() const override {
    return IsDone() ? Headers(answer_->headers().begin(), answer_->headers().end()) : Headers();
  }
  void Dispose() override { answer_.reset(); }
  Step WaitForCompletion() override {
    if (!answer_) Send();
    while (answer_ && !answer_->done()) co_yield nullptr;
  }

 private:
  void Send() { answer_ = engine::web::send(std::move(request_)); }
  engine::web::Request request_;
  std::string url_;
  std::shared_ptr<engine::web::Answer> answer_;
};

std::shared_ptr<IWebRequest> post(const std::string& url, const std::string& data, const Headers& headers,
                                  bool now) {
  return std::make_shared<EngineRequest>(
      engine::web::Request{
          .method = "POST", .address = url, .headers = {headers.begin(), headers.end()}, .body = data},
      now);
}

}  // namespace

BUILDER(QuellarRequestSystemBuilder)

#define FACTORY(Name, now)                                                                                \
  std::shared_ptr<IWebRequest> Name::CreateRequest(const std::string& url) {                              \
    return std::make_shared<EngineRequest>(engine::web::Request{.address = url}, now);                    \
  }                                                                                                       \
  std::shared_ptr<IWebRequest> Name::CreateRequest(const std::string& url, const Form& form) {            \
    return std::make_shared<EngineRequest>(                                                               \
        engine::web::Request{.method = "POST", .address = url, .form = form}, now);                       \
  }                                                                                                       \
  std::shared_ptr<IWebRequest> Name::CreateRequest(const std::string& url, const std::string& postData) { \
    return post(url, postData, {}, now);                                                                  \
  }                                                                                                       \
  std::shared_ptr<IWebRequest> Name::CreateRequest(const std::string& url, const std::string& postData,   \
                                                   const Headers& headers) {                              \
    return post(url, postData, headers, now);                                                             \
  }
FACTORY(LegacyWebRequestFactory, true)
FACTORY(StandardWebRequestFactory, false)
#undef FACTORY

QuellarRequest::QuellarRequest(IWebRequestFactory& factory, QuellarRequestConfiguration configuration)
    : factory_(factory), configuration_(std::move(configuration)) {
  if (configuration_.maxRequests < 1) throw engine::Error("maxRequests has to be 1 or higher!");
  disposal_ = Fiber::Create(DisposeRequests());
}

Step QuellarRequest::Run(std::string url, Callback callback, RequestPriority priority) {
  return RunRequest([this, url] { return factory_.CreateRequest(url); }, priority, std::move(callback));
}
Step QuellarRequest::Run(std::string url, Form form, Callback callback, RequestPriority priority) {
  return RunRequest([this, url, form] { return factory_.CreateRequest(url, form); }, priority,
                    std::move(callback));
}
Step QuellarRequest::Run(std::string url, std::string postData, Callback callback, RequestPriority priority) {
  return RunRequest([this, url, postData] { return factory_.CreateRequest(url, postData); }, priority,
                    std::move(callback));
}
Step QuellarRequest::Run(std::string url, std::string postData, Headers headers, Callback callback,
                         RequestPriority priority) {
  return Run(std::move(url), std::move(postData), std::move(headers), priority, std::move(callback));
}
Step QuellarRequest::Run(std::string url, std::string postData, Headers headers, RequestPriority priority,
                         Callback callback) {
  return RunRequest([this, url, postData, headers] { return factory_.CreateRequest(url, postData, headers); },
                    priority, std::move(callback));
}

Step QuellarRequest::RunRequest(Make make, RequestPriority priority, Callback callback) {
  const std::string id = engine::codecs::randomGuid();
  while (IsPaused()) co_yield nullptr;
  RequestEnteredQueue(id);
  if (priority != RequestPriority::Interactive) {
    while (requestsRunning_ >= configuration_.maxRequests) co_yield nullptr;
    requestsRunning_++;
  }
  std::shared_ptr<IWebRequest> request = make();
  RequestStarted(id);
  co_yield Fiber::OnExit{[this, request, priority] { Exit(request, priority); }};

  const float timeout = priority == RequestPriority::Interactive ? configuration_.interactiveRequestTimeout
                                                                 : configuration_.requestTimeout;
  const double start = engine::environment().real;
  float elapsed = 0;
  while (!request->IsDone() && elapsed < timeout) {
    co_yield nullptr;
    elapsed = float(engine::environment().real - start);
  }
  if (elapsed >= timeout) {
    QuellarLogging::Log::Warning(LogCategory, [&] {
      return fmt::format("Request timeout. requestTime={0}, URL={1}", elapsed, request->Url());
    });
    RequestTimedOut(id, *request);
  } else {
    RequestCompleted(id, *request);
  }
  while (IsPaused()) co_yield nullptr;
  if (callback) callback(request->IsDone() ? request.get() : nullptr);
  co_yield nullptr;
}

void QuellarRequest::Exit(std::shared_ptr<IWebRequest> request, RequestPriority priority) {
  requestsToDispose_.push_back(std::move(request));
  if (priority != RequestPriority::Interactive) requestsRunning_--;
}

Step QuellarRequest::DisposeRequests() {
  for (;; co_yield nullptr) {
    while (IsPaused()) co_yield nullptr;
    auto done = std::find_if(requestsToDispose_.begin(), requestsToDispose_.end(),
                             [](const auto& request) { return request->IsDone(); });
    if (done == requestsToDispose_.end()) continue;
    QuellarLogging::Log::Info(LogCategory, [&] {
      const std::string error = (*done)->Error();
      return "Disposing request after natural completion. URL=" + (*done)->Url() +
             (error.empty() ? "" : ", error=" + error);
    });
    (*done)->Dispose();
    requestsToDispose_.erase(done);
  }
}

QuellarRequestSystem QuellarRequestSystemBuilder::Build(QuellarRequestConfiguration* configuration) {
  struct Parts {
    explicit Parts(const QuellarRequestConfiguration& configuration) : requests(factory, configuration) {}
    LegacyWebRequestFactory factory;
    QuellarRequest requests;
  };
  auto parts = std::make_shared<Parts>(*configuration);
  return {parts, &parts->requests, &parts->requests};
}

}  // namespace QuellarModules::QuellarRequest
