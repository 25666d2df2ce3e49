#include "player/profiles/AvatarSelection.h"

namespace QuellarModules::ProfileViews {

void AvatarSelectorWidgetController::Setup(std::shared_ptr<Avatar> one) {
  avatar = std::move(one);
  pressed_ = widget->Pressed.add([this] {
    Select();
    Selected(this);
  });
  widget->HideCheckMark();
  images.UpdateUserImageWidget({avatar->Type, avatar->Id, ""}, widget->GetUserImageWidget());
}

void AvatarSelectorWidgetController::TearDown() {
  pressed_ = {};
  if (object_) images.NotifyUserImageWidgetRemoved(widget->GetUserImageWidget());
}

void AvatarSelectionController::Add(std::shared_ptr<Avatar> avatar) {
  auto cell = factory.CreateAvatarSelectorWidgetController();
  cell->Setup(std::move(avatar));
  cell->Selected.add([this](IAvatarSelectorWidgetController* pressed) {
    for (const auto& one : cells)
      if (one.get() != pressed) one->Deselect();
  });
  cells.push_back(std::move(cell));
}

void AvatarSelectionController::Setup() {
  if (!HasAnyAvatars()) return;
  cells.clear();
  if (account.HasValidExternalUser()) {
    const auto user = account.GetExternalUser();
    Add(std::make_shared<Avatar>(user->AccountType, user->Id));
  }
  for (const auto* sprite : avatars.GetAllAvatarSprites())
    Add(std::make_shared<Avatar>("game", sprite->Id()));

  const bool known = account.HasValidProfile();
  const Avatar chosen = known ? account.GetProfile()->Avatar() : *cells.front()->GetAvatar();
  for (const auto& cell : cells) {
    const bool same = cell->GetAvatar()->Id == chosen.Id && cell->GetAvatar()->Type == chosen.Type;
    same ? cell->Select() : cell->Deselect();
    if (same && known) cell->SetAsCurrent();
  }
}

void AvatarSelectionController::TearDown() {
  for (const auto& cell : cells) cell->TearDown();
  cells.clear();
}

void AvatarSelectionController::ShowAvatarsInGrid(
    const std::function<void(const Widgets&)>& handleGridWidgets) {
  Widgets widgets;
  for (const auto& cell : cells) widgets.push_back(cell->GetAvatarSelectorWidget());
  handleGridWidgets(widgets);
}

std::shared_ptr<Avatar> AvatarSelectionController::GetSelectedAvatar() const {
  for (const auto& cell : cells)
    if (cell->IsSelected()) return cell->GetAvatar();
  return Avatar::Null();
}

}  // namespace QuellarModules::ProfileViews
