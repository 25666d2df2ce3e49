/*
 * Plays three settings screens one after another when the button of a cell is tapped. The cell
 * carries just the button; the handler listens to it and runs ShowAll as a coroutine in a fiber of
 * its own. ShowAll waits for each screen to finish before it opens the next.
 */
#include "cloud/client/CloudUrlGUI.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "player/settings/UserSettingsViews.h"

// Part of the scene "Widgets": a tap leads through the screens that only a player with two phones or an old
// game sees, with the bar of the service's address above them.
namespace Dunmere::UserSettings {

using QuellarModules::UserSettings::IUserSettingsProvider;

class UserSettingsCell final : public engine::Component {
 public:
  void fields(Fields& f) override { f("Show", Show); }
  ViewButton Show;
};
TYPE(UserSettingsCell, engine::attributes::needs<LifecycleBroadcaster>())

class UserSettingsGallery final : public ComponentLifecycleHandler<UserSettingsCell> {
 public:
  UserSettingsGallery(IUserSettingsProvider* provider, ISystemInfo* systemInfo, IViewStack* viewStack)
      : ComponentLifecycleHandler(InitializationTiming::Creation),
        provider_(*provider),
        views_(assets_, *systemInfo),
        viewStack_(*viewStack) {}
  // The coroutine in the fiber uses this object's members, so it is stopped before they are
  // destroyed.
  ~UserSettingsGallery() override { Fiber::TerminateIfAble(fiber_); }
  void InitializeComponent(UserSettingsCell* cell) override {
    cell->Show.Clicked().add([this] {
      // A tap while the screens are still being shown does nothing; the next round starts from the
      // first screen.
      if (fiber_->IsTerminated()) fiber_->Start(ShowAll());
    });
  }

 private:
  // Reached(12) gives {"userProgression": {"progress": 12}}, a table with a single record in it.
  static engine::Value Reached(std::int32_t level) {
    return engine::Table{{"userProgression", engine::Table{{"progress", level}}}};
  }
  Step ShowAll() {
    auto* bar = engine::Object::create("CloudUrl")
                    ->add<QuellarModules::QuellarCloud::CloudUrlProviding::CloudUrlGUI>();
    bar->CloudUrl = "https://service.example";
    // Set up before the first wait, so that the bar goes even when the fiber is stopped between
    // two screens.
    co_yield Fiber::OnExit{[bar = Ref<engine::Object>(bar->object())] {
      if (bar) engine::destroy(bar.get());
    }};
    co_yield provider_.ChooseUserSettingsForUserSwitch(Reached(12), Reached(57), {});
    co_yield provider_.ShowApplicationQuitView();
    auto* tooOld = views_.CreateUserSettingsIncompatibilityView("2.5.0");
    bool closed = false;
    for (ViewButton* button : {&tooOld->updateGameButton, &tooOld->closeButton})
      button->Clicked().add([&closed] { closed = true; });
    co_yield viewStack_.PushView(tooOld, true);
    while (!closed) co_yield nullptr;
    co_yield viewStack_.PopView(tooOld, true);
    engine::destroy(tooOld->object());
  }

  IUserSettingsProvider& provider_;
  // Must stay above views_, which is built from it: members are initialized in the order of their
  // declaration.
  AssetModel assets_;
  UserSettingsProviderViewFactory views_;
  IViewStack& viewStack_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
};
SERVICE(UserSettingsGallery, IUserSettingsProvider, ISystemInfo, IViewStack)

}  // namespace Dunmere::UserSettings
