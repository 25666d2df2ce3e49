#include "player/profiles/ProfileViews.h"

#include "foundation/composition/Producer.h"
#include "ui/localization/L.h"

namespace QuellarModules::ProfileViews {

BUILDER(ProfileViewsSystemBuilder)
TYPE(EditProfileButton, engine::attributes::needs<LifecycleBroadcaster>())

namespace {

Step ShowDialog(ISharedViewControllersFactory* dialogs, DialogStrings texts) {
  auto dialog = dialogs->CreateBasicDialogViewController();
  dialog->ShowView(texts.Title, texts.Message, texts.Button);
  co_yield dialog->WaitForResultAndClose({});
}

// Until the calling step ends, in whatever way.
Fiber::OnExit Busy(ISharedViewControllersFactory& dialogs, const std::string& text) {
  auto spinner = dialogs.CreateSpinnerViewController();
  spinner->ShowView(text);
  return {[spinner] { spinner->CloseView(); }};
}

class UpdateProfileCommand final : public IUpdateProfileCommand {
 public:
  UpdateProfileCommand(IAccount& account, ISharedViewControllersFactory& dialogs,
                       const IErrorMessageProvider& messages, std::string name,
                       std::shared_ptr<Avatar> avatar)
      : account(account),
        dialogs(dialogs),
        messages(messages),
        name(std::move(name)),
        avatar(std::move(avatar)) {}
  Step Execute(EnumeratorResult<bool> result) override {
    result.set(false);
    if (name.find_first_not_of(" \t\r\n") == std::string::npos) {
      co_yield ShowDialog(&dialogs, messages.GetMissingNameErrorStrings());
      co_return;
    }
    if (!avatar || avatar->Id.empty()) {
      co_yield ShowDialog(&dialogs, messages.GetMissingAvatarErrorStrings());
      co_return;
    }
    co_yield Busy(dialogs, L::Get("Please wait"));
    co_yield account.SetProfileInformation(name, avatar, result);
  }

 private:
  IAccount& account;
  ISharedViewControllersFactory& dialogs;
  const IErrorMessageProvider& messages;
  std::string name;
  std::shared_ptr<Avatar> avatar;
};

struct Collaborators {
  IViewPresentation& viewPresentation;
  IAccount& account;
  IProfileAccess& profileAccess;
  IProfileWidgetControllersFactory& widgets;
  IProfileViewsAssets& assets;
  ICommandFactory& commands;
  ISharedViewControllersFactory& dialogs;
  const IProfileEditViewStrings& strings;
};

std::string FirstNameOutside(const IAccount& account) {
  return account.HasValidExternalUser() ? account.GetExternalUser()->FirstName : std::string();
}

// Closes a view that may be gone already, and what it was filled by.
void Close(IViewPresentation& presentation, IView* view, const Ref<engine::Object>& object) {
  if (object) presentation.CloseAndDestroyView(view, true);
}

class ProfileCreateViewController final : public IProfileCreateViewController {
 public:
  explicit ProfileCreateViewController(Collaborators with) : with(with) {}
  Step ShowView(EnumeratorResult<bool> result) override {
    co_yield Busy(with.dialogs, L::Get(with.strings.loadingText));
    co_yield AskForName();
    co_yield AskForAvatar();
    result.set(true);
  }

 private:
  Step AskForName() {
    hasFinalResult = false;
    IProfileCreateNameView* view = with.assets.CreateProfileCreateNameView();
    Ref<engine::Object> object = view->gameObject();
    with.viewPresentation.ShowView(view);
    // Only until the step ends: a press on the view that closes must not confirm the next one.
    const engine::ScopedToken confirmed = view->ConfirmPressed.add([this] { hasFinalResult = true; });
    if (std::string first = FirstNameOutside(with.account); validator.IsViewValid(view) && !first.empty())
      view->SetProfileNameInput(first);
    while (!hasFinalResult && object) co_yield nullptr;
    if (object) name = view->GetTypedName();
    Close(with.viewPresentation, view, object);
  }

  Step AskForAvatar() {
    hasFinalResult = false;
    IProfileCreateAvatarView* view = with.assets.CreateProfileCreateAvatarView();
    Ref<engine::Object> object = view->gameObject();
    with.viewPresentation.ShowView(view);
    auto selection = with.widgets.CreateAvatarSelectionController();
    co_yield Fiber::OnExit{[selection, fiber = editProfileFiber] {
      selection->TearDown();
      Fiber::TerminateIfAble(fiber);
    }};
    selection->Setup();
    view->ShowGrid();
    selection->ShowAvatarsInGrid([view](const Widgets& widgets) { view->HandleGridWidgets(widgets); });
    const engine::ScopedToken confirmed = view->ConfirmPressed.add([this] { hasFinalResult = true; });
    while (!hasFinalResult && object) co_yield nullptr;
    const std::shared_ptr<Avatar> avatar = selection->GetSelectedAvatar();
    co_yield AskTheService();

    editProfileFiber->Start(Update(avatar));
    while (!editProfileFiber->IsTerminated()) co_yield nullptr;
    Close(with.viewPresentation, view, object);
  }

  // It may know a profile of this device already. Meanwhile nothing else can be chosen.
  Step AskTheService() {
    co_yield Busy(with.dialogs, L::Get(with.strings.loadingText));
    co_yield with.profileAccess.Synchronize({});
  }

  Step Update(std::shared_ptr<Avatar> avatar) {
    auto command = with.commands.CreateUpdateProfileCommand(name, avatar);
    co_yield command->Execute({});
  }

  Collaborators with;
  ViewValidator validator;
  std::string name;
  bool hasFinalResult = false;
  std::shared_ptr<Fiber> editProfileFiber = Fiber::Create();
};

class ProfileEditViewController final : public IProfileEditViewController {
 public:
  explicit ProfileEditViewController(Collaborators with) : with(with) {}
  Step ShowView(EnumeratorResult<bool> result) override {
    hasFinalResult = didUpdate = false;
    co_yield Busy(with.dialogs, L::Get(with.strings.loadingText));
    co_yield with.profileAccess.Synchronize({});
    co_yield Edit(result);
  }

 private:
  Step Edit(EnumeratorResult<bool> result) {
    IProfileEditView* view = with.assets.CreateProfileEditView();
    Ref<engine::Object> object = view->gameObject();
    with.viewPresentation.ShowView(view);
    auto selection = with.widgets.CreateAvatarSelectionController();
    co_yield Fiber::OnExit{[selection, fiber = editProfileFiber] {
      selection->TearDown();
      Fiber::TerminateIfAble(fiber);
    }};
    if (validator.IsViewValid(view)) Initialize(view, selection);
    while (!hasFinalResult && object) co_yield nullptr;
    result.set(didUpdate);
    Close(with.viewPresentation, view, object);
  }

  void Initialize(IProfileEditView* view, const std::shared_ptr<IAvatarSelectionController>& selection) {
    const bool known = with.account.HasValidProfile();
    view->SetAsEditOrCreate(known);
    tokens_[0] = view->ConfirmPressed.add([this, view, selection] {
      auto avatar = std::make_shared<Avatar>(*selection->GetSelectedAvatar());
      avatar->Features = with.account.GetProfile()->Avatar().Features;  // the frame stays
      editProfileFiber->Start(Update(view->GetTypedName(), avatar));
    });
    tokens_[1] = view->ClosePressed.add([this] { didUpdate = false, hasFinalResult = true; });
    view->SetTitleLabel(
        L::Get(known ? with.strings.editProfileHeaderText : with.strings.createProfileHeaderText));
    view->SetProfileNameInput("Player");
    if (known)
      view->SetProfileNameInput(with.account.GetProfile()->Name());
    else if (std::string first = FirstNameOutside(with.account); !first.empty())
      view->SetProfileNameInput(first);
    selection->Setup();
    if (!selection->HasAnyAvatars()) {
      view->ShowMissingAvatars();
      return;
    }
    view->ShowGrid();
    selection->ShowAvatarsInGrid([view](const Widgets& widgets) { view->HandleGridWidgets(widgets); });
  }

  Step Update(std::string name, std::shared_ptr<Avatar> avatar) {
    EnumeratorResult<bool> updated;
    auto command = with.commands.CreateUpdateProfileCommand(name, avatar);
    co_yield command->Execute(updated);
    didUpdate = updated.value(), hasFinalResult = true;
  }

  Collaborators with;
  ViewValidator validator;
  bool hasFinalResult = false, didUpdate = false;
  std::shared_ptr<Fiber> editProfileFiber = Fiber::Create();
  engine::ScopedToken tokens_[2];
};

class ProfileViewControllersFactory final : public IProfileViewControllersFactory {
 public:
  explicit ProfileViewControllersFactory(Collaborators with) : with(with) {}
  std::shared_ptr<IProfileCreateViewController> CreateProfileCreateViewController() override {
    return std::make_shared<ProfileCreateViewController>(with);
  }
  std::shared_ptr<IProfileEditViewController> CreateProfileEditViewController() override {
    return std::make_shared<ProfileEditViewController>(with);
  }

 private:
  Collaborators with;
};

class ProfileWidgetControllersFactory final : public IProfileWidgetControllersFactory {
 public:
  ProfileWidgetControllersFactory(IProfileViewsAssets& assets, const IProfileAvatars& avatars,
                                  IUserImagesUpdater& images, const IAccount& account)
      : assets(assets), avatars(avatars), images(images), account(account) {}
  std::shared_ptr<IAvatarSelectorWidgetController> CreateAvatarSelectorWidgetController() override {
    return std::make_shared<AvatarSelectorWidgetController>(assets.CreateAvatarSelectorWidget(), images);
  }
  std::shared_ptr<IAvatarSelectionController> CreateAvatarSelectionController() override {
    return std::make_shared<AvatarSelectionController>(*this, avatars, account);
  }

 private:
  IProfileViewsAssets& assets;
  const IProfileAvatars& avatars;
  IUserImagesUpdater& images;
  const IAccount& account;
};

class EditProfileButtonHandler final : public ComponentLifecycleHandler<EditProfileButton> {
 public:
  explicit EditProfileButtonHandler(IEditProfileButtonController& controller)
      : ComponentLifecycleHandler(InitializationTiming::Creation), controller(controller) {}
  void InitializeComponent(EditProfileButton* button) override { button->controller = &controller; }

 private:
  IEditProfileButtonController& controller;
};

}  // namespace

std::shared_ptr<IUpdateProfileCommand> CommandFactory::CreateUpdateProfileCommand(
    std::string profileName, std::shared_ptr<Avatar> avatar) {
  return std::make_shared<UpdateProfileCommand>(account, dialogs, messages, std::move(profileName),
                                                std::move(avatar));
}

Step ProfileViews::ShowCreateView(EnumeratorResult<bool> result) {
  auto controller = factory.CreateProfileCreateViewController();
  co_yield controller->ShowView(result);
}
Step ProfileViews::ShowEditView(EnumeratorResult<bool> result) {
  auto controller = factory.CreateProfileEditViewController();
  co_yield controller->ShowView(result);
  EditViewClosed();
}

void EditProfileButtonController::HandleButtonClick() {
  if (!connection.IsConnected()) {
    if (errorFiber->IsTerminated())
      errorFiber->Start(ShowDialog(&dialogs, messages.GetNoInternetErrorStrings()));
  } else if (editFiber->IsTerminated()) {
    editFiber->Start(views.ShowEditView({}));
  }
}

ProfileViewsSystem ProfileViewsSystemBuilder::Build(
    IProfileViewsAssets* assets, IProfileAccess* profileAccess, IProfileAvatars* profileAvatars,
    IViewPresentation* viewPresentation, ISharedViewControllersFactory* dialogs,
    IUserImagesUpdater* userImagesUpdater, IAccount* account, IErrorMessageProvider* errorMessageProvider) {
  struct Parts {
    Parts(IProfileViewsAssets& assets, IProfileAccess& profileAccess, IProfileAvatars& avatars,
          IViewPresentation& presentation, ISharedViewControllersFactory& dialogs, IUserImagesUpdater& images,
          IAccount& account, IErrorMessageProvider& messages)
        : widgets(assets, avatars, images, account),
          commands(account, dialogs, messages),
          controllers({presentation, account, profileAccess, widgets, assets, commands, dialogs,
                       *assets.GetProfileEditViewStrings()}),
          button(account, views, dialogs, messages, connection) {}
    ProfileWidgetControllersFactory widgets;
    CommandFactory commands;
    ProfileViewControllersFactory controllers;
    ProfileViews views{controllers};
    InternetConnectionStatus connection;
    EditProfileButtonController button;
    EditProfileButtonHandler buttons{button};
  };
  auto parts = std::make_shared<Parts>(*assets, *profileAccess, *profileAvatars, *viewPresentation, *dialogs,
                                       *userImagesUpdater, *account, *errorMessageProvider);
  return {parts, &parts->views, &parts->controllers};
}

}  // namespace QuellarModules::ProfileViews
