/*
 * Runs an HTTP server on the loopback address in a thread of its own and turns each request into a
 * call of one handler. Server::answer translates the request, calls the handler and writes what it
 * returned, or holds or breaks the connection when told to. The handler runs on the server's
 * threads and must bear simultaneous calls.
 */
#include "service/Port.h"

#include <fmt/format.h>
#include <httplib.h>
#include <strings.h>

#include <atomic>
#include <condition_variable>
#include <thread>

#include "engine/core/Errors.h"

namespace service {

std::string Incoming::header(std::string_view name) const {
  for (const auto& [key, value] : headers)
    if (key.size() == name.size() && strncasecmp(key.data(), name.data(), name.size()) == 0) return value;
  return {};
}

struct Port::Server {
  httplib::Server http;
  std::function<Outgoing(const Incoming&)> handler;
  std::thread thread;
  int port = 0;
  std::mutex guard;
  std::condition_variable closing;
  bool closed = false;

  void answer(const httplib::Request& from, httplib::Response& to) {
    Incoming incoming{from.method, from.path, {from.headers.begin(), from.headers.end()}, from.body, {}};
    for (const auto& [name, part] : from.files)
      incoming.form.push_back({part.name, part.content, part.filename, part.content_type});
    Outgoing outgoing = handler(incoming);
    if (outgoing.silent) {
      // Keeps this worker waiting until the port closes, then breaks the connection.
      std::unique_lock lock(guard);
      closing.wait(lock, [this] { return closed; });
      outgoing.cut = true;
    }
    to.status = outgoing.status;
    for (const auto& [name, value] : outgoing.headers) to.set_header(name, value);
    if (outgoing.cut)
      to.set_content_provider(outgoing.body.size() + 1, outgoing.contentType,
                              [](std::size_t, std::size_t, httplib::DataSink&) { return false; });
    else
      to.set_content(outgoing.body, outgoing.contentType);
  }
};

Port::Port(std::function<Outgoing(const Incoming&)> handler) : server_(std::make_unique<Server>()) {
  Server& s = *server_;
  s.handler = std::move(handler);
  s.http.set_tcp_nodelay(true);        // else an answer takes 44 ms
  s.http.set_keep_alive_max_count(1);  // else the end waits for idle connections
  auto answer = [&s](const httplib::Request& from, httplib::Response& to) { s.answer(from, to); };
  s.http.Get(".*", answer).Post(".*", answer).Put(".*", answer).Delete(".*", answer);
  s.port = s.http.bind_to_any_port("127.0.0.1");
  if (s.port <= 0) throw engine::InputOutputError("The local service found no free port");
  // The port is bound before the thread starts, so its number is known here. The wait below
  // matters to the destructor, as stop does nothing to a server that is not yet running.
  s.thread = std::thread([&s] { s.http.listen_after_bind(); });
  while (!s.http.is_running()) std::this_thread::yield();
}

Port::~Port() {
  {
    // Silent requests must be released first, or join would wait for their workers forever.
    std::lock_guard lock(server_->guard);
    server_->closed = true;
  }
  server_->closing.notify_all();
  server_->http.stop();
  server_->thread.join();
}

std::string Port::address() const {
  return fmt::format("http://127.0.0.1:{}", server_->port);
}

}  // namespace service
