#pragma once

#include <cstdint>
#include <memory>

#include "foundation/fibers/Step.h"

// Something the player must be asked before the game proper starts.
class IPlayerConsent {
 public:
  virtual ~IPlayerConsent() = default;
  virtual std::int32_t GetPriority() const = 0;  // higher ones are asked first
  virtual bool ShouldShow() = 0;
  virtual Step Show() = 0;  // ends when it is answered
};

class IPlayerConsentRegistry {
 public:
  virtual ~IPlayerConsentRegistry() = default;
  virtual void AddConsent(std::shared_ptr<IPlayerConsent> playerConsent) = 0;  // while modules are built
};
