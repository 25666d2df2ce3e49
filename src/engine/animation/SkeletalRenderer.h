#pragma once

#include "engine/animation/SkeletalAnimation.h"
#include "engine/canvas/Graphic.h"
#include "engine/render/Renderer.h"

namespace engine {

// A skeletal animation in space.
class SkeletalRenderer final : public Renderer, public SkeletalAnimation {
 public:
  void fields(Fields& f) override {
    Renderer::fields(f);
    readFields(f);
    f("color", color);
  }
  void loaded() override { begin(); }
  void created() override {
    if (!skeleton()) begin();
  }
  void enabledChanged(bool on) override {
    Renderer::enabledChanged(on);
    setRunning(on);
  }
  void draw(DrawList& list, const Camera& camera) override;
  bool worldBox(Vec3& min, Vec3& max) const override;

  Color color;
};

// A skeletal animation on a canvas, around the pivot of its rectangle. All its pictures are of one texture.
class SkeletalGraphic final : public Graphic, public SkeletalAnimation {
 public:
  void fields(Fields& f) override {
    Graphic::fields(f);
    readFields(f);
  }
  void loaded() override {
    Graphic::loaded();
    begin();
  }
  void created() override {
    if (!skeleton()) begin();
  }
  void enabledChanged(bool on) override {
    Graphic::enabledChanged(on);
    setRunning(on);
  }

 protected:
  void poseChanged() override { markDirty(); }
  void build(CanvasMesh& mesh) override;
};

}  // namespace engine
