#include "engine/device/Plugins.h"

#include <map>
#include <mutex>

#include "engine/core/App.h"
#include "engine/scene/Scene.h"

namespace engine::device {
namespace {

// The transparent comparison lets findPlugin search with a string_view without making a string.
std::map<std::string, std::shared_ptr<Plugin>, std::less<>>& plugins() {
  static std::map<std::string, std::shared_ptr<Plugin>, std::less<>> all;
  return all;
}

void deliver(const std::string& name, const std::string& method, const std::string& text) {
  // The list holds components, so the search returns at the first hit; an object with several
  // would otherwise be called several times.
  for (Component* c : Scene::current().all())
    if (c->object()->name() == name) return c->object()->callMethod(method, text);
  logError("A message " + method + " came for " + name + ", which is no object of the scene");
}

}  // namespace

void addPlugin(std::string className, std::shared_ptr<Plugin> plugin) {
  plugins()[std::move(className)] = std::move(plugin);
}

std::shared_ptr<Plugin> findPlugin(std::string_view className) {
  auto found = plugins().find(className);
  return found == plugins().end() ? nullptr : found->second;
}

namespace {

struct Tickets {
  std::mutex guard;
  std::int64_t last = 0;
  std::map<std::int64_t, std::shared_ptr<std::atomic<bool>>> open;
};
Tickets& tickets() {
  static Tickets all;
  return all;
}

}  // namespace

// Changes the caller's list by appending the ticket, so the other arguments must be in it already.
// Numbers start at 1 and are not used twice.
std::shared_ptr<const std::atomic<bool>> addTicket(List& arguments) {
  std::lock_guard lock(tickets().guard);
  auto done = std::make_shared<std::atomic<bool>>(false);
  tickets().open[++tickets().last] = done;
  arguments.push_back(tickets().last);
  return done;
}

void complete(const Value& ticket) {
  std::lock_guard lock(tickets().guard);
  auto found = tickets().open.find(std::int64_t(ticket.number()));
  // An unknown ticket, or one completed before, does nothing.
  if (found == tickets().open.end()) return;
  *found->second = true;
  // The waiter's shared pointer keeps the flag alive after this.
  tickets().open.erase(found);
}

void sendMessage(std::string object, std::string method, std::string text) {
  App::current().post([object = std::move(object), method = std::move(method), text = std::move(text)] {
    deliver(object, method, text);
  });
}

}  // namespace engine::device
