#pragma once

#include <string_view>
#include <vector>

#include "engine/math/Math.h"
#include "engine/scene/Component.h"

namespace engine {

// Where an object is: position, rotation and scale in its parent, and its children. Every object has one;
// it is a component like others, so fields can refer to it.
class Place : public Component {
 public:
  Vec3 position() const {
    if (rectangle_) resolveRect();
    return position_;
  }
  Quat rotation() const { return rotation_; }
  Vec3 euler() const { return rotation_.toEuler(); }
  Vec3 scale() const { return scale_; }
  virtual void setPosition(Vec3 p);
  void setRotation(Quat r);
  void setEuler(Vec3 degrees) { setRotation(Quat::euler(degrees)); }
  void setScale(Vec3 s);
  void setScale(float s) { setScale(Vec3{s, s, s}); }

  Vec3 worldPosition() const;
  Quat worldRotation() const;
  Vec3 worldScale() const;  // approximate where rotations skew
  Vec3 forward() const { return worldRotation() * Vec3{0, 0, 1}; }
  void setWorldPosition(Vec3 p);
  void setWorldPosition(Vec2 p) { setWorldPosition(Vec3{p.x, p.y, worldPosition().z}); }  // keeps z
  void setWorldRotation(Quat r);

  const Mat4& toWorld() const;
  Mat4 fromWorld() const { return toWorld().inverse(); }
  Vec3 pointToWorld(Vec3 local) const { return toWorld().point(local); }
  Vec3 pointFromWorld(Vec3 world) const { return fromWorld().point(world); }
  Vec3 directionToWorld(Vec3 local) const { return worldRotation() * local; }

  bool isRect() const { return rectangle_; }
  Place* parent() const { return parent_; }
  Place* root();
  enum class Keep { Local, World };
  // New children go last. Null: the top of the scene.
  void setParent(Place* parent, Keep keep = Keep::Local);
  int childCount() const { return static_cast<int>(children_.size()); }
  Place* child(int index) const { return children_.at(static_cast<std::size_t>(index)); }
  std::vector<Place*> children() const { return children_; }
  // Below this place, by names joined with "/"; null when there is none.
  Place* find(std::string_view path) const;
  // Place in a walk through the whole scene, parents before children: what is drawn later.
  std::uint32_t sceneOrder() const;
  bool isBelow(const Place* ancestor) const;  // itself included
  int depth() const;                          // number of ancestors

  // Changes with every change of the world placement: drawing compares it.
  std::uint32_t version() const {
    toWorld();
    return version_;
  }

  // Rises whenever something is moved to another parent: what was found above may have changed.
  static inline std::uint32_t treeChanges = 1;

  void fields(Fields& f) override;
  void changed();  // marks this and everything below as moved

 protected:
  friend class Object;
  friend class Scene;
  virtual void resolveRect() const {}
  virtual void childrenChanged() {}  // one was added, removed, moved in order, shown or hidden

  mutable Vec3 position_;
  Vec3 scale_{1, 1, 1};
  Quat rotation_;
  Place* parent_ = nullptr;
  std::vector<Place*> children_;
  mutable Mat4 toWorld_;
  mutable std::uint32_t version_ = 0, order_ = 0;
  mutable bool dirty_ = true;
  bool rectangle_ = false;
};

// Sets the rectangles it is responsible for: a layout group those of its children, a canvas its own.
// Called when one of them is read after something it depends on has changed.
class RectDriver {
 public:
  virtual void drive() = 0;

 protected:
  ~RectDriver() = default;
};

// A rectangle of the canvas, anchored in its parent's. Reads are right at once after any change.
class RectPlace : public Place {
 public:
  RectPlace() { rectangle_ = true; }
  Vec2 anchorMin() const { return anchorMin_; }
  Vec2 anchorMax() const { return anchorMax_; }
  Vec2 pivot() const { return pivot_; }
  Vec2 sizeDelta() const { return sizeDelta_; }
  Vec2 anchoredPosition() const;
  void setAnchors(Vec2 min, Vec2 max);
  void setPivot(Vec2 pivot);
  void setSizeDelta(Vec2 delta);
  void setAnchoredPosition(Vec2 position);
  void setPosition(Vec3 p) override;
  void stretch(float left = 0, float bottom = 0, float right = 0,
               float top = 0);  // over the parent, with insets

  Rect rect() const;  // local: from -pivot * size
  Vec2 size() const { return rect().size(); }
  void setWidth(float width);
  void setHeight(float height);
  void setSize(Vec2 size) {
    setWidth(size.x);
    setHeight(size.y);
  }
  Vec2 offsetMin() const;  // lower left corner minus the lower left anchor
  Vec2 offsetMax() const;
  void setOffsetMin(Vec2 offset);
  void setOffsetMax(Vec2 offset);

  void setDriver(RectDriver* driver);          // of this rectangle; null for none
  void setChildrenDriver(RectDriver* driver);  // of the rectangles right below
  void markForDrivers();  // this one's wishes changed: its driver and its parent's run again

  void fields(Fields& f) override;

 protected:
  void resolveRect() const override;
  void childrenChanged() override;

 private:
  friend class Scene;
  const RectPlace* parentRect() const;
  void runDrivers() const;
  void sizesChanged();  // of this, and so perhaps of everything below

  Vec2 anchorMin_{0.5f, 0.5f}, anchorMax_{0.5f, 0.5f}, pivot_{0.5f, 0.5f}, sizeDelta_{100, 100};
  Vec2 anchored_;
  RectDriver* driver_ = nullptr;
  RectDriver* childrenDriver_ = nullptr;
  mutable bool driverDirty_ = false, childrenDirty_ = false;
  Vec2 toldSize_{-1, -1};
};

}  // namespace engine
