/*
 * Computes sizes and positions for the rectangles right below a group, as a row, a column or a
 * grid. A group registers itself as the driver of its rectangle's children; drive() then gathers
 * the elements, asks what sizes they wish for, divides the room inside the padding and places them
 * through put(). Groups also report a preferred size of their own, so a nested group's wish feeds
 * the one above it. Coordinates grow upwards from the lower left, while elements are laid out from
 * the top.
 */
#include "engine/canvas/Layout.h"

#include <algorithm>

#include "engine/scene/Scene.h"

namespace engine {

TYPE(LayoutElement)
TYPE(HorizontalLayoutGroup)
TYPE(VerticalLayoutGroup)
TYPE(GridLayoutGroup)

void LayoutElement::changed() {
  // Setters can run before the element belongs to an object, hence the null checks.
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
    // A disabled LayoutElement loses its say: its ignoreLayout flag no longer keeps the child out.
    if (!element || !element->enabled() || !element->ignoreLayout())
      found.push_back(static_cast<RectPlace*>(child));
  }
  return found;
}

LayoutGroup::Wish LayoutGroup::wishOf(const RectPlace* rect) {
  Wish wish;
  // The component's own size is the starting point; a LayoutElement overrides it per axis, where
  // its value is not negative.
  if (auto* source = rect->object()->get<ILayoutSize>()) wish.preferred = source->preferredSize();
  auto* element = rect->object()->get<LayoutElement>();
  if (!element || !element->enabled()) return wish;
  auto given = [](Vec2 value, Vec2 otherwise) {
    return Vec2{value.x >= 0 ? value.x : otherwise.x, value.y >= 0 ? value.y : otherwise.y};
  };
  wish.minimum = given(element->minimum, {0, 0});
  wish.preferred = given(element->preferred, wish.preferred);
  // Keeps preferred at or above minimum, which drive() relies on when it blends between the two.
  wish.preferred = {std::max(wish.preferred.x, wish.minimum.x), std::max(wish.preferred.y, wish.minimum.y)};
  wish.flexible = given(element->flexible, {0, 0});
  return wish;
}

void LayoutGroup::put(RectPlace* element, Vec2 corner, Vec2 size) const {
  element->setAnchors({0, 0}, {0, 0});
  element->setSizeDelta(size);
  // With both anchors in the parent's lower left corner, the size delta is the full size and the
  // position is that of the pivot. Corner (10, 10), size (100, 40) and pivot (0.5, 0.5) give (60,
  // 30).
  element->setAnchoredPosition(corner + element->pivot() * size);
}

void rebuildLayout(RectPlace& rect) {
  for (LayoutGroup* group : rect.object()->getAllBelow<LayoutGroup>()) group->changed();
  Scene::current().tellSizes(&rect);
}

Vec2 preferredSize(const RectPlace& rect) {
  return LayoutGroup::wishOf(&rect).preferred;
}

// What is not controlled keeps its own size.
LayoutGroup::Wish LineLayoutGroup::sizesOf(const RectPlace* element) const {
  Wish wish = controlWidth || controlHeight ? wishOf(element) : Wish{};
  Vec2 own = element->sizeDelta();
  if (!controlWidth) {
    wish.minimum.x = wish.preferred.x = own.x;
    wish.flexible.x = 0;
  }
  if (!controlHeight) {
    wish.minimum.y = wish.preferred.y = own.y;
    wish.flexible.y = 0;
  }
  // Comes after the resets above, so an element that is not controlled can still get a wider slot;
  // it keeps its size and is aligned within that slot.
  if (expandWidth) wish.flexible.x = std::max(wish.flexible.x, 1.0f);
  if (expandHeight) wish.flexible.y = std::max(wish.flexible.y, 1.0f);
  return wish;
}

Vec2 LineLayoutGroup::preferredSize() const {
  Vec2 sum{0, 0}, most{0, 0};
  std::vector<RectPlace*> all = elements();
  for (const RectPlace* e : all) {
    Vec2 size = sizesOf(e).preferred;
    sum += size;
    most = {std::max(most.x, size.x), std::max(most.y, size.y)};
  }
  // The empty case is separate because size() - 1 would wrap around in an unsigned type.
  float gaps = all.empty() ? 0 : static_cast<float>(all.size() - 1);
  Vec2 size = vertical_ ? Vec2{most.x, sum.y + gaps * spacing.y} : Vec2{sum.x + gaps * spacing.x, most.y};
  return size + Vec2{padding.x + padding.z, padding.y + padding.w};
}

void LineLayoutGroup::drive() {
  std::vector<RectPlace*> all = elements();
  if (all.empty()) return;
  int along = vertical_ ? 1 : 0, across = 1 - along;
  Vec2 room = object()->rect()->size() - Vec2{padding.x + padding.z, padding.y + padding.w};
  float gap = spacing[along], gaps = gap * static_cast<float>(all.size() - 1);
  std::vector<Wish> wishes;
  float minimum = gaps, preferred = gaps, flexible = 0;
  for (const RectPlace* e : all) {
    const Wish& w = wishes.emplace_back(sizesOf(e));
    minimum += w.minimum[along];
    preferred += w.preferred[along];
    flexible += w.flexible[along];
  }
  // Too little room takes from what lies above the minimum, spare room goes to the flexible ones.
  float squeezed = preferred > minimum ? clamp01((room[along] - minimum) / (preferred - minimum)) : 1;
  // With 400 of room, 300 preferred and a flexible sum of 2, each flexible unit gets 50.
  float spare = std::max(0.0f, room[along] - preferred), share = flexible > 0 ? spare / flexible : 0;
  bool controlled[2] = {controlWidth, controlHeight};
  // The enum runs row by row in threes: MiddleRight is 5, which gives 1 across and 0.5 down.
  Vec2 shift{static_cast<float>(static_cast<int>(align) % 3) / 2,
             static_cast<float>(static_cast<int>(align) / 3) / 2};  // from the upper left
  // Flexible elements use up spare room, so they start at 0. Otherwise the line is shifted as a
  // whole; when even the minimum does not fit, the difference is negative and the overflow is
  // spread by the alignment.
  float at =
      flexible > 0 ? 0 : (room[along] - std::min(preferred, std::max(room[along], minimum))) * shift[along];
  for (std::size_t i = 0; i < all.size(); ++i) {
    const Wish& w = wishes[i];
    // Minimum 100, preferred 300 and room 200 for the line make squeezed 0.5, so each element
    // lands halfway between its own two sizes.
    float least = lerp(w.minimum[along], w.preferred[along], squeezed),
          slot = least + w.flexible[along] * share;
    float length = controlled[along] ? slot : least;
    float width = w.preferred[across];
    // Across the line, a flexible element fills the room and others are capped to it, but neither
    // goes below its minimum.
    if (controlled[across])
      width = w.flexible[across] > 0 ? std::max(room[across], w.minimum[across])
                                     : std::max(std::min(width, room[across]), w.minimum[across]);
    float start = at + (slot - length) * shift[along], side = (room[across] - width) * shift[across];
    if (vertical_)
      put(all[i], {padding.x + side, padding.y + room.y - start - length}, {width, length});
    else
      put(all[i], {padding.x + start, padding.y + room.y - side - width}, {length, width});
    at += slot + gap;
  }
}

std::int32_t GridLayoutGroup::columnCount(std::size_t count) const {
  if (columns > 0) return columns;
  // One spacing is added because n columns have n - 1 gaps: 320 of width, cells of 100 and gaps of
  // 10 give 330 / 110, three columns.
  float room = object()->rect()->size().x - padding.x - padding.z + spacing.x;
  return std::clamp(static_cast<std::int32_t>(room / std::max(1.0f, cellSize.x + spacing.x)), 1,
                    std::max(1, static_cast<std::int32_t>(count)));
}

Vec2 GridLayoutGroup::preferredSize() const {
  std::size_t count = elements().size();
  auto across =
      static_cast<float>(std::min<std::size_t>(count, static_cast<std::size_t>(columnCount(count))));
  // Rounds up, so a partly filled row counts: 7 elements in 3 columns make (7 + 2) / 3 = 3 rows.
  auto down = static_cast<float>((count + static_cast<std::size_t>(columnCount(count)) - 1) /
                                 static_cast<std::size_t>(columnCount(count)));
  return {across * (cellSize.x + spacing.x) - spacing.x + padding.x + padding.z,
          down * (cellSize.y + spacing.y) - spacing.y + padding.y + padding.w};
}

void GridLayoutGroup::drive() {
  std::vector<RectPlace*> all = elements();
  if (all.empty()) return;
  std::int32_t across = columnCount(all.size());
  Vec2 room = object()->rect()->size() - Vec2{padding.x + padding.z, padding.y + padding.w};
  Vec2 used = preferredSize() - Vec2{padding.x + padding.z, padding.y + padding.w};
  float x = static_cast<float>(static_cast<int>(align) % 3) / 2,
        y = 1 - static_cast<float>(static_cast<int>(align) / 3) / 2;
  // This is the upper left corner of the block of cells, so used.y is added to its lower edge.
  // Rows are then counted down from it.
  Vec2 corner{padding.x + (room.x - used.x) * x, padding.y + (room.y - used.y) * y + used.y};
  for (std::size_t i = 0; i < all.size(); ++i) {
    auto column = static_cast<float>(static_cast<std::int32_t>(i) % across),
         row = static_cast<float>(static_cast<std::int32_t>(i) / across);
    put(all[i],
        {corner.x + column * (cellSize.x + spacing.x),
         corner.y - row * (cellSize.y + spacing.y) - cellSize.y},
        cellSize);
  }
}

}  // namespace engine
