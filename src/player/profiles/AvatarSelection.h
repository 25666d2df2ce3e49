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
      : widget_(widget), object_(widget->gameObject()), images_(images) {}
  bool IsSelected() const override { return object_ && widget_->IsSelected(); }
  void Setup(std::shared_ptr<Avatar> avatar) override;
  void SetAsCurrent() override { widget_->ShowCheckMark(); }
  void TearDown() override;
  void Select() override { widget_->Select(); }
  void Deselect() override { widget_->Deselect(); }
  const std::shared_ptr<Avatar>& GetAvatar() const override { return avatar_; }
  IAvatarSelectorWidget* GetAvatarSelectorWidget() const override { return widget_; }

 private:
  IAvatarSelectorWidget* widget_;
  Ref<engine::Object> object_;  // of the widget
  IUserImagesUpdater& images_;
  std::shared_ptr<Avatar> avatar_;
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
      : factory_(factory), avatars_(avatars), account_(account) {}
  void Setup() override;
  void TearDown() override;
  bool HasAnyAvatars() const override { return !avatars_.GetAllAvatarSprites().empty(); }
  void ShowAvatarsInGrid(const std::function<void(const Widgets&)>& handleGridWidgets) override;
  std::shared_ptr<Avatar> GetSelectedAvatar() const override;

 private:
  void Add(std::shared_ptr<Avatar> avatar);
  IProfileWidgetControllersFactory& factory_;
  const IProfileAvatars& avatars_;
  const IAccount& account_;
  std::vector<std::shared_ptr<IAvatarSelectorWidgetController>> cells_;
};

}  // namespace QuellarModules::ProfileViews
