#pragma once

#include <memory>

#include "foundation/fibers/Step.h"

// What the boot asks of the modules when it starts the game; they implement it.
namespace Dunmere {

class IPlayerConsentsPresenter {
 public:
  virtual ~IPlayerConsentsPresenter() = default;
  virtual Step Show() = 0;  // ends when every consent that had to be asked for was
};

class IFirstTimePlayingProvider {
 public:
  virtual ~IFirstTimePlayingProvider() = default;
  virtual bool IsFirstTimePlaying() const = 0;  // no level won yet
};

class IMainLevelFlowFactory {
 public:
  virtual ~IMainLevelFlowFactory() = default;
  virtual std::shared_ptr<IFiberRunnable> Create() = 0;
  // For a level that was won when the game ended: it counts from now on, and the flow, run at home, shows
  // what it pays. None if there is no such level.
  virtual std::shared_ptr<IFiberRunnable> CreateForWonLevel() = 0;
};

namespace Controllers {

// One of the game's top-level screens.
class IPresentationController {
 public:
  virtual ~IPresentationController() = default;
  virtual void OnPushed() = 0;
  virtual Step OnPopped() = 0;
};

class IPresentationControllerStack {
 public:
  virtual ~IPresentationControllerStack() = default;
  virtual Step Push(std::shared_ptr<IPresentationController> controller) = 0;
  virtual Step Pop(std::shared_ptr<IPresentationController> controller) = 0;
  virtual std::shared_ptr<IPresentationController> Top() const = 0;
};

class IMainViewControllerFactory {
 public:
  virtual ~IMainViewControllerFactory() = default;
  virtual std::shared_ptr<IPresentationController> Create() = 0;
};

}  // namespace Controllers
}  // namespace Dunmere
