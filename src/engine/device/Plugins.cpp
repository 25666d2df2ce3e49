#include "engine/device/Plugins.h"

#include <map>

#include "engine/core/App.h"
#include "engine/scene/Scene.h"

namespace engine::device {
namespace {

std::map<std::string, std::shared_ptr<Plugin>, std::less<>>& plugins() {
  static std::map<std::string, std::shared_ptr<Plugin>, std::less<>> all;
  return all;
}

void deliver(const std::string& name, const std::string& method, const std::string& text) {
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

void sendMessage(std::string object, std::string method, std::string text) {
  App::current().post([object = std::move(object), method = std::move(method), text = std::move(text)] {
    deliver(object, method, text);
  });
}

}  // namespace engine::device
