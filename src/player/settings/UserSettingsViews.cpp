/*
 * Fills and shows the dialogs that ask a player which settings to keep, and builds the objects
 * behind them. A request goes from the provider to the view factory, which has the asset model
 * create a view and then puts the texts in. The provider's steps are coroutines: they push the
 * view on the stack, wait frame by frame for a flag that a button sets, then pop and destroy the
 * view. The choice between two documents comes back through the result object.
 */
#include "player/settings/UserSettingsViews.h"

#include <fmt/format.h>

#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/json/ForgivingJson.h"
#include "player/progress/MainProgressionModel.h"
#include "ui/localization/L.h"

namespace Dunmere::UserSettings {

TYPE(ApplicationQuitView)
TYPE(UserSettingsSecondaryLoginView)
TYPE(UserSettingsDiffView)
TYPE(UserSettingsIncompatibilityView)
BUILDER(UserSettingsProviderSystem)

void UserSettingsSecondaryLoginView::Initialize(const std::string& remoteAccountType) {
  // The label's present text is the template, so this works once for each view: afterwards the
  // placeholder is gone.
  description->setText(QuellarModules::Localization::Fill(description->text(), {remoteAccountType}));
}

void UserSettingsDiffView::Initialize(const SettingsState& localChanges, const SettingsState& remoteChanges) {
  localLabel->setText(CreateList(localChanges));
  remoteLabel->setText(CreateList(remoteChanges));
}

// Gives one line for each entry, the last one included: a level of 12 becomes a bullet, the
// translated word for Level, then ": 12" and a line break. Entries of 0 are listed too, so both
// columns have the same rows.
std::string UserSettingsDiffView::CreateList(const SettingsState& state) {
  std::string list;
  // The first pair names its type because the type of the list is deduced from it; the braces
  // after it could not supply one.
  for (auto [key, value] : {std::pair("Level", state.Level),
                            {"Lives", state.Lives},
                            {"Gems", state.GameCurrency},
                            {"Coins", state.StoryCurrency},
                            {"Bombs", state.Bomb},
                            {"Rockets", state.Rocket},
                            {"Magic", state.Magic}})
    list += fmt::format("• {0}: {1}\n", L::Get(key), value);
  return list;
}

void UserSettingsIncompatibilityView::Initialize(const std::string& currentVersion,
                                                 const std::string& minVersion) {
  // The needed version goes first, as the text has it at {0}; that is the reverse of the
  // parameters.
  descriptionLabel->setText(
      QuellarModules::Localization::Fill(descriptionLabel->text(), {minVersion, currentVersion}));
}

ApplicationQuitView* AssetModel::CreateApplicationQuitView() {
  return AssetModels::Create<ApplicationQuitView>("UserSettingsProvider/ApplicationQuitView");
}
UserSettingsDiffView* AssetModel::CreateUserSettingsDiffView() {
  return AssetModels::Create<UserSettingsDiffView>("UserSettingsProvider/UserSettingsDiffView");
}
UserSettingsIncompatibilityView* AssetModel::CreateUserSettingsIncompatibilityView() {
  return AssetModels::Create<UserSettingsIncompatibilityView>(
      "UserSettingsProvider/UserSettingsIncompatibilityView");
}
UserSettingsSecondaryLoginView* AssetModel::CreateUserSettingsSecondaryLoginView() {
  return AssetModels::Create<UserSettingsSecondaryLoginView>(
      "UserSettingsProvider/UserSettingsSecondaryLoginView");
}

UserSettingsSecondaryLoginView* UserSettingsProviderViewFactory::CreateUserSettingsSecondaryLoginView(
    const std::string& externalAccountType) {
  auto* view = assets_.CreateUserSettingsSecondaryLoginView();
  view->Initialize(externalAccountType);
  return view;
}
UserSettingsDiffView* UserSettingsProviderViewFactory::CreateUserSettingsDiffView(
    const SettingsState& localChanges, const SettingsState& remoteChanges) {
  auto* view = assets_.CreateUserSettingsDiffView();
  view->Initialize(localChanges, remoteChanges);
  return view;
}
UserSettingsIncompatibilityView* UserSettingsProviderViewFactory::CreateUserSettingsIncompatibilityView(
    const std::string& minVersion) {
  // The caller knows just the needed version; the running one is taken from the system information
  // here.
  auto* view = assets_.CreateUserSettingsIncompatibilityView();
  view->Initialize(systemInfo_.GetVersionName(), minVersion);
  return view;
}

// Google is asked first, so it is the one named if both platforms are logged in. The two names are
// not translated, the fallback is.
std::string UserSettingsProvider::GetExternalAccountType() const {
  if (account_.IsLoggedInToPlatform("google")) return "Google";
  if (account_.IsLoggedInToPlatform("apple")) return "Apple";
  return L::Get("Unknown");
}

// Owns the view from here on. The flag is shared because the button handlers hold it too and may
// outlive this coroutine.
Step UserSettingsProvider::ShowUntil(IView* view, std::shared_ptr<bool> clicked) {
  // The view can be destroyed by others while this waits. The Ref shows that, which the bare view
  // pointer could not.
  Ref<engine::Object> object = view->gameObject();
  co_yield viewStack_.PushView(view, true);
  while (!*clicked && object) co_yield nullptr;
  // Asked again after the pop, since that can take frames in which the object may disappear.
  if (object) co_yield viewStack_.PopView(view, true);
  if (object) engine::destroy(object.get());
}

Step UserSettingsProvider::ShowApplicationQuitView() {
  auto clicked = std::make_shared<bool>(false);
  auto* view = views_.CreateApplicationQuitView();
  view->closeButton.Clicked().add([clicked] { *clicked = true; });
  co_yield ShowUntil(view, clicked);
}

Step UserSettingsProvider::ChooseUserSettingsForUserSwitch(engine::Value localPrivateSettings,
                                                           engine::Value remotePrivateSettings,
                                                           EnumeratorResult<LoginPickResult> result) {
  auto clicked = std::make_shared<bool>(false);
  auto* notice = views_.CreateUserSettingsSecondaryLoginView(GetExternalAccountType());
  notice->diffButton.Clicked().add([clicked] { *clicked = true; });
  // The notice has one way on, so its end leads to the comparison whether it was clicked or
  // destroyed.
  co_yield ShowUntil(notice, clicked);

  // Set before the comparison opens: closing it, or losing it in any other way, then counts as a
  // cancel without further code.
  result.set(LoginPickResult::Cancel);
  auto closed = std::make_shared<bool>(false);
  auto* comparison = views_.CreateUserSettingsDiffView(BuildSettingsState(localPrivateSettings),
                                                       BuildSettingsState(remotePrivateSettings));
  comparison->closeButton.Clicked().add([closed] { *closed = true; });
  comparison->confirmButton.Clicked().add([closed, result] {
    // The first click wins. If close was clicked before confirm while the view is still up, closed
    // is already true and the result stays Cancel; a second confirm does nothing either.
    if (!std::exchange(*closed, true)) result.set(LoginPickResult::Continue);
  });
  co_yield ShowUntil(comparison, closed);
}

SettingsState UserSettingsProvider::BuildSettingsState(const engine::Value& privateSettings) {
  using Progression = QuellarModules::GameCore::MainProgression::MainProgressionModel::PublicData;
  // Starts with zeros, so a document without a readable progression is shown as level 0 and
  // doesn't stop the dialog.
  SettingsState state;
  std::vector<std::string> faults;  // what the cloud holds and can't be read counts as 0
  if (auto progression =
          JsonSerializer::HashtableToObject<Progression>(privateSettings["userProgression"], faults))
    state.Level = progression->Progress;
  return state;
}

UserSettingsProviderSystem UserSettingsProviderSystem::Build(ISystemInfo* systemInfo, IAccount* account,
                                                             IViewStack* viewStack) {
  struct Parts {
    // The members are made in the order of their declarations: views needs assets, and provider
    // needs views and state.
    Parts(ISystemInfo& systemInfo, IAccount& account, IViewStack& viewStack)
        : views(assets, systemInfo), provider(views, account, state, viewStack) {}
    AssetModel assets;
    IncompatibilityState state;
    UserSettingsProviderViewFactory views;
    UserSettingsProvider provider;
  };
  auto parts = std::make_shared<Parts>(*systemInfo, *account, *viewStack);
  // The provider pointer leads into parts, so whoever uses it has to hold the owner.
  return {parts, &parts->provider};
}

}  // namespace Dunmere::UserSettings
