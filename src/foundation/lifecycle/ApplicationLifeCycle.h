#pragma once

#include <memory>

#include "engine/core/Event.h"

namespace QuellarModules::ApplicationLifeCycle {

// What the rest of the game hears of the application's life.
class IApplicationLifeCycleEvents {
 public:
  virtual ~IApplicationLifeCycleEvents() = default;
  virtual void BootWasCompleted() = 0;  // told by the boot
  // Whether the run before this one got through its boot.
  virtual bool DidCompleteBootstrappingPreviousSession() const = 0;

  engine::Event<> ApplicationWillEnterForeground;  // only after the boot
  engine::Event<> BootCompleted;                   // once
};

}  // namespace QuellarModules::ApplicationLifeCycle

namespace QuellarModules::Foundation {

// The type that most modules ask for.
class IApplicationLifeCycleEvents : public ApplicationLifeCycle::IApplicationLifeCycleEvents {};

}  // namespace QuellarModules::Foundation
