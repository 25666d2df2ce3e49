#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <string_view>

#include "engine/types/Value.h"

namespace engine::device {

// Code on the device's own side, found by the name of its class and called by the names of its methods.
class Plugin {
 public:
  virtual ~Plugin() = default;
  // Throws for a method that it does not have.
  virtual Value call(std::string_view method, const List& arguments = {}) = 0;
};

// A module brings the stand-in for its own one; a later one of the same name replaces it.
void addPlugin(std::string className, std::shared_ptr<Plugin> plugin);
std::shared_ptr<Plugin> findPlugin(std::string_view className);  // none for an unknown one

// For calls that end later: the last argument is then a ticket, which the plug-in gives to `complete`, from any
// thread. The flag is set by that.
std::shared_ptr<const std::atomic<bool>> addTicket(List& arguments);
void complete(const Value& ticket);

// The way back: at the start of the next frame the scene object of that name gets the call, with the text.
// From any thread.
void sendMessage(std::string object, std::string method, std::string text = {});

}  // namespace engine::device
