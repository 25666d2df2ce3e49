/*
 * Declares goal pieces that fly to the panel and a plain one that has no flight of its own. The
 * flight lives in the base class, whose Animate the two variants call after their own preparation,
 * so changes to it reach both.
 */
#pragma once

#include "boardview/goals/VisualGoalPiece.h"
#include "boardview/shapes/SkeletalExtensions.h"

namespace DunmereGameBoard {

// Rises straight from the board, then bends into the panel.
class BezierAnimatingGoalPiece : public VisualAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    VisualGoalPiece::fields(f);
    f("movementCurve", movementCurve), f("fromOffset", fromOffset), f("duration", duration);
  }
  // The look doesn't depend on the match colours, so there is nothing to set up.
  void Initialize(MatchColors) override {}
  // The base flight ignores goalSize and delay; onDone may be empty.
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;
  Curve movementCurve;
  // Added to the world position where the flight starts; the target isn't shifted.
  Vec3 fromOffset;
  float duration = 1;
};

class JellyfishAnimatingGoalPiece final : public BezierAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    BezierAnimatingGoalPiece::fields(f);
    f("skeletal", skeletal), f("collectAnimation", collectAnimation);
  }
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;
  // Optional: without it the piece flies with no animation.
  Ref<engine::SkeletalAnimation> skeletal;
  std::string collectAnimation;
};

// Its pearl shows only once it sets out.
class EndlessCollectorAnimatingGoalPiece final : public BezierAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    BezierAnimatingGoalPiece::fields(f);
    f("initialDelay", initialDelay), f("pearlVisuals", pearlVisuals);
  }
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;
  // Comes on top of the flight: with the defaults, 0.5 of waiting and then 1 of travel. The delay
  // passed to Animate doesn't change it.
  float initialDelay = 0.5f;
  Ref<Object> pearlVisuals;
};

class EndlessCollectorGoalPiece final : public VisualGoalPiece {
  void Initialize(MatchColors) override {}
};

}  // namespace DunmereGameBoard
