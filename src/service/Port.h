#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "engine/web/WebRequest.h"

// What stands in for the world outside while the game grows. A build for phones leaves this folder out.
namespace service {

struct Incoming {
  std::string method, path;
  engine::web::Headers headers;
  std::string body;
  std::vector<engine::web::FormPart> form;
  std::string header(std::string_view name) const;
};

struct Outgoing {
  int status = 200;
  std::string body, contentType = "application/json";
  engine::web::Headers headers;
  bool silent = false;  // never answers
  bool cut = false;     // closes the connection in the middle of the answer
};

// Answers requests on a free port of this machine. The handler is called on threads of the port's own, and
// not again once the port is gone.
class Port {
 public:
  explicit Port(std::function<Outgoing(const Incoming&)> handler);
  ~Port();
  Port(const Port&) = delete;

  std::string address() const;  // "http://127.0.0.1:PORT"

 private:
  struct Server;
  std::unique_ptr<Server> server_;
};

}  // namespace service
