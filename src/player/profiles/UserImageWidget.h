/*
 * Holds the components that show a player's picture and let one be picked from a grid.
 * UserImageWidget shows one of several states, such as loading, default, sprite or texture, with
 * background and frames set separately. AvatarSelectorWidget wraps such a widget with a button, a
 * check mark and a selected state. Sprites need a container, which must be injected before
 * ShowSprite.
 */
#pragma once

#include "engine/canvas/Button.h"
#include "engine/canvas/Image.h"
#include "player/profiles/ProfileAvatars.h"

namespace Dunmere::ProfileViews {

using QuellarModules::ProfileAvatars::IAvatarSprite;
using QuellarModules::ProfileAvatars::IAvatarSpriteContainer;
using QuellarModules::UserImages::IUserImageWidget;

// A player's face in its ring.
class UserImageWidget final : public engine::Component,
                              public IUserImageWidget,
                              public QuellarModules::ProfileAvatars::IInjectAvatarSpriteContainer {
 public:
  void fields(Fields& f) override;
  engine::Object* gameObject() const override { return object(); }
  void InjectAvatarSpriteContainer(const IAvatarSpriteContainer* container) override {
    // Only the pointer is kept, so the container must outlive the widget or be replaced in time.
    container_ = container;
  }
  void UseDefaultBackgroundImage() override { avatarBackground->setSprite(defaultAvatarBackground); }
  void UseDefaultHighlightBackgroundImage() override {
    avatarBackground->setSprite(defaultHighlightAvatarBackground);
  }
  void UseAvatarSpecificBackgroundImage() override;
  void ShowSprite(const IAvatarSprite& avatarSprite) override;
  void ShowTexture(std::shared_ptr<engine::Texture> texture) override;
  void ShowFrame(engine::Object*) override {}  // the game draws none
  void ShowSelectedFrame() override { Show(true, selectedFrameBottom, selectedFrameTop); }
  void HideSelectedFrame() override { Show(false, selectedFrameBottom, selectedFrameTop); }
  void ShowDefaultFrame() override { Show(true, defaultFrameBottom, defaultFrameTop); }
  void HideDefaultFrame() override { Show(false, defaultFrameBottom, defaultFrameTop); }
  // The default avatar stays visible along with the loading image, so the ring is not empty
  // meanwhile.
  void ShowLoading() override { ShowOnly(true, true, false, false); }
  void ShowDefault() override { ShowOnly(false, true, false, false); }

  Ref<engine::Image> spriteIcon;
  Ref<engine::RawImage> textureIcon;
  Ref<engine::Object> loadingImagePivot, defaultAvatarPivot, widgetRoot, framePivot;
  Ref<engine::Image> avatarBackground;
  engine::Asset<engine::Sprite> defaultAvatarBackground, defaultHighlightAvatarBackground;
  Ref<engine::Object> selectedFrameBottom, selectedFrameTop, defaultFrameBottom, defaultFrameTop;

 private:
  // A frame has a bottom and a top piece, which are switched together.
  static void Show(bool on, const Ref<engine::Object>& bottom, const Ref<engine::Object>& top);
  void ShowOnly(bool loading, bool defaultAvatar, bool sprite, bool texture);
  const IAvatarSpriteContainer* container_ = nullptr;
  // Empty until the first ShowSprite, which is how a too early request for a background is
  // recognised.
  std::string avatarId_;
  // Set when the avatar's own background was asked for before its id was known; ShowSprite takes
  // it up.
  bool wantsOwnBackground_ = false;
};

// One of the faces to choose from.
class IAvatarSelectorWidget {
 public:
  engine::Event<> Pressed;
  virtual engine::Object* gameObject() const = 0;
  virtual bool IsSelected() const = 0;
  virtual void ShowCheckMark() = 0;
  virtual void HideCheckMark() = 0;
  virtual void Select() = 0;
  virtual void Deselect() = 0;
  virtual IUserImageWidget* GetUserImageWidget() const = 0;

 protected:
  // Protected, so a selector cannot be deleted through the interface.
  ~IAvatarSelectorWidget() = default;
};
class AvatarSelectorWidget final : public engine::Component, public IAvatarSelectorWidget {
 public:
  void fields(Fields& f) override { f("checkMark", checkMark), f("userImageWidget", userImageWidget); }
  void created() override;
  engine::Object* gameObject() const override { return object(); }
  bool IsSelected() const override { return selected_; }
  // Independent of the selection: the check mark neither changes selected_ nor follows it.
  void ShowCheckMark() override { checkMark->setActive(true); }
  void HideCheckMark() override { checkMark->setActive(false); }
  // Changes the state and the frame together, so IsSelected agrees with what is shown. It raises
  // no event and does not deselect other widgets; that is up to the caller.
  void Select() override {
    selected_ = true;
    userImageWidget->ShowSelectedFrame();
  }
  void Deselect() override {
    selected_ = false;
    userImageWidget->HideSelectedFrame();
  }
  IUserImageWidget* GetUserImageWidget() const override { return userImageWidget.get(); }

  Ref<engine::Object> checkMark;
  // Must be set before Select or Deselect, which use it without a check.
  Ref<UserImageWidget> userImageWidget;

 private:
  bool selected_ = false;
};

}  // namespace Dunmere::ProfileViews
