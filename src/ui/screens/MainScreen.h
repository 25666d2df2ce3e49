/*
 * Declares the parts behind the home screen and how they refer to each other. Modules put their
 * tabs in the registry, the view controller reads them when it makes a view, and a
 * TabAreaController made for that view turns clicks into content changes. Tabs and services are
 * held as plain pointers, so their owners must outlive the controllers.
 */
#pragma once

#include "foundation/boot/GameStart.h"
#include "meta/economy/lives/Lives.h"
#include "play/mainlevels/OutOfContent.h"
#include "ui/screens/Flows.h"
#include "ui/screens/MainView.h"
#include "ui/screens/TabContent.h"

// The home screen: a bar of tabs that the modules bring, and the content of the chosen one.
namespace Dunmere::MainScreen {

using QuellarModules::ViewFramework::IViewStack;

class TabContentControllerRegistry final : public ITabContentControllerRegistry {
 public:
  void Register(ITabContentController* controller) override { tabContentControllers_.push_back(controller); }
  const std::vector<ITabContentController*>& Iterate() const override { return tabContentControllers_; }

 private:
  std::vector<ITabContentController*> tabContentControllers_;
};

// The tabs of one view. Contents are made when their tab is chosen, and destroyed with it.
class TabAreaController final {
 public:
  TabAreaController(TabBar& tabBar, std::vector<ITabContentController*> contents);
  void ChangeTab(std::int32_t tab);  // -1: to none
  void TabBarOnTabButtonClicked(std::int32_t tab) {
    // A press on the open tab is dropped; ChangeTab would hide its content and show it afresh.
    if (tab != currentTab_) ChangeTab(tab);
  }
  // Hides the open content but leaves currentTab_ as it is; the next view gets a new controller.
  void DestroyContent();
  // Fills the target.
  static void AlignRect(engine::RectPlace& content, engine::RectPlace& target);

 private:
  TabBar& tabBar_;
  std::vector<ITabContentController*> contents_;  // by their order
  // Index for index with contents_, which is sorted before the buttons are made.
  std::vector<ITabButton*> tabButtons_;           // of each content
  std::int32_t currentTab_ = -1;
  FiberRunner fiberRunner_{FiberBucket::Update};
};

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
  // Set by the first acquisition and never cleared, so a direct start into the level can happen at
  // most once per controller.
  bool wasAcquired_ = false;
  engine::ScopedToken leavingCharts_;
  FiberRunner fiberRunner_{FiberBucket::Update};
  // Empty before the first view and after ScreenLost; the code tests it to learn whether there is
  // a view.
  engine::Ref<MainView> mainView_;
  std::unique_ptr<TabAreaController> tabAreaController_;
};

struct MainScreenSystem {
  // Declared first so that it is destroyed last: the factory keeps a plain pointer to it.
  std::unique_ptr<ITabContentControllerRegistry> tabContentControllerRegistry;
  std::unique_ptr<Controllers::IMainViewControllerFactory> mainViewControllerFactory;
  static MainScreenSystem Build(IViewStack* viewStack, IFirstTimePlayingProvider* firstTimePlayingProvider,
                                IOutOfContentController* outOfContentController, ILives* lives);
};

}  // namespace Dunmere::MainScreen
