/*
 * Switches the layers of a player's picture and picks the background that goes with it. An avatar
 * id becomes known only in ShowSprite, so a request for the avatar's own background may come too
 * early; it is then remembered and met there. Sprites and backgrounds both come from the injected
 * container.
 */
#include "player/profiles/UserImageWidget.h"

namespace Dunmere::ProfileViews {

TYPE(UserImageWidget, engine::attributes::needs<LifecycleBroadcaster>())
TYPE(AvatarSelectorWidget, engine::attributes::needs<engine::Button>())

using namespace QuellarModules::ProfileAvatars;

void UserImageWidget::fields(Fields& f) {
  f("spriteIcon", spriteIcon), f("textureIcon", textureIcon), f("loadingImagePivot", loadingImagePivot);
  f("defaultAvatarPivot", defaultAvatarPivot), f("widgetRoot", widgetRoot), f("framePivot", framePivot);
  f("avatarBackground", avatarBackground), f("defaultAvatarBackground", defaultAvatarBackground);
  f("defaultHighlightAvatarBackground", defaultHighlightAvatarBackground);
  f("selectedFrameBottom", selectedFrameBottom), f("selectedFrameTop", selectedFrameTop);
  f("defaultFrameBottom", defaultFrameBottom), f("defaultFrameTop", defaultFrameTop);
}

void UserImageWidget::Show(bool on, const Ref<engine::Object>& bottom, const Ref<engine::Object>& top) {
  bottom->setActive(on);
  top->setActive(on);
}

// Sets all four layers each time, so nothing is left over from the state before.
void UserImageWidget::ShowOnly(bool loading, bool defaultAvatar, bool sprite, bool texture) {
  loadingImagePivot->setActive(loading);
  defaultAvatarPivot->setActive(defaultAvatar);
  spriteIcon->object()->setActive(sprite);
  textureIcon->object()->setActive(texture);
}

void UserImageWidget::UseAvatarSpecificBackgroundImage() {
  // No avatar is known yet: show the highlight background meanwhile and keep the wish for
  // ShowSprite.
  if (avatarId_.empty()) {
    UseDefaultHighlightBackgroundImage();
    wantsOwnBackground_ = true;
    return;
  }
  if (!container_) return;
  // An avatar without a background of its own leaves the present one in place.
  if (auto* own = container_->GetAvatarBackgroundSpriteAs<IAvatarBackgroundSpriteForCanvasUI>(avatarId_);
      own && own->BackgroundSprite())
    avatarBackground->setSprite(own->BackgroundSprite());
}

void UserImageWidget::ShowSprite(const IAvatarSprite& avatarSprite) {
  avatarId_ = avatarSprite.Id();
  // The flag is cleared before the call, because the call sets it again if the id is still empty.
  if (std::exchange(wantsOwnBackground_, false)) UseAvatarSpecificBackgroundImage();
  if (!container_) return;
  const auto* found = container_->GetAvatarSpriteAs<IAvatarSpriteForCanvasUI>(avatarId_);
  // An unknown id leaves the layers as they were.
  if (!found) return;
  spriteIcon->setSprite(found->Sprite());
  ShowOnly(false, false, true, false);
}

void UserImageWidget::ShowTexture(std::shared_ptr<engine::Texture> texture) {
  textureIcon->setTexture(std::move(texture));
  ShowOnly(false, false, false, true);
}

void AvatarSelectorWidget::created() {
  // Passes the button's click on as Pressed, so listeners need only the selector interface.
  object()->get<engine::Button>()->clicked.add([this] { Pressed(); });
}

}  // namespace Dunmere::ProfileViews
