#pragma once

#include "player/account/Account.h"
#include "player/profiles/UserImageWidget.h"

// The grid of faces from which players choose theirs.
namespace QuellarModules::ProfileViews {

using AccountModule::IAccount;
using Dunmere::ProfileViews::IAvatarSelectorWidget;
using ProfileAvatars::IProfileAvatars;
using ProfileSynchronization::Avatar;
using UserImages::IUserImagesUpdater;

class IAvatarSelectorWidgetController {
 public:
  virtual ~IAvatarSelectorWidgetController() = default;
  engine::Event<IAvatarSelectorWidgetController*> Selected;  // by the player
  virtual bool IsSelected() const = 0;
  virtual void Setup(std::shared_ptr<Avatar> avatar) = 0;
  virtual void SetAsCurrent() = 0;
  virtual void TearDown() = 0;
  virtual void Select() = 0;
  virtual void Deselect() = 0;
  virtual const std::shared_ptr<Avatar>& GetAvatar() const = 0;
  virtual IAvatarSelectorWidget* GetAvatarSelectorWidget() const = 0;
};
class AvatarSelectorWidgetController final : public IAvatarSelectorWidgetController {
 public:
  AvatarSelectorWidgetController(IAvatarSelectorWidget* widget, IUserImagesUpdater& images)
      : widget(widget), object_(widget->gameObject()), images(images) {}
  bool IsSelected() const override { return object_ && widget->IsSelected(); }
  void Setup(std::shared_ptr<Avatar> avatar) override;
  void SetAsCurrent() override { widget->ShowCheckMark(); }
  void TearDown() override;
  void Select() override { widget->Select(); }
  void Deselect() override { widget->Deselect(); }
  const std::shared_ptr<Avatar>& GetAvatar() const override { return avatar; }
  IAvatarSelectorWidget* GetAvatarSelectorWidget() const override { return widget; }

 private:
  IAvatarSelectorWidget* widget;
  Ref<engine::Object> object_;  // of the widget
  IUserImagesUpdater& images;
  std::shared_ptr<Avatar> avatar;
  engine::ScopedToken pressed_;
};

class IAvatarSelectionController {
 public:
  using Widgets = std::vector<IAvatarSelectorWidget*>;
  virtual ~IAvatarSelectionController() = default;
  virtual void Setup() = 0;
  virtual void TearDown() = 0;
  virtual bool HasAnyAvatars() const = 0;
  virtual void ShowAvatarsInGrid(const std::function<void(const Widgets&)>& handleGridWidgets) = 0;
  virtual std::shared_ptr<Avatar> GetSelectedAvatar() const = 0;  // Avatar::Null for none
};

class IProfileWidgetControllersFactory {
 public:
  virtual ~IProfileWidgetControllersFactory() = default;
  virtual std::shared_ptr<IAvatarSelectorWidgetController> CreateAvatarSelectorWidgetController() = 0;
  virtual std::shared_ptr<IAvatarSelectionController> CreateAvatarSelectionController() = 0;
};

class AvatarSelectionController final : public IAvatarSelectionController {
 public:
  AvatarSelectionController(IProfileWidgetControllersFactory& factory, const IProfileAvatars& avatars,
                            const IAccount& account)
      : factory(factory), avatars(avatars), account(account) {}
  void Setup() override;
  void TearDown() override;
  bool HasAnyAvatars() const override { return !avatars.GetAllAvatarSprites().empty(); }
  void ShowAvatarsInGrid(const std::function<void(const Widgets&)>& handleGridWidgets) override;
  std::shared_ptr<Avatar> GetSelectedAvatar() const override;

 private:
  void Add(std::shared_ptr<Avatar> avatar);
  IProfileWidgetControllersFactory& factory;
  const IProfileAvatars& avatars;
  const IAccount& account;
  std::vector<std::shared_ptr<IAvatarSelectorWidgetController>> cells;
};

}  // namespace QuellarModules::ProfileViews
