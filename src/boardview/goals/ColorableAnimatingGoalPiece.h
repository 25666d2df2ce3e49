/*
 * Declares a goal piece that flies to its target, with the two sources of its tuning. The curve
 * component belongs to the piece and is given new points for each flight, while the configuration
 * asset holds timing and shadow values that the flight only reads.
 */
#pragma once

#include "boardview/goals/VisualGoalPiece.h"
#include "boardview/shapes/TransformMoveUtility.h"
#include "engine/canvas/Image.h"

namespace DunmereGameBoard {

// Pairs a colour value with its sprite. The lookup compares for equality and takes the first hit,
// so a later duplicate has no effect.
struct ColorableSprite {
  MatchColors colors = MatchColors::None;
  Asset<engine::Sprite> sprite;
  void fields(engine::Fields& f) { f("colors", colors), f("sprite", sprite); }
};

// One curve through space whose shape follows from its ends.
class FlyingCubicBezierGoal final : public Component {
 public:
  void fields(engine::Fields& f) override {
    // Only the timing curve and the weights are listed here; the four points are worked out anew
    // by SetControlPoints.
    f("animationCurve", curve.animationCurve), f("fromPercentageWeight", fromPercentageWeight),
        f("toPercentageWeight", toPercentageWeight);
    f("directionToFirstIntermediatePoint", directionToFirstIntermediatePoint);
  }
  void SetControlPoints(Vec3 from, Vec3 to);
  CubicBezier curve;
  // Shares of the flat distance between the ends: 0.5 over a distance of 8 moves an intermediate
  // point by 4.
  float fromPercentageWeight = 0, toPercentageWeight = 0;
  Vec3 directionToFirstIntermediatePoint;
};

class ColorableAnimatingGoalPieceConfiguration {
 public:
  void fields(engine::Fields& f) {
    f("scaleCurve", scaleCurve), f("shadowOffsetCurve", shadowOffsetCurve),
        f("shadowLocalOffsetPosition", shadowLocalOffsetPosition);
    f("moveDuration", moveDuration), f("minDurationMultiplier", minDurationMultiplier),
        f("maxDurationMultiplier", maxDurationMultiplier);
    f("baseDistanceForDurationCalculation", baseDistanceForDurationCalculation);
  }
  Curve scaleCurve, shadowOffsetCurve;
  Vec3 shadowLocalOffsetPosition;
  // The minimum must not exceed the maximum, and the base distance must not be 0, as it is a
  // divisor.
  float moveDuration = 1, minDurationMultiplier = 1, maxDurationMultiplier = 1,
        baseDistanceForDurationCalculation = 1;
};

// The copy of a coloured piece.
class ColorableAnimatingGoalPiece final : public VisualAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    VisualGoalPiece::fields(f);
    f("colorSprites", colorSprites), f("scaleContainer", scaleContainer), f("icon", icon),
        f("shadow", shadow), f("bezierData", bezierData);
    f("visualPivot", visualPivot), f("configuration", configuration);
  }
  void Initialize(MatchColors colors) override;
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;

  std::vector<ColorableSprite> colorSprites;
  Ref<Place> scaleContainer;
  Ref<engine::Image> icon, shadow;
  Ref<FlyingCubicBezierGoal> bezierData;
  Ref<RectPlace> visualPivot;
  Asset<ColorableAnimatingGoalPieceConfiguration> configuration;
};

}  // namespace DunmereGameBoard
