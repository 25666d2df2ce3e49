/*
 * Starts the game from a component that goes to the no-map flow without building a home screen.
 * Its one fiber first composes the container, which resolves the systems the game relies on, and
 * then runs that flow to its end. If a level number was given, the stored progress is set to match
 * and a listener waits for the pre-attempt pop-up, whose play button it clicks. Both must be in
 * place before the views start to be shown.
 */
#include "boardview/core/GameObjectSharer.h"
#include "boardview/goals/RabbitBushGoalAnimationSystem.h"
#include "boardview/sound/SoundEffectSystem.h"
#include "engine/core/App.h"
#include "foundation/boot/Boot.h"
#include "foundation/boot/GameStart.h"
#include "foundation/composition/Container.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/sound/MusicWhenShown.h"
#include "meta/economy/inventory/ClientInventory.h"
#include "meta/economy/shop/PendingPurchases.h"
#include "meta/world/seascenes/Marinescapes.h"
#include "play/mainlevels/FirstTimeUserExperienceAnalytics.h"
#include "play/mainlevels/IntroPlayer.h"
#include "play/mainlevels/MainLevelsAnalytics.h"
#include "play/mainlevels/MainLevelsCheats.h"
#include "play/mainlevels/NoMapFlow.h"
#include "play/mainlevels/PreAttempt.h"
#include "play/stages/Battles.h"
#include "play/stages/Duels.h"
#include "player/progress/MainProgression.h"
#include "ui/animations/AnimationLogics.h"
#include "ui/localization/LocalizationRuntime.h"
#include "ui/screens/ButtonBinders.h"
#include "ui/views/ViewFramework.h"

namespace play {

using namespace DunmereGameBoard;

// The short way into a level: the game without its home screen. A level that was asked for by its number
// begins without the pop-up before it.
class PlayTest final : public Component {
 public:
  void started() override { flow_.Run(Run()); }

 private:
  Step Run() {
    Compose();
    co_yield container_.Resolve<Dunmere::NoMap::INoMapFlow>()->Run();
  }
  void Compose() {
    Dunmere::BootStrapping::Boot::Configure(container_);
    // Resolved early and kept, because the end of the boot is announced through it once the
    // systems below exist.
    auto* lifeCycle = container_.Resolve<QuellarModules::Foundation::IApplicationLifeCycleEvents>();
    // Before anybody listens: nothing happens on the way to that level.
    if (int level = engine::App::current().options().level; level > 0) {
      // Progress counts the levels already behind the player: asking for level 7 stores 6, and
      // level 1 stores 0. Zero or less skips this block, so the stored progress stays and the
      // pop-up waits for the player.
      container_.Resolve<IMainProgressionModelWriter>()->SetProgress(level - 1);
      popUp_ = container_.Resolve<QuellarModules::ViewFramework::IViewStackEvents>()
                   ->ViewDidShow.add<&PlayTest::ViewDidShow>(this);
    }
    container_.Resolve<QuellarModules::Localization::ILocalizationRuntime>();
    container_.Resolve<QuellarModules::CanvasViews::IInputController>();  // from now on views are shown
    container_.Resolve<Dunmere::Buttons::ICanvasViewButtonEvents>();      // and their buttons take presses
    container_.Resolve<Dunmere::GameObjectAnimations::ClientGameObjectAnimationsSystem>();
    container_.Resolve<Larkspire::ClientInventory::ClientInventorySystem>();
    container_.Resolve<QuellarModules::IAPPurchasing::ICompletedDeferredPurchases>();
    container_.Resolve<CollectGoals::CollectGoalSystem>();
    container_.Resolve<Battles::BattleSystem>();
    container_.Resolve<ExposedGameBoard::Pvp::PvpSystem>();
    container_.Resolve<GameObjectSharingSystem>();
    container_.Resolve<Dunmere::MainLevelCheats::MainLevelsCheatsSystem>();
    container_.Resolve<Dunmere::MainLevelsAnalytics::MainLevelEventsLogger>();
    container_.Resolve<Dunmere::FirstTimeUserExperienceAnalytics::IFirstTimeUserExperienceAnalytics>();
    container_.Resolve<Dunmere::MainLevels::IIntroPlayerEvents>();
    container_.Resolve<Visuals::RabbitBushGoalAnimationSystemController>();
    container_.Resolve<Dunmere::Marinescapes::MarinescapesSystem>();
    container_.Resolve<SoundEffectSystemLifeCycleHandler>();
    container_.Resolve<MusicSystem>();
    container_.Resolve<IHapticFeedbackDecorator>();
    // Found by name and dereferenced at once, so the name must be known to the container.
    container_.Resolve(*container_.FindType("Dunmere.PvpProfilesSystemBuilder"));  // who is met in a duel
    // Comes last, so that systems which subscribed while being resolved above hear it.
    lifeCycle->BootWasCompleted();
  }
  // Views of other kinds pass by and leave the listener in place. At the first pre-attempt view it
  // is removed before the click, so nothing that the click brings up can lead back here, and later
  // pop-ups are left to the player.
  void ViewDidShow(QuellarModules::ViewFramework::IView* view) {
    auto* popUp = dynamic_cast<Dunmere::PreAttempts::IPreAttemptView*>(view);
    if (!popUp) return;
    popUp_.remove();
    popUp->PlayButton().InvokeClick();
  }

  // Declared first and so destroyed last: the flow and the listener go before the container they
  // draw on.
  DIContainer container_;
  engine::ScopedToken popUp_;
  FiberRunner flow_{FiberBucket::Update};
};
TYPE(PlayTest)

}  // namespace play
