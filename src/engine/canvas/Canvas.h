#pragma once

#include "engine/render/Camera.h"
#include "engine/scene/Place.h"

namespace engine {

// The root of an interface: drawn through a camera at a distance, or standing in the world. With a camera it
// keeps its rectangle over all that the camera sees.
class Canvas final : public Component, public RectDriver {
 public:
  enum class Mode : std::int32_t { Camera = 0, World = 1 };
  void fields(Fields& f) override;
  void enabledChanged(bool on) override;
  void drive() override;

  Mode mode() const { return mode_; }
  void setMode(Mode mode);
  Camera* camera() const { return camera_.get(); }
  void setCamera(Camera* camera);
  float planeDistance() const { return planeDistance_; }
  void setPlaneDistance(float distance);
  const Canvas* root() const;
  void refresh();  // looks whether its camera or the screen has changed
  std::int32_t drawOrder() const { return ownOrder ? order : root()->order; }

  std::int32_t order = 0;  // above lower ones; of a nested canvas only when it keeps an order of its own
  bool ownOrder = false;

 private:
  struct Seen {
    Vec2 pixels;
    Vec3 at;
    float size = 0, distance = 0;
    bool operator==(const Seen& o) const {
      return pixels == o.pixels && at == o.at && size == o.size && distance == o.distance;
    }
  };
  float heightInView() const;
  Mode mode_ = Mode::Camera;
  Ref<Camera> camera_;
  float planeDistance_ = 100;
  Seen seen_;
};
using CanvasMode = Canvas::Mode;
ENUM(CanvasMode, Camera, World)

// Lays a canvas out as if every screen were 1920 units high.
class CanvasScaler final : public Component {
 public:
  static constexpr float referenceHeight = 1920;
  void enabledChanged(bool) override;
};

// Makes everything below fade, and take or refuse the pointer, together.
class CanvasGroup final : public Component {
 public:
  void fields(Fields& f) override;
  void enabledChanged(bool) override;
  void fieldsWritten() override { tellBelow(); }
  float alpha() const { return alpha_; }
  void setAlpha(float alpha);
  bool interactable() const { return interactable_; }
  void setInteractable(bool interactable);

  bool blocksHits = true;

 private:
  void tellBelow();
  float alpha_ = 1;
  bool interactable_ = true;
};

// Cuts off what lies below it and outside its rectangle.
class RectMask final : public Component {
 public:
  void fields(Fields& f) override;
  void enabledChanged(bool) override { ++Place::treeChanges; }
  Rect worldRect() const;
  Vec4 padding;  // left, bottom, right, top, inwards; not clamped
};

}  // namespace engine
