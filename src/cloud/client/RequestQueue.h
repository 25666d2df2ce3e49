#pragma once

#include <list>
#include <map>
#include <memory>
#include <string>

#include "cloud/client/CloudRequest.h"

namespace QuellarModules::QuellarCloud::RequestManagement {

// The ticket of one request.
struct RequestQueueData {
  std::string RequestId;
  RequestManagement::RequestPriority RequestPriority = RequestManagement::RequestPriority::Default;
};

class IRequestPriorityQueue {
 public:
  virtual ~IRequestPriorityQueue() = default;
  virtual void Enqueue(RequestPriority requestPriority, const std::string& requestId) = 0;
  virtual bool Remove(RequestPriority requestPriority, const std::string& requestId) = 0;  // false: not there
  virtual bool IsNextRequest(const std::string& requestId) const = 0;
};

// The head of the highest priority that has requests is the one that may run.
class RequestPriorityQueue final : public IRequestPriorityQueue {
 public:
  void Enqueue(RequestPriority requestPriority, const std::string& requestId) override {
    priorityQueue_[requestPriority].push_back(requestId);
  }
  bool Remove(RequestPriority requestPriority, const std::string& requestId) override;
  bool IsNextRequest(const std::string& requestId) const override;

 private:
  std::map<RequestPriority, std::list<std::string>, std::greater<>> priorityQueue_;
};

class IRequestQueue {
 public:
  virtual ~IRequestQueue() = default;
  // Gives the ticket at once and ends when the request may run.
  virtual Step WaitForTurn(RequestPriority priority, EnumeratorResult<RequestQueueData> requestData) = 0;
  virtual void RequestDone(const RequestQueueData& requestQueueData) = 0;
};

// Requests of one priority run one after another; what the player waits for goes ahead of the rest.
class RequestQueue final : public IRequestQueue {
 public:
  explicit RequestQueue(IRequestPriorityQueue& queue) : requestPriorityQueue_(queue) {}
  Step WaitForTurn(RequestPriority priority, EnumeratorResult<RequestQueueData> requestData) override;
  void RequestDone(const RequestQueueData& requestQueueData) override {
    requestPriorityQueue_.Remove(requestQueueData.RequestPriority, requestQueueData.RequestId);
  }

 private:
  IRequestPriorityQueue& requestPriorityQueue_;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
