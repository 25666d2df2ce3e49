/*
 * Moves a content rectangle within a view by dragging, wheel or a position set by callers, and
 * lets it glide on after a drag. Every such movement goes through move(), which clamps it to the
 * range reach() computes. Drag handlers collect the distance moved, and late() turns it into a
 * speed once a frame, then slows that speed down after release.
 */
#include "engine/canvas/ScrollView.h"

#include <algorithm>

#include "engine/canvas/Layout.h"
#include "engine/core/Environment.h"

namespace engine {

TYPE(ScrollView)

namespace {
constexpr float keptAfterASecond = 0.08f;  // of its speed
constexpr float slowest = 12, fast = 100;  // units a second
}  // namespace

// The content's rectangle in that of the view. What fits whole rests where its pivot says.
ScrollView::Reach ScrollView::reach() const {
  const Rect view = rect()->rect(), own = content->rect();
  const Vec2 at = content->position().xy(), scale = content->scale().xy();
  Reach r;
  auto along = [](float viewLow, float viewHigh, float low, float high, float pivot, float& down, float& up) {
    const float spare = (viewHigh - viewLow) - (high - low);
    // Content that fits has a single resting place, so both limits are equal. With a view from 0
    // to 100, content 40 long and pivot 1, its low edge goes to 60.
    if (spare >= 0)
      down = up = viewLow + spare * pivot - low;
    else {
      // The limits are moves relative to the present place: a view from 0 to 100 and content from
      // -50 to 150 allow -50 to 50.
      down = viewHigh - high;
      up = viewLow - low;
    }
  };
  if (horizontal)
    along(view.x, view.max().x, at.x + own.x * scale.x, at.x + own.max().x * scale.x, content->pivot().x,
          r.low.x, r.high.x);
  if (vertical)
    along(view.y, view.max().y, at.y + own.y * scale.y, at.y + own.max().y * scale.y, content->pivot().y,
          r.low.y, r.high.y);
  return r;
}

Vec2 ScrollView::move(Vec2 by) {
  const Reach r = reach();
  by = {clamp(by.x, r.low.x, r.high.x), clamp(by.y, r.low.y, r.high.y)};
  // Even a move of zero can shift the content here, when the clamp finds it outside its range, for
  // instance after a resize.
  if (by.x != 0 || by.y != 0) content->setAnchoredPosition(content->anchoredPosition() + by);
  return by;
}

void ScrollView::fitContent() {
  if (!content->object()->get<LayoutGroup>()) return;
  const Vec2 wanted = preferredSize(*content), now = content->size();
  // The tolerance avoids setting sizes again over rounding differences.
  if (vertical && std::abs(wanted.y - now.y) > 0.01f) content->setHeight(wanted.y);
  if (horizontal && std::abs(wanted.x - now.x) > 0.01f) content->setWidth(wanted.x);
}

void ScrollView::late() {
  if (!content || !rect()) return;
  fitContent();
  const float delta = environment().delta;
  // Without elapsed time there is no speed to compute, and the division below would fail; moved_
  // is kept for the next frame.
  if (delta <= 0) return;
  if (dragged_) {
    // Over the last few frames: a finger that rests before it lets go throws nothing.
    speed_ = lerp(speed_, moved_ / delta, delta * 20);
  } else {
    // The power makes the slowdown independent of the frame rate: half a second leaves about 28
    // percent, however many frames it took.
    speed_ *= std::pow(keptAfterASecond, delta);
    if (length(speed_) < slowest) speed_ = {};
  }
  moved_ = {};
  const Vec2 wanted = dragged_ ? Vec2{} : speed_ * delta, done = move(wanted);
  // A shortened move means an end was reached, so the glide stops on that axis alone.
  if (done.x != wanted.x) speed_.x = 0;
  if (done.y != wanted.y) speed_.y = 0;
}

// --- the pointer ----------------------------------------------------------------------------------------

Vec2 ScrollView::pointerHere(const PointerEvent& e) const {
  const Canvas* c = canvas();
  const Camera* camera = c && c->root()->camera() ? c->root()->camera() : Camera::main();
  if (!camera) return {};
  const float depth = camera->depthOf(place()->worldPosition());
  // Measured in the view's space, not the content's, so moving the content does not change the
  // reading.
  return place()->pointFromWorld(camera->screenToWorld({e.position.x, e.position.y, depth})).xy();
}

// A touch that catches the content as it runs means nothing else.
void ScrollView::initializeDrag(PointerEvent& e) {
  if (length(speed_) > fast) e.eligibleForClick = false;
  speed_ = {};
}

void ScrollView::beginDrag(PointerEvent& e) {
  // Taken when the drag begins, not at the press, so the content does not jump by the drag
  // threshold.
  grabbed_ = pointerHere(e);
  dragged_ = true;
  speed_ = moved_ = {};
}

// Past an end the finger slips over the content: on its way back this follows at once.
void ScrollView::drag(PointerEvent& e) {
  if (!content || !dragged_) return;
  const Vec2 now = pointerHere(e);
  moved_ += move(now - grabbed_);
  grabbed_ = now;
}

void ScrollView::scrolled(PointerEvent& e) {
  if (!content) return;
  speed_ = {};
  // In a view that does not scroll vertically, both wheel axes drive the horizontal movement.
  move(vertical ? Vec2{e.scroll.x, -e.scroll.y} * wheelStep : Vec2{e.scroll.x + e.scroll.y, 0} * wheelStep);
}

// --- for callers ----------------------------------------------------------------------------------------

Vec2 ScrollView::position() const {
  if (!content) return {};
  const Reach r = reach();
  auto share = [](float done, float all) { return all > 0 ? clamp01(done / all) : 0; };
  // 0 is the left and the top, 1 the right and the bottom. Limits of -50 and 50 give 0.5; content
  // that fits gives 0.
  return {share(r.high.x, r.high.x - r.low.x), share(-r.low.y, r.high.y - r.low.y)};
}

void ScrollView::setPosition(Vec2 to) {
  if (!content) return;
  // Has to come before reach(), whose limits depend on the content's size.
  fitContent();
  speed_ = {};
  const Reach r = reach();
  move({lerp(r.high.x, r.low.x, to.x), lerp(r.low.y, r.high.y, to.y)});
}

}  // namespace engine
