#include "engine/canvas/Layout.h"

#include <algorithm>

namespace engine {

TYPE(LayoutElement)
TYPE(HorizontalLayoutGroup)
TYPE(VerticalLayoutGroup)
TYPE(GridLayoutGroup)

void LayoutElement::changed() {
  if (object() && object()->rect()) object()->rect()->markForDrivers();
}

void LayoutGroup::enabledChanged(bool on) {
  if (RectPlace* rect = object()->rect()) rect->setChildrenDriver(on ? this : nullptr);
}
void LayoutGroup::changed() {
  if (object() && object()->rect() && activeAndEnabled()) object()->rect()->setChildrenDriver(this);
}

std::vector<RectPlace*> LayoutGroup::elements() const {
  std::vector<RectPlace*> found;
  for (Place* child : place()->children()) {
    if (!child->isRect() || !child->object()->active()) continue;
    auto* element = child->object()->get<LayoutElement>();
    if (!element || !element->enabled() || !element->ignoreLayout()) found.push_back(static_cast<RectPlace*>(child));
  }
  return found;
}

Vec2 LayoutGroup::wishOf(const RectPlace* rect) {
  Vec2 wish{0, 0};
  if (auto* source = rect->object()->get<ILayoutSize>()) wish = source->preferredSize();
  if (auto* element = rect->object()->get<LayoutElement>(); element && element->enabled()) {
    if (element->preferred.x >= 0) wish.x = element->preferred.x;
    if (element->preferred.y >= 0) wish.y = element->preferred.y;
    wish = {std::max(wish.x, element->minimum.x), std::max(wish.y, element->minimum.y)};
  }
  return wish;
}

void LayoutGroup::put(RectPlace* element, Vec2 corner, Vec2 size) const {
  element->setAnchors({0, 0}, {0, 0});
  element->setSizeDelta(size);
  element->setAnchoredPosition(corner + element->pivot() * size);
}

Vec2 LineLayoutGroup::sizeOf(const RectPlace* element) const {
  Vec2 wish = controlWidth || controlHeight ? wishOf(element) : Vec2{}, own = element->sizeDelta();
  return {controlWidth ? wish.x : own.x, controlHeight ? wish.y : own.y};
}

Vec2 LineLayoutGroup::preferredSize() const {
  Vec2 sum{0, 0}, most{0, 0};
  std::vector<RectPlace*> all = elements();
  for (const RectPlace* e : all) {
    Vec2 size = sizeOf(e);
    sum += size;
    most = {std::max(most.x, size.x), std::max(most.y, size.y)};
  }
  float gaps = all.empty() ? 0 : static_cast<float>(all.size() - 1);
  Vec2 size = vertical_ ? Vec2{most.x, sum.y + gaps * spacing.y} : Vec2{sum.x + gaps * spacing.x, most.y};
  return size + Vec2{padding.x + padding.z, padding.y + padding.w};
}

void LineLayoutGroup::drive() {
  std::vector<RectPlace*> all = elements();
  if (all.empty()) return;
  Vec2 room = object()->rect()->size() - Vec2{padding.x + padding.z, padding.y + padding.w};
  std::vector<Vec2> sizes;
  float used = vertical_ ? spacing.y * static_cast<float>(all.size() - 1) : spacing.x * static_cast<float>(all.size() - 1);
  for (const RectPlace* e : all) {
    sizes.push_back(sizeOf(e));
    used += vertical_ ? sizes.back().y : sizes.back().x;
  }
  float spare = std::max(0.0f, (vertical_ ? room.y : room.x) - used), share = spare / static_cast<float>(all.size());
  bool expandAlong = vertical_ ? expandHeight : expandWidth, controlAlong = vertical_ ? controlHeight : controlWidth;
  bool expandAcross = vertical_ ? expandWidth : expandHeight, controlAcross = vertical_ ? controlWidth : controlHeight;
  float x = static_cast<float>(static_cast<int>(align) % 3) / 2, y = 1 - static_cast<float>(static_cast<int>(align) / 3) / 2;
  float at = expandAlong ? 0 : spare * (vertical_ ? 1 - y : x);  // from the left, or from the top
  for (std::size_t i = 0; i < all.size(); ++i) {
    Vec2 size = sizes[i];
    float slot = (vertical_ ? size.y : size.x) + (expandAlong ? share : 0);
    if (expandAlong && controlAlong) (vertical_ ? size.y : size.x) = slot;
    if (expandAcross && controlAcross) (vertical_ ? size.x : size.y) = vertical_ ? room.x : room.y;
    Vec2 corner;
    if (vertical_) {
      corner = {padding.x + (room.x - size.x) * x, padding.y + room.y - at - slot + (slot - size.y) * y};
      at += slot + spacing.y;
    } else {
      corner = {padding.x + at + (slot - size.x) * x, padding.y + (room.y - size.y) * y};
      at += slot + spacing.x;
    }
    put(all[i], corner, size);
  }
}

std::int32_t GridLayoutGroup::columnCount(std::size_t count) const {
  if (columns > 0) return columns;
  float room = object()->rect()->size().x - padding.x - padding.z + spacing.x;
  return std::clamp(static_cast<std::int32_t>(room / std::max(1.0f, cellSize.x + spacing.x)), 1, std::max(1, static_cast<std::int32_t>(count)));
}

Vec2 GridLayoutGroup::preferredSize() const {
  std::size_t count = elements().size();
  auto across = static_cast<float>(std::min<std::size_t>(count, static_cast<std::size_t>(columnCount(count))));
  auto down = static_cast<float>((count + static_cast<std::size_t>(columnCount(count)) - 1) / static_cast<std::size_t>(columnCount(count)));
  return {across * (cellSize.x + spacing.x) - spacing.x + padding.x + padding.z, down * (cellSize.y + spacing.y) - spacing.y + padding.y + padding.w};
}

void GridLayoutGroup::drive() {
  std::vector<RectPlace*> all = elements();
  if (all.empty()) return;
  std::int32_t across = columnCount(all.size());
  Vec2 room = object()->rect()->size() - Vec2{padding.x + padding.z, padding.y + padding.w};
  Vec2 used = preferredSize() - Vec2{padding.x + padding.z, padding.y + padding.w};
  float x = static_cast<float>(static_cast<int>(align) % 3) / 2, y = 1 - static_cast<float>(static_cast<int>(align) / 3) / 2;
  Vec2 corner{padding.x + (room.x - used.x) * x, padding.y + (room.y - used.y) * y + used.y};
  for (std::size_t i = 0; i < all.size(); ++i) {
    auto column = static_cast<float>(static_cast<std::int32_t>(i) % across), row = static_cast<float>(static_cast<std::int32_t>(i) / across);
    put(all[i], {corner.x + column * (cellSize.x + spacing.x), corner.y - row * (cellSize.y + spacing.y) - cellSize.y}, cellSize);
  }
}

}  // namespace engine
