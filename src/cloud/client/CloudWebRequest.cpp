/*
 * Sends a POST and waits for it across fiber turns, up to a limit set by priority. The processor
 * takes the limit, creates and sends the request, polls it, and hands it on if it ended in time.
 * Dispose then copies error, text and headers out of the engine's answer, so the receiver can read
 * them after the answer is released.
 */
#include "cloud/client/CloudWebRequest.h"

#include <algorithm>

#include "engine/core/Errors.h"
#include "engine/web/WebRequest.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/runtime/DateHelper.h"

namespace QuellarModules::QuellarCloud::RequestManagement {
namespace {

class CloudWebRequest final : public ICloudWebRequest {
 public:
  explicit CloudWebRequest(engine::web::Request request) : request_(std::move(request)) {}
  // Moves the request away, so it can be called only once.
  void Send() override { answer_ = engine::web::send(std::move(request_)); }
  // False before Send, and true after Dispose even when no answer came.
  bool IsDone() const override { return disposed_ || (answer_ && answer_->done()); }
  std::string GetError() const override {
    // An error made of blanks alone counts as none.
    return error_.find_first_not_of(" \t\r\n") == std::string::npos ? std::string() : error_;
  }
  const std::string& GetText() const override { return text_; }
  HeaderTable GetResponseHeaders() const override { return responseHeaders_; }
  void Dispose() override {
    disposed_ = true;
    // An unfinished answer is dropped unread, leaving error, text and headers empty. A second call
    // finds no answer and keeps what was copied.
    if (answer_ && answer_->done()) {
      error_ = answer_->error();
      text_ = answer_->bytes();
      for (auto [name, value] : answer_->headers()) {
        // Works on a copy of the name. Names that differ only in case fall together, and the last
        // value wins.
        std::transform(name.begin(), name.end(), name.begin(), ::tolower);
        responseHeaders_[name] = value;
      }
    }
    answer_.reset();
  }

 private:
  engine::web::Request request_;
  std::shared_ptr<engine::web::Answer> answer_;
  bool disposed_ = false;
  std::string error_, text_;
  HeaderTable responseHeaders_;
};

}  // namespace

std::shared_ptr<ICloudWebRequest> CloudWebRequestFactory::Create(const std::string& url,
                                                                 const std::string& postData,
                                                                 const HeaderTable& headers) {
  return std::make_shared<CloudWebRequest>(engine::web::Request{
      .method = "POST", .address = url, .headers = {headers.begin(), headers.end()}, .body = postData});
}

std::int64_t RequestTimeoutSettings::GetTimeout(RequestPriority priority) const {
  // Each priority in use needs an entry; a missing one throws instead of waiting without limit.
  auto found = timeoutsInSeconds.find(priority);
  if (found == timeoutsInSeconds.end())
    throw engine::MissingKeyError("No time-out for " + std::string(NameOf(priority)));
  return found->second * DateHelper::ticksPerSecond;
}

Step CloudRequestProcessor::Run(std::string url, std::string postData, HeaderTable headers,
                                RequestPriority requestPriority,
                                EnumeratorResult<std::shared_ptr<ICloudWebRequest>> enumeratorResult) {
  // Looked up first, so a missing setting throws before anything is sent.
  const std::int64_t timeout = settings_.GetTimeout(requestPriority);
  std::shared_ptr<ICloudWebRequest> request = factory_.Create(url, postData, headers);
  request->Send();
  WaitingTime waiting(clock_);
  while (!request->IsDone() && waiting.Passed().ticks < timeout) co_yield nullptr;
  // Must come before Dispose, after which IsDone is true even for a timed-out request. An answer
  // that is done when the time is up still counts.
  enumeratorResult.set(request->IsDone() ? request : nullptr);
  request->Dispose();
}

}  // namespace QuellarModules::QuellarCloud::RequestManagement
