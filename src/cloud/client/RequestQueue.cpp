/*
 * Makes requests take turns: each gets a random id, joins the list of its priority and yields
 * until it heads the highest list that is not empty. The turn lasts until the id is removed, so
 * RequestDone has to follow.
 */
#include "cloud/client/RequestQueue.h"

#include <algorithm>

#include "engine/storage/Codecs.h"
#include "foundation/fibers/Fiber.h"

namespace QuellarModules::QuellarCloud::RequestManagement {

bool RequestPriorityQueue::Remove(RequestPriority requestPriority, const std::string& requestId) {
  std::list<std::string>& ids = priorityQueue_[requestPriority];
  auto found = std::find(ids.begin(), ids.end(), requestId);
  if (found == ids.end()) return false;
  ids.erase(found);
  return true;
}

bool RequestPriorityQueue::IsNextRequest(const std::string& requestId) const {
  // The map runs from high to low priority; emptied lists stay in it and are passed over.
  for (const auto& [priority, ids] : priorityQueue_)
    if (!ids.empty()) return ids.front() == requestId;
  return false;
}

Step RequestQueue::WaitForTurn(RequestPriority priority, EnumeratorResult<RequestQueueData> requestData) {
  const std::string id = engine::codecs::randomGuid();
  requestData.set({id, priority});
  // Set up before queueing, so that a fiber terminated while waiting does not leave its id behind
  // to block the others.
  co_yield Fiber::OnTerminate{[this, priority, id] { requestPriorityQueue_.Remove(priority, id); }};
  requestPriorityQueue_.Enqueue(priority, id);
  while (!requestPriorityQueue_.IsNextRequest(id)) co_yield nullptr;
}

}  // namespace QuellarModules::QuellarCloud::RequestManagement
