#include "player/profiles/AvatarSelection.h"

namespace QuellarModules::ProfileViews {

void AvatarSelectorWidgetController::Setup(std::shared_ptr<Avatar> one) {
  avatar_ = std::move(one);
  pressed_ = widget_->Pressed.add([this] {
    Select();
    Selected(this);
  });
  widget_->HideCheckMark();
  images_.UpdateUserImageWidget({avatar_->Type, avatar_->Id, ""}, widget_->GetUserImageWidget());
}

void AvatarSelectorWidgetController::TearDown() {
  pressed_ = {};
  if (object_) images_.NotifyUserImageWidgetRemoved(widget_->GetUserImageWidget());
}

void AvatarSelectionController::Add(std::shared_ptr<Avatar> avatar) {
  auto cell = factory_.CreateAvatarSelectorWidgetController();
  cell->Setup(std::move(avatar));
  cell->Selected.add([this](IAvatarSelectorWidgetController* pressed) {
    for (const auto& one : cells_)
      if (one.get() != pressed) one->Deselect();
  });
  cells_.push_back(std::move(cell));
}

void AvatarSelectionController::Setup() {
  if (!HasAnyAvatars()) return;
  cells_.clear();
  if (account_.HasValidExternalUser()) {
    const auto user = account_.GetExternalUser();
    Add(std::make_shared<Avatar>(user->AccountType, user->Id));
  }
  for (const auto* sprite : avatars_.GetAllAvatarSprites())
    Add(std::make_shared<Avatar>("game", sprite->Id()));

  const bool known = account_.HasValidProfile();
  const Avatar chosen = known ? account_.GetProfile()->Avatar() : *cells_.front()->GetAvatar();
  for (const auto& cell : cells_) {
    const bool same = cell->GetAvatar()->Id == chosen.Id && cell->GetAvatar()->Type == chosen.Type;
    same ? cell->Select() : cell->Deselect();
    if (same && known) cell->SetAsCurrent();
  }
}

void AvatarSelectionController::TearDown() {
  for (const auto& cell : cells_) cell->TearDown();
  cells_.clear();
}

void AvatarSelectionController::ShowAvatarsInGrid(
    const std::function<void(const Widgets&)>& handleGridWidgets) {
  Widgets widgets;
  for (const auto& cell : cells_) widgets.push_back(cell->GetAvatarSelectorWidget());
  handleGridWidgets(widgets);
}

std::shared_ptr<Avatar> AvatarSelectionController::GetSelectedAvatar() const {
  for (const auto& cell : cells_)
    if (cell->IsSelected()) return cell->GetAvatar();
  return Avatar::Null();
}

}  // namespace QuellarModules::ProfileViews
