/*
 * Starts the game from a component's created(): process settings first, then a fiber that makes a
 * container, sets its injection rules, resolves the modules in list order and announces the
 * completed boot. The whole game goes on to StartGame, which asks for consents, pushes the main
 * screen and runs the first level for a new player; the test variant resolves a shorter list and
 * stops there. The rules must stand before the first resolve, because modules receive constants
 * and service settings by injection. All of it shares one container pointer, which each boot
 * replaces.
 */
#include "foundation/boot/Boot.h"

#include <fmt/format.h>

#include <clocale>
#include <span>

#include "engine/core/App.h"
#include "engine/input/Input.h"
#include "foundation/boot/BootLoadingScreen.h"
#include "foundation/boot/Constants.h"
#include "foundation/boot/GameStart.h"
#include "foundation/boot/SetupData.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"

namespace Dunmere::BootStrapping {
namespace {

namespace DI = QuellarModules::DI;
using LifeCycle = QuellarModules::Foundation::IApplicationLifeCycleEvents;
using QuellarModules::Foundation::ConstantsProvider;
using QuellarModules::Foundation::ConstantsType;
using QuellarModules::Foundation::IConstantsProvider;

// In this order. What a module needs is built before it, whatever its place.
constexpr std::string_view modulesOfTheGame[] = {
    "QuellarModules.Embrace.EmbraceSystemBuilder",
    "QuellarModules.RuntimeConsole.RuntimeConsoleSystemBuilder",
    "Dunmere.Controllers.PresentationControllerStack",
    "QuellarModules.ViewFramework.IViewPresentation",
    "QuellarModules.CanvasViews.CanvasViewsSystem",
    "Dunmere.Controllers.FullScreenStack",
    "DunmereGameBoard.LevelDatabases.LevelDatabaseSystemBuilder",
    "Dunmere.Controllers.FlowRunner.FlowRunner",
    "Dunmere.Buttons.CanvasViewButtonBinderSystem",
    "DunmereGameBoard.PlayLevel.PlayLevelSystem",
    "Dunmere.HomeScreen.HomeScreenSystem",
    "Dunmere.GameObjectAnimations.ClientGameObjectAnimationsSystem",
    "QuellarModules.Localization.LocalizationSystemBuilder",
    "Larkspire.ClientInventory.ClientInventorySystem",
    "Dunmere.Rankings.RankingsSystem",
    "Dunmere.Teams.TeamsSystem",
    "Dunmere.Settings.SettingsSystem",
    "QuellarModules.Lives.UI.LivesViewsSystemBuilder",
    "Dunmere.Lives.LivesSystem",
    "QuellarModules.Shop.ShopSystem",
    "QuellarModules.IAPPurchasing.IAPPurchasingSystemBuilder",
    "Dunmere.Purchasing.PurchasingSystem",
    "QuellarModules.CoinPurchasing.CoinPurchasingSystemBuilder",
    "QuellarModules.Purchasing.PurchasingSystemBuilder",
    "QuellarModules.ViewTutorials.ViewTutorialsSystemComposer",
    "QuellarModules.LiveProfiling.LiveProfilingSystemBuilder",
    "Dunmere.Marinescapes.MarinescapesSystem",
    "DunmereGameBoard.GameObjectSharingSystem",
    "DunmereGameBoard.SoundEffectSystemLifeCycleHandler",
    "DunmereGameBoard.MusicSystem",
    "DunmereGameBoard.HapticFeedbackSystem",
    "Dunmere.Chests.ChestsSystem",
    "Dunmere.MainLevelCheats.MainLevelsCheatsSystem",
    "Dunmere.MainLevelsAnalytics.MainLevelsAnalyticsSystem",
    "Dunmere.ViewTutorials.ViewTutorialsSystem",
    "Dunmere.Tutorials.TutorialsConditionsSystem",
    "Dunmere.CloudSynchronizationController",
    "Dunmere.PvpProfilesSystemBuilder",
    "DunmereGameBoard.Visuals.RabbitBushGoalAnimationSystemController",
    "DunmereGameBoard.CollectGoals.CollectGoalSystem",
    "DunmereGameBoard.Battles.BattleSystem",
    "ExposedGameBoard.Pvp.PvpSystem",
    "Dunmere.PlayLevelWidgetController",
    "Dunmere.FirstTimeUserExperienceAnalytics.FirstTimeUserExperienceAnalyticsSystem",
    "Dunmere.ButtonAnalytics.ButtonAnalyticsSystem",
    "QuellarModules.AppTracking.AppTrackingSystemBuilder",
    "QuellarModules.FirebaseAnalytics.FirebaseAnalyticsSystemComposer",
    "QuellarModules.Singular.SingularSystemBuilder",
    "QuellarModules.Privacy.PersonalDataSystemBuilder",
    "Dunmere.MainLevels.IntroPlayerSystem",
    "Dunmere.Town.TownSystem",
};
constexpr std::string_view modulesOfTests[] = {
    "QuellarModules.RuntimeConsole.RuntimeConsoleSystemBuilder",
    "QuellarModules.LiveProfiling.LiveProfilingSystemBuilder",
};

DIContainer* container = nullptr;

// The pointer is null before the delete begins, so a destructor that asks Boot::Container() gets
// null and not a half-destroyed container.
void forget() {
  delete std::exchange(container, nullptr);
}
LOAD_HOOK(Reset, 100, forget)

// Addresses and secrets that only the boot hands on.
struct ServiceConstants {
  // Empty until Constants::ReadSecrets finds texts under the same names.
  inline static std::string ANALYTICS_COLLECTOR, ANALYTICS_COLLECTOR_EUROPE, ANALYTICS_COLLECTOR_STAGING,
      ANALYTICS_SIGNING_SECRET, LIVE_OPERATIONS_URL;
  static Constants::Named All() {
    return {{"ANALYTICS_COLLECTOR", &ANALYTICS_COLLECTOR},
            {"ANALYTICS_COLLECTOR_EUROPE", &ANALYTICS_COLLECTOR_EUROPE},
            {"ANALYTICS_COLLECTOR_STAGING", &ANALYTICS_COLLECTOR_STAGING},
            {"ANALYTICS_SIGNING_SECRET", &ANALYTICS_SIGNING_SECRET},
            {"LIVE_OPERATIONS_URL", &LIVE_OPERATIONS_URL}};
  }
};
// This attribute is how ReadSecrets and configure() find the class; without it the fields would
// stay empty and the provider would not know them.
TYPE(ServiceConstants, ConstantsType{&ServiceConstants::All})

// CLOUD_URL switches all services at once: either each is what the constants say, or each is of this machine.
ServicesSetup services() {
  using S = ServiceConstants;
  // The loop returns in its first round, so the first type found with LocalServices supplies
  // everything. If there is none, control falls through to the constants, with an empty CLOUD_URL.
  if (Constants::CLOUD_URL.empty())
    for (const engine::TypeEntry* type : engine::types::withAttribute<LocalServices>())
      return type->attribute<LocalServices>()->setup();
  // Filled by position with texts of one type, so two swapped entries would still compile and send
  // a value to the wrong service.
  return {{Constants::CLOUD_URL, Constants::SHARED_GAME_SECRET},
          {S::ANALYTICS_COLLECTOR, S::ANALYTICS_COLLECTOR_EUROPE, S::ANALYTICS_COLLECTOR_STAGING,
           S::ANALYTICS_SIGNING_SECRET},
          {Constants::GAME_ID, Constants::CRASH_ATTACHMENTS_URL, Constants::HMAC_SIGNATURE_SECRET,
           S::LIVE_OPERATIONS_URL},
          {Constants::AUTOMATIC_ASSETBUNDLES_HOST, Constants::AUTOMATIC_ASSETBUNDLES_GAME_NAME}};
}

void configure(DIContainer& container) {
  DI::DIConfiguration& rules = container.Configuration;
  rules.ForAll().WhenInjecting<IDIInstanceLocator>().UseObject(&container.InstanceLocator());
  // Both types are looked up by name, so the rule is made only in a build that has the two of
  // them.
  const std::type_info* bundles = container.FindType("QuellarModules.ExternalAssets.INormalAssetBundles");
  const std::type_info* none = container.FindType("Client.Mocks.NormalAssetBundlesMock");
  if (bundles && none) rules.ForAll().Use(*bundles, *none);

  auto constants = std::make_shared<ConstantsProvider>();
  // The provider copies each text here, so the secrets must have been read by now; a later change
  // to a constant does not reach modules that ask the provider.
  for (const engine::TypeEntry* type : engine::types::withAttribute<ConstantsType>())
    constants->AddConstantRepository(*type->attribute<ConstantsType>());
  rules.ForAll().WhenInjecting<IConstantsProvider>().UseObject(constants);
  // Each secret goes to the one module that signs with it.
  auto give = [&]<class Setup>(std::string_view module, Setup setup) {
    if (const std::type_info* consumer = container.FindType(module))
      rules.For(*consumer).WhenInjecting<Setup>().UseObject(std::make_shared<Setup>(std::move(setup)));
  };
  ServicesSetup outside = services();
  rules.ForAll().WhenInjecting<AutomaticAssetBundlesParameters>().UseObject(
      std::make_shared<AutomaticAssetBundlesParameters>(outside.bundles));
  give("QuellarAnalyticsSystemBuilder", outside.analytics);
  give("EmbraceSystemBuilder", outside.crashes);
  give("QuellarLumoCoreSystemBuilder", outside.cloud);
}

// Only the building counts here: the resolved objects are not used. An unknown name throws at its
// place, so the modules before it are built and the rest of the list is not reached.
void resolve(std::span<const std::string_view> modules) {
  for (std::string_view name : modules) {
    const std::type_info* type = container->FindType(name);
    if (!type) throw engine::Error(fmt::format("Boot: there is no module {}", name));
    container->Resolve(*type);
  }
}

Step RunBoot(bool wholeGame) {
  co_yield FiberHelper::WaitForFrames(2);  // the loading screen stands before the long work
  // A second boot drops the old container before it makes the new one, so two never exist at once.
  delete std::exchange(container, nullptr);
  container = new DIContainer;
  configure(*container);
  // Before every module: whoever asks learns how the run before this one ended.
  container->Resolve<LifeCycle>();
  if (wholeGame)
    resolve(modulesOfTheGame);
  else
    resolve(modulesOfTests);
  container->InstanceLocator().Get<LifeCycle>()->BootWasCompleted();
  // StartGame fetches from this locator after its first yield, so the container must still be
  // alive then.
  if (wholeGame) co_yield Boot::StartGame(&container->InstanceLocator());
}

void start(bool wholeGame) {
  // Keeps the C library's number texts independent of the device's language: 1.5 is written and
  // read with a point, not as 1,5.
  std::setlocale(LC_ALL, "C");
  engine::input::setMultiTouch(false);
  QuellarPlayerPrefs::Configure();
  FiberCtrl::Pool().Run(RunBoot(wholeGame), false);
}

}  // namespace

TYPE(Boot)
TYPE(BootTestKing)

std::function<std::string(std::string_view)> Boot::translate = [](std::string_view text) {
  return std::string(text);
};

DIContainer* Boot::Container() {
  return container;
}

void Boot::Configure(DIContainer& container) {
  configure(container);
}

Step Boot::StartGame(IDIInstanceLocator* built) {
  co_yield built->Get<IPlayerConsentsPresenter>()->Show();

  auto* stack = built->Get<Controllers::IPresentationControllerStack>();
  auto* firstTime = built->Get<IFirstTimePlayingProvider>();
  auto* mainViews = built->Get<Controllers::IMainViewControllerFactory>();
  auto* levels = built->Get<IMainLevelFlowFactory>();
  auto controller = mainViews->Create();
  // Must come before IsFirstTimePlaying(), as a win left over from the last run counts from this
  // call on. Somebody who won the first level just as the game ended is then no longer new, and
  // gets the main screen and this flow.
  const std::shared_ptr<IFiberRunnable> won = levels->CreateForWonLevel();
  // Kept, because the answer can change while the main screen is pushed; the second question below
  // is set against it.
  const bool isNew = firstTime->IsFirstTimePlaying();
  if (!isNew) BootLoadingScreen::Clear();
  co_yield stack->Push(controller);
  if (won) co_yield won->Run();
  if (!isNew) co_return;
  if (!firstTime->IsFirstTimePlaying()) {  // progress has come from another phone meanwhile
    co_yield stack->Pop(controller);
    co_yield stack->Push(mainViews->Create());
    co_return;
  }
  // The level's own picture takes the loading screen away.
  std::shared_ptr<IFiberRunnable> flow = levels->Create();
  // The local variable holds the flow in the coroutine's frame, so it lives until its step has
  // ended.
  co_yield flow->Run();
}

void Boot::created() {
  // Gives a function and not a text: translate is called when the alert asks, so a localisation
  // set after this line still counts. Capturing the bare pointer is enough for string literals.
  auto text = [](const char* source) { return [source] { return translate(source); }; };
  const PlatformAlertViewText alert{text("The game crashed"), text("The game crashed and will now close"),
                                    text("Ok")};
  // These run before this boot's container exists, so they get what they need as arguments and not
  // by injection.
  for (const engine::TypeEntry* type : engine::types::withAttribute<PreBootBuild>())
    type->attribute<PreBootBuild>()->build(alert, Constants::GAME_ID);
  start(true);
}

void BootTestKing::created() {
  start(false);
}

}  // namespace Dunmere::BootStrapping
