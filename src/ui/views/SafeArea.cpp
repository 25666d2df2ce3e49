/*
 * Moves the sides of a rectangle in by the screen's cut-outs, converted to canvas units. Each
 * change is counted from the authored offsets kept in started, so shifts never add up; unchanged
 * cut-outs and height cost only a comparison.
 */
#include "ui/views/SafeArea.h"

#include <algorithm>

#include "engine/canvas/Canvas.h"
#include "engine/core/App.h"

TYPE(SafeArea)

void SafeArea::started() {
  if (!object()->rect()) return setEnabled(false);  // authored without a rectangle
  offsetMin_ = object()->rect()->offsetMin();
  offsetMax_ = object()->rect()->offsetMax();
  Refresh();
}

void SafeArea::Refresh() {
  const auto& taken = engine::device::phone().cutouts;
  // At least 1, as it is divided by below.
  const int height = std::max(1, engine::App::current().height());
  if (taken == shown_ && height == height_) return;
  shown_ = taken;
  height_ = height;
  const float unit = engine::CanvasScaler::referenceHeight / static_cast<float>(height);
  // A side that hangs on the middle of the screen stays.
  auto shift = [unit](float anchor, std::int32_t low, std::int32_t high) {
    // At a unit of 0.5 a cut-out of 80 moves a side anchored at 0 by 40, and one at 1 by -40.
    return anchor == 0 ? static_cast<float>(low) * unit : anchor == 1 ? -static_cast<float>(high) * unit : 0;
  };
  engine::RectPlace* rect = object()->rect();
  const engine::Vec2 a = rect->anchorMin(), b = rect->anchorMax();
  // Added to both offsets, so it lifts the rectangle without resizing it.
  const engine::Vec2 back{0, belowTop ? static_cast<float>(taken.top) * unit : 0};
  rect->setOffsetMin(offsetMin_ + back +
                     engine::Vec2{shift(a.x, taken.left, taken.right), shift(a.y, taken.bottom, taken.top)});
  rect->setOffsetMax(offsetMax_ + back +
                     engine::Vec2{shift(b.x, taken.left, taken.right), shift(b.y, taken.bottom, taken.top)});
}
