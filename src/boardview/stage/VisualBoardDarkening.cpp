/*
 * Runs one fade for both directions, from the sprite's present colour to black with the wanted
 * alpha.
 */
#include "boardview/stage/VisualBoardDarkening.h"

#include "boardview/core/VisualBoard.h"
#include "foundation/fibers/FiberAnimation.h"

namespace DunmereGameBoard {

TYPE(VisualBoardDarkening)

void VisualBoardDarkening::OnGameBoardChange(GameBoard&, VisualBoard&) {
  darknessSprite->color = {0, 0, 0, 0};
  // The sprite's object is active only while there is darkness to show; Fade turns it on before it
  // darkens and off after it has cleared.
  darknessSprite->object()->setActive(false);
}

Step VisualBoardDarkening::Fade(float to) {
  if (!darknessSprite) co_return;
  if (to > 0) darknessSprite->object()->setActive(true);
  // Starting from the present colour keeps a fade that is turned round halfway from jumping.
  engine::Color from = darknessSprite->color, end{0, 0, 0, to};
  co_yield FiberAnimation::Animate(fadeDuration, [this, from, end](float t) {
    if (darknessSprite) darknessSprite->color = engine::lerp(from, end, t);
  });
  if (to <= 0 && darknessSprite) darknessSprite->object()->setActive(false);
}

void VisualBoardDarkening::PlaceGameObjectInFront(Object* object) {
  Vec3 at = object->place()->worldPosition();
  // A smaller z is nearer: with the sprite at z 2 the object goes to -7, its x and y unchanged.
  object->place()->setWorldPosition(Vec3{at.x, at.y, darknessSprite->place()->worldPosition().z - 9});
}

}  // namespace DunmereGameBoard
