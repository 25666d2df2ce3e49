/*
 * Keeps events on disk in a row of files, the pools, ordered from oldest to newest. New events go
 * to the last pool until it is too large or locked for reading, and then a new one is begun; when
 * there are too many, the oldest is dropped. In a file each record is followed by a comma, and
 * both the repair of a cut-off file at startup and the conversion to a JSON list depend on that.
 * File names are times, which is how the order survives a restart.
 */
#include "diagnostics/analytics/EventsStore.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "engine/core/Environment.h"
#include "engine/core/FileError.h"
#include "engine/storage/Storage.h"
#include "foundation/fibers/Fiber.h"

namespace QuellarAnalytics {
namespace {

namespace fs = std::filesystem;

constexpr std::int64_t ticksFrom1To1601 = 504'911'232'000'000'000;

// The end of the last record that is followed by its comma, outside of any text.
std::size_t endOfWholeRecords(const std::string& text) {
  // In {"a":1},{"b": the first comma outside of a record is at 7, so 8 is returned and the started
  // second record is left out. Without such a comma the result is 0.
  std::size_t end = 0;
  int depth = 0;
  bool quoted = false;
  for (std::size_t i = 0; i < text.size(); i++) {
    char c = text[i];
    if (quoted) {
      if (c == '\\')
        i++;
      else if (c == '"')
        quoted = false;
    } else if (c == '"') {
      quoted = true;
    } else if (c == '{' || c == '[') {
      depth++;
    } else if (c == '}' || c == ']') {
      depth--;
    } else if (c == ',' && depth == 0) {
      end = i + 1;
    }
  }
  return end;
}

}  // namespace

EventsPool::EventsPool(std::string path) : filePath_(std::move(path)) {
  // Writes nothing, but opening creates the file; a path that can't be written thus throws already
  // here.
  if (!fs::exists(filePath_)) Append("");
}

std::int64_t EventsPool::Size() const {
  std::error_code none;
  const std::uintmax_t size = fs::file_size(filePath_, none);
  return none ? 0 : std::int64_t(size);
}

std::string EventsPool::Filename() const {
  return fs::path(filePath_).filename().string();
}

std::int64_t EventsPool::CreationTime() const {
  const std::string name = fs::path(filePath_).stem().string();
  std::int64_t time = 0;
  auto [end, error] = std::from_chars(name.data(), name.data() + name.size(), time);
  // The whole name has to be a number. Any other name counts as time 0 and is sorted to the front
  // as the oldest.
  return error == std::errc() && end == name.data() + name.size() ? time : 0;
}

// Either the whole text is added or, as far as truncating works, none of it: after a failed write
// the file is cut back to its former length. Short writes go on with the rest.
void EventsPool::Append(const std::string& text) {
  auto fail = [&] {
    return engine::FileError(filePath_ + ": can't be written: " + std::strerror(errno), errno);
  };
  const int file = ::open(filePath_.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
  if (file < 0) throw fail();
  const ::off_t before = ::lseek(file, 0, SEEK_END);
  for (std::string_view rest = text; !rest.empty();) {
    const ::ssize_t written = ::write(file, rest.data(), rest.size());
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) {
      // Built first, because ftruncate and close may overwrite errno.
      const engine::FileError error = fail();
      if (::ftruncate(file, before) != 0) engine::logWarning(filePath_ + ": a broken record stays");
      ::close(file);
      throw error;
    }
    rest.remove_prefix(std::size_t(written));
  }
  ::close(file);
}

std::string EventsPool::ReadText() const {
  std::ifstream in(filePath_, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

Step EventsPool::ReadTextAsync(EnumeratorResult<EventsReadResult> result) {
  // Keeps the pool alive while the fiber is suspended, even if the store removes it meanwhile.
  auto self = shared_from_this();
  std::ifstream in(filePath_, std::ios::binary);
  if (!in) throw engine::FileError(filePath_ + ": can't be read", errno);
  std::string text;
  char chunk[1024];
  // Yields after each chunk to spread the reading: 2500 bytes take three steps of 1024, 1024 and
  // 452. The result is set only once the text is complete.
  for (in.read(chunk, sizeof chunk); in.gcount() > 0; in.read(chunk, sizeof chunk)) {
    text.append(chunk, std::size_t(in.gcount()));
    co_yield nullptr;
  }
  result.set({std::move(text), self});
}

void EventsPool::Delete() const {
  std::error_code alreadyGone;
  fs::remove(filePath_, alreadyGone);
}

void EventsPool::DropBrokenEnd() {
  const std::string text = ReadText();
  if (const std::size_t whole = endOfWholeRecords(text); whole != text.size())
    fs::resize_file(filePath_, whole);
}

EventsStore::EventsStore(const std::string& directory, std::size_t maxPools)
    : directory_(engine::storage::persistentFolder() + "/" + directory + "/"), maxPools_(maxPools) {
  // The directory must exist before the pools are loaded, since directory_iterator throws on a
  // missing one.
  EnsureEventStoreDirectoryExists();
  LoadSortedEventPools();
}

void EventsStore::EnsureEventStoreDirectoryExists() const {
  std::error_code error;
  fs::create_directories(directory_, error);
  if (error) throw engine::FileError(directory_ + ": can't be made: " + error.message(), error.value());
}

void EventsStore::LoadSortedEventPools() {
  for (const auto& entry : fs::directory_iterator(directory_))
    if (entry.path().extension() == FILE_EXTENSION)
      pools_.push_back(std::make_shared<EventsPool>(entry.path().string()));
  std::sort(pools_.begin(), pools_.end(), [](const auto& a, const auto& b) {
    return std::pair(a->CreationTime(), a->Filename()) < std::pair(b->CreationTime(), b->Filename());
  });
  // Cuts each file back to its whole records first; a file with none left is then empty and is
  // deleted.
  std::erase_if(pools_, [](const std::shared_ptr<EventsPool>& pool) {
    pool->DropBrokenEnd();
    if (!pool->IsEmpty()) return false;
    pool->Delete();
    return true;
  });
}

// Afterwards the last pool is unlocked and can take events. The size is checked before writing, so
// a pool may pass MAX_SIZE by one write. maxPools_ must be at least 1, or the new pool itself
// would be removed. The oldest goes even when it is locked.
void EventsStore::CheckPools() {
  const std::shared_ptr<EventsPool> current = CurrentPool();
  if (!current || current->Size() > EventsPool::MAX_SIZE) pools_.push_back(CreatePool());
  if (pools_.size() > maxPools_) RemovePool(pools_.front());
}

std::shared_ptr<EventsPool> EventsStore::CreatePool() {
  std::int64_t name = engine::environment().utc().ticks - ticksFrom1To1601;
  // Keeps the names rising when the clock was set back: after a pool named 1000, a clock at 990
  // gives 1001.
  if (!pools_.empty()) name = std::max(name, pools_.back()->CreationTime() + 1);
  auto path = [&] { return directory_ + std::to_string(name) + FILE_EXTENSION; };
  while (fs::exists(path())) name++;  // two in one tick of the clock
  return std::make_shared<EventsPool>(path());
}

void EventsStore::AddEvent(const std::string& eventData) {
  CheckPools();
  pools_.back()->Add(eventData);
}

// The text is written as it is, so each record in it must already have its comma.
void EventsStore::Append(const std::string& eventsData) {
  CheckPools();
  pools_.back()->Append(eventsData);
}

std::shared_ptr<EventsPool> EventsStore::CurrentPool() const {
  return pools_.empty() || pools_.back()->IsLocked ? nullptr : pools_.back();
}

std::shared_ptr<EventsPool> EventsStore::GetFirstUnlockedPool() const {
  for (const auto& pool : pools_)
    if (!pool->IsLocked) return pool;
  return nullptr;
}

// Takes the oldest unlocked pool, or null if there is none. If it was also the newest, the next
// event starts a new pool.
std::shared_ptr<EventsPool> EventsStore::LockNextReadableEventsPool() {
  std::shared_ptr<EventsPool> pool = GetFirstUnlockedPool();
  if (pool) pool->IsLocked = true;
  return pool;
}

void EventsStore::RemovePool(const std::shared_ptr<EventsPool>& pool) {
  const std::shared_ptr<EventsPool> kept = pool;  // may be an element of the list
  kept->Delete();
  std::erase(pools_, kept);
}

void EventsStore::Clear() {
  while (!pools_.empty()) RemovePool(pools_.back());
}

// Turns {"a":1},{"b":2}, into [{"a":1},{"b":2}]. A text that doesn't end with a comma gives an
// empty list, whatever else it holds.
std::string EventsStore::ConvertToJsonList(const std::string& eventsData) {
  if (!eventsData.ends_with(',')) return "[]";
  return "[" + eventsData.substr(0, eventsData.size() - 1) + "]";
}

bool EventsStore::IsStorageException(const std::exception_ptr& error) {
  if (error) try {
      std::rethrow_exception(error);
    } catch (const engine::FileError& refused) {
      return refused.missing() || refused.denied();
    } catch (const fs::filesystem_error& refused) {
      // Wrapped in a FileError so that both kinds of error are judged by the same missing() and
      // denied().
      const engine::FileError same(refused.what(), refused.code().value());
      return same.missing() || same.denied();
    } catch (...) {
    }
  return false;
}

}  // namespace QuellarAnalytics
