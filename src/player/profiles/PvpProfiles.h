/*
 * Declares the opponent picker, the profile widgets with their controllers, and the class that
 * asks for a profile. Level and progress events drive the picker; widget controllers read the
 * picker or the account and draw through one shared avatar displayer. IProfileEvents links the
 * places where a profile is created with the widget that shows it. The classes refer to each other
 * by plain reference and their event handlers capture this, so the system's parts must be held
 * while those events can fire.
 */
#pragma once

#include "engine/canvas/Text.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "player/profiles/ProfileViews.h"
#include "player/progress/CurrentLevel.h"
#include "player/progress/LevelAbstractions.h"
#include "player/progress/MainProgression.h"
#include "ui/views/CanvasViews.h"

// Who meets in a duel: the player, and an opponent made up by the game. Whoever gets far enough is asked for
// a profile.
namespace Dunmere::PvpProfiles {

using QuellarModules::CanvasViews::IInputController;
using QuellarModules::ProfileAvatars::IProfileAvatarAssetsFactory;
using QuellarModules::ProfileSynchronization::IProfile;
using QuellarModules::ProfileViews::IProfileViews;
using QuellarModules::UserImages::IUserImageWidget;
using QuellarModules::UserImages::IUserImageWidgetController;
using QuellarModules::UserImages::IUserImageWidgetControllerFactory;
using QuellarModules::ViewFramework::IViewStack;

struct FakeProfileData {
  std::string name, avatarId;
  void fields(Fields& f) { f("name", name), f("avatarId", avatarId); }
};
// Hands out complete IProfile objects, so the widgets can treat a made-up opponent like a real
// player.
class IFakeProfilesDatabase {
 public:
  virtual ~IFakeProfilesDatabase() = default;
  virtual std::int32_t Count() const = 0;
  virtual std::shared_ptr<IProfile> GetRandomProfile() const = 0;  // null from an empty one
  // One with another face, if there is any.
  virtual std::shared_ptr<IProfile> GetRandomProfileBut(const std::string& avatarId) const = 0;
};
class FakeProfilesDatabase final : public IFakeProfilesDatabase {
 public:
  void fields(Fields& f) { f("fakeProfileDatas", fakeProfileDatas); }
  std::int32_t Count() const override { return std::int32_t(fakeProfileDatas.size()); }
  std::shared_ptr<IProfile> GetRandomProfile() const override { return AnyOf(fakeProfileDatas); }
  std::shared_ptr<IProfile> GetRandomProfileBut(const std::string& avatarId) const override;
  std::vector<FakeProfileData> fakeProfileDatas;

 private:
  // Static and given its list, so it serves both the full list and a filtered one.
  static std::shared_ptr<IProfile> AnyOf(const std::vector<FakeProfileData>& profiles);
};
class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual IFakeProfilesDatabase* GetFakeProfilesDatabase() = 0;
};
// Keeps no state: each call looks the database up among the asset models.
class AssetModel final : public IAssetModel {
 public:
  IFakeProfilesDatabase* GetFakeProfilesDatabase() override;
};

// Widgets see only this reading side; what changes the opponent is hidden in the implementation.
class IOpponentProfilePicker {
 public:
  virtual ~IOpponentProfilePicker() = default;
  virtual std::shared_ptr<IProfile> OpponentProfile() const = 0;  // null before the first duel
};
// Subscribes in its constructor and then works by itself; nobody calls it to move on to the next
// opponent.
class OpponentProfilePicker final : public IOpponentProfilePicker {
 public:
  OpponentProfilePicker(IAssetModel& assets, MainLevels::IMainLevelProvider& levels,
                        ILevelSessionEvents& sessions, IMainProgressionModel& progression);
  // Returns a shared pointer, so a caller's profile stays alive even if the picker moves on.
  std::shared_ptr<IProfile> OpponentProfile() const override { return opponent_; }

 private:
  void FindNextOpponent();
  IAssetModel& assets_;
  MainLevels::IMainLevelProvider& levels_;
  // Once set it is only ever replaced by another profile, never reset to null.
  std::shared_ptr<IProfile> opponent_;
};

// The meeting point between the creation flows, which raise the event, and the editable widget,
// which listens. All of them must be given the same instance, or the avatar will not be redrawn.
class IProfileEvents {
 public:
  virtual ~IProfileEvents() = default;
  engine::Event<> ProfileUpdated;
  void InvokeProfileUpdated() { ProfileUpdated(); }
};
using ProfileEvents = IProfileEvents;

class IAvatarDisplayerUtility {
 public:
  virtual ~IAvatarDisplayerUtility() = default;
  // Call it again for each change: it shows the id it is given and follows nothing.
  virtual void Show(IUserImageWidget* userImageWidget, const std::string& avatarId) = 0;
};
// Both references are borrowed and must outlive the displayer.
class AvatarDisplayerUtility final : public IAvatarDisplayerUtility {
 public:
  AvatarDisplayerUtility(const IProfileAvatarAssetsFactory& assets,
                         IUserImageWidgetControllerFactory& controllers)
      : assets_(assets), controllers_(controllers) {}
  void Show(IUserImageWidget* userImageWidget, const std::string& avatarId) override;

 private:
  const IProfileAvatarAssetsFactory& assets_;
  IUserImageWidgetControllerFactory& controllers_;
};

// --- on the screen ----------------------------------------------------------------------------------------

// A face with a name below it.
class ProfileWidget : public engine::Component {
 public:
  void fields(Fields& f) override { f("userImageWidget", userImageWidget), f("nameLabel", nameLabel); }
  IUserImageWidget* UserImageWidget() const { return userImageWidget.get(); }
  // The label is optional, so a widget showing only a face may leave it unset.
  void SetName(const std::string& name) {
    if (nameLabel) nameLabel->setText(name);
  }
  Ref<ProfileViews::UserImageWidget> userImageWidget;
  Ref<engine::Text> nameLabel;  // may be none
};
// Empty, but a type of its own: lifecycle handlers are chosen by component type, and this is how
// an opponent's widget and the player's reach different controllers.
class OpponentProfileWidget final : public ProfileWidget {};
class PlayerProfileWidget final : public ProfileWidget {};
// Not a ProfileWidget, as it has a button and no name.
class EditablePlayerProfileWidget final : public engine::Component {
 public:
  void fields(Fields& f) override { f("button", button), f("userImageWidget", userImageWidget); }
  Ref<engine::Button> button;
  Ref<ProfileViews::UserImageWidget> userImageWidget;
};

// Reads the picker only when a widget is initialized, so a widget already on screen keeps its
// opponent when the picker changes.
class OpponentProfileWidgetController final : public ComponentLifecycleHandler<OpponentProfileWidget> {
 public:
  OpponentProfileWidgetController(const IOpponentProfilePicker& picker, IAvatarDisplayerUtility& displayer)
      : ComponentLifecycleHandler(InitializationTiming::Creation), picker_(picker), displayer_(displayer) {}
  void InitializeComponent(OpponentProfileWidget* widget) override;

 private:
  const IOpponentProfilePicker& picker_;
  IAvatarDisplayerUtility& displayer_;
};
// Needs only read access to the account; the check for a valid profile comes before any drawing.
class PlayerProfileWidgetController final : public ComponentLifecycleHandler<PlayerProfileWidget> {
 public:
  PlayerProfileWidgetController(const IAccount& account, IAvatarDisplayerUtility& displayer)
      : ComponentLifecycleHandler(InitializationTiming::Creation), account_(account), displayer_(displayer) {}
  void InitializeComponent(PlayerProfileWidget* widget) override;

 private:
  const IAccount& account_;
  IAvatarDisplayerUtility& displayer_;
};
class IProfileCreationController {
 protected:
  // Protected and not virtual, so nobody can delete a controller through this interface.
  ~IProfileCreationController() = default;
};
// Unlike the two controllers above, it remembers its widget and redraws the avatar when a profile
// is created or edited.
class EditablePlayerProfileWidgetController final
    : public ComponentLifecycleHandler<EditablePlayerProfileWidget>,
      public IProfileCreationController {
 public:
  EditablePlayerProfileWidgetController(IProfileViews& views, const IAccount& account,
                                        IAvatarDisplayerUtility& displayer, IProfileEvents& events);
  void InitializeComponent(EditablePlayerProfileWidget* widget) override;

 private:
  // Does nothing until a widget has been initialized, since the events it serves may come earlier.
  void ShowAvatar();
  Step Clicked();
  IProfileViews& views_;
  const IAccount& account_;
  IAvatarDisplayerUtility& displayer_;
  IProfileEvents& events_;
  Ref<EditablePlayerProfileWidget> widget_;
  // Holds the flow started by a press; its state is what keeps a second press from starting
  // another.
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
};

// Has no public method besides its constructor: it lives on the progress event, and keeping it
// alive is all that its owner has to do.
class ProfileCreationEnforcer final {
 public:
  ProfileCreationEnforcer(IMainProgressionModel& progression, IProfileViews& views,
                          std::int32_t progressionAtWhichToForceProfileCreation, IProfileEvents& events,
                          const IAccount& account, IViewStack& viewStack,
                          const IInputController& inputController);

 private:
  Step Force();
  IProfileViews& views_;
  IProfileEvents& events_;
  const IAccount& account_;
  IViewStack& viewStack_;
  const IInputController& inputController_;
  // Owned by value, unlike its neighbours, so it does not appear among the needs.
  const InternetConnectionStatus connection_;
  // One fiber for all requests, so there is at most one waiting or shown at a time.
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
};

}  // namespace Dunmere::PvpProfiles

namespace Dunmere {

// All pointers are borrowed and dereferenced at once while building, so none may be null, and
// their targets must outlive the system.
struct PvpProfilesNeeds {
  IAccount* account;
  PvpProfiles::IProfileAvatarAssetsFactory* avatarAssetsFactory;
  PvpProfiles::IUserImageWidgetControllerFactory* userImageWidgetControllerFactory;
  PvpProfiles::IProfileViews* profileViews;
  PvpProfiles::IAssetModel* assetModel;
  MainLevels::IMainLevelProvider* mainLevelProvider;
  ILevelSessionEvents* levelSessionEvents;
  IMainProgressionModel* mainProgressionModel;
  PvpProfiles::IViewStack* viewStack;
  const PvpProfiles::IInputController* inputController;
};
struct PvpProfilesSystem {
  // Nothing is called through it; holding it keeps the picker, controllers and enforcer alive.
  std::shared_ptr<void> parts;
};
struct PvpProfilesSystemBuilder {
  static PvpProfilesSystem Build(PvpProfilesNeeds needs);
};

}  // namespace Dunmere
