/*
 * Fades graphics and canvas groups as steps that set one alpha per frame and add the frame's time.
 * The overloads without a curve pass a straight line to the others. Each loop tests its Ref again,
 * so a fade ends quietly when its element is destroyed.
 */
#include "ui/animations/ElementAnimation.h"

#include "engine/canvas/Graphic.h"
#include "engine/core/Environment.h"
#include "engine/math/Curve.h"
#include "foundation/fibers/Fiber.h"

namespace UIFadeUtility {

using namespace engine;

namespace {
const Curve evenly = Curve::linear(0, 0, 1, 1);
}

// A curve that ends half-way leaves the graphic half-way; a group always gets to the end.
Step FadeAlpha(Ref<Graphic> graphic, float startAlpha, float endAlpha, float duration, Curve curve) {
  if (!graphic) co_return;
  // Read once, so a colour set by others during the fade is overwritten.
  const Color color = graphic->color();
  for (float time = 0; graphic; time += environment().delta) {
    const bool over = time >= duration;
    // At the end the curve is read at 1 without dividing, so a duration of 0 applies the final
    // value at once.
    const float share = curve.evaluate(over ? 1 : time / duration);
    graphic->setColor(color.withAlpha(lerp(startAlpha, endAlpha, share)));
    if (over) co_return;
    co_yield nullptr;
  }
}
Step FadeAlpha(Ref<Graphic> graphic, float startAlpha, float endAlpha, float duration) {
  return FadeAlpha(graphic, startAlpha, endAlpha, duration, evenly);
}

Step FadeCanvasGroup(Ref<CanvasGroup> group, float startAlpha, float endAlpha, float duration, Curve curve) {
  for (float time = 0; group && time < duration; time += environment().delta) {
    group->setAlpha(lerp(startAlpha, endAlpha, curve.evaluate(time / duration)));
    co_yield nullptr;
  }
  // Also covers a duration of 0, where the loop doesn't run.
  if (group) group->setAlpha(endAlpha);
}
Step FadeCanvasGroup(Ref<CanvasGroup> group, float startAlpha, float endAlpha, float duration) {
  return FadeCanvasGroup(group, startAlpha, endAlpha, duration, evenly);
}

void SetAlpha(Graphic& graphic, float alpha) {
  graphic.setAlpha(alpha);
}

}  // namespace UIFadeUtility
