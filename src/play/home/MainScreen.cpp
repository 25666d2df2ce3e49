/*
 * Decides what the player sees when the home screen gets the full screen, and takes it down again
 * when it is lost. A first-time player may be let through to the level with no view made;
 * otherwise the tabbed view is pushed, or, when content has run out, the view for that is shown
 * and the tabs are put in beneath it on leaving.
 */
#include "play/home/MainScreen.h"

#include "foundation/assets/AssetModel.h"
#include "foundation/boot/BootLoadingScreen.h"
#include "foundation/composition/Producer.h"

namespace Dunmere::MainScreen {

BUILDER(MainScreenSystem)

namespace {

constexpr std::int32_t homeTab = 2;  // the middle of the bar

class MainViewControllerFactory final : public Controllers::IMainViewControllerFactory {
 public:
  explicit MainViewControllerFactory(const MainScreenServices& services) : services_(services) {}
  std::shared_ptr<Controllers::IPresentationController> Create() override {
    return std::make_shared<MainViewController>(services_);
  }

 private:
  MainScreenServices services_;
};

}  // namespace

// The registry is made first because the factory's services keep a plain pointer to it. Moving the
// unique_ptr into the result leaves the registry at the same address, so that pointer stays good.
MainScreenSystem MainScreenSystem::Build(IViewStack* viewStack,
                                         IFirstTimePlayingProvider* firstTimePlayingProvider,
                                         IOutOfContentController* outOfContentController, ILives* lives) {
  auto registry = std::make_unique<TabContentControllerRegistry>();
  auto factory = std::make_unique<MainViewControllerFactory>(
      MainScreenServices{viewStack, registry.get(), firstTimePlayingProvider, outOfContentController, lives});
  return {std::move(registry), std::move(factory)};
}

// --- the view ---------------------------------------------------------------------------------------------

// Somebody new does, unless he has no life left for it or comes back from it without having won.
bool MainViewController::GoesStraightIntoTheFirstLevel() {
  // The exchange stands first so that the first call is noted even if a later condition fails;
  // from the second call on the answer is no.
  return !std::exchange(wasAcquired_, true) && services_.firstTimePlayingProvider->IsFirstTimePlaying() &&
         !services_.lives->IsOutOfLives();
}

Step MainViewController::ScreenAcquired() {
  // Returns before the boot loading screen is cleared, so the home screen doesn't appear on the
  // way to the level.
  if (GoesStraightIntoTheFirstLevel()) co_return;
  BootLoadingScreen::Clear();
  if (!services_.outOfContentController->IsOutOfContent()) {
    co_yield CreateView();
    co_return;
  }
  // Subscribed before the wait below, since the player leaves while that view is up. The test
  // keeps a repeated event from making a second main view.
  leavingCharts_ = services_.outOfContentController->LeavingForHarbour.add([this] {
    if (!mainView_) fiberRunner_.Run(CreateView(true));
  });
  co_yield services_.outOfContentController->ShowView();
}

Step MainViewController::CreateView(bool behindOthers) {
  mainView_ = AssetModels::Create<MainView>("MainScreen/MainView");
  tabAreaController_ = std::make_unique<TabAreaController>(*mainView_->tabBar,
                                                           services_.tabContentControllerRegistry->Iterate());
  // The tab is chosen before the view goes on the stack, so it doesn't come in without one.
  tabAreaController_->ChangeTab(homeTab);
  co_yield behindOthers ? services_.viewStack->InsertViewAtBottom(mainView_.get(), false)
                        : services_.viewStack->PushView(mainView_.get(), true);
}

Step MainViewController::ScreenLost() {
  // Nothing was made if the player went straight into the first level or never left the
  // out-of-content view.
  if (!mainView_) co_return;
  co_yield services_.viewStack->PopView(mainView_.get(), true);
  tabAreaController_->DestroyContent();
  // Tested again because the view may have gone during the wait for the pop.
  if (mainView_) engine::destroy(mainView_->object());
  mainView_.clear();
}

}  // namespace Dunmere::MainScreen
