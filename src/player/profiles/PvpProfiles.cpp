/*
 * Turns level, progress and profile events into a current opponent, up-to-date profile widgets and
 * a request to create a profile. The picker changes its opponent on level and progress events, and
 * the widget controllers read it or the account when a widget is initialized. Both creation flows
 * end by raising ProfileUpdated, which makes the editable widget draw its avatar again. The
 * builder at the end puts all of it into one shared object, whose member order matters.
 */
#include "player/profiles/PvpProfiles.h"

#include "board/battles/PvpLevelData.h"
#include "board/levels/LevelDatabase.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "ui/screens/MainView.h"

namespace Dunmere::PvpProfiles {

using engine::attributes::needs;
TYPE(FakeProfilesDatabase)
TYPE(OpponentProfileWidget, needs<LifecycleBroadcaster>())
TYPE(PlayerProfileWidget, needs<LifecycleBroadcaster>())
TYPE(EditablePlayerProfileWidget, needs<LifecycleBroadcaster>())
SERVICE(AssetModel)

std::shared_ptr<IProfile> FakeProfilesDatabase::AnyOf(const std::vector<FakeProfileData>& profiles) {
  // An empty list has no valid index to draw, so callers must be ready for null.
  if (profiles.empty()) return nullptr;
  // Relies on range staying below its upper bound: with 3 profiles the index has to be 0, 1 or 2.
  // The reference is used only within this call, so a caller's temporary list will do.
  const auto& one =
      profiles[std::size_t(engine::environment().random.range(0, std::int32_t(profiles.size())))];
  QuellarModules::ProfileSynchronization::ProfileData data;
  data.Name = one.name;
  data.Avatar = std::make_shared<QuellarModules::ProfileSynchronization::Avatar>("", one.avatarId);
  return std::make_shared<QuellarModules::ProfileSynchronization::Profile>(data);
}

// With avatars a, b, c and "a" given, the draw is between b and c. If all entries have "a",
// nothing is left over and the draw falls back to the full list, so a repeated face is preferred
// to no opponent.
std::shared_ptr<IProfile> FakeProfilesDatabase::GetRandomProfileBut(const std::string& avatarId) const {
  std::vector<FakeProfileData> others;
  for (const FakeProfileData& one : fakeProfileDatas)
    if (one.avatarId != avatarId) others.push_back(one);
  return AnyOf(others.empty() ? fakeProfileDatas : others);
}

IFakeProfilesDatabase* AssetModel::GetFakeProfilesDatabase() {
  return AssetModels::Get<FakeProfilesDatabase>("FakeProfiles/FakeProfilesDatabase");
}

OpponentProfilePicker::OpponentProfilePicker(IAssetModel& assets, MainLevels::IMainLevelProvider& levels,
                                             ILevelSessionEvents& sessions,
                                             IMainProgressionModel& progression)
    : assets_(assets), levels_(levels) {
  // Only fills a gap: an opponent already chosen stays for further attempts.
  sessions.AttemptStarted.add([this](const auto&) {
    if (!opponent_) FindNextOpponent();
  });
  // A failed level brings a new opponent at once. A completed one is left to the progress event
  // below.
  sessions.FinalResult.add([this](const ILevelSessionData& session) {
    if (!session.CompletedLevel()) FindNextOpponent();
  });
  progression.ProgressChanged.add([this] { FindNextOpponent(); });
}

// Each early return leaves the present opponent in place, so passing through a level without an
// active duel does not lose it.
void OpponentProfilePicker::FindNextOpponent() {
  BoardEngine::LevelAsset* level = levels_.TryGetCurrentLevel();
  if (!level) return;
  const auto* duel = level->LevelData()->GetData<DunmereGameBoard::PvpLevelData>();
  if (!duel || !duel->IsActive) return;
  const std::string before = opponent_ ? opponent_->Avatar().Id : std::string();
  // An empty database gives null, and then the old opponent is kept rather than cleared.
  if (auto next = assets_.GetFakeProfilesDatabase()->GetRandomProfileBut(before)) opponent_ = next;
}

void AvatarDisplayerUtility::Show(IUserImageWidget* userImageWidget, const std::string& avatarId) {
  // A cross-cast, as the two interfaces are unrelated: widgets that take no sprite container are
  // simply passed over. The container has to be there before the update below, because
  // UserImageWidget::ShowSprite draws nothing without one.
  if (auto* shows =
          dynamic_cast<QuellarModules::ProfileAvatars::IInjectAvatarSpriteContainer*>(userImageWidget))
    shows->InjectAvatarSpriteContainer(assets_.GetAvatarSpriteContainer());
  // "game" is the image type by which the provider is looked up, and the avatar id is what that
  // provider is asked to show.
  controllers_.CreateUserImageWidgetController(userImageWidget)->Update({"game", avatarId, ""});
}

void OpponentProfileWidgetController::InitializeComponent(OpponentProfileWidget* widget) {
  const std::shared_ptr<IProfile> opponent = picker_.OpponentProfile();
  if (!opponent) return;  // it keeps its authored look
  displayer_.Show(widget->UserImageWidget(), opponent->Avatar().Id);
  widget->SetName(opponent->Name());
}

void PlayerProfileWidgetController::InitializeComponent(PlayerProfileWidget* widget) {
  // Without a valid profile the widget is left untouched. This controller listens to no profile
  // event, so it does not redraw after a later change.
  if (!account_.HasValidProfile()) return;
  const std::shared_ptr<IProfile> player = account_.GetProfile();
  displayer_.Show(widget->UserImageWidget(), player->Avatar().Id);
  widget->SetName(player->Name());
}

EditablePlayerProfileWidgetController::EditablePlayerProfileWidgetController(
    IProfileViews& views, const IAccount& account, IAvatarDisplayerUtility& displayer, IProfileEvents& events)
    : ComponentLifecycleHandler(InitializationTiming::Creation),
      views_(views),
      account_(account),
      displayer_(displayer),
      events_(events) {
  // Two signals are needed: creation ends with ProfileUpdated, while editing is noticed by the
  // closing of its view.
  events.ProfileUpdated.add([this] { ShowAvatar(); });
  views.EditViewClosed.add([this] { ShowAvatar(); });
}

void EditablePlayerProfileWidgetController::InitializeComponent(EditablePlayerProfileWidget* one) {
  // Only the latest widget is remembered, so later events redraw that one alone.
  widget_ = one;
  one->button->clicked.add([this] {
    // Presses during a running flow are dropped, so the views cannot be opened twice from here.
    if (fiber_->IsTerminated()) fiber_->Start(Clicked());
  });
  ShowAvatar();
}

void EditablePlayerProfileWidgetController::ShowAvatar() {
  if (widget_) displayer_.Show(widget_->userImageWidget.get(), account_.GetProfile()->Avatar().Id);
}

// The create branch raises the event itself. The edit branch need not, since EditViewClosed
// already leads to ShowAvatar.
Step EditablePlayerProfileWidgetController::Clicked() {
  if (account_.HasValidProfile()) {
    co_yield views_.ShowEditView({});
  } else {
    co_yield views_.ShowCreateView({});
    events_.InvokeProfileUpdated();
  }
}

ProfileCreationEnforcer::ProfileCreationEnforcer(IMainProgressionModel& progression, IProfileViews& views,
                                                 std::int32_t progressionAtWhichToForceProfileCreation,
                                                 IProfileEvents& events, const IAccount& account,
                                                 IViewStack& viewStack,
                                                 const IInputController& inputController)
    : views_(views),
      events_(events),
      account_(account),
      viewStack_(viewStack),
      inputController_(inputController) {
  // With a threshold of 9, progress 8 does nothing and progress 9 starts the request, as does any
  // later change while the profile is still missing.
  progression.ProgressChanged.add([this, &progression, progressionAtWhichToForceProfileCreation] {
    if (progression.Progress() < progressionAtWhichToForceProfileCreation || account_.HasValidProfile())
      return;
    if (fiber_->IsTerminated()) fiber_->Start(Force());  // once, however often the progress changes meanwhile
  });
}

// Waits, looking again at each resumption, until the main view is on top and input is enabled.
// Only then does it check the connection and the device, so they are judged at the moment of
// asking. If it gives up, the fiber ends and the next progress change may start it again.
Step ProfileCreationEnforcer::Force() {
  // Not while a chest opens there.
  while (!dynamic_cast<MainScreen::MainView*>(viewStack_.TopView()) || !inputController_.InputEnabled())
    co_yield nullptr;
  // The service keeps profiles, of phones that it knows: else it would ask in vain.
  if (!connection_.IsConnected() || !account_.HasValidCloudDevice()) co_return;
  co_yield views_.ShowCreateView({});
  events_.InvokeProfileUpdated();
}

}  // namespace Dunmere::PvpProfiles

namespace Dunmere {

BUILDER(PvpProfilesSystemBuilder)

PvpProfilesSystem PvpProfilesSystemBuilder::Build(PvpProfilesNeeds needs) {
  using namespace PvpProfiles;
  // Members are built in the order of their declaration, not of the initializer list: displayer
  // and events must stay above the controllers that receive them, and picker above opponent.
  struct Parts {
    explicit Parts(const PvpProfilesNeeds& needs)
        : displayer(*needs.avatarAssetsFactory, *needs.userImageWidgetControllerFactory),
          picker(*needs.assetModel, *needs.mainLevelProvider, *needs.levelSessionEvents,
                 *needs.mainProgressionModel),
          editable(*needs.profileViews, *needs.account, displayer, events),
          player(*needs.account, displayer),
          enforcer(*needs.mainProgressionModel, *needs.profileViews, 9, events, *needs.account,
                   *needs.viewStack, *needs.inputController) {}
    AvatarDisplayerUtility displayer;
    ProfileEvents events;
    OpponentProfilePicker picker;
    OpponentProfileWidgetController opponent{picker, displayer};
    EditablePlayerProfileWidgetController editable;
    PlayerProfileWidgetController player;
    ProfileCreationEnforcer enforcer;
  };
  // The void pointer hides the type but still destroys Parts properly, as shared_ptr remembers the
  // deleter.
  return {std::make_shared<Parts>(needs)};
}

}  // namespace Dunmere
