/*
 * Builds a gallery of widgets and keeps it in motion. WidgetsScene runs one flow when it is
 * created: it configures the container, resolves the services, instantiates the gallery, joins its
 * four buttons to flows and pushes it on the view stack. From then on WidgetGallery drives itself:
 * each frame moves the progress bar, and each new second turns the fades, the coin and the labels
 * over. The button flows use pointers that the first flow has stored, so it must come before them.
 */
#include "engine/animation/SkeletalAnimation.h"
#include "engine/canvas/Image.h"
#include "engine/core/Environment.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "foundation/fibers/FiberHelper.h"
#include "ui/animations/AnimationLogics.h"
#include "ui/animations/ElementsAnimator.h"
#include "ui/localization/L.h"
#include "ui/localization/LocalizationRuntime.h"
#include "ui/screens/ButtonBinders.h"
#include "ui/screens/Flows.h"
#include "ui/screens/SharedViewControllers.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewFramework.h"
#include "ui/widgets/GrayableButton.h"
#include "ui/widgets/TimeFormattingUtility.h"
#include "ui/widgets/WidgetProgressBar.h"

// The scene "Widgets": every small part that screens are made of, at work, for those who build screens.
namespace ui {

using namespace engine;

class WidgetGallery final : public Component, public QuellarModules::ViewFramework::IView {
 public:
  void fields(Fields& f) override {
    f("cells", cells), f("OneButton", OneButton), f("TwoButtons", TwoButtons), f("Busy", Busy), f("Dip", Dip);
  }
  Object* gameObject() const override { return object(); }
  void started() override;
  void frame() override;
  Ref<Place> cells;
  ViewButton OneButton, TwoButtons, Busy, Dip;

 private:
  // The path must name a place under cells: what find returns is dereferenced at once.
  Object* Find(const char* path) const { return cells->find(path)->object(); }
  void EverySecond(std::int32_t second);
  FiberRunner fades_;
  // The last second handled; -1 differs from any second counted from 0, so the first frame already
  // calls EverySecond.
  std::int32_t second_ = -1;
};
TYPE(WidgetGallery)

void WidgetGallery::started() {
  // Four pixels that repeat; pictures of the game's textures can't.
  auto tiles = std::make_shared<Texture>(
      2, 2,
      std::vector<std::uint8_t>{255, 201, 60, 255, 232, 86, 74, 255, 232, 86, 74, 255, 255, 201, 60, 255});
  tiles->repeat = true;
  tiles->smooth = false;
  Find("Tiles/Tiles")->get<RawImage>()->setTexture(tiles);
  Find("GreyOrNot/Button")->get<GrayableButton>()->ButtonPressed.add([this] {
    Find("GreyOrNot/Button")->get<GrayableButton>()->DisableButton();
  });
}

void WidgetGallery::frame() {
  const double now = environment().now;
  // The fraction of now / 3 fills the bar in three seconds and starts again: at 7.5 it is 2.5 - 2
  // = 0.5.
  Find("Progress/Bar")
      ->get<WidgetProgressBar>()
      ->SetProgress(static_cast<float>(now / 3 - std::floor(now / 3)));
  // Whole seconds are compared, so many frames within one make a single call; a frame longer than
  // a second skips some instead of catching up.
  if (auto second = static_cast<std::int32_t>(now); second != second_) EverySecond(second_ = second);
}

void WidgetGallery::EverySecond(std::int32_t second) {
  using TimeFormat = TimeFormattingUtility;
  const bool even = second % 2 == 0;
  // The pair is true, false on an even second and false, true on an odd one, so consecutive
  // seconds fade opposite ways.
  fades_.Run(UIFadeUtility::FadeAlpha(Find("Fade/Coin")->get<Graphic>(), even, !even, 0.9f));
  for (const char* group : {"FadeTogether/Group", "ParticlesFade/Group"})
    fades_.Run(UIFadeUtility::FadeCanvasGroup(Find(group)->get<CanvasGroup>(), even, !even, 0.9f));

  auto* coin = Find("InAndOut/Window/Coin")->get<ViewElements::ElementsAnimator>();
  even ? coin->AnimateIn() : coin->AnimateOut();

  auto* button = Find("GreyOrNot/Button")->get<GrayableButton>();
  button->SetAllLabelsText(L::Get("Continue"));
  // Turns over at 0, 3, 6 and so on; after a press in between, the next turn enables the button
  // again.
  if (second % 3 == 0) button->IsButtonEnabled() ? button->DisableButton() : button->EnableButton();

  constexpr const char* words[] = {"1", "1,250", "", "Ahoy!"};
  Find("FitsItsText/Plate/Label")->get<Text>()->setText(words[second % 4]);
  // Three kinds of duration: one that runs down from an hour, 90000 seconds, which are 25 hours
  // with nothing left over, and one that runs from 0 to 59.
  Find("Durations/Label")
      ->get<Text>()
      ->setText(TimeFormat::GetShorthandTime(3600 - second) + '\n' +
                TimeFormat::GetShorthandTimeWithNoZeroValues(90000) + '\n' +
                TimeFormat::GetShorthandTimeWithNoZeroValues(second % 60));
}

class WidgetsScene final : public Component {
 public:
  void fields(Fields& f) override { f("gallery", gallery); }
  void created() override { flow_.Run(Show()); }
  Asset<WidgetGallery> gallery;

 private:
  Step Show() {
    co_yield nullptr;  // binders of buttons are forgotten when the first scene stands
    Dunmere::BootStrapping::Boot::Configure(container_);
    container_.Resolve<QuellarModules::Localization::ILocalizationRuntime>();
    container_.Resolve<QuellarModules::CanvasViews::IInputController>();  // from now on views are shown
    container_.Resolve<Dunmere::GameObjectAnimations::ClientGameObjectAnimationsSystem>();
    transition_ = container_.Resolve<IFullScreenTransition>();
    dialogs_ = container_.Resolve<ISharedViewControllersFactory>();
    container_.Resolve<Dunmere::Buttons::ICanvasViewButtonEvents>();  // from now on view buttons take presses
    // What other modules bring to the gallery.
    for (const char* module : {"Larkspire.ClientInventory.ClientInventorySystem",
                               "QuellarModules.RewardsPresents.RewardsPresentsSystem",
                               "QuellarModules.RewardsPresents.PresentsGallery",
                               "Dunmere.UserSettings.UserSettingsGallery"})
      container_.Resolve(*container_.FindType(module));
    WidgetGallery* view = instantiate(gallery.get());
    view->OneButton.Clicked().add([this] { flow_.Run(Ask("")); });
    view->TwoButtons.Clicked().add([this] { flow_.Run(Ask(L::Get("Cancel"))); });
    view->Busy.Clicked().add([this] { flow_.Run(BusyForTwoSeconds()); });
    view->Dip.Clicked().add([this] { flow_.Run(DipToBlack()); });
    co_yield container_.Resolve<QuellarModules::ViewFramework::IViewStack>()->PushView(view, true);
  }
  // The answer is taken by value because the flow outlives the call: a reference to the caller's
  // temporary would dangle after the first yield.
  Step Ask(std::string secondAnswer) {
    auto dialog = dialogs_->CreateBasicDialogViewController();
    dialog->ShowView(L::Get("Are you sure?"), L::Get("No crew has cast off yet"), L::Get("Okay"),
                     secondAnswer);
    auto answer = EnumeratorResult<BasicDialogResult>();
    co_yield dialog->WaitForResultAndClose(answer);
  }
  // The spinner is a local of the coroutine, so it lives through the wait and can be closed after
  // it.
  Step BusyForTwoSeconds() {
    auto spinner = dialogs_->CreateSpinnerViewController();
    spinner->ShowView(L::Get("Please wait..."));
    co_yield FiberHelper::Wait(2);
    spinner->CloseView();
  }
  Step DipToBlack() {
    co_yield transition_->TransitionOut();
    co_yield transition_->TransitionIn();
  }
  // Both are set in Show before the buttons are bound to the flows that use them.
  IFullScreenTransition* transition_ = nullptr;
  ISharedViewControllersFactory* dialogs_ = nullptr;
  DIContainer container_;
  // Declared after the container and so destroyed before it: flows end while what they resolved is
  // still there.
  FiberRunner flow_;
};
TYPE(WidgetsScene)

}  // namespace ui
