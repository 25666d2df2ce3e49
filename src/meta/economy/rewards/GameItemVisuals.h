#pragma once

#include <memory>
#include <vector>

#include "meta/economy/items/GameItems.h"

namespace engine {
class RectPlace;
}

// Makes pictures of the items of a domain.
class IGameItemVisualsFactory {
 public:
  virtual ~IGameItemVisualsFactory() = default;
  // The place of a new object that the caller owns; null for an item that it does not know.
  virtual engine::RectPlace* TryCreateVisuals(const GameItemId& gameItemId) = 0;
};

// Factories are asked in the order of registration; the first that knows an item makes its picture.
class IGameItemVisualsFactoryRegistry {
 public:
  virtual ~IGameItemVisualsFactoryRegistry() = default;
  virtual const std::vector<std::shared_ptr<IGameItemVisualsFactory>>& Factories() const = 0;
  virtual void Register(std::shared_ptr<IGameItemVisualsFactory> factory) = 0;
};
