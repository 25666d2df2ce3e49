/*
 * Keeps the tree of places and works out their world placement when it is read. Setters store
 * local values and mark the subtree dirty; toWorld rebuilds a matrix from the parent's and clears
 * the mark. Rectangles derive position and size from their anchors and the parent's size, and
 * drivers that are due run inside the read, before the values are used.
 */
#include "engine/scene/Place.h"

#include <algorithm>

#include "engine/core/Environment.h"
#include "engine/scene/Scene.h"

namespace engine {

// The early return relies on a dirty place having only dirty ones below; toWorld keeps this by
// cleaning the parents before the child.
void Place::changed() {
  if (dirty_) return;  // then everything below is marked already
  dirty_ = true;
  for (Place* child : children_) child->changed();
}

void Place::setPosition(Vec3 p) {
  position_ = p;
  changed();
}
void Place::setRotation(Quat r) {
  rotation_ = r;
  changed();
}
void Place::setScale(Vec3 s) {
  scale_ = s;
  changed();
}

const Mat4& Place::toWorld() const {
  if (dirty_) {
    // position() and not position_: for a rectangle it runs the drivers and resolves the anchors.
    // The version rises once per rebuild, however many setters ran since the last read.
    Mat4 local = Mat4::place(position(), rotation_, scale_);
    toWorld_ = parent_ ? parent_->toWorld() * local : local;
    dirty_ = false;
    ++version_;
  }
  return toWorld_;
}

Vec3 Place::worldPosition() const {
  const Mat4& m = toWorld();
  return {m.m[3][0], m.m[3][1], m.m[3][2]};
}
Quat Place::worldRotation() const {
  return parent_ ? parent_->worldRotation() * rotation_ : rotation_;
}
Vec3 Place::worldScale() const {
  return parent_ ? parent_->worldScale() * scale_ : scale_;
}

void Place::setWorldPosition(Vec3 p) {
  setPosition(parent_ ? parent_->pointFromWorld(p) : p);
}
void Place::setWorldRotation(Quat r) {
  setRotation(parent_ ? parent_->worldRotation().inverse() * r : r);
}

Place* Place::root() {
  Place* p = this;
  while (p->parent_) p = p->parent_;
  return p;
}

void Place::setParent(Place* parent, Keep keep) {
  // The same parent with Keep::Local is not a no-op: the place moves to the end of its siblings.
  if (parent == parent_ && !(parent && keep == Keep::Local)) return;
  if (parent && parent->isBelow(this))
    return logError("A place can't be put below itself: " + object()->path());
  // What is destroyed ends where it is, and what is put below it ends as well.
  if (object()->dying()) return;
  if (parent && parent->object()->dying()) return destroy(object());
  // The scene's name is read at the old root, so it must be copied here before the link is cut.
  if (!parent) object()->scene_ = object()->scene();
  Vec3 position = worldPosition(), scale = worldScale();
  Quat rotation = worldRotation();
  Scene& scene = Scene::current();
  if (parent_) {
    std::erase(parent_->children_, this);
    parent_->childrenChanged();
  } else {
    std::erase(scene.roots_, this);
  }
  parent_ = parent;
  if (parent) {
    parent->children_.push_back(this);
    parent->childrenChanged();
  } else if (!object()->isTemplate()) {
    scene.roots_.push_back(this);
  }
  scene.numbered_ = false;
  dirty_ = false;
  changed();
  if (keep == Keep::World) {
    setWorldPosition(position);
    setWorldRotation(rotation);
    // Divides out the new parent's scale: a world scale of 6 below 2 becomes 3. An axis scaled to
    // 0 above gives 0 instead of a division by zero.
    Vec3 above = parent ? parent->worldScale() : Vec3{1, 1, 1};
    setScale(
        {above.x ? scale.x / above.x : 0, above.y ? scale.y / above.y : 0, above.z ? scale.z / above.z : 0});
  }
  ++treeChanges;
  if (object()->isTemplate()) return;
  for (Component* c : std::vector(object()->components()))
    if (c->callbacks_ & callback::ParentChanged && c->created_)
      Scene::guarded(c, [&] { c->parentChanged(); });
  scene.refreshActive(object());
}

// Empty names are skipped, so "a//b" equals "a/b", and an empty path gives this place. Of siblings
// with one name only the first is searched.
Place* Place::find(std::string_view path) const {
  const Place* at = this;
  while (!path.empty()) {
    std::size_t slash = path.find('/');
    std::string_view name = path.substr(0, slash);
    path = slash == path.npos ? std::string_view() : path.substr(slash + 1);
    if (name.empty()) continue;
    auto found = std::find_if(at->children_.begin(), at->children_.end(),
                              [&](const Place* c) { return c->object()->name() == name; });
    if (found == at->children_.end()) return nullptr;
    at = *found;
  }
  return const_cast<Place*>(at);
}

std::uint32_t Place::sceneOrder() const {
  Scene::current().number();
  return order_;
}

bool Place::isBelow(const Place* ancestor) const {
  for (const Place* p = this; p; p = p->parent_)
    if (p == ancestor) return true;
  return false;
}

int Place::depth() const {
  int depth = 0;
  for (const Place* p = parent_; p; p = p->parent_) ++depth;
  return depth;
}

void Place::fields(Fields& f) {
  f("position", position_);
  f("rotation", rotation_);
  f("scale", scale_);
}
TYPE(Place)

// --- rectangles -----------------------------------------------------------------------------------------

const RectPlace* RectPlace::parentRect() const {
  return parent_ && parent_->isRect() ? static_cast<const RectPlace*>(parent_) : nullptr;
}

void RectPlace::runDrivers() const {
  if (driver_ && driverDirty_) {
    // Cleared before the call, since the driver may read this rectangle and come back here;
    // otherwise it would recurse without end.
    driverDirty_ = false;
    driver_->drive();
  }
  if (const RectPlace* p = parentRect(); p && p->childrenDriver_ && p->childrenDirty_) {
    p->childrenDirty_ = false;
    p->childrenDriver_->drive();
  }
}

void RectPlace::resolveRect() const {
  runDrivers();
  const RectPlace* p = parentRect();
  Vec2 at = anchored_;
  // With both anchors at 1, a parent 200 wide with pivot 0.5 and an anchored x of -10, x is (1 -
  // 0.5) * 200 - 10 = 90.
  if (p) at += (anchorMin_ + (anchorMax_ - anchorMin_) * pivot_ - p->pivot_) * p->size();
  position_.x = at.x;
  position_.y = at.y;
}

Rect RectPlace::rect() const {
  runDrivers();
  // Read after the drivers, which may set it. Anchors 0 to 1 in a parent 200 wide with a delta of
  // -20 give a width of 180.
  Vec2 size = sizeDelta_;
  if (anchorMin_.x != anchorMax_.x || anchorMin_.y != anchorMax_.y)
    if (const RectPlace* p = parentRect()) size += (anchorMax_ - anchorMin_) * p->size();
  return {-pivot_.x * size.x, -pivot_.y * size.y, size.x, size.y};
}

// Does not stop at a dirty place as changed does: rect() can clear childrenDirty_ while dirty_
// stays set, so the drivers below must be marked again.
void RectPlace::sizesChanged() {
  childrenDirty_ = childrenDriver_ != nullptr;
  for (Place* child : children_)
    if (child->isRect()) static_cast<RectPlace*>(child)->sizesChanged();
  changed();
}

Vec2 RectPlace::anchoredPosition() const {
  runDrivers();
  return anchored_;
}
void RectPlace::setAnchors(Vec2 min, Vec2 max) {
  anchorMin_ = min;
  anchorMax_ = max;
  sizesChanged();
}
void RectPlace::setPivot(Vec2 pivot) {
  pivot_ = pivot;
  sizesChanged();
}
void RectPlace::setSizeDelta(Vec2 delta) {
  sizeDelta_ = delta;
  sizesChanged();
}
void RectPlace::setAnchoredPosition(Vec2 position) {
  anchored_ = position;
  changed();
}
void RectPlace::setPosition(Vec3 p) {
  Vec3 now = position();
  // Anchors and sizes stay, so the anchored position moves by the same distance.
  anchored_ += p.xy() - now.xy();
  position_ = p;
  changed();
}
// Left 10 and right 30 with pivot 0.5 give a delta of -40 and an anchored x of 10 - 20 = -10.
void RectPlace::stretch(float left, float bottom, float right, float top) {
  anchorMin_ = {0, 0};
  anchorMax_ = {1, 1};
  sizeDelta_ = {-left - right, -bottom - top};
  anchored_ = {left + pivot_.x * sizeDelta_.x, bottom + pivot_.y * sizeDelta_.y};
  sizesChanged();
}
void RectPlace::setWidth(float width) {
  const RectPlace* p = parentRect();
  setSizeDelta({width - (p ? (anchorMax_.x - anchorMin_.x) * p->size().x : 0), sizeDelta_.y});
}
void RectPlace::setHeight(float height) {
  const RectPlace* p = parentRect();
  setSizeDelta({sizeDelta_.x, height - (p ? (anchorMax_.y - anchorMin_.y) * p->size().y : 0)});
}
Vec2 RectPlace::offsetMin() const {
  return anchoredPosition() - pivot_ * sizeDelta_;
}
Vec2 RectPlace::offsetMax() const {
  return anchoredPosition() + (Vec2{1, 1} - pivot_) * sizeDelta_;
}
// Keeps the upper right corner: a move of 10 with pivot 0.5 shrinks the size by 10 and shifts the
// anchored position by 5.
void RectPlace::setOffsetMin(Vec2 offset) {
  Vec2 move = offset - offsetMin();
  sizeDelta_ -= move;
  anchored_ += (Vec2{1, 1} - pivot_) * move;
  sizesChanged();
}
void RectPlace::setOffsetMax(Vec2 offset) {
  Vec2 move = offset - offsetMax();
  sizeDelta_ += move;
  // Weighted by the pivot itself, which keeps the lower left corner in place.
  anchored_ += pivot_ * move;
  sizesChanged();
}

void RectPlace::setDriver(RectDriver* driver) {
  driver_ = driver;
  markForDrivers();
}
void RectPlace::setChildrenDriver(RectDriver* driver) {
  childrenDriver_ = driver;
  childrenChanged();
}
void RectPlace::childrenChanged() {
  if (!childrenDriver_) return;
  childrenDirty_ = true;
  // The children's places are read through this: they must look again.
  for (Place* child : children_) child->changed();
}
// Reaches one level up only; a driver of the grandparent is not marked here.
void RectPlace::markForDrivers() {
  driverDirty_ = driver_ != nullptr;
  if (driver_) changed();
  if (parent_ && parent_->isRect()) static_cast<RectPlace*>(parent_)->childrenChanged();
}

// Hands over the members and not the setters, so nothing is marked dirty here.
void RectPlace::fields(Fields& f) {
  Place::fields(f);
  f("anchorMin", anchorMin_);
  f("anchorMax", anchorMax_);
  f("pivot", pivot_);
  f("sizeDelta", sizeDelta_);
  f("anchoredPosition", anchored_);
}
TYPE(RectPlace)

}  // namespace engine
