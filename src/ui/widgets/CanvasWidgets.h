#pragma once

#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"

// Small components for interface objects, each independent of the others.

// Keeps the size of another rectangle, with a margin.
class CopyRectSize final : public Component {
 public:
  void fields(engine::Fields& f) override { f("source", source), f("margin", margin); }
  void created() override { rect_ = object()->rect(); }
  void late() override;
  Ref<RectPlace> source;
  engine::Vec2 margin;

 private:
  RectPlace* rect_ = nullptr;
};

// Keeps to a point of another object, measured by the size that this would like to have.
class WidgetBoundsAligner final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("objectToAlign", objectToAlign), f("alignment", alignment), f("useLocalPosition", useLocalPosition);
  }
  void frame() override;
  Ref<RectPlace> objectToAlign;
  engine::Vec2 alignment{0.5f, 0.5f};
  bool useLocalPosition = true;
};

// Takes the pointer and shows nothing.
class Touchable final : public engine::Graphic {
 protected:
  void build(engine::CanvasMesh&) override {}
};

// Keeps a picture as large as its text, and away while there is none.
class TextSizeFitter final : public Component {
 public:
  void fields(engine::Fields& f) override { f("image", image), f("label", label), f("padding", padding); }
  void enabledChanged(bool on) override;
  void frame() override;
  Ref<engine::Image> image;
  Ref<engine::Text> label;
  engine::Vec2 padding;

 private:
  engine::ScopedToken changes_;
  bool shouldUpdateTexts_ = false;
};

// Starts the skeletal animation beside it somewhere on its way, so that several copies don't move as one.
class SkeletalSetTime final : public Component {
 public:
  void fields(engine::Fields& f) override { f("startTime", startTime); }
  void enabledChanged(bool on) override {
    if (on) SetSkeletonAnimationStartTime();
  }
  void SetSkeletonAnimationStartTime();
  float startTime = 0;  // 0 to 1
};

struct LayoutUtility {
  // All layout groups from here down, and whoever listens to sizes, at once.
  static void ForceUpdateLayout(Place* root);
  static int GetTransformDepth(const Place* transform) { return transform->depth(); }
};
