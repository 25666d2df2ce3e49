/*
 * Declares a position animation and the component that plays it. The animator knows its animation
 * only by the base type, so it asks for steps or an instant change and leaves places, curves and
 * pivots to the animation. The fields methods pair the name of each setting with its member.
 */
#pragma once

#include <string>

#include "engine/math/Curve.h"
#include "engine/scene/Object.h"
#include "foundation/fibers/Fiber.h"
#include "ui/animations/ElementAnimation.h"

namespace ViewElements {

class BaseTransformAnimation : public BaseElementAnimation {
 public:
  void fields(engine::Fields& f) override {
    // The base lists its own fields; without this call they would be missing from f.
    BaseElementAnimation::fields(f);
    f("toAnimate", toAnimate), f("curveIn", curveIn), f("curveOut", curveOut);
  }
  bool IsActive() const override { return toAnimate && toAnimate->object()->active(); }

  Ref<Place> toAnimate;
  engine::Curve curveIn, curveOut;  // over 0 to 1
};

// Moves between two places that are authored as objects, and may themselves move.
class SimplePositionAnimation final : public BaseTransformAnimation {
 public:
  void fields(engine::Fields& f) override {
    BaseTransformAnimation::fields(f);
    f("pivotIn", pivotIn), f("pivotOut", pivotOut);
    f("overrideDurationOut", overrideDurationOut), f("overrideDurationIn", overrideDurationIn);
  }
  Step AnimateIn() override;
  Step AnimateOut() override;
  void SetInstantIn() override { PutTo(pivotIn); }
  void SetInstantOut() override { PutTo(pivotOut); }

  Ref<Place> pivotIn, pivotOut;                           // shown and hidden
  float overrideDurationOut = 0, overrideDurationIn = 0;  // when above 0

 private:
  // Static, with values and references of its own, so the steps do not depend on this object while
  // they run.
  static Step Animate(Ref<Place> moved, engine::Curve curve, Ref<Place> start, Ref<Place> pivot,
                      float duration);
  void PutTo(const Ref<Place>& pivot) const;
};

// Drives one such animation and knows to which side it went last.
class ElementsAnimator final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("elementId", elementId), f("elementAnimation", elementAnimation);
  }
  void frame() override;

  // Ignored while a move is under way.
  void AnimateIn() { Start(State::In); }
  void AnimateOut() { Start(State::Out); }
  void InstantIn();
  void InstantOut();
  const std::string& ElementId() const { return elementId; }
  bool IsActive() const { return elementAnimation && elementAnimation->IsActive(); }

  std::string elementId;
  Ref<BaseElementAnimation> elementAnimation;

 private:
  enum class State : std::int8_t { Unknown, In, Out };
  void Start(State to);
  Step Animate(State to);
  // Unknown matches neither side, so the first request is not dropped as already done, whichever
  // way it goes.
  State state_ = State::Unknown;
  // Manual: frame steps it, so a move goes on only while this component gets its frames.
  Fiber fiber_{FiberBucket::Manual};
};

}  // namespace ViewElements
