#pragma once

#include "engine/canvas/Graphic.h"
#include "engine/canvas/Pointer.h"

namespace engine {

// Lets content that is larger than this rectangle be dragged and wheeled, never past its ends; it runs on for
// a while when let go. A layout group that serves as content gets the length it needs. Stands beside the
// RectMask that cuts the content off, and takes the pointer in the gaps as well.
class ScrollView final : public Graphic,
                         public IInitializeDrag,
                         public IBeginDrag,
                         public IDrag,
                         public IEndDrag,
                         public IScroll {
 public:
  void fields(Fields& f) override {
    Graphic::fields(f);
    f("content", content), f("horizontal", horizontal), f("vertical", vertical), f("wheelStep", wheelStep);
  }
  void late() override;
  void initializeDrag(PointerEvent& e) override;
  void beginDrag(PointerEvent& e) override;
  void drag(PointerEvent& e) override;
  void endDrag(PointerEvent&) override { dragged_ = false; }
  void scrolled(PointerEvent& e) override;

  // 0: its beginning, left and top; 1: its end. 0 where there is nothing to scroll.
  Vec2 position() const;
  void setPosition(Vec2 position);

  Ref<RectPlace> content;
  bool horizontal = false, vertical = true;
  float wheelStep = 160;

 protected:
  void build(CanvasMesh&) override {}

 private:
  struct Reach {
    Vec2 low, high;  // how far the content may still move, down or left and up or right
  };
  Reach reach() const;
  Vec2 move(Vec2 by);  // gives what was possible
  void fitContent();
  Vec2 pointerHere(const PointerEvent& e) const;

  Vec2 grabbed_, speed_, moved_;  // moved_: since the last frame
  bool dragged_ = false;
};

}  // namespace engine
