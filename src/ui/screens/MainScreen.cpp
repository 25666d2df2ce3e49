/*
 * Builds the main screen when its controller gets the full screen, and takes it down when the
 * screen goes to another owner. ScreenAcquired chooses between no view, the tabbed view and the
 * out-of-content view; in the last case the tabbed view may be added later, at the bottom. Each
 * tabbed view gets a fresh TabAreaController, which sorts its own copy of the registered tabs,
 * makes their buttons and switches contents.
 */
#include "ui/screens/MainScreen.h"

#include <algorithm>

#include "foundation/assets/AssetModel.h"
#include "foundation/boot/BootLoadingScreen.h"
#include "foundation/composition/Producer.h"

namespace Dunmere::MainScreen {

BUILDER(MainScreenSystem)

namespace {

// Counted from 0 after sorting, so at least three tabs have to be registered: ChangeTab uses at(),
// which throws otherwise.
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

MainScreenSystem MainScreenSystem::Build(IViewStack* viewStack,
                                         IFirstTimePlayingProvider* firstTimePlayingProvider,
                                         IOutOfContentController* outOfContentController, ILives* lives) {
  // Tabs may still register after this, as the list is read when a view is created. Moving the
  // unique_ptr out below leaves the address of the registry unchanged.
  auto registry = std::make_unique<TabContentControllerRegistry>();
  auto factory = std::make_unique<MainViewControllerFactory>(
      MainScreenServices{viewStack, registry.get(), firstTimePlayingProvider, outOfContentController, lives});
  return {std::move(registry), std::move(factory)};
}

// --- the view ---------------------------------------------------------------------------------------------

// Somebody new does, unless he has no life left for it or comes back from it without having won.
bool MainViewController::GoesStraightIntoTheFirstLevel() {
  // The exchange comes first so that the first call is marked whatever the other tests say. A new
  // player with lives gets true once; on coming back wasAcquired_ is already true, so the result
  // is false.
  return !std::exchange(wasAcquired_, true) && services_.firstTimePlayingProvider->IsFirstTimePlaying() &&
         !services_.lives->IsOutOfLives();
}

Step MainViewController::ScreenAcquired() {
  // No view is made here, and the boot screen is not cleared by this path.
  if (GoesStraightIntoTheFirstLevel()) co_return;
  BootLoadingScreen::Clear();
  if (!services_.outOfContentController->IsOutOfContent()) {
    co_yield CreateView();
    co_return;
  }
  leavingCharts_ = services_.outOfContentController->LeavingForHarbour.add([this] {
    // The guard keeps a repeated event from making a second view. The handler cannot wait for the
    // steps itself, so they go onto a fiber.
    if (!mainView_) fiberRunner_.Run(CreateView(true));
  });
  co_yield services_.outOfContentController->ShowView();
}

Step MainViewController::CreateView(bool behindOthers) {
  mainView_ = AssetModels::Create<MainView>("MainScreen/MainView");
  tabAreaController_ = std::make_unique<TabAreaController>(*mainView_->tabBar,
                                                           services_.tabContentControllerRegistry->Iterate());
  // Chosen before the view goes onto the stack, so that it has content from its first appearance.
  tabAreaController_->ChangeTab(homeTab);
  co_yield behindOthers ? services_.viewStack->InsertViewAtBottom(mainView_.get(), false)
                        : services_.viewStack->PushView(mainView_.get(), true);
}

Step MainViewController::ScreenLost() {
  // There is none after a direct start into the level, or when the out-of-content view was never
  // left for the harbour.
  if (!mainView_) co_return;
  co_yield services_.viewStack->PopView(mainView_.get(), true);
  tabAreaController_->DestroyContent();
  if (mainView_) engine::destroy(mainView_->object());
  mainView_.clear();
}

// --- its tabs ---------------------------------------------------------------------------------------------

TabAreaController::TabAreaController(TabBar& tabBar, std::vector<ITabContentController*> unsorted)
    : tabBar_(tabBar), contents_(std::move(unsorted)) {
  // Stable, so tabs with equal order stay as they were registered.
  std::ranges::stable_sort(contents_, {}, &ITabContentController::Order);
  for (std::int32_t tab = 0; tab < std::ssize(contents_); ++tab) {
    ITabButton* button = contents_[static_cast<std::size_t>(tab)]->CreateTabButton();
    button->Button().Clicked().add([this, tab] { TabBarOnTabButtonClicked(tab); });
    AlignRect(*button->Root(), *tabBar.buttonsLocation);
    button->Root()->markForDrivers();  // the bar lays out its buttons, whatever their anchors were
    tabButtons_.push_back(button);
    button->Initialize(false);
  }
}

// From tab 2 to tab 0: content 2 is hidden and its button deselected, then content 0 is shown and
// its button selected. The button steps run on fibers, and nothing here waits for them.
void TabAreaController::ChangeTab(std::int32_t tab) {
  if (currentTab_ != -1) {
    const auto left = static_cast<std::size_t>(currentTab_);
    contents_[left]->HideContent();
    fiberRunner_.Run(tabButtons_[left]->Deselected());
  }
  currentTab_ = tab;
  if (tab == -1) return;
  const auto chosen = static_cast<std::size_t>(tab);
  AlignRect(*contents_.at(chosen)->ShowContent(), *tabBar_.contentLocation);
  fiberRunner_.Run(tabButtons_[chosen]->Selected());
}

void TabAreaController::DestroyContent() {
  if (currentTab_ != -1) contents_[static_cast<std::size_t>(currentTab_)]->HideContent();
}

void TabAreaController::AlignRect(engine::RectPlace& content, engine::RectPlace& target) {
  content.setParent(&target);
  content.setPosition({});
  content.setScale({1, 1, 1});
  content.setRotation({});
  content.stretch();
  content.object()->setLayer(target.object()->layer(), true);
}

}  // namespace Dunmere::MainScreen
