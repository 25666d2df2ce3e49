#pragma once

#include "engine/canvas/TextInput.h"
#include "player/profiles/ProfileViews.h"
#include "ui/screens/ViewButton.h"
#include "ui/widgets/GrayableButton.h"

// The screens on which players make and change their profile.
namespace Dunmere::ProfileViews {

using namespace QuellarModules::ProfileViews;

constexpr std::size_t shortestName = 3;  // in 16-bit units

class ProfileCreateNameView final : public engine::Component, public IProfileCreateNameView {
 public:
  void fields(Fields& f) override { f("input", input), f("confirm", confirm); }
  void started() override;
  void frame() override;
  engine::Object* gameObject() const override { return object(); }
  void SetProfileNameInput(const std::string& name) override { input->setText(name); }
  std::string GetTypedName() const override { return input->text(); }
  Ref<engine::TextInput> input;
  Ref<GrayableButton> confirm;

 private:
  void Focus();
  FiberRunner fibers_;
};

// A grid that faces are put into.
class AvatarGrid {
 public:
  void Take(const Ref<engine::Object>& grid, const Widgets& widgets);
  bool IsAnySelected() const { return isAnySelected_; }

 private:
  bool isAnySelected_ = false;
};

class ProfileCreateAvatarView final : public engine::Component, public IProfileCreateAvatarView {
 public:
  void fields(Fields& f) override { f("grid", grid), f("confirm", confirm); }
  void started() override;
  void frame() override;
  engine::Object* gameObject() const override { return object(); }
  void ShowGrid() override { grid->setActive(true); }
  void HandleGridWidgets(const Widgets& widgets) override { avatars_.Take(grid, widgets); }
  Ref<engine::Object> grid;
  Ref<GrayableButton> confirm;

 private:
  AvatarGrid avatars_;
};

class ProfileEditView final : public engine::Component, public IProfileEditView {
 public:
  void fields(Fields& f) override {
    f("title", title), f("input", input), f("confirm", confirm), f("grid", grid),
        f("missingAvatars", missingAvatars);
    f("close", close);
  }
  void started() override;
  void frame() override;
  engine::Object* gameObject() const override { return object(); }
  void SetAsEditOrCreate(bool isEdit) override;
  void SetTitleLabel(const std::string& text) override { title->setText(text); }
  void SetProfileNameInput(const std::string& name) override { input->setText(name); }
  void ShowGrid() override {
    missingAvatars->setActive(false);
    grid->setActive(true);
  }
  void SetCloseButtonActive(bool active) override { close.button->setActive(active); }
  void ShowMissingAvatars() override {
    missingAvatars->setActive(true);
    grid->setActive(false);
  }
  std::string GetTypedName() const override { return input->text(); }
  void HandleGridWidgets(const Widgets& widgets) override { avatars_.Take(grid, widgets); }
  Ref<engine::Text> title;
  Ref<engine::TextInput> input;
  Ref<GrayableButton> confirm;
  Ref<engine::Object> grid, missingAvatars;
  ViewButton close;

 private:
  AvatarGrid avatars_;
  bool isEditing_ = false;
};

class ClientEditProfileButton final : public EditProfileButton {
 public:
  void created() override;
  void HandleClick() {
    if (controller) controller->HandleButtonClick();
  }
};

class ProfileViewsAssets final : public IProfileViewsAssets {
 public:
  IProfileCreateNameView* CreateProfileCreateNameView() override;
  IProfileCreateAvatarView* CreateProfileCreateAvatarView() override;
  IProfileEditView* CreateProfileEditView() override;
  IAvatarSelectorWidget* CreateAvatarSelectorWidget() override;
  const IProfileEditViewStrings* GetProfileEditViewStrings() override;
};

}  // namespace Dunmere::ProfileViews

namespace Code::Providers {

class ErrorMessageProvider final : public QuellarModules::ProfileViews::IErrorMessageProvider {
 public:
  using DialogStrings = QuellarModules::ProfileViews::DialogStrings;
  DialogStrings GetNoInternetErrorStrings() const override;
  DialogStrings GetMissingNameErrorStrings() const override;
  DialogStrings GetMissingAvatarErrorStrings() const override;
};

}  // namespace Code::Providers
