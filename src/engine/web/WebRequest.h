#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/Environment.h"

// Requests over the network. They run on a thread of their own; the waiter polls the answer once a frame.
namespace engine::web {

using Headers = std::vector<std::pair<std::string, std::string>>;

struct FormPart {
  std::string name, value;
  std::string fileName;  // not empty: the value is sent as the content of a file of that name
  std::string contentType;
};

// Certificates are checked and redirects aren't followed. Without encryption only the own machine is asked,
// and that past any proxy.
struct Request {
  std::string method = "GET", address;
  Headers headers;
  std::string body;
  std::vector<FormPart> form;          // not empty: sent in place of the body
  double secondsWithoutProgress = 30;  // then it is given up
  std::size_t largestAnswer = std::size_t{64} << 20;
};

// Whoever drops it ends the request. Status, bytes and headers may be read once it is done.
class Answer : public Operation {
 public:
  // error() tells why no answer came, and is the status line from status 400 on; the bytes stay readable.
  virtual int status() const = 0;  // 0: no answer came
  virtual const std::string& bytes() const = 0;
  virtual const Headers& headers() const = 0;
  std::string header(std::string_view name) const;  // whatever the case of its name; empty when it is missing
};

std::shared_ptr<Answer> send(Request request);
// Blocks the calling thread until the answer is there.
std::shared_ptr<Answer> sendAndWait(Request request);

// Without a window, time is virtual: each new request is waited for once, so many real seconds at most.
void waitForNew();
void setPatience(double seconds);  // 5 at first; tests of silent services shorten it

}  // namespace engine::web
