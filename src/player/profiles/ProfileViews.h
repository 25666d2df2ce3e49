/*
 * Sets out the contracts for creating and editing a profile: what the game supplies, the views,
 * the flows behind them and the button that leads to editing. ProfileViews is the front door and
 * draws the controllers for its two flows from a factory. A flow is a Step that the caller yields
 * to, and its yes or no comes back through an EnumeratorResult<bool>. Views hold no decisions:
 * they raise events and are asked for their contents. The builder takes plain pointers to its
 * surroundings and hands back pointers that live as long as the parts returned with them.
 */
#pragma once

#include "foundation/lifecycle/LifecycleBroadcasting.h"
#include "foundation/runtime/Platform.h"
#include "player/profiles/AvatarSelection.h"
#include "ui/screens/SharedViewControllers.h"
#include "ui/views/ViewPresentation.h"

// A player makes a profile in two steps, a name and a face, and changes both later.
namespace QuellarModules::ProfileViews {

using ProfileSynchronization::IProfileAccess;
using ViewFramework::IView;
using ViewFramework::IViewPresentation;
using Widgets = IAvatarSelectionController::Widgets;

// --- what the game supplies -------------------------------------------------------------------------------

struct DialogStrings {
  std::string Title, Message, Button;
};
// One set of texts for each reason to stop: no connection, no name, no avatar. They come by value,
// so a caller may keep them.
class IErrorMessageProvider {
 public:
  virtual ~IErrorMessageProvider() = default;
  virtual DialogStrings GetNoInternetErrorStrings() const = 0;
  virtual DialogStrings GetMissingNameErrorStrings() const = 0;
  virtual DialogStrings GetMissingAvatarErrorStrings() const = 0;
};

// The headers and the loading text have usable defaults, while the three error texts stay empty
// until something fills them.
struct IProfileEditViewStrings {
  std::string createProfileHeaderText = "Create Profile", editProfileHeaderText = "Edit Profile",
              loadingText = "Please Wait", errorTitle, errorBody, errorButton;
  // The quoted keys stand apart from the member names, so renaming a member does not rename its
  // key.
  void fields(Fields& f) {
    f("createProfileHeaderText", createProfileHeaderText), f("editProfileHeaderText", editProfileHeaderText);
    f("loadingText", loadingText), f("errorTitle", errorTitle), f("errorBody", errorBody);
    f("errorButton", errorButton);
  }
};
using ProfileEditViewStrings = IProfileEditViewStrings;

// ConfirmPressed carries no text, so whoever hears it has to fetch the name with GetTypedName.
class IProfileCreateNameView : public IView {
 public:
  engine::Event<> ConfirmPressed;
  virtual void SetProfileNameInput(const std::string& name) = 0;
  virtual std::string GetTypedName() const = 0;
};
// The view gets its selectable faces from outside through HandleGridWidgets. ConfirmPressed does
// not say which one is chosen, so that must be known elsewhere.
class IProfileCreateAvatarView : public IView {
 public:
  engine::Event<> ConfirmPressed;
  virtual void ShowGrid() = 0;
  virtual void HandleGridWidgets(const Widgets& widgets) = 0;
};
// Joins the name input and the avatar grid in one view. Closing has an event of its own, so a
// listener can tell leaving from confirming.
class IProfileEditView : public IView {
 public:
  engine::Event<> ConfirmPressed, ClosePressed;
  // True stands for editing, false for creating.
  virtual void SetAsEditOrCreate(bool isEdit) = 0;
  virtual void SetTitleLabel(const std::string& title) = 0;
  virtual void SetProfileNameInput(const std::string& name) = 0;
  virtual void ShowGrid() = 0;
  virtual void SetCloseButtonActive(bool active) = 0;
  virtual void ShowMissingAvatars() = 0;
  virtual std::string GetTypedName() const = 0;
  virtual void HandleGridWidgets(const Widgets& widgets) = 0;
};
class IProfileViewsAssets {
 public:
  virtual ~IProfileViewsAssets() = default;
  virtual IProfileCreateNameView* CreateProfileCreateNameView() = 0;
  virtual IProfileCreateAvatarView* CreateProfileCreateAvatarView() = 0;
  virtual IProfileEditView* CreateProfileEditView() = 0;
  virtual IAvatarSelectorWidget* CreateAvatarSelectorWidget() = 0;
  virtual const IProfileEditViewStrings* GetProfileEditViewStrings() = 0;
};

class IViewValidator {
 public:
  virtual ~IViewValidator() = default;
  virtual bool IsViewValid(const IView* view) const = 0;  // it still stands
};
class ViewValidator final : public IViewValidator {
 public:
  // The null test must come first, since gameObject() is called through the pointer. A view that
  // exists but has lost its game object counts as invalid too. The pointer itself must still point
  // to a live view or be null.
  bool IsViewValid(const IView* view) const override { return view && view->gameObject(); }
};

// --- the flows --------------------------------------------------------------------------------------------

class IUpdateProfileCommand {
 public:
  virtual ~IUpdateProfileCommand() = default;
  // Takes no profile data: name and avatar are fixed when the factory makes the command, so each
  // change needs a command of its own.
  virtual Step Execute(EnumeratorResult<bool> result) = 0;
};
class ICommandFactory {
 public:
  virtual ~ICommandFactory() = default;
  virtual std::shared_ptr<IUpdateProfileCommand> CreateUpdateProfileCommand(
      std::string profileName, std::shared_ptr<Avatar> avatar) = 0;
};
// Keeps references only, so the account, the dialogs and the messages must outlive the factory.
class CommandFactory final : public ICommandFactory {
 public:
  CommandFactory(IAccount& account, ISharedViewControllersFactory& dialogs,
                 const IErrorMessageProvider& messages)
      : account_(account), dialogs_(dialogs), messages_(messages) {}
  std::shared_ptr<IUpdateProfileCommand> CreateUpdateProfileCommand(std::string profileName,
                                                                    std::shared_ptr<Avatar> avatar) override;

 private:
  IAccount& account_;
  ISharedViewControllersFactory& dialogs_;
  const IErrorMessageProvider& messages_;
};

class IProfileCreateViewController {
 public:
  virtual ~IProfileCreateViewController() = default;
  virtual Step ShowView(EnumeratorResult<bool> result) = 0;
};
class IProfileEditViewController {
 public:
  virtual ~IProfileEditViewController() = default;
  virtual Step ShowView(EnumeratorResult<bool> result) = 0;
};
// Controllers come as shared pointers, so a running flow can keep its controller alive by holding
// on to it.
class IProfileViewControllersFactory {
 public:
  virtual ~IProfileViewControllersFactory() = default;
  virtual std::shared_ptr<IProfileCreateViewController> CreateProfileCreateViewController() = 0;
  virtual std::shared_ptr<IProfileEditViewController> CreateProfileEditViewController() = 0;
};

class IProfileViews {
 public:
  virtual ~IProfileViews() = default;
  // The editable profile widget redraws its avatar on this event, so it also catches edits that it
  // did not start itself.
  engine::Event<> EditViewClosed;  // whoever opened it
  // Callers yield to the Step and go on once the flow has ended. A caller that does not care about
  // the outcome may pass {}.
  virtual Step ShowCreateView(EnumeratorResult<bool> result) = 0;
  virtual Step ShowEditView(EnumeratorResult<bool> result) = 0;
};
class ProfileViews final : public IProfileViews {
 public:
  explicit ProfileViews(IProfileViewControllersFactory& factory) : factory_(factory) {}
  Step ShowCreateView(EnumeratorResult<bool> result) override;
  Step ShowEditView(EnumeratorResult<bool> result) override;

 private:
  IProfileViewControllersFactory& factory_;
};

// --- the button that opens the edit view ------------------------------------------------------------------

class IEditProfileButtonController {
 public:
  virtual ~IEditProfileButtonController() = default;
  virtual bool CanShowButton() const = 0;
  virtual void HandleButtonClick() = 0;
};
class EditProfileButton : public engine::Component {
 public:
  void fields(Fields& f) override { f("visualPivot", visualPivot); }
  void frame() override {
    // Asked anew each frame, so the button follows the account without listening to an event.
    // Without a controller the pivot stays as it is.
    if (controller) visualPivot->setActive(controller->CanShowButton());
  }
  Ref<engine::Object> visualPivot;
  // Not owned and null until set from outside; whoever sets it must keep the controller alive
  // while the button runs.
  IEditProfileButtonController* controller = nullptr;
};
class EditProfileButtonController final : public IEditProfileButtonController {
 public:
  EditProfileButtonController(IAccount& account, IProfileViews& views, ISharedViewControllersFactory& dialogs,
                              const IErrorMessageProvider& messages,
                              const IInternetConnectionStatus& connection)
      : account_(account), views_(views), dialogs_(dialogs), messages_(messages), connection_(connection) {}
  // A player without a valid profile has nothing to edit, so the button stays hidden until there
  // is one.
  bool CanShowButton() const override { return account_.HasValidProfile(); }
  void HandleButtonClick() override;

 private:
  IAccount& account_;
  IProfileViews& views_;
  ISharedViewControllersFactory& dialogs_;
  const IErrorMessageProvider& messages_;
  const IInternetConnectionStatus& connection_;
  // Two separate fibers, so one can be started or checked without touching the other.
  std::shared_ptr<Fiber> editFiber_ = Fiber::Create(), errorFiber_ = Fiber::Create();
};

// Borrowed pointers, none of them owned here. A member left out of a braced list becomes null
// without a word from the compiler, and a positional list depends on this order.
struct ProfileViewsNeeds {
  IProfileViewsAssets* assets;
  IProfileAccess* profileAccess;
  const IProfileAvatars* profileAvatars;
  IViewPresentation* viewPresentation;
  ISharedViewControllersFactory* dialogs;
  IUserImagesUpdater* userImagesUpdater;
  IAccount* account;
  const IErrorMessageProvider* errorMessageProvider;
};
struct ProfileViewsSystem {
  // Keep this, or a copy of it, for as long as either pointer below is in use.
  std::shared_ptr<void> parts;  // owns the rest
  IProfileViews* profileViews;
  IProfileViewControllersFactory* profileViewControllersFactory;
};
struct ProfileViewsSystemBuilder {
  static ProfileViewsSystem Build(ProfileViewsNeeds needs);
};

}  // namespace QuellarModules::ProfileViews
