#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "foundation/fibers/Step.h"

// An alert of the device itself. It works before the game is composed, and when little of it still does.
class PlatformAlertView {
 public:
  // Steps that end when the player has answered.
  static Step Show(std::string title, std::string message, std::string button0Text);
  // `callback` gets 1 for the second button, 0 for the first and for an alert that was cancelled.
  static Step Show(std::string title, std::string message, std::string button0Text, std::string button1Text,
                   std::function<void(std::int32_t)> callback);
};
