#include "player/profiles/ClientProfileViews.h"

#include "engine/storage/Codecs.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "ui/localization/L.h"

namespace Dunmere::ProfileViews {

TYPE(ProfileCreateNameView)
TYPE(ProfileCreateAvatarView)
TYPE(ProfileEditView)
TYPE(ClientEditProfileButton, engine::attributes::needs<LifecycleBroadcaster>(),
     engine::attributes::needs<engine::Button>())
TYPE(IProfileEditViewStrings)
SERVICE(ProfileViewsAssets)

namespace {

void enableIf(bool wanted, GrayableButton& button) {
  if (wanted != button.IsButtonEnabled()) wanted ? button.EnableButton() : button.DisableButton();
}
bool longEnough(const std::string& name) {
  return engine::codecs::toUtf16(name).size() >= shortestName;
}

}  // namespace

// Nothing but the name is to be done here: the input takes the selection back whenever it loses it.
void ProfileCreateNameView::started() {
  confirm->ButtonPressed.add([this] { ConfirmPressed(); });
  input->selectedChanged.add([this](bool selected) {
    if (!selected) Focus();
  });
  Focus();
}

void ProfileCreateNameView::Focus() {
  fibers_.Terminate();
  fibers_.Run([](Ref<engine::TextInput> input) -> Step {
    co_yield nullptr;
    if (input) input->select();
  }(input));
}

void ProfileCreateNameView::frame() {
  enableIf(longEnough(input->text()), *confirm);
}

void AvatarGrid::Take(const Ref<engine::Object>& grid, const Widgets& widgets) {
  for (IAvatarSelectorWidget* widget : widgets) {
    engine::Object* object = widget->gameObject();
    object->place()->setParent(grid->place());
    object->setLayer(grid->layer(), true);
    widget->GetUserImageWidget()->UseAvatarSpecificBackgroundImage();
    widget->Pressed.add([this] { isAnySelected_ = true; });
    if (widget->IsSelected()) isAnySelected_ = true;
  }
}

void ProfileCreateAvatarView::started() {
  confirm->ButtonPressed.add([this] { ConfirmPressed(); });
}
void ProfileCreateAvatarView::frame() {
  enableIf(avatars_.IsAnySelected(), *confirm);
}

void ProfileEditView::started() {
  confirm->ButtonPressed.add([this] { ConfirmPressed(); });
  close.Clicked().add([this] { ClosePressed(); });
}
void ProfileEditView::frame() {
  enableIf(longEnough(input->text()) && avatars_.IsAnySelected(), *confirm);
}
void ProfileEditView::SetAsEditOrCreate(bool isEdit) {
  isEditing_ = isEdit;
  confirm->SetAllLabelsText(L::Get(isEditing_ ? "Edit" : "Create"));
}

void ClientEditProfileButton::created() {
  object()->get<engine::Button>()->clicked.add([this] { HandleClick(); });
}

IProfileCreateNameView* ProfileViewsAssets::CreateProfileCreateNameView() {
  return AssetModels::Create<IProfileCreateNameView>("ProfileViews/ProfileCreateNameView");
}
IProfileCreateAvatarView* ProfileViewsAssets::CreateProfileCreateAvatarView() {
  return AssetModels::Create<IProfileCreateAvatarView>("ProfileViews/ProfileCreateAvatarView");
}
IProfileEditView* ProfileViewsAssets::CreateProfileEditView() {
  return AssetModels::Create<IProfileEditView>("ProfileViews/ProfileEditView");
}
IAvatarSelectorWidget* ProfileViewsAssets::CreateAvatarSelectorWidget() {
  return AssetModels::Create<IAvatarSelectorWidget>("ProfileViews/AvatarSelectorWidget");
}
const IProfileEditViewStrings* ProfileViewsAssets::GetProfileEditViewStrings() {
  return AssetModels::Get<IProfileEditViewStrings>("ProfileViews/ProfileEditViewStrings");
}

}  // namespace Dunmere::ProfileViews

namespace Code::Providers {

SERVICE(ErrorMessageProvider)

ErrorMessageProvider::DialogStrings ErrorMessageProvider::GetNoInternetErrorStrings() const {
  return {L::Get("Error"), L::Get("You need to be connected to the internet to edit your profile."),
          L::Get("Okay")};
}
ErrorMessageProvider::DialogStrings ErrorMessageProvider::GetMissingNameErrorStrings() const {
  return {L::Get("Error"), L::Get("You need to choose a profile name."), L::Get("Okay")};
}
ErrorMessageProvider::DialogStrings ErrorMessageProvider::GetMissingAvatarErrorStrings() const {
  return {L::Get("Error"), L::Get("You need to choose an avatar."), L::Get("Okay")};
}

}  // namespace Code::Providers
