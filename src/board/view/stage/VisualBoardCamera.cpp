/*
 * Keeps mask objects at both sides of the board camera's view and pans the view so that a board
 * point comes to its centre. RefreshSafeArea rebuilds the masks from the camera's size and
 * safeFrame_; frame() calls it when the board's layer has changed, because the masks carry that
 * layer.
 */
#include "board/view/stage/VisualBoardCamera.h"

#include "board/view/core/VisualBoard.h"
#include "engine/render/Material.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(VisualBoardCamera)

void VisualBoardCamera::frame() {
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
  engine::Properties::global().set("_GameboardSafeArea", engine::Vec4{safeFrame_.x, safeFrame_.y, 0, 0});
  engine::Camera* camera = visualBoard_ ? visualBoard_->BoardCamera() : nullptr;
  if (!camera) return;
  // Done before the size check, so that old masks also go when the frame shrinks to nothing.
  DestroyMasks();
  // With size 5, aspect 2 and safeFrame_.x 0.1 the view is 20 by 10 and a mask 2 wide, centred at
  // x = -9 and 9.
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
  return {at.x - world.x, at.y - world.y, 0};
}

Step VisualBoardCamera::PanViewToPoint(Vec2 point, float duration) {
  // The way is worked out once at the start; later camera moves do not change the target.
  Vec3 from = place()->worldPosition();
  co_yield FiberAnimation::MoveTransform(place(), from, from + GetRequiredOffsetToCentre(point),
                                         Curve::easeInOut(), duration);
}

}  // namespace DunmereGameBoard
