/*
 * Announces completed tasks; the tree is passed by reference, so a forward declaration of its type
 * is enough.
 */
#pragma once

#include <string>

#include "engine/core/Event.h"

namespace QuellarModules::TaskSystem {

class ITaskTree;

class ITaskEvents {
 public:
  virtual ~ITaskEvents() = default;
  engine::Event<const std::string& /*taskTreeId*/, ITaskTree&, const std::string& /*taskId*/> TaskCompleted;
};

}  // namespace QuellarModules::TaskSystem
