#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/core/Event.h"
#include "foundation/fibers/Step.h"

// A life is what an attempt costs that is not won.
namespace QuellarModules::Lives {

class ILives {
 public:
  virtual ~ILives() = default;
  engine::Event<> LifeCountChanged;
  virtual std::int32_t GetLivesCount() const = 0;
  virtual void FillAllLives(const std::string& analyticsTag) = 0;
  virtual void ConsumeOneLife(const std::string& analyticsTag) = 0;
  virtual bool IsOutOfLives() const = 0;
};

// Takes a life for an attempt that was not won, unless it lasted as long as a life takes to come back.
class IUncompletedLevelAttemptLivesConsumer {
 public:
  virtual ~IUncompletedLevelAttemptLivesConsumer() = default;
  virtual bool TryConsume(std::int32_t levelAttemptDurationInSeconds) = 0;  // true when one was taken
};

// The pop-up about lives that fits what the player has.
class ILivesViewController {
 public:
  virtual ~ILivesViewController() = default;
  virtual Step ShowView() = 0;  // ends when it was closed
};
class ILivesViewControllerFactory {
 public:
  virtual ~ILivesViewControllerFactory() = default;
  virtual std::shared_ptr<ILivesViewController> CreateLivesViewController() = 0;
};

}  // namespace QuellarModules::Lives

using QuellarModules::Lives::ILives;
using QuellarModules::Lives::ILivesViewControllerFactory;
using QuellarModules::Lives::IUncompletedLevelAttemptLivesConsumer;
