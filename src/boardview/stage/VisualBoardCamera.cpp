/*
 * Keeps a point of the board in the middle of the view by moving this object rather than the
 * camera, and covers the sides of the view with mask objects. Both the jump and the pan rest on
 * GetRequiredOffsetToCentre, which measures the way still to go. The masks are made afresh when
 * the board, the safe area or the board's layer changes.
 */
#include "boardview/stage/VisualBoardCamera.h"

#include "boardview/core/VisualBoard.h"
#include "engine/render/Material.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(VisualBoardCamera)

void VisualBoardCamera::frame() {
  // Masks take the board's layer when they are made, so a change of layer calls for new ones.
  if (!visualBoard_ || visualBoard_->object()->layer() == currentLayer_) return;
  currentLayer_ = visualBoard_->object()->layer();
  RefreshSafeArea();
}

void VisualBoardCamera::DestroyMasks() {
  for (auto& mask : depthMasks_)
    if (mask) engine::destroy(&*mask);
  depthMasks_.clear();
}

void VisualBoardCamera::RefreshSafeArea() {
  // Set before the camera is looked up, so shaders get the value even while there is no board.
  engine::Properties::global().set("_GameboardSafeArea", engine::Vec4{safeFrame_.x, safeFrame_.y, 0, 0});
  engine::Camera* camera = visualBoard_ ? visualBoard_->BoardCamera() : nullptr;
  if (!camera) return;
  // The old masks go before the width is tested, so a safe area of zero width removes them.
  DestroyMasks();
  // With size 5, aspect 0.5 and safeFrame_.x 0.16, the view is 10 high and 5 wide and each mask
  // 0.8 wide. Their centres lie at -2.1 and 2.1, so the outer edges meet those of the view at 2.5.
  float height = 2 * camera->size, width = height * camera->aspect(), mask = width * safeFrame_.x;
  if (mask <= 0 || !safeFrameMask) return;
  float z = camera->isOverlay ? 250 : -10;
  for (float side : {-1.0f, 1.0f}) {
    Object* made = engine::instantiate(&*safeFrameMask, camera->place());
    made->setLayer(visualBoard_->object()->layer(), true);
    made->place()->setScale({mask, height, 0});
    made->place()->setPosition({side * (width / 2 - mask / 2), 0, z});
    depthMasks_.push_back(made);
  }
}

Vec3 VisualBoardCamera::GetRequiredOffsetToCentre(Vec2 point) const {
  engine::Camera* camera = visualBoard_ ? visualBoard_->BoardCamera() : nullptr;
  if (!camera) camera = engine::Camera::main();
  if (!camera) return {};
  // Cells live below the board's root, which is scaled and shifted into place.
  Vec3 world = (visualBoard_ ? visualBoard_->BoardRoot() : place())->pointToWorld(point),
       at = camera->place()->worldPosition();
  // The room between the panels above and below the board is not quite in the middle of the view.
  if (Place* room = place()->parent(); room && room->isRect())
    at = room->pointToWorld(static_cast<const engine::RectPlace*>(room)->rect().center());
  // Depth stays at 0, so centring never moves the board nearer or farther.
  return {at.x - world.x, at.y - world.y, 0};
}

// Aims anew in every frame: the window may change its size meanwhile.
Step VisualBoardCamera::PanViewToPoint(Vec2 point, float duration) {
  Ref<VisualBoardCamera> self = this;
  // Shared, so that each call of the animation's callback sees how far the calls before it came.
  auto done = std::make_shared<float>(0.0f);
  co_yield FiberAnimation::Animate(duration, Curve::easeInOut(), [self, point, done](float share) {
    if (!self || *done >= 1) return;
    const Vec3 way = self->GetRequiredOffsetToCentre(point);
    Place* moved = self->place();
    // Takes the part of the remaining way that this step is due. From share 0.25 to 0.5 that is
    // 0.25 / 0.75, a third of the three quarters left, hence a quarter of the whole. The test for
    // 1 above keeps the divisor from being zero.
    moved->setWorldPosition(moved->worldPosition() + way * ((share - *done) / (1 - *done)));
    *done = share;
  });
}

}  // namespace DunmereGameBoard
