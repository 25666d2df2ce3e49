/*
 * Builds the view system and the canvas views that work on such a system. Both builders create
 * their parts in order of need, because later constructors take references to earlier parts. The
 * structs they return own these parts, and whatever is only passed in stays with the caller.
 */
#include "ui/views/ViewFramework.h"

#include "diagnostics/crash/CrashAttachments.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::ViewFramework {

namespace {

// Keeps no events itself: the static history is read when the data is asked for, so the text shows
// the state of that moment.
class ViewEventsAttachment final : public ICrashAttachmentDataProvider {
 public:
  std::string GetName() const override { return "ViewEvents"; }
  std::string GetData() const override { return ViewFrameworkDebug::GetViewEvents(); }
};

}  // namespace

BUILDER(ViewFrameworkSystemBuilder)

ViewFrameworkSystem ViewFrameworkSystemBuilder::Build(IAnalytics* analytics,
                                                      ICrashAttachmentDataProviderRegistry* attachments) {
  // The parts refer to each other on the heap, not to members of this struct, so moving the struct
  // out leaves their references valid.
  ViewFrameworkSystem s;
  s.viewLayerFactory = std::make_unique<ViewLayerFactory>();
  // View layers begin at 20, which matches RemoveViewLayersFromLayerMask: its mask keeps bits 0 to
  // 19.
  s.sorter = std::make_shared<CameraDepthSorter>(engine::Vec3{}, ViewEngineLayers::FirstEngineViewLayer);
  s.viewStackEvents = std::make_unique<ViewStackEvents>();
  // Every stack from this factory shares the sorter and the events, so a listener has to compare
  // the stack it is given.
  s.viewStackFactory = std::make_unique<ViewStackFactory>(*s.viewLayerFactory, *s.sorter, *s.viewStackEvents);
  s.baseViewStack = s.viewStackFactory->Create();
  s.viewPresentation = std::make_unique<ViewPresentation>(*s.baseViewStack);
  s.baseViewCameraCollection = std::make_unique<BaseViewCameraCollection>();
  s.cameraController = std::make_unique<BaseViewCameraController>(*s.baseViewCameraCollection);
  s.cameraStackUpdater =
      std::make_unique<CameraStackUpdater>(*s.baseViewStack, *s.viewStackEvents, *s.baseViewCameraCollection);
  // Both arguments of Build are dereferenced without a test, so neither may be null.
  s.viewAnalytics = std::make_unique<ViewAnalytics>(*s.baseViewStack, *s.viewStackEvents, *analytics);
  ViewFrameworkDebug::InjectDependencies(*s.viewStackEvents);
  attachments->Register(std::make_shared<ViewEventsAttachment>());
  return s;
}

}  // namespace QuellarModules::ViewFramework

namespace QuellarModules::CanvasViews {

BUILDER(CanvasViewsSystem)

CanvasViewsSystem CanvasViewsSystem::Build(IViewStack* stack, IViewStackEvents* events,
                                           IViewLayerFactory* layers,
                                           IGameObjectAnimationPlayerFactory* players) {
  CanvasViewsSystem s;
  // Each call makes a further player and stores it in the struct. The reference stays valid when
  // the vector grows, since only the owning pointers move.
  auto autonomous = [&]() -> IGameObjectAnimationPlayer& {
    return *s.players.emplace_back(
        std::make_unique<GameObjectAnimations::AutonomousAnimationPlayer>(players->CreatePlayer()));
  };
  s.inputController = std::make_unique<InputController>();
  s.canvasViewAnimation = std::make_unique<CanvasViewAnimation>(*players);
  s.layerCreator = std::make_unique<CanvasViewLayerCreator>(16.0f, 60.0f, nullptr,
                                                            s.canvasViewAnimation.get(), *s.inputController);
  // The factory stores the bare pointer, so the creator has to live as long as layers are made
  // through it.
  layers->RegisterCreator(s.layerCreator.get());
  s.eventTriggerAnimators = std::make_unique<EventTriggerAnimatorController>(autonomous());
  // Shared by the focus animators and ViewAnimationQuerying; a second call of autonomous() would
  // give the latter a different player.
  IGameObjectAnimationPlayer& focus = autonomous();
  s.viewFocusAnimatorController = std::make_unique<ViewFocusAnimatorController>(*stack, *events, focus);
  s.widgetStackFactory = std::make_unique<WidgetStackFactory>(*stack, *s.canvasViewAnimation);
  s.viewStackWidgetController = std::make_unique<ViewStackWidgetController>(*s.widgetStackFactory);
  s.viewAnimationQuerying = std::make_unique<ViewAnimationQuerying>(focus, *s.canvasViewAnimation);
  MakeEventSystem();
  return s;
}

}  // namespace QuellarModules::CanvasViews
