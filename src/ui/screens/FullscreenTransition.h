#pragma once

#include "ui/screens/Flows.h"

namespace QuellarModules::ViewFramework {
class IOverlayView;
}

// Dips to black, unless something else was set for the next change.
class IFullscreenTransitionController : public IFullScreenTransition {
 public:
  virtual void SetNextTransition(std::shared_ptr<IFullScreenTransition> nextTransition) = 0;  // used once
};

class IFullscreenTransitionViewFactory {
 public:
  virtual ~IFullscreenTransitionViewFactory() = default;
  // An overlay that covers the screen already; it is taken off and destroyed when the new owner is ready.
  virtual std::shared_ptr<IFullScreenTransition> CreateView(
      QuellarModules::ViewFramework::IOverlayView* overlayView) = 0;
};
