/*
 * Declares the controller behind the home screen and the system that builds its factory and tab
 * registry. The controller makes its view when it acquires the screen and drops it when it loses
 * it, so one controller can go through this several times.
 */
#pragma once

#include "foundation/boot/GameStart.h"
#include "meta/economy/lives/Lives.h"
#include "play/mainlevels/OutOfContent.h"
#include "ui/screens/Flows.h"
#include "ui/screens/TabArea.h"

// The home screen: a bar of tabs that the modules bring, and the content of the chosen one.
namespace Dunmere::MainScreen {

using QuellarModules::ViewFramework::IViewStack;

// Plain pointers that own nothing: whatever they point to must outlive each controller, which
// holds its own copy of this struct.
struct MainScreenServices {
  IViewStack* viewStack;
  ITabContentControllerRegistry* tabContentControllerRegistry;
  IFirstTimePlayingProvider* firstTimePlayingProvider;
  IOutOfContentController* outOfContentController;
  const ILives* lives;
};

class MainViewController final : public Controllers::IPresentationController, public IFullScreenOwner {
 public:
  explicit MainViewController(const MainScreenServices& services) : services_(services) {}
  void OnPushed() override {}
  Step OnPopped() override { co_return; }
  Step ScreenAcquired() override;
  Step ScreenLost() override;

 private:
  bool GoesStraightIntoTheFirstLevel();
  Step CreateView(bool behindOthers = false);

  MainScreenServices services_;
  // Set by the first acquisition and not reset, so the direct way into the level is open once per
  // controller.
  bool wasAcquired_ = false;
  engine::ScopedToken leavingCharts_;
  // Runs the creation of the view when an event, not a screen change, asks for it.
  FiberRunner fiberRunner_{FiberBucket::Update};
  engine::Ref<MainView> mainView_;
  std::unique_ptr<TabAreaController> tabAreaController_;
};

struct MainScreenSystem {
  std::unique_ptr<ITabContentControllerRegistry> tabContentControllerRegistry;
  std::unique_ptr<Controllers::IMainViewControllerFactory> mainViewControllerFactory;
  static MainScreenSystem Build(IViewStack* viewStack, IFirstTimePlayingProvider* firstTimePlayingProvider,
                                IOutOfContentController* outOfContentController, ILives* lives);
};

}  // namespace Dunmere::MainScreen
