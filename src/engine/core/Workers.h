#pragma once

#include <functional>
#include <memory>

#include "engine/core/Environment.h"

// Work off the main thread. The waiter polls the item once per frame; its data belong to both sides. A
// failure that nobody has asked for is logged as an error.
namespace engine::workers {

class Item : public Operation {
 public:
  // Rethrows what the work threw, once it is done.
  virtual void check() const = 0;
};

std::shared_ptr<Item> run(std::function<void()> work);
// Without a window, time is virtual: each new item is waited for once, five seconds at most.
void waitForNew();

}  // namespace engine::workers
