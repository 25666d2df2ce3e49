/*
 * Fetches bundles by address and keeps the downloaded ones as files in one folder. An address in
 * the game's own package is opened in place; any other is looked up in the folder and, failing
 * that, downloaded. The caller polls done(), which stores and opens the answer once it has
 * arrived. File times record the last use, and makeRoomFor deletes by them.
 */
#include "engine/resources/BundleCache.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <optional>
#include <set>
#include <vector>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/resources/Loaders.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "engine/web/WebRequest.h"

namespace engine::bundles {
namespace {

namespace fs = std::filesystem;

constexpr double secondsWithoutProgress = 10;  // a level waits for its sea in the dark

std::uint64_t room = std::uint64_t{500} << 20;

// Files that were found whole since the game started.
std::set<std::string>& whole() {
  static std::set<std::string> files;
  return files;
}
// After a reset isCached opens a stored file again before it vouches for it.
void forgetWhole() {
  whole().clear();
}
LOAD_HOOK(Reset, 0, forgetWhole)

fs::path folder() {
  return fs::path(storage::persistentFolder()) / "bundles";
}

// Addresses come from outside: none of them names a path here.
std::string fileOf(std::string_view address) {
  // Only the part after the last slash is hashed, so two addresses that end in the same name share
  // one stored file. The hash makes a plain file name out of whatever characters come in.
  return (folder() / codecs::toHex(codecs::sha256(address.substr(address.rfind('/') + 1)))).string();
}

// Where a bundle of the game's own package lies; none for any other address.
std::optional<std::string> packaged(std::string_view address) {
  const std::string package = "jar:file://" + resources::folder() + "!/assets/";
  if (!address.starts_with(package)) return {};
  const std::string_view name = address.substr(package.size());
  // A name that leads outside still gives a value rather than none, so callers treat the address
  // as packaged and don't go on to download it.
  return resources::staysInside(name) ? fmt::format("{}/{}", resources::streamingFolder(), name) : "";
}

// None when there is none. One that was damaged counts as none, and goes.
std::shared_ptr<Bundle> open(std::string_view address) {
  const std::string file = fileOf(address);
  std::string fault;
  std::shared_ptr<Bundle> bundle = Bundle::openFile(file, &fault);
  std::error_code none;
  if (bundle) {
    whole().insert(file);
    // makeRoomFor sorts by this time, so opening a bundle moves it to the end of the queue for
    // deletion.
    fs::last_write_time(file, fs::file_time_type::clock::now(), none);  // used just now
  } else if (!fault.empty()) {
    logWarning(fmt::format("The stored bundle of {} is dropped: {}", address, fault));
    fs::remove(file, none);
  }
  return bundle;
}

// `bytes` starts as the size about to be stored and grows by what is there. With room for 500,
// files of 200 (oldest) and 250 and 100 to come, the sum is 550; dropping the oldest leaves 350
// and the loop stops. A bundle larger than the whole room empties the folder and is stored all the
// same.
void makeRoomFor(std::uint64_t bytes) {
  struct Stored {
    fs::file_time_type used;
    std::uint64_t size;
    fs::path file;
  };
  std::vector<Stored> all;
  std::error_code none;
  for (const fs::directory_entry& file : fs::directory_iterator(folder(), none)) {
    all.push_back({file.last_write_time(none), file.file_size(none), file.path()});
    bytes += all.back().size;
  }
  std::ranges::sort(all, {}, &Stored::used);
  for (const Stored& oldest : all) {
    if (bytes <= room) break;
    fs::remove(oldest.file, none);
    bytes -= oldest.size;
  }
}

class Loading final : public Request {
 public:
  explicit Loading(const std::string& address) : address_(address) {
    if (const auto file = packaged(address)) {
      bundle_ = Bundle::openFile(*file, &error_);
      if (!bundle_ && error_.empty()) error_ = "It did not come with the game";
    } else if (!(bundle_ = open(address))) {
      web::Request request;
      request.address = address;
      request.secondsWithoutProgress = secondsWithoutProgress;
      answer_ = web::send(std::move(request));
    }
  }
  // Whoever waits may do so within one frame: the answer is taken in by whoever finds it here.
  bool done() const override {
    // answer_ is null before takeIn runs, while the temporary pointer keeps the answer alive until
    // it returns. Until someone calls done(), bundle() and error() don't show the outcome.
    if (answer_ && answer_->done()) const_cast<Loading*>(this)->takeIn(*std::exchange(answer_, nullptr));
    return !answer_;
  }
  float progress() const override { return answer_ ? answer_->progress() : 1; }
  std::string error() const override { return error_; }
  std::shared_ptr<Bundle> bundle() const override { return bundle_; }
  std::uint64_t bytesDownloaded() const override { return bytesDownloaded_; }

 private:
  void takeIn(const web::Answer& answer) {
    error_ = answer.error();
    if (!error_.empty()) return;
    bytesDownloaded_ = answer.bytes().size();
    const std::string file = fileOf(address_);
    std::error_code none;
    try {
      fs::create_directories(folder(), none);
      makeRoomFor(bytesDownloaded_);
      storage::replaceFile(file, answer.bytes());
      // Opened from the stored file rather than from memory, so what later runs will find is what
      // gets tested.
      bundle_ = Bundle::openFile(file, &error_);
      if (!bundle_) error_ = "What came is no bundle: " + error_;
    } catch (const Error& e) {
      error_ = e.what();
    }
    if (bundle_)
      whole().insert(file);
    else
      fs::remove(file, none);
  }

  std::string address_, error_;
  mutable std::shared_ptr<web::Answer> answer_;  // until it is taken in
  std::shared_ptr<Bundle> bundle_;
  std::uint64_t bytesDownloaded_ = 0;
};

}  // namespace

bool isCached(std::string_view address) {
  std::error_code none;
  if (const auto file = packaged(address)) return fs::exists(*file, none);
  const std::string file = fileOf(address);
  // A file known to be whole needs only the check that it is still there, since makeRoomFor may
  // have removed it; any other is opened once to find out.
  return whole().contains(file) ? fs::exists(file, none) : open(address) != nullptr;
}

std::shared_ptr<Request> load(const std::string& address) {
  return std::make_shared<Loading>(address);
}

// Deletes nothing by itself: the new limit counts from the next download on.
void setRoom(std::uint64_t bytes) {
  room = bytes;
}

}  // namespace engine::bundles
