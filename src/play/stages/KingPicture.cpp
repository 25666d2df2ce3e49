/*
 * Brings the king from his own scene into the level's interface through one shared texture. The
 * first camera component to be enabled creates it, the last to go clears it, and images hear of
 * both through RenderTextureChanged. In return, the count of enabled images decides whether the
 * camera draws and how much width a row keeps free. For animations the order is SetBusy,
 * PlayAnimation with the same reason, then ClearBusy.
 */
#include "play/stages/KingPicture.h"

#include <algorithm>

#include "engine/core/App.h"
#include "foundation/composition/Producer.h"

namespace DunmereGameBoard {

TYPE(KingRenderTextureCamera)
TYPE(KingRenderTextureImage)
TYPE(RoomForTheKing, needs<engine::LayoutElement>())
TYPE(KingMaskReferenceTextureCreator)
SERVICE(KingRenderTextureImageController)
SERVICE(KingInGameLogicController, IKingRenderTextureImageController)

namespace {
// Texture, counters and listeners are static and outlive any single component, so they have to be
// put back by hand.
void forgetPicture() {
  KingRenderTextureCamera::ResetInstance();
  KingRenderTextureImage::ResetInstance();
  KingRenderTextureCamera::RenderTextureChanged.clear();
}
LOAD_HOOK(Reset, 0, forgetPicture)
}  // namespace

void KingRenderTextureCamera::SetRenderTexture(std::shared_ptr<engine::Texture> texture) {
  renderTexture_ = std::move(texture);
  // Told after the field is set, because listeners read RenderTexture() again.
  RenderTextureChanged();
}

// One level's king may still stand when the next one's comes: the last to go takes the picture with him.
void KingRenderTextureCamera::enabledChanged(bool on) {
  if (on) {
    // The first camera takes inUse_ from 0 to 1 and makes the texture; a second takes it to 2 and
    // shares it.
    if (inUse_++ == 0 || !renderTexture_) SetRenderTexture(engine::Texture::target(size, size));
    camera->target = renderTexture_;
  } else if (--inUse_ <= 0) {
    // A reset while a camera is still enabled would bring the count to -1 here, and the next
    // camera would then not count as the first.
    inUse_ = 0;
    if (renderTexture_) SetRenderTexture(nullptr);
  }
}

// Battles do without him.
void KingRenderTextureCamera::late() {
  camera->setEnabled(KingRenderTextureImage::IsAnyShown());
}

void KingRenderTextureImage::enabledChanged(bool on) {
  shown_ += on ? 1 : -1;
  if (on) {
    changed_ =
        KingRenderTextureCamera::RenderTextureChanged.add(Ref<engine::Component>(this), [this] { Show(); });
    // The camera may have come first, and then no event would follow to fill this image.
    Show();
  } else {
    changed_.remove();
  }
}
// An image without a texture would be a white square.
void KingRenderTextureImage::Show() {
  if (!rawImage) return;
  rawImage->setTexture(KingRenderTextureCamera::RenderTexture());
  rawImage->setEnabled(KingRenderTextureCamera::RenderTexture() != nullptr);
}

void RoomForTheKing::frame() {
  const float wanted = KingRenderTextureImage::IsAnyShown() ? with : without;
  auto* element = object()->get<engine::LayoutElement>();
  if (std::exchange(element->minimum.x, wanted) != wanted) element->changed();
}

// --- for those who borrow him -----------------------------------------------------------------------------

Vec3 KingInGameLogicController::GetAnimationPosition(std::string_view key) {
  KingRenderTextureImage* image = image_.Component();
  if (!king_ || !image) return {};
  auto found = std::ranges::find(king_->animationPositions, key, &KingAnimationPosition::key);
  auto* pictured = king_->object()->get<KingRenderTextureCamera>();
  if (found == king_->animationPositions.end() || !found->transform || !pictured)
    throw engine::MissingKeyError("The king has no position '" + std::string(key) + "'");
  // Viewport coordinates run from 0 to 1 across the picture, so 0.5 falls on the image's own
  // position. With a shown width of 400, a seen.x of 0.75 gives 300 - 200, which is 100 to the
  // right of it.
  const Vec3 seen = pictured->Camera()->worldToViewport(found->transform->worldPosition());
  const RectPlace& shown = *image->RectTransform();
  const Vec3 at = shown.worldPosition(), scale = shown.worldScale();
  const float w = shown.size().x * scale.x, h = shown.size().y * scale.y;
  return {at.x + seen.x * w - w / 2, at.y + seen.y * h - h / 2, 0};
}

void KingInGameLogicController::SetBusy(KingBusyReason reason) {
  if (!king_) return;
  king_->Busyness.SetBusy(std::move(reason));
  king_->StopIdles();
}
Step KingInGameLogicController::PlayAnimation(std::string clip, KingBusyReason reason) {
  if (!king_) co_return;
  // The reason must equal the one given to SetBusy, so that nobody plays over another's animation.
  if (king_->Busyness.BusyReason() != reason)
    throw engine::Error("Can't play animation because busy reasons don't match.");
  co_yield king_->PlayAnimation(std::move(clip), 0);
}
void KingInGameLogicController::ClearBusy(const KingBusyReason& reason) {
  if (!king_) return;
  king_->Busyness.ClearBusy(reason);
  king_->StartIdles();
}

}  // namespace DunmereGameBoard
