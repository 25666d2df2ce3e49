/*
 * Turns endpoint rows into request classes and runs them. A factory method converts its record to
 * a table and makes a request; Execute hands this to the runner with a function that makes the
 * typed response. The response's body is parsed on a worker, and GetResponse gives the typed
 * answer once the runner has filled the holder.
 */
#pragma once

#include "cloud/api/RequestFactory.h"
#include "engine/core/Errors.h"
#include "foundation/json/JsonSerializer.h"

// How the lines of Endpoints.h become requests: each family of records does it for its own in one source
// file.
namespace QuellarModules::QuellarCloud::RequestManagement {

// Runs `read` off the main thread. Data of the wrong kinds count as none.
Step ReadOnWorker(std::function<void()> read);
// A long answer takes as long to forget as to read: that happens there as well.
void ForgetOnWorker(std::shared_ptr<void> answer);

template <class Result>
class CloudResponse final : public ICloudResponseGeneric<Result> {
 public:
  ~CloudResponse() override {
    // Bodies of up to 50,000 bytes are freed right here; from 50,001 on, the last reference moves
    // to the worker.
    if (read_->body.size() > 50'000) ForgetOnWorker(std::move(read_));
  }
  const CloudResponseObject* GetDataAsObject() const override { return read_->envelope.get(); }
  const std::string& Body() const override { return read_->body; }
  // The worker owns what it writes: the fiber that waits may be gone before it has ended.
  Step SetBody(std::string body) override {
    // A fresh Read for each body keeps a worker that is still parsing an earlier one away from
    // this one. Wait for the returned step before using the getters, since the worker writes
    // without a lock.
    read_ = std::make_shared<Read>(std::move(body));
    return ReadOnWorker([read = read_] { Parse(*read); });
  }
  ReturnCode GetReturnCode() const override {
    // No envelope means that nothing was read yet or that reading failed.
    return read_->envelope ? read_->envelope->ReturnCode() : ReturnCode::UnexpectedError;
  }
  // Zero and positive codes count as success, negative ones as failure.
  bool WasSuccessful() const override { return std::int32_t(GetReturnCode()) >= 0; }
  std::string GetErrorInfo() const override {
    return read_->envelope ? read_->envelope->ErrorInfo
                           : "No response data available - errorInfo not available";
  }
  const Result* GetResult() const override { return read_->result.get(); }

 private:
  struct Read {
    explicit Read(std::string text = {}) : body(std::move(text)) {}
    std::string body;
    std::shared_ptr<CloudResponseObject> envelope;
    std::shared_ptr<Result> result;
  };
  static void Parse(Read& read) {
    engine::Value table = JSON::MiniJsonExtensions::hashtableFromJson(read.body);
    auto envelope = JsonSerializer::HashtableToObject<CloudResponseObject>(table);
    // Envelope and result come from the same table, so the result's keys stand beside the
    // envelope's.
    read.result = JsonSerializer::HashtableToObject<Result>(table);
    // Stored last: if reading the result throws, the envelope stays empty and the return code is
    // UnexpectedError, not a success without a result.
    read.envelope = std::move(envelope);
  }

  // Never null, so the getters need no check before SetBody.
  std::shared_ptr<Read> read_ = std::make_shared<Read>();
};

// One request: it knows its endpoint, and turns its record into the table that is sent.
template <class Result>
class CloudRequest : public ICloudRequest<Result> {
 public:
  CloudRequest(ICloudRequestRunner& runner, engine::Value parameters, RequestPriority priority)
      : RequestPriority(priority), cloudRequestRunner_(runner), parametersBody_(std::move(parameters)) {}

  Step Execute() override {
    if (executed_)
      throw engine::Error(
          "This request has already been executed. Create a new instance to run another request!");
    // Set before the run, so a request that failed cannot be run again either.
    executed_ = true;
    return cloudRequestRunner_.ExecuteRequest(
        std::string(Endpoint()), parametersBody_, RequestPriority, AuthenticationMode(),
        [] { return std::make_shared<CloudResponse<Result>>(); }, result_);
  }
  const ICloudResponseGeneric<Result>& GetResponse() const override {
    // Also thrown when Execute ran but left no response in the holder.
    if (!result_.value()) throw engine::NullReferenceError("This request has no response yet");
    return dynamic_cast<const ICloudResponseGeneric<Result>&>(*result_.value());
  }
  virtual std::string_view Endpoint() const = 0;
  virtual RequestManagement::AuthenticationMode AuthenticationMode() const = 0;
  RequestManagement::RequestPriority RequestPriority;

 private:
  ICloudRequestRunner& cloudRequestRunner_;
  engine::Value parametersBody_;
  bool executed_ = false;
  ResponseHolder result_;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement

// Makes one class and one factory method from a row. GetProfile, for instance, gives
// GetProfileRequest, whose Endpoint is "/profile/v1/get", and
// RequestFactory::CreateGetProfileRequest. Expand it inside the Api namespace, with both records
// fully defined. The record becomes a table when the request is created, so later changes to the
// caller's copy are not sent.
#define REQUEST(Name, Path, Mode, Parameters, Result)                                                        \
  class Name##Request final : public RequestManagement::CloudRequest<Result> {                               \
   public:                                                                                                   \
    using CloudRequest::CloudRequest;                                                                        \
    std::string_view Endpoint() const override {                                                             \
      return Path;                                                                                           \
    }                                                                                                        \
    RequestManagement::AuthenticationMode AuthenticationMode() const override {                              \
      return RequestManagement::AuthenticationMode::Mode;                                                    \
    }                                                                                                        \
  };                                                                                                         \
  std::shared_ptr<ICloudRequest<Result>> RequestFactory::Create##Name##Request(                              \
      Parameters requestBody, RequestPriority requestPriority) {                                             \
    return std::make_shared<Name##Request>(cloudRequestRunner_,                                              \
                                           JsonSerializer::ObjectToHashtable(requestBody), requestPriority); \
  }
