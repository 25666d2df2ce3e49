/*
 * Runs web requests through one libcurl multi handle on a background thread. A request becomes a
 * Transfer, shared by the caller's Handle and the thread's Line. The thread alone works the curl
 * handles and fills in the result, then sets `finished`; until then a Handle gives out only
 * progress and placeholders. In the other direction the caller can only set `dropped`, and the
 * thread ends the transfer when it sees that.
 */
#include "engine/web/WebRequest.h"

#include <curl/curl.h>
#include <strings.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <map>
#include <mutex>
#include <thread>

#include "engine/core/Errors.h"

namespace engine::web {
namespace {

// Owns what libcurl only points to while it sends: the body in `request`, the header list, the
// form and the error buffer. So it must stay in place until its handle has left the multi handle.
struct Transfer {
  explicit Transfer(Request asked) : request(std::move(asked)) {}
  ~Transfer() {
    curl_slist_free_all(headerList);
    curl_mime_free(form);
    if (curl) curl_easy_cleanup(curl);
  }

  Request request;
  CURL* curl = nullptr;
  curl_slist* headerList = nullptr;
  curl_mime* form = nullptr;
  char reason[CURL_ERROR_SIZE] = "";

  int status = 0;
  std::string statusLine, bytes, error;
  Headers headers;
  std::atomic<float> progress = 0;
  std::atomic<bool> finished = false, dropped = false;
};

class Handle final : public Answer {
 public:
  explicit Handle(std::shared_ptr<Transfer> transfer) : transfer_(std::move(transfer)) {}
  ~Handle() override;
  // The acquire pairs with the release in Line::end(): whoever sees true also sees the status,
  // bytes, headers and error written before it.
  bool done() const override { return transfer_->finished.load(std::memory_order_acquire); }
  float progress() const override { return done() ? 1.0f : transfer_->progress.load(); }
  std::string error() const override { return done() ? transfer_->error : std::string(); }
  int status() const override { return done() ? transfer_->status : 0; }
  const std::string& bytes() const override { return checked().bytes; }
  const Headers& headers() const override { return checked().headers; }

 private:
  const Transfer& checked() const {
    if (!done()) throw Error("The answer to a request was read before it came");
    return *transfer_;
  }
  std::shared_ptr<Transfer> transfer_;
};

// Lets libcurl take the address apart, so that the host is compared whole and without its port:
// localhost:8080 counts, localhost.example doesn't. An address that can't be parsed counts as
// foreign.
bool isOwnMachine(const std::string& address) {
  CURLU* url = curl_url();
  char* host = nullptr;
  bool own = false;
  if (curl_url_set(url, CURLUPART_URL, address.c_str(), 0) == CURLUE_OK &&
      curl_url_get(url, CURLUPART_HOST, &host, 0) == CURLUE_OK) {
    std::string_view name = host;
    own = name == "localhost" || name == "[::1]" || name == "127.0.0.1";
  }
  curl_free(host);
  curl_url_cleanup(url);
  return own;
}

// libcurl passes 1 as the second argument, so `count` is in bytes. Returning less than `count`
// breaks the transfer off. With a limit of 10 and 8 bytes held, 2 more are taken, but 3 end it.
std::size_t receiveBytes(char* data, std::size_t, std::size_t count, void* to) {
  auto& transfer = *static_cast<Transfer*>(to);
  if (transfer.bytes.size() + count > transfer.request.largestAnswer) {
    std::snprintf(transfer.reason, sizeof transfer.reason, "The answer is too large");
    return 0;
  }
  transfer.bytes.append(data, count);
  return count;
}

std::size_t receiveHeader(char* data, std::size_t, std::size_t count, void* to) {
  auto& transfer = *static_cast<Transfer*>(to);
  std::string_view line(data, count);
  while (!line.empty() && (line.back() == '\n' || line.back() == '\r')) line.remove_suffix(1);
  if (line.starts_with("HTTP/")) {  // also of the interim answers before the last one
    transfer.headers.clear();
    transfer.statusLine = line;
  } else if (std::size_t colon = line.find(':'); colon != line.npos) {
    std::string_view value = line.substr(colon + 1);
    // For a blank value the search gives npos; the minimum turns that into the whole length and
    // leaves an empty value.
    value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
    transfer.headers.emplace_back(line.substr(0, colon), value);
  }
  return count;
}

// Both directions count together: 100 of 100 sent and 50 of 300 received give 150 / 400 = 0.375. A
// size not yet known is 0, so the figure can fall once the answer's size arrives. Returning 1
// makes libcurl abort.
int showProgress(void* to, curl_off_t size, curl_off_t got, curl_off_t sendSize, curl_off_t sent) {
  auto& transfer = *static_cast<Transfer*>(to);
  if (size + sendSize > 0) transfer.progress = float(double(got + sent) / double(size + sendSize));
  return transfer.dropped ? 1 : 0;
}

void prepare(Transfer& t) {
  const Request& r = t.request;
  CURL* curl = t.curl = curl_easy_init();
  curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, t.reason);
  curl_easy_setopt(curl, CURLOPT_PRIVATE, &t);
  curl_easy_setopt(curl, CURLOPT_URL, r.address.c_str());
  // Keeps libcurl from using signals for its timeouts, which don't go with several threads.
  curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
  if (isOwnMachine(r.address)) {
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(curl, CURLOPT_NOPROXY, "*");
  } else {
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "https");
  }
  curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
  // The cast cuts fractions off, so 0.5 would become 0, which switches this limit off and gives
  // the connection libcurl's long default. Hence at least 1.
  curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, std::max(1L, long(r.secondsWithoutProgress)));
  curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, std::max(1L, long(r.secondsWithoutProgress)));
  if (!r.form.empty()) {
    t.form = curl_mime_init(curl);
    for (const FormPart& one : r.form) {
      curl_mimepart* part = curl_mime_addpart(t.form);
      curl_mime_name(part, one.name.c_str());
      curl_mime_data(part, one.value.data(), one.value.size());
      if (!one.fileName.empty()) curl_mime_filename(part, one.fileName.c_str());
      if (!one.contentType.empty()) curl_mime_type(part, one.contentType.c_str());
    }
    curl_easy_setopt(curl, CURLOPT_MIMEPOST, t.form);
  } else if (r.method == "HEAD") {
    // Tells libcurl not to wait for a body. Naming HEAD as a custom method would leave it waiting
    // for one.
    curl_easy_setopt(curl, CURLOPT_NOBODY, 1L);
  } else if (r.method != "GET" || !r.body.empty()) {
    // The size is given because a body may contain zero bytes. libcurl doesn't copy the body.
    // These options alone would mean POST; the custom method below puts the real name in its
    // place.
    curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(r.body.size()));
    curl_easy_setopt(curl, CURLOPT_POSTFIELDS, r.body.data());
  }
  if (r.method != "HEAD") curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, r.method.c_str());
  // A name with nothing after the colon removes libcurl's own header, here the one that would have
  // a larger body wait for an interim answer.
  t.headerList = curl_slist_append(nullptr, "Expect:");
  for (const auto& [name, value] : r.headers) {
    // The semicolon is libcurl's way to send a header with an empty value; a colon would remove
    // the header instead.
    std::string line = value.empty() ? name + ";" : name + ": " + value;
    // A line break would smuggle in further headers.
    if (line.find_first_of("\r\n") == line.npos) t.headerList = curl_slist_append(t.headerList, line.c_str());
  }
  curl_easy_setopt(curl, CURLOPT_HTTPHEADER, t.headerList);
  curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, receiveBytes);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, &t);
  curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, receiveHeader);
  curl_easy_setopt(curl, CURLOPT_HEADERDATA, &t);
  curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, showProgress);
  curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &t);
  curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
}

// The thread that all transfers run on. It stays until the process ends.
class Line {
 public:
  void add(std::shared_ptr<Transfer> transfer) {
    std::lock_guard lock(guard_);
    if (!multi_) {
      curl_global_init(CURL_GLOBAL_DEFAULT);
      multi_ = curl_multi_init();
      std::thread([this] { loop(); }).detach();
    }
    arriving_.push_back(transfer);
    // Keeps the list from growing when nobody calls waitForNew().
    std::erase_if(fresh_, [](const auto& f) { return f->finished.load(); });
    fresh_.push_back(std::move(transfer));
    curl_multi_wakeup(multi_);
  }
  void wake() {
    std::lock_guard lock(guard_);
    if (multi_) curl_multi_wakeup(multi_);
  }
  void waitForNew() {
    std::unique_lock lock(guard_);
    // The list is emptied first, so each transfer is waited for once, and requests added meanwhile
    // don't disturb the loop. The patience holds for each in turn: three silent ones at 5 seconds
    // can take 15.
    for (const auto& transfer : std::exchange(fresh_, {})) waitFor(lock, *transfer, patience_);
  }
  void waitFor(const Transfer& transfer) {
    std::unique_lock lock(guard_);
    finished_.wait(lock, [&] { return transfer.finished.load(); });
  }
  void setPatience(double seconds) {
    std::lock_guard lock(guard_);
    patience_ = seconds;
  }

 private:
  void waitFor(std::unique_lock<std::mutex>& lock, const Transfer& transfer, double seconds) {
    finished_.wait_for(lock, std::chrono::duration<double>(seconds),
                       [&] { return transfer.finished || transfer.dropped; });
  }

  void loop() {
    std::map<CURL*, std::shared_ptr<Transfer>> running;
    for (;;) {
      std::vector<std::shared_ptr<Transfer>> arriving;
      {
        std::lock_guard lock(guard_);
        // Taken out under the lock, so that preparing the transfers doesn't hold up add().
        arriving.swap(arriving_);
      }
      for (auto& transfer : arriving) {
        prepare(*transfer);
        curl_multi_add_handle(multi_, transfer->curl);
        running.emplace(transfer->curl, std::move(transfer));
      }
      for (auto one = running.begin(); one != running.end();) {
        // end() erases `one`, so the next position is fetched before.
        auto next = std::next(one);
        if (one->second->dropped) end(running, one, "The request was dropped");
        one = next;
      }
      int active = 0, left = 0;
      curl_multi_perform(multi_, &active);
      while (CURLMsg* message = curl_multi_info_read(multi_, &left))
        if (message->msg == CURLMSG_DONE) {
          // Copied now, since removing the handle in end() makes the message invalid.
          CURLcode result = message->data.result;
          auto one = running.find(message->easy_handle);
          Transfer& t = *one->second;
          long status = 0;
          curl_easy_getinfo(t.curl, CURLINFO_RESPONSE_CODE, &status);
          if (result == CURLE_OK) t.status = int(status);
          end(running, one, result == CURLE_OK ? "" : *t.reason ? t.reason : curl_easy_strerror(result));
        }
      // Sleeps until a socket is ready, a wakeup comes or a second has passed, even with no
      // transfer running.
      curl_multi_poll(multi_, nullptr, 0, 1000, nullptr);
    }
  }

  template <class Running>
  void end(Running& running, typename Running::iterator one, std::string error) {
    std::shared_ptr<Transfer> t = std::move(one->second);
    running.erase(one);
    curl_multi_remove_handle(multi_, t->curl);
    if (error.empty() && t->status >= 400) error = t->statusLine;
    t->error = std::move(error);
    // Without the lock, a waiter between its check and its sleep could miss the notice.
    std::lock_guard lock(guard_);
    t->finished.store(true, std::memory_order_release);
    finished_.notify_all();
  }

  // Guards both lists, the patience and the start of the thread. The map in loop() belongs to the
  // thread alone.
  std::mutex guard_;
  std::condition_variable finished_;
  CURLM* multi_ = nullptr;
  std::vector<std::shared_ptr<Transfer>> arriving_, fresh_;
  double patience_ = 5;
};

Line& line() {
  // Not deleted, because the detached thread still uses it while the process exits.
  static Line* one = new Line;
  return *one;
}

Handle::~Handle() {
  if (done()) return;
  // Only a mark: the curl handle may be in use on the other thread, which holds its own share of
  // the transfer.
  transfer_->dropped = true;
  line().wake();
}

}  // namespace

std::string Answer::header(std::string_view name) const {
  // Of several headers with the same name, the first is returned. Throws while the answer isn't
  // done, as headers() does.
  for (const auto& [key, value] : headers())
    if (key.size() == name.size() && strncasecmp(key.data(), name.data(), name.size()) == 0) return value;
  return {};
}

std::shared_ptr<Answer> send(Request request) {
  auto transfer = std::make_shared<Transfer>(std::move(request));
  auto handle = std::make_shared<Handle>(transfer);
  line().add(std::move(transfer));
  return handle;
}

std::shared_ptr<Answer> sendAndWait(Request request) {
  auto transfer = std::make_shared<Transfer>(std::move(request));
  auto handle = std::make_shared<Handle>(transfer);
  line().add(transfer);
  // Has no time limit of its own and ignores the patience; a silent service is given up by the
  // limits set in prepare().
  line().waitFor(*transfer);
  return handle;
}

void waitForNew() {
  line().waitForNew();
}

void setPatience(double seconds) {
  line().setPatience(seconds);
}

}  // namespace engine::web
