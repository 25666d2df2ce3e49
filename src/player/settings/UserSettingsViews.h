/*
 * Declares the dialogs about conflicting or incompatible settings and the layers that produce
 * them. The asset model makes bare views, the view factory fills in their texts, and the provider
 * shows them and waits for the player. Views carry the buttons and labels but decide nothing: the
 * provider attaches its handlers to the buttons and reads the outcome. The layers hold references
 * to each other, so the ones below have to outlive the ones above.
 */
#pragma once

#include "engine/canvas/Text.h"
#include "player/settings/CloudSettings.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewStack.h"

// What the player sees when the cloud's document belongs to somebody else than the device's.
namespace Dunmere::UserSettings {

using QuellarModules::UserSettings::LoginPickResult;
using QuellarModules::ViewFramework::IOverlayView;
using QuellarModules::ViewFramework::IView;
using QuellarModules::ViewFramework::IViewStack;

// A player's progress, as far as both documents can be compared by it.
struct SettingsState {
  // Zero is also what stands for a value that could not be read, so the two can't be told apart
  // later.
  std::int32_t GameCurrency = 0, StoryCurrency = 0, Level = 0, Bomb = 0, Rocket = 0, Magic = 0, Lives = 0;
};

class ApplicationQuitView final : public engine::Component, public IOverlayView {
 public:
  // The string is the name the engine is given for the member, apart from the C++ name; renaming
  // the member doesn't call for a change of the string.
  void fields(Fields& f) override { f("closeButton", closeButton); }
  // The provider watches this object to learn whether the view still exists, and destroys it when
  // the dialog is over.
  engine::Object* gameObject() const override { return object(); }
  engine::Event<> CloseClicked;
  ViewButton closeButton;
};

class UserSettingsSecondaryLoginView final : public engine::Component, public IOverlayView {
 public:
  void fields(Fields& f) override { f("description", description), f("diffButton", diffButton); }
  engine::Object* gameObject() const override { return object(); }
  // To be called once, before the view is shown, since it replaces the template in description.
  void Initialize(const std::string& remoteAccountType);
  engine::Event<> ShowDiffClicked;
  Ref<engine::Text> description;  // {0}: the account type
  ViewButton diffButton;
};

class UserSettingsDiffView final : public engine::Component, public IOverlayView {
 public:
  void fields(Fields& f) override {
    f("localLabel", localLabel), f("remoteLabel", remoteLabel), f("closeButton", closeButton);
    f("confirmButton", confirmButton);
  }
  engine::Object* gameObject() const override { return object(); }
  // Local goes to localLabel and remote to remoteLabel; both have the same type, so swapped
  // arguments would compile.
  void Initialize(const SettingsState& localChanges, const SettingsState& remoteChanges);
  static std::string CreateList(const SettingsState& state);
  engine::Event<> CloseClicked, ConfirmClicked;
  Ref<engine::Text> localLabel, remoteLabel;
  ViewButton closeButton, confirmButton;
};

class UserSettingsIncompatibilityView final : public engine::Component, public IOverlayView {
 public:
  void fields(Fields& f) override {
    f("descriptionLabel", descriptionLabel), f("updateGameButton", updateGameButton),
        f("closeButton", closeButton);
  }
  engine::Object* gameObject() const override { return object(); }
  // Both versions are strings, and the current one comes first, unlike in the text of the label.
  void Initialize(const std::string& currentVersion, const std::string& minVersion);
  engine::Event<> UpdateGameClicked, CloseClicked;
  Ref<engine::Text> descriptionLabel;  // {0}: the version that is needed, {1}: this one
  ViewButton updateGameButton, closeButton;
};

// Makes views without content. It is kept apart from the factory below so that the factory's
// filling of texts doesn't depend on where the views come from.
class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual ApplicationQuitView* CreateApplicationQuitView() = 0;
  virtual UserSettingsDiffView* CreateUserSettingsDiffView() = 0;
  virtual UserSettingsIncompatibilityView* CreateUserSettingsIncompatibilityView() = 0;
  virtual UserSettingsSecondaryLoginView* CreateUserSettingsSecondaryLoginView() = 0;
};
class AssetModel final : public IAssetModel {
 public:
  ApplicationQuitView* CreateApplicationQuitView() override;
  UserSettingsDiffView* CreateUserSettingsDiffView() override;
  UserSettingsIncompatibilityView* CreateUserSettingsIncompatibilityView() override;
  UserSettingsSecondaryLoginView* CreateUserSettingsSecondaryLoginView() override;
};

// What the provider sees: a view from here has its texts already, so it can be pushed at once. The
// caller gets a raw pointer and has to see to the view's end.
class IUserSettingsProviderViewFactory {
 public:
  virtual ~IUserSettingsProviderViewFactory() = default;
  virtual ApplicationQuitView* CreateApplicationQuitView() = 0;
  virtual UserSettingsSecondaryLoginView* CreateUserSettingsSecondaryLoginView(
      const std::string& externalAccountType) = 0;
  virtual UserSettingsDiffView* CreateUserSettingsDiffView(const SettingsState& localChanges,
                                                           const SettingsState& remoteChanges) = 0;
  virtual UserSettingsIncompatibilityView* CreateUserSettingsIncompatibilityView(
      const std::string& minVersion) = 0;
};
class UserSettingsProviderViewFactory final : public IUserSettingsProviderViewFactory {
 public:
  UserSettingsProviderViewFactory(IAssetModel& assets, const ISystemInfo& systemInfo)
      : assets_(assets), systemInfo_(systemInfo) {}
  // This view has no texts to fill in, so it is passed on as the asset model made it.
  ApplicationQuitView* CreateApplicationQuitView() override { return assets_.CreateApplicationQuitView(); }
  UserSettingsSecondaryLoginView* CreateUserSettingsSecondaryLoginView(
      const std::string& externalAccountType) override;
  UserSettingsDiffView* CreateUserSettingsDiffView(const SettingsState& localChanges,
                                                   const SettingsState& remoteChanges) override;
  UserSettingsIncompatibilityView* CreateUserSettingsIncompatibilityView(
      const std::string& minVersion) override;

 private:
  IAssetModel& assets_;
  const ISystemInfo& systemInfo_;
};

// Carries the news of an incompatible version from the provider to whoever shows it. The version
// means something once the flag is true; before that it is empty.
class IIncompatibilityState {
 public:
  virtual ~IIncompatibilityState() = default;
  bool ShouldShowIncompatibleView = false;
  std::string MinRequiredVersion;
};
using IncompatibilityState = IIncompatibilityState;

// Its steps are suspended for as long as a dialog is open and use these references when they go
// on, so the provider and what it refers to have to outlive a running step.
class UserSettingsProvider final : public QuellarModules::UserSettings::IUserSettingsProvider {
 public:
  UserSettingsProvider(IUserSettingsProviderViewFactory& views, const IAccount& account,
                       IIncompatibilityState& state, IViewStack& viewStack)
      : views_(views), account_(account), state_(state), viewStack_(viewStack) {}
  // Opens no view: it leaves a note in the shared state and returns at once. A later call replaces
  // the version of an earlier one.
  void ShowIncompatibilityInfo(const std::string& minCompatibleVersion) override {
    state_.ShouldShowIncompatibleView = true;
    state_.MinRequiredVersion = minCompatibleVersion;
  }
  Step ShowApplicationQuitView() override;
  Step ChooseUserSettingsForUserSwitch(engine::Value localPrivateSettings,
                                       engine::Value remotePrivateSettings,
                                       EnumeratorResult<LoginPickResult> result) override;
  // Needs no provider, as it depends on nothing but the document passed in.
  static SettingsState BuildSettingsState(const engine::Value& privateSettings);

 private:
  std::string GetExternalAccountType() const;
  // Ends when the flag is true or the view is gone, and destroys the view if it still exists.
  Step ShowUntil(IView* view, std::shared_ptr<bool> clicked);
  IUserSettingsProviderViewFactory& views_;
  const IAccount& account_;
  IIncompatibilityState& state_;
  IViewStack& viewStack_;
};

struct UserSettingsProviderSystem {
  std::shared_ptr<void> parts;  // owns the rest
  QuellarModules::UserSettings::IUserSettingsProvider* userSettingsProvider;
  // The three pointers are dereferenced at once, so none may be null, and what they point to has
  // to outlive the returned system.
  static UserSettingsProviderSystem Build(ISystemInfo* systemInfo, IAccount* account, IViewStack* viewStack);
};

}  // namespace Dunmere::UserSettings
