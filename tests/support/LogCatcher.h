/*
 * Swaps the environment's log function for one that stores each line, and puts the former one back
 * at the end. The handler holds `this`, so the object must stay at its address, and nested
 * catchers must end in reverse order.
 */
#pragma once

#include <string>
#include <vector>

#include "engine/core/Environment.h"

// Keeps the log lines of a test instead of printing them.
class LogCatcher {
 public:
  LogCatcher()
      : before_(std::exchange(engine::environment().log,
                              [this](engine::LogType t, std::string_view text, std::string_view) {
                                lines.push_back({t, std::string(text)});
                              })) {}
  ~LogCatcher() { engine::environment().log = before_; }
  bool has(std::string_view part) const {
    for (const auto& [type, text] : lines)
      if (text.find(part) != text.npos) return true;
    return false;
  }
  int count(engine::LogType type) const {
    int n = 0;
    for (const auto& line : lines) n += line.first == type;
    return n;
  }
  // Declared before before_, so the list already exists when the handler is installed.
  std::vector<std::pair<engine::LogType, std::string>> lines;

 private:
  std::function<void(engine::LogType, std::string_view, std::string_view)> before_;
};
