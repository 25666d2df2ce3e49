/*
 * Holds the finished systems as plain owners of their parts. Members are destroyed in reverse
 * order of declaration, so each stands below those it refers to; a new member has to keep to that.
 */
#pragma once

#include "ui/views/ViewAnalytics.h"
#include "ui/views/ViewAnimations.h"
#include "ui/views/ViewPresentation.h"
#include "ui/views/WidgetStack.h"

class ICrashAttachmentDataProviderRegistry;

namespace QuellarModules::ViewFramework {

struct ViewFrameworkSystem {
  std::unique_ptr<IViewLayerFactory> viewLayerFactory;
  std::unique_ptr<IViewStackEvents> viewStackEvents;
  std::unique_ptr<IBaseViewCameraCollection> baseViewCameraCollection;
  std::shared_ptr<CameraDepthSorter> sorter;
  std::unique_ptr<IViewStackFactory> viewStackFactory;
  std::unique_ptr<IViewStack> baseViewStack;
  // Has to go before the stack: its destructor cuts off running requests, and a cut-off close
  // still takes its view off the stack.
  std::unique_ptr<IViewPresentation> viewPresentation;
  std::unique_ptr<BaseViewCameraController> cameraController;
  // Refers to the stack, the events and the camera collection, all declared above and therefore
  // still alive when it goes.
  std::unique_ptr<CameraStackUpdater> cameraStackUpdater;
  std::unique_ptr<ViewAnalytics> viewAnalytics;
};
struct ViewFrameworkSystemBuilder {
  static ViewFrameworkSystem Build(IAnalytics* analytics, ICrashAttachmentDataProviderRegistry* attachments);
};

}  // namespace QuellarModules::ViewFramework

namespace QuellarModules::CanvasViews {

// Owns none of the objects given to Build, though its parts keep using some of them.
struct CanvasViewsSystem {
  std::unique_ptr<IInputController> inputController;
  std::unique_ptr<CanvasViewAnimation> canvasViewAnimation;
  std::unique_ptr<CanvasViewLayerCreator> layerCreator;
  // Declared above the controllers that hold references to these players, so the players go after
  // them.
  std::vector<std::unique_ptr<IGameObjectAnimationPlayer>> players;
  std::unique_ptr<EventTriggerAnimatorController> eventTriggerAnimators;
  std::unique_ptr<IViewFocusAnimatorController> viewFocusAnimatorController;
  std::unique_ptr<IWidgetStackFactory> widgetStackFactory;
  std::unique_ptr<IViewStackWidgetController> viewStackWidgetController;
  std::unique_ptr<IViewAnimationQuerying> viewAnimationQuerying;
  static CanvasViewsSystem Build(IViewStack* baseViewStack, IViewStackEvents* viewStackEvents,
                                 IViewLayerFactory* viewLayerFactory,
                                 IGameObjectAnimationPlayerFactory* animationPlayerFactory);
};

}  // namespace QuellarModules::CanvasViews
