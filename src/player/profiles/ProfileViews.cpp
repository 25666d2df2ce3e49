/*
 * Runs the dialogs in which a player creates or edits a profile, from opening the view to sending
 * name and avatar to the account. The flows are steps that wait frame by frame until a button
 * handler sets hasFinalResult_ or the view's object is gone. Storing goes through
 * UpdateProfileCommand, which checks the input and runs in a fiber of its own, so that closing the
 * view can stop it. Clean-up hangs on the end of a step, not on its last line, and therefore also
 * happens when a flow is broken off. The builder holds all parts in one object, whose members
 * depend on the order of their declaration.
 */
#include "player/profiles/ProfileViews.h"

#include "foundation/composition/Producer.h"
#include "ui/localization/L.h"

namespace QuellarModules::ProfileViews {

BUILDER(ProfileViewsSystemBuilder)
TYPE(EditProfileButton, engine::attributes::needs<LifecycleBroadcaster>())

namespace {

// The texts come by value, so the coroutine has its own copy and doesn't depend on strings of the
// caller that may be gone by the time it resumes.
Step ShowDialog(ISharedViewControllersFactory* dialogs, DialogStrings texts) {
  auto dialog = dialogs->CreateBasicDialogViewController();
  dialog->ShowView(texts.Title, texts.Message, texts.Button);
  // The dialog is a local of the coroutine, which keeps it alive until the player has answered.
  co_yield dialog->WaitForResultAndClose({});
}

// Until the calling step ends, in whatever way.
Fiber::OnExit Busy(ISharedViewControllersFactory& dialogs, const std::string& text) {
  auto spinner = dialogs.CreateSpinnerViewController();
  spinner->ShowView(text);
  // The lambda shares ownership of the spinner, so it still exists when the closing runs, long
  // after this function has returned.
  return {[spinner] { spinner->CloseView(); }};
}

class UpdateProfileCommand final : public IUpdateProfileCommand {
 public:
  UpdateProfileCommand(IAccount& account, ISharedViewControllersFactory& dialogs,
                       const IErrorMessageProvider& messages, std::string name,
                       std::shared_ptr<Avatar> avatar)
      : account_(account),
        dialogs_(dialogs),
        messages_(messages),
        name_(std::move(name)),
        avatar_(std::move(avatar)) {}
  // Copies of an EnumeratorResult share one value, which is how the caller reads what is set here.
  Step Execute(EnumeratorResult<bool> result) override {
    // Set first, so that both early exits below report failure without a word of their own.
    result.set(false);
    // Only a name made up of nothing but blanks is refused: "" and " \t" find no other character
    // and give npos. " Al " finds one at index 1 and is sent as typed, blanks included.
    if (name_.find_first_not_of(" \t\r\n") == std::string::npos) {
      co_yield ShowDialog(&dialogs_, messages_.GetMissingNameErrorStrings());
      co_return;
    }
    if (!avatar_ || avatar_->Id.empty()) {
      co_yield ShowDialog(&dialogs_, messages_.GetMissingAvatarErrorStrings());
      co_return;
    }
    // Comes after the checks, so the spinner never lies over their dialogs. It belongs to this
    // step and closes once the account has answered.
    co_yield Busy(dialogs_, L::Get("Please wait"));
    co_yield account_.SetProfileInformation(name_, avatar_, result);
  }

 private:
  IAccount& account_;
  ISharedViewControllersFactory& dialogs_;
  const IErrorMessageProvider& messages_;
  std::string name_;
  std::shared_ptr<Avatar> avatar_;
};

// Only pointers, copied into each controller; what they point to must outlive them.
struct Collaborators : ProfileViewsNeeds {
  IProfileWidgetControllersFactory* widgets;
  ICommandFactory* commands;
  const IProfileEditViewStrings* strings;
};

std::string FirstNameOutside(const IAccount& account) {
  // An empty string stands for "no name to suggest", and callers then leave the input as it is.
  return account.HasValidExternalUser() ? account.GetExternalUser()->FirstName : std::string();
}

// Closes a view that may be gone already, and what it was filled by.
void Close(IViewPresentation& presentation, IView* view, const Ref<engine::Object>& object) {
  // The Ref is asked because a bare view pointer can't tell that its object has been destroyed.
  // Using the view in that case would touch freed memory.
  if (object) presentation.CloseAndDestroyView(view, true);
}

class ProfileCreateViewController final : public IProfileCreateViewController {
 public:
  explicit ProfileCreateViewController(Collaborators with) : with_(with) {}
  Step ShowView(EnumeratorResult<bool> result) override {
    // Tied to the whole step, so this spinner stays until both views below are finished.
    co_yield Busy(*with_.dialogs, L::Get(with_.strings->loadingText));
    co_yield AskForName();
    co_yield AskForAvatar();
    // Says that both views were gone through, not that a profile was stored: Update drops the
    // result of its command.
    result.set(true);
  }

 private:
  Step AskForName() {
    // Both views share this flag. Without the reset, the press that confirmed the name would end
    // the wait for the avatar at once.
    hasFinalResult_ = false;
    IProfileCreateNameView* view = with_.assets->CreateProfileCreateNameView();
    // Taken while the view surely exists; later it is the only way to learn whether it still does.
    Ref<engine::Object> object = view->gameObject();
    with_.viewPresentation->ShowView(view);
    // Only until the step ends: a press on the view that closes must not confirm the next one.
    const engine::ScopedToken confirmed = view->ConfirmPressed.add([this] { hasFinalResult_ = true; });
    if (std::string first = FirstNameOutside(*with_.account); validator_.IsViewValid(view) && !first.empty())
      view->SetProfileNameInput(first);
    while (!hasFinalResult_ && object) co_yield nullptr;
    // If the view vanished, name_ keeps its earlier value. For a fresh controller that is empty,
    // and the command then answers with the missing name dialog.
    if (object) name_ = view->GetTypedName();
    Close(*with_.viewPresentation, view, object);
  }

  Step AskForAvatar() {
    hasFinalResult_ = false;
    IProfileCreateAvatarView* view = with_.assets->CreateProfileCreateAvatarView();
    Ref<engine::Object> object = view->gameObject();
    with_.viewPresentation->ShowView(view);
    auto selection = with_.widgets->CreateAvatarSelectionController();
    // Handed over before Setup, so the selection is torn down and a running update stopped even if
    // this step is ended while it waits. The lambda holds its own shares of both objects and does
    // not need the controller.
    co_yield Fiber::OnExit{[selection, fiber = editProfileFiber_] {
      selection->TearDown();
      Fiber::TerminateIfAble(fiber);
    }};
    selection->Setup();
    view->ShowGrid();
    selection->ShowAvatarsInGrid([view](const Widgets& widgets) { view->HandleGridWidgets(widgets); });
    const engine::ScopedToken confirmed = view->ConfirmPressed.add([this] { hasFinalResult_ = true; });
    while (!hasFinalResult_ && object) co_yield nullptr;
    // Read before the service is asked, so the update carries the choice as it stood when the
    // player confirmed.
    const std::shared_ptr<Avatar> avatar = selection->GetSelectedAvatar();
    // A step of its own, so that its spinner is gone when it returns and the command can show its
    // own spinner or dialogs.
    co_yield AskTheService();

    // A service that has just not answered would keep the player waiting once more.
    if (with_.account->HasValidProfile() || with_.profileAccess->IsKnownToBeMissing())
      editProfileFiber_->Start(Update(avatar));
    while (!editProfileFiber_->IsTerminated()) co_yield nullptr;
    Close(*with_.viewPresentation, view, object);
  }

  // It may know a profile of this device already. Meanwhile nothing else can be chosen.
  Step AskTheService() {
    co_yield Busy(*with_.dialogs, L::Get(with_.strings->loadingText));
    co_yield with_.profileAccess->Synchronize({});
  }

  // Runs in editProfileFiber_, so AskForAvatar can keep the view open until the command and any
  // dialog it shows are done.
  Step Update(std::shared_ptr<Avatar> avatar) {
    auto command = with_.commands->CreateUpdateProfileCommand(name_, avatar);
    co_yield command->Execute({});
  }

  Collaborators with_;
  ViewValidator validator_;
  std::string name_;
  bool hasFinalResult_ = false;
  // Shared, because the exit handler keeps a copy. AskForAvatar waits for it even when nothing was
  // started, so an unstarted fiber has to count as terminated.
  std::shared_ptr<Fiber> editProfileFiber_ = Fiber::Create();
};

class ProfileEditViewController final : public IProfileEditViewController {
 public:
  explicit ProfileEditViewController(Collaborators with) : with_(with) {}
  Step ShowView(EnumeratorResult<bool> result) override {
    // Cleared for each showing, or a second one would end at once with the first one's answer.
    hasFinalResult_ = didUpdate_ = false;
    co_yield Busy(*with_.dialogs, L::Get(with_.strings->loadingText));
    // Must come before Edit, which decides between "edit" and "create" by what the account knows
    // at that moment.
    co_yield with_.profileAccess->Synchronize({});
    co_yield Edit(result);
  }

 private:
  Step Edit(EnumeratorResult<bool> result) {
    IProfileEditView* view = with_.assets->CreateProfileEditView();
    Ref<engine::Object> object = view->gameObject();
    with_.viewPresentation->ShowView(view);
    auto selection = with_.widgets->CreateAvatarSelectionController();
    co_yield Fiber::OnExit{[selection, fiber = editProfileFiber_] {
      selection->TearDown();
      Fiber::TerminateIfAble(fiber);
    }};
    if (validator_.IsViewValid(view)) Initialize(view, selection);
    while (!hasFinalResult_ && object) co_yield nullptr;
    // didUpdate_ starts as false, so a view that disappears without an answer reports that nothing
    // was changed.
    result.set(didUpdate_);
    Close(*with_.viewPresentation, view, object);
  }

  void Initialize(IProfileEditView* view, const std::shared_ptr<IAvatarSelectionController>& selection) {
    // Asked once, so title and mode agree with each other for as long as the view is open.
    const bool known = with_.account->HasValidProfile();
    view->SetAsEditOrCreate(known);
    tokens_[0] = view->ConfirmPressed.add([this, view, selection] {
      auto avatar = std::make_shared<Avatar>(*selection->GetSelectedAvatar());
      avatar->Features = with_.account->GetProfile()->Avatar().Features;  // the frame stays
      editProfileFiber_->Start(Update(view->GetTypedName(), avatar));
    });
    // Ends the wait in Edit, whose exit handler then stops an update that is still under way. The
    // result is false in that case.
    tokens_[1] = view->ClosePressed.add([this] {
      didUpdate_ = false;
      hasFinalResult_ = true;
    });
    view->SetTitleLabel(
        L::Get(known ? with_.strings->editProfileHeaderText : with_.strings->createProfileHeaderText));
    // Comes first as a fallback that the lines below may replace. A known profile puts in its own
    // name; otherwise an outside first name such as "Ada" is used, and with neither of them
    // "Player" stays.
    view->SetProfileNameInput("Player");
    if (known)
      view->SetProfileNameInput(with_.account->GetProfile()->Name());
    else if (std::string first = FirstNameOutside(*with_.account); !first.empty())
      view->SetProfileNameInput(first);
    selection->Setup();
    // Can be asked only after Setup. Without avatars the grid is never shown, but the close button
    // is already connected and still works.
    if (!selection->HasAnyAvatars()) {
      view->ShowMissingAvatars();
      return;
    }
    view->ShowGrid();
    selection->ShowAvatarsInGrid([view](const Widgets& widgets) { view->HandleGridWidgets(widgets); });
  }

  Step Update(std::string name, std::shared_ptr<Avatar> avatar) {
    // The command gets a copy and this one sees the answer, as both share the value.
    EnumeratorResult<bool> updated;
    auto command = with_.commands->CreateUpdateProfileCommand(name, avatar);
    co_yield command->Execute(updated);
    didUpdate_ = updated.value();
    // Set whether or not the update succeeded, so the view closes after one attempt. No wait lies
    // between this and the line above, so Edit sees both changes together.
    hasFinalResult_ = true;
  }

  Collaborators with_;
  ViewValidator validator_;
  bool hasFinalResult_ = false, didUpdate_ = false;
  std::shared_ptr<Fiber> editProfileFiber_ = Fiber::Create();
  // Members, because Initialize returns long before a button is pressed and local tokens would cut
  // the connection right there. The create controller can use locals, as its coroutine lives
  // through the wait.
  engine::ScopedToken tokens_[2];
};

class ProfileViewControllersFactory final : public IProfileViewControllersFactory {
 public:
  explicit ProfileViewControllersFactory(Collaborators with) : with_(with) {}
  std::shared_ptr<IProfileCreateViewController> CreateProfileCreateViewController() override {
    // A new controller for each showing, so name, flags and fiber never carry over from an earlier
    // one.
    return std::make_shared<ProfileCreateViewController>(with_);
  }
  std::shared_ptr<IProfileEditViewController> CreateProfileEditViewController() override {
    return std::make_shared<ProfileEditViewController>(with_);
  }

 private:
  Collaborators with_;
};

class ProfileWidgetControllersFactory final : public IProfileWidgetControllersFactory {
 public:
  ProfileWidgetControllersFactory(IProfileViewsAssets& assets, const IProfileAvatars& avatars,
                                  IUserImagesUpdater& images, const IAccount& account)
      : assets_(assets), avatars_(avatars), images_(images), account_(account) {}
  std::shared_ptr<IAvatarSelectorWidgetController> CreateAvatarSelectorWidgetController() override {
    return std::make_shared<AvatarSelectorWidgetController>(assets_.CreateAvatarSelectorWidget(), images_);
  }
  std::shared_ptr<IAvatarSelectionController> CreateAvatarSelectionController() override {
    // Passes itself on, which gives the selection access to CreateAvatarSelectorWidgetController.
    return std::make_shared<AvatarSelectionController>(*this, avatars_, account_);
  }

 private:
  IProfileViewsAssets& assets_;
  const IProfileAvatars& avatars_;
  IUserImagesUpdater& images_;
  const IAccount& account_;
};

class EditProfileButtonHandler final : public ComponentLifecycleHandler<EditProfileButton> {
 public:
  explicit EditProfileButtonHandler(IEditProfileButtonController& controller)
      : ComponentLifecycleHandler(InitializationTiming::Creation), controller_(controller) {}
  // The button gets a bare pointer, so the controller must outlive the buttons it was given to.
  void InitializeComponent(EditProfileButton* button) override { button->controller = &controller_; }

 private:
  IEditProfileButtonController& controller_;
};

}  // namespace

std::shared_ptr<IUpdateProfileCommand> CommandFactory::CreateUpdateProfileCommand(
    std::string profileName, std::shared_ptr<Avatar> avatar) {
  return std::make_shared<UpdateProfileCommand>(account_, dialogs_, messages_, std::move(profileName),
                                                std::move(avatar));
}

Step ProfileViews::ShowCreateView(EnumeratorResult<bool> result) {
  // Held here until the step ends, because the steps of the controller work on its members.
  auto controller = factory_.CreateProfileCreateViewController();
  co_yield controller->ShowView(result);
}
Step ProfileViews::ShowEditView(EnumeratorResult<bool> result) {
  auto controller = factory_.CreateProfileEditViewController();
  co_yield controller->ShowView(result);
  // Raised after the view has closed, whether or not anything was saved, but not if this step is
  // broken off before.
  EditViewClosed();
}

void EditProfileButtonController::HandleButtonClick() {
  if (!connection_.IsConnected()) {
    // Each fiber is also a lock: while the dialog is up, further presses do nothing. The same
    // holds for the edit view below.
    if (errorFiber_->IsTerminated())
      errorFiber_->Start(ShowDialog(&dialogs_, messages_.GetNoInternetErrorStrings()));
  } else if (editFiber_->IsTerminated()) {
    // The empty result is read by nobody; whoever cares about the end of editing listens to
    // EditViewClosed.
    editFiber_->Start(views_.ShowEditView({}));
  }
}

ProfileViewsSystem ProfileViewsSystemBuilder::Build(ProfileViewsNeeds needs) {
  // The controllers take the addresses of widgets and commands, and the button takes views and
  // connection, so those must be declared before their users.
  struct Parts {
    explicit Parts(const ProfileViewsNeeds& needs)
        : widgets(*needs.assets, *needs.profileAvatars, *needs.userImagesUpdater, *needs.account),
          commands(*needs.account, *needs.dialogs, *needs.errorMessageProvider),
          controllers({needs, &widgets, &commands, needs.assets->GetProfileEditViewStrings()}),
          button(*needs.account, views, *needs.dialogs, *needs.errorMessageProvider, connection) {}
    ProfileWidgetControllersFactory widgets;
    CommandFactory commands;
    ProfileViewControllersFactory controllers;
    ProfileViews views{controllers};
    InternetConnectionStatus connection;
    EditProfileButtonController button;
    EditProfileButtonHandler buttons{button};
  };
  auto parts = std::make_shared<Parts>(needs);
  // The first member owns everything, and the two pointers are good only while it is kept.
  return {parts, &parts->views, &parts->controllers};
}

}  // namespace QuellarModules::ProfileViews
