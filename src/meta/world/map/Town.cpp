/*
 * Runs the town from the arrival of its stage and window to their end. Two fibers look again each
 * frame: KeepMap loads the map while there is a stage and sets stands_, and KeepWindow opens
 * camera and controls once a window is there and stands_ is true. OpenWindow and CloseWindow are a
 * pair around the camera and all that is built on it. Story handles finished episodes and the end
 * of content, started by clicks in the task flow. TownController owns all of it and ends the
 * fibers before it closes the window.
 */
#include "meta/world/map/Town.h"

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/input/Input.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "meta/economy/inventory/Inventory.h"
#include "meta/world/customisation/Customization.h"
#include "meta/world/customisation/Episodes.h"
#include "meta/world/map/Map.h"
#include "meta/world/map/Props.h"
#include "meta/world/tasks/TaskViews.h"
#include "player/progress/CurrentLevel.h"
#include "ui/animations/ElementAnimation.h"
#include "ui/localization/L.h"
#include "ui/screens/BasicDialogView.h"
#include "ui/screens/MainView.h"
#include "ui/views/ShownView.h"

namespace Dunmere::Town {

using namespace QuellarModules::Tasks;
using Episodes::EpisodeDatabase;
using Episodes::IEpisodeModel;
using QuellarModules::ViewFramework::IViewPresentation;
using QuellarModules::ViewFramework::IViewStack;
using QuellarModules::ViewFramework::ShownView;
using SharedViewControllers::BasicDialogResult;
using SharedViewControllers::IBasicDialogView;
using SharedViewControllers::ISharedViewControllersFactory;

TYPE(TownStage, engine::attributes::needs<LifecycleBroadcaster>())
TYPE(TownWindow, engine::attributes::needs<LifecycleBroadcaster>())

namespace {

// The last of a kind of component that lives.
template <class T>
class Present final : public ComponentLifecycleHandler<T> {
 public:
  Present() : ComponentLifecycleHandler<T>(InitializationTiming::Creation) {}
  void InitializeComponent(T* component) override {
    // A newcomer pushes out the one before it. Going is sent while get() still returns the old
    // one, so its listeners finish before Came starts on the new one.
    if (component_) Going(component_.get());
    component_ = component;
    Came(component);
  }
  void TeardownComponent(T* component) override {
    // The reference to one that is being destroyed reads as none already.
    if (component_ && component_.get() != component) return;
    // Cleared first, so here get() is already null for those who listen to Going; they have to use
    // the argument.
    component_ = nullptr;
    Going(component);
  }
  T* get() const { return component_ ? component_.get() : nullptr; }
  engine::Event<T*> Came, Going;

 private:
  engine::Ref<T> component_;
};

// Borrowed pointers, copied into both Story and TownController. What they point to must outlive
// the two.
struct TownNeeds {
  Map::IMapDatabaseFactory* maps;
  Map::IMapLoader* loader;
  Map::IMapCameraFactory* cameras;
  IViewStack* viewStack;
  ITaskFlowInitializer* taskFlow;
  ITaskFlowEvents* flowEvents;
  ITaskEndOfContentEvents* endEvents;
  ITaskEndOfContentProviderRegistry* endProviders;
  ITaskTreeProvider* trees;
  IEpisodeModel* episodes;
  IMainLevelStarter* levels;
  ISharedViewControllersFactory* dialogs;
  ICustomizationModel* looks;
  ICustomizableVisualizerRegistry* visualizers;
  IViewPresentation* views;
  IInventoryService* inventory;
};

// What the player does in the town beside tasks: episodes end, and one day there is nothing left to mend.
class Story final : public ITaskEndOfContentProvider {
 public:
  explicit Story(const TownNeeds& needs) : needs_(needs) {}
  // An episode id that the database doesn't have counts as the end too. The test for end() must
  // stay first, as it guards the access to current.
  bool IsEndOfContent() override {
    auto current = Current();
    return current == Database().Episodes().end() || !current->Tasks();
  }
  // With episodes A, B and C and the player in A, this moves on to B and pays the coins of A,
  // because current still points to A. In C, the last, or with an unknown id, nothing happens and
  // nothing is paid. Progress and coins are given before the thanks, so a fiber that ends during
  // the dialog loses neither; the task tree is told after it closes.
  Step CompleteEpisode() {
    auto current = Current();
    if (current == Database().Episodes().end() || current + 1 == Database().Episodes().end()) co_return;
    needs_.episodes->SetCurrentEpisode((current + 1)->ID());
    needs_.inventory->Add(InventoryItem::Coin, current->Coins(), "Episode completed");
    co_yield Thank(current->Coins());
    needs_.trees->TaskTreeChanged();
  }
  Step Tell(const char* message) {
    auto dialog = needs_.dialogs->CreateBasicDialogViewController();
    dialog->ShowView(L::Get("Dunmere shines!"), L::Get(message), L::Get("Continue"));
    EnumeratorResult<BasicDialogResult> answer;
    co_yield dialog->WaitForResultAndClose(answer);
  }

 private:
  // The king himself, with fireworks.
  Step Thank(std::int32_t coins) {
    ShownView<IBasicDialogView> view(*needs_.views);
    auto* thanks = AssetModels::Create<IBasicDialogView>("Tasks/TownShinesView");
    thanks->Setup(L::Get("Dunmere shines!"), L::Get("The storm is only a story now. Dunmere thanks you!"),
                  L::Get("Continue"), {});
    if (auto* amount = thanks->gameObject()->place()->find("Reward/Amount"))
      amount->object()->get<engine::Text>()->setText(L::FormatNumber(coins));
    // Shared with the callback, which may be called when this fiber and its locals are gone. The
    // wait below also ends when the view is no longer held, even without an answer.
    auto answered = std::make_shared<bool>(false);
    thanks->OnResultChanged = [answered](BasicDialogResult) { *answered = true; };
    view.Show(thanks);
    while (view.IsHeld() && !*answered) co_yield nullptr;
    view.Close(true);
  }
  static const EpisodeDatabase& Database() {
    return *AssetModels::Get<EpisodeDatabase>("Episodes/EpisodeDatabase");
  }
  std::vector<Episodes::EpisodeInfo>::const_iterator Current() const {  // nobody's is the first
    const auto& all = Database().Episodes();
    // An unknown id gives end(), which both callers test before they read the episode.
    const std::string id = needs_.episodes->CurrentEpisode();
    return id.empty() ? all.begin() : std::ranges::find(all, id, &Episodes::EpisodeInfo::ID);
  }
  const TownNeeds needs_;
};

class TownController final {
 public:
  explicit TownController(const TownNeeds& needs) : needs_(needs), story_(std::make_shared<Story>(needs)) {
    needs.endProviders->Register(story_);
    tokens_.push_back(needs.flowEvents->PlayLevelClicked.add([this] { needs_.levels->TryStartLevel(); }));
    tokens_.push_back(
        needs.flowEvents->CompleteEpisodeClicked.add([this] { fibers_.Run(story_->CompleteEpisode()); }));
    tokens_.push_back(needs.endEvents->EndOfContentClicked.add(
        [this] { fibers_.Run(story_->Tell("There will be more to mend soon.")); }));
    tokens_.push_back(needs.looks->VariationChanged.add(
        [this](const std::string& id, const std::string&, const std::string& look) {
          // Input rests while the new look comes: at least a second, or as long as the clip if
          // that is longer. A clip of 2.5 seconds gives 2.5; an id with no prop gives 1. A later
          // change replaces the time left and doesn't add to it.
          auto* prop = dynamic_cast<Props::Prop*>(needs_.visualizers->TryGetVisualizer(id));
          changing_ = std::max(1.f, prop ? prop->SecondsToChange(look) : 0);
        }));
    tokens_.push_back(window_.Came.add([this](TownWindow*) {
      if (stands_) OpenWindow();  // before anything else can be seen there
    }));
    tokens_.push_back(window_.Going.add([this](TownWindow*) { CloseWindow(); }));
    fibers_.Run(KeepMap());
    fibers_.Run(KeepWindow());
  }
  ~TownController() {
    // The fibers go first, since KeepWindow uses the camera and controller that CloseWindow takes
    // away and would open them again.
    fibers_.Terminate();
    CloseWindow();
  }

 private:
  // Loads and unloads in order: one map at a time.
  Step KeepMap() {
    for (;; co_yield nullptr) {
      // The continue still passes through the co_yield of the loop, so this waits a frame and
      // doesn't spin.
      if (!stage_.get()) continue;
      EnumeratorResult<Map::IMapDatabase*> database;
      co_yield needs_.maps->Load(database);
      if (!database.value() || database.value()->Maps().empty()) {
        engine::logError("There is no map of the town");
        co_return;
      }
      EnumeratorResult<std::exception_ptr> fault;
      // A failed load is caught to keep this fiber alive. stands_ then stays false and no camera
      // opens; the next try comes only after this stage has gone and the unload is done.
      co_yield FiberHelper::RunAndCatch(needs_.loader->Load(database.value()->Maps().front()), fault);
      stands_ = !fault.value();
      if (!stands_) engine::logError("The town can't be shown: " + engine::describe(fault.value()));
      while (stage_.get()) co_yield nullptr;
      // Set before closing, so that KeepWindow doesn't open the window again while the map
      // unloads. The camera goes before the map does.
      stands_ = false;
      CloseWindow();
      co_yield needs_.loader->Unload();
    }
  }

  Step KeepWindow() {
    for (;; co_yield nullptr) {
      if (!window_.get() || !stands_) {
        // Remembers that the player saw the still picture while the map was missing. OpenWindow
        // then fades it out; if the map stood already, the picture is hidden at once.
        stillSeen_ = window_.get() != nullptr;
        continue;
      }
      // For a window that came before the map stood; otherwise Came has opened it already.
      if (!camera_) OpenWindow();
      const bool free = dynamic_cast<MainScreen::MainView*>(needs_.viewStack->TopView());  // no view above it
      changing_ = std::max(0.f, changing_ - engine::environment().delta);
      const bool playing = free && (needs_.taskFlow->IsTaskFlowRunning() || changing_ > 0);
      ShowNewTasks(free && !playing);
      // Equal means that the controller is out of step with what is wanted, so this runs at the
      // switch and not each frame. Clearing the speeds keeps an old glide from going on after it.
      if (controller_->Enabled() == playing) {
        controller_->SetEnabled(!playing);
        camera_->Velocity = {};
        camera_->ZoomVelocity = 0;
      }
      if (engine::CanvasGroup* interface = window_.get()->interface.get()) {
        interface->setInteractable(!playing);
        interface->blocksHits = !playing;
        // A full fade takes 0.2 seconds: a frame of 0.02 seconds moves alpha by 0.1, so ten frames
        // do it.
        const float step = engine::environment().delta / 0.2f;
        interface->setAlpha(std::clamp(interface->alpha() + (playing ? -step : step), 0.f, 1.f));
      }
    }
  }

  // New tasks fly in whenever the player comes back to the town.
  void ShowNewTasks(bool on) {
    // Lets only changes through, so the animator hears of each one once.
    if (std::exchange(showsTasks_, on) == on) return;
    if (auto* tasks = window_.get()->object()->getBelow<NewTaskAnimator>(true))
      on ? tasks->InvokeFocused() : tasks->InvokeUnfocused();
  }

  void OpenWindow() {
    camera_ = needs_.cameras->Create();
    place_ = std::make_unique<Map::MapCameraPersistance>(camera_);
    // The old place is restored before the two controllers are built on the camera.
    place_->Load();
    inertia_ = needs_.cameras->CreateInertialController(camera_);
    controller_ = needs_.cameras->CreateController(window_.get()->touchArea.get(), camera_);
    paused_ = window_.get()->Paused.add([this] {
      // The saver holds a reference to the camera, so nothing may be saved once the factory has
      // none.
      if (place_ && needs_.cameras->TryGetCurrentCamera()) place_->Save();
    });
    if (const auto still = window_.get()->still) {
      if (std::exchange(stillSeen_, false))
        fibers_.Run(Uncover(still));
      else
        still->object()->setActive(false);
    }
    engine::input::setMultiTouch(true);
    engine::input::setMouseTouches(true);
  }
  // Uses nothing of the controller, and checks the picture again after the fade, as it may be
  // destroyed in that quarter of a second.
  static Step Uncover(engine::Ref<engine::CanvasGroup> still) {
    co_yield UIFadeUtility::FadeCanvasGroup(still, 1, 0, 0.25f);
    if (still) still->object()->setActive(false);
  }
  // May be called again at any time: without a camera it returns at once. The order matters: the
  // controllers go while their camera lives, then the place is saved, and only then is the camera
  // destroyed. Clearing showsTasks_ makes the new tasks fly in again at the next opening.
  void CloseWindow() {
    if (!camera_) return;
    controller_.reset();
    inertia_.reset();
    if (needs_.cameras->TryGetCurrentCamera()) {
      place_->Save();
      needs_.cameras->Destroy();
    }
    place_.reset();
    camera_ = nullptr;
    paused_ = {};
    showsTasks_ = false;
    engine::input::setMultiTouch(false);
    engine::input::setMouseTouches(false);
  }

  const TownNeeds needs_;
  std::shared_ptr<Story> story_;
  Present<TownStage> stage_;
  Present<TownWindow> window_;
  bool stands_ = false, showsTasks_ = false, stillSeen_ = false;
  float changing_ = 0;  // seconds in which a new look is still coming
  Map::IMapCamera* camera_ = nullptr;
  std::unique_ptr<Map::MapCameraPersistance> place_;
  std::unique_ptr<Map::IMapCameraInertialController> inertia_;
  std::unique_ptr<Map::IMapCameraController> controller_;
  // Tokens and fibers stand after the state they work on, so they are destroyed before it.
  std::vector<engine::ScopedToken> tokens_;
  engine::ScopedToken paused_;
  FiberRunner fibers_{FiberBucket::Update};
};

}  // namespace

struct TownSystem {
  // Holds the controller without its type; the shared pointer still destroys it as a
  // TownController.
  std::shared_ptr<void> controller;
  static TownSystem Build(TownNeeds needs) { return {std::make_shared<TownController>(needs)}; }
};
BUILDER(TownSystem)

}  // namespace Dunmere::Town
