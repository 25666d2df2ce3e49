#pragma once

#include <string>

#include "foundation/fibers/Step.h"

// Work that modules want done beside the game, one step of each task a frame.
class IBackgroundTaskRunner {
 public:
  virtual ~IBackgroundTaskRunner() = default;
  virtual void AddTask(const std::string& id, Step step) = 0;
};
