#pragma once

#include <memory>
#include <string>

#include "engine/device/Plugins.h"

namespace AndroidPluginManager {

// The game's plug-in of that class; none, and an error line, when the device has no such one.
std::shared_ptr<engine::device::Plugin> GetPlugin(const std::string& fullyQualifiedClassName);

}  // namespace AndroidPluginManager
