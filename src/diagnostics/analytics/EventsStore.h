#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <string>
#include <vector>

#include "foundation/fibers/Step.h"

// Records wait in files until a collector has accepted them: a folder of pools, each a run of records, each
// record followed by a comma.
namespace QuellarAnalytics {

class EventsPool;

struct EventsReadResult {
  std::string Data;
  std::shared_ptr<EventsPool> Pool;
};

class EventsPool final : public std::enable_shared_from_this<EventsPool> {
 public:
  static constexpr std::int64_t MAX_SIZE = 16000;  // then the next pool begins
  explicit EventsPool(std::string filePath);       // makes an empty file where there is none

  std::int64_t Size() const;
  bool IsEmpty() const { return Size() == 0; }
  std::int64_t CreationTime() const;  // its name: 100 ns intervals since 1601
  std::string Filename() const;
  const std::string& Filepath() const { return filePath_; }
  void Add(const std::string& eventData) { Append(eventData + ","); }
  void Append(const std::string& text);  // all of it or, when the disk refuses, nothing
  std::string ReadText() const;
  Step ReadTextAsync(EnumeratorResult<EventsReadResult> result);  // a kilobyte a frame
  void Delete() const;
  // Cuts off what an interrupted write has left behind the last whole record.
  void DropBrokenEnd();

  bool IsLocked = false;  // an upload holds it

 private:
  std::string filePath_;
};

class EventsStore final {
 public:
  static constexpr const char* FILE_EXTENSION = ".rawevents";
  explicit EventsStore(const std::string& directory, std::size_t maxPools = 1000);

  void AddEvent(const std::string& eventData);
  void Append(const std::string& eventsData);
  std::shared_ptr<EventsPool> CurrentPool() const;  // none while the last one is locked
  std::shared_ptr<EventsPool> GetFirstUnlockedPool() const;
  std::shared_ptr<EventsPool> LockNextReadableEventsPool();
  void UnlockPool(const std::shared_ptr<EventsPool>& pool) { pool->IsLocked = false; }
  void RemovePool(const std::shared_ptr<EventsPool>& pool);
  void Clear();
  void EnsureEventStoreDirectoryExists() const;
  const std::vector<std::shared_ptr<EventsPool>>& Pools() const { return pools_; }

  static std::string ConvertToJsonList(const std::string& eventsData);
  // Whether the folder or file was gone or closed to us, so that a new store may help.
  static bool IsStorageException(const std::exception_ptr& error);

 private:
  void LoadSortedEventPools();
  void CheckPools();
  std::shared_ptr<EventsPool> CreatePool();

  std::string directory_;
  std::size_t maxPools_;
  std::vector<std::shared_ptr<EventsPool>> pools_;  // oldest first; the last one is written
};

}  // namespace QuellarAnalytics
