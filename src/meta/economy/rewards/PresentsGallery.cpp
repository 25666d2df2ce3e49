/*
 * Lets a sample present be opened again and again. A click on a cell instantiates its page and
 * runs ShowPage, which pushes the page, polls two flags set by the buttons, plays the reward flow
 * for each opening, and at last pops and destroys the page. The cells share one fiber, so one page
 * runs at a time.
 */
#include "engine/resources/Asset.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/Fiber.h"
#include "meta/economy/rewards/VisualRewards.h"
#include "ui/screens/ViewButton.h"

// A page of the scene "Widgets": a present that tells what is in it, and that is opened and collected.
namespace QuellarModules::RewardsPresents {

using engine::Ref;
using ViewFramework::IViewStack;

class PresentsPage final : public engine::Component, public ViewFramework::IView {
 public:
  void fields(Fields& f) override { f("package", package), f("Open", Open), f("Close", Close); }
  engine::Object* gameObject() const override { return object(); }

  Ref<VisualRewards::RewardPackageWidget> package;
  ViewButton Open, Close;
};
TYPE(PresentsPage)

class PresentsCell final : public engine::Component {
 public:
  void fields(Fields& f) override { f("Show", Show), f("page", page); }

  ViewButton Show;
  Asset<PresentsPage> page;
};
TYPE(PresentsCell, engine::attributes::needs<LifecycleBroadcaster>())

class PresentsGallery final : public ComponentLifecycleHandler<PresentsCell> {
 public:
  PresentsGallery(IViewStack* viewStack, IVisualRewardFactory* rewards, IRewardFlowFactory* flows)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        viewStack_(*viewStack),
        rewards_(*rewards),
        flows_(*flows) {}
  void InitializeComponent(PresentsCell* cell) override {
    cell->Show.Clicked().add([this, cell] {
      // While a page is running the click is dropped, and no page is instantiated for it.
      if (page_->IsTerminated()) page_->Start(ShowPage(engine::instantiate(cell->page.get())));
    });
  }
  // ShowPage uses the members of the gallery, so it must not run on after them.
  ~PresentsGallery() override { Fiber::TerminateIfAble(page_); }

 private:
  Step ShowPage(PresentsPage* page) {
    auto present = std::make_shared<PresentsRewardPackage>();
    present->GameItemsPackage = std::make_shared<GameItemsPackage>();
    present->GameItemsPackage->Items = {
        {{"Inventory", "Coin"}, 250}, {{"Inventory", "BoosterBomb"}, 1}, {{"Inventory", "BoosterRocket"}, 2}};
    page->package->SetRewardPackage(present);
    bool open = false, close = false;
    // The callbacks write to the local flags by reference. The tokens are declared after the flags
    // and so are released before them.
    const engine::ScopedToken opened = page->Open.Clicked().add([&] { open = true; });
    const engine::ScopedToken closed = page->Close.Clicked().add([&] { close = true; });
    co_yield viewStack_.PushView(page, true);
    while (!close) {
      // The flag is taken back before the flow starts, so several clicks during the flow add up to
      // one more opening. Close clicked in that time takes effect after the flow.
      if (std::exchange(open, false)) {
        page->package->object()->setActive(false);
        co_yield flows_.CreateFlow(rewards_.CreateVisualReward(present), nullptr);
        page->package->object()->setActive(true);
      }
      co_yield nullptr;
    }
    co_yield viewStack_.PopView(page, true);
    // Instantiated for this call, so it is destroyed here, after the pop that still needs it.
    engine::destroy(page->object());
  }

  IViewStack& viewStack_;
  IVisualRewardFactory& rewards_;
  IRewardFlowFactory& flows_;
  std::shared_ptr<Fiber> page_ = Fiber::Create();
};
SERVICE(PresentsGallery, IViewStack, IVisualRewardFactory, IRewardFlowFactory)

}  // namespace QuellarModules::RewardsPresents
