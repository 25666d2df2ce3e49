/*
 * Declares the component that gives collected fish their swimming logic, and the controller that
 * hands it the king. The curves, speeds and names set here are copied into each fish's logic, so a
 * later change affects only fish that come after it. The king's fiber is kept so that a new high
 * five or the component's destruction can end it.
 */
#pragma once

#include "boardview/core/VisualSystem.h"
#include "boardview/goals/RabbitBushAnimatingGoalPiece.h"
#include "boardview/stage/IKing.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace DunmereGameBoard::Visuals {

// Carries no data: the object itself identifies one claim, and a new one is made for each high
// five.
class RabbitBushKingBusyState final : public IKingBusyReason {};

// Sends collected fish past the king for a high five, one at a time; the others swim straight to the panel.
class RabbitBushGoalAnimationSystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("kingHighFiveAnimationClip", kingHighFiveAnimationClip),
        f("delayBeforePlayingKingAnimation", delayBeforePlayingKingAnimation),
        f("highFiveOffset", highFiveOffset),
        f("normalizedDurationOfFirstMovementCurve", normalizedDurationOfFirstMovementCurve);
    f("movementCurve", movementCurve), f("rotationCurve", rotationCurve), f("scaleCurve", scaleCurve),
        f("rotationSpeed", rotationSpeed);
    f("maxDistanceFromConnectingLineForBezierControlPoint",
      maxDistanceFromConnectingLineForBezierControlPoint),
        f("normalizedTimeBeforeInFront", normalizedTimeBeforeInFront);
    f("fishPivotName", fishPivotName), f("standardAnimationName", standardAnimationName),
        f("highFiveAnimationName", highFiveAnimationName);
  }
  void Inject(IKingInGameLogicController* king) { king_ = king; }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void destroyed() override { Fiber::TerminateIfAble(kingAnimation_); }

  std::string kingHighFiveAnimationClip;
  // The wait starts when the king is claimed, as the piece is initialized.
  float delayBeforePlayingKingAnimation = 0.25f;  // seconds after the fish is hit
  Vec3 highFiveOffset;
  // Splits time, not distance: at 0.65 a swim of 2 seconds takes 1.3 to the king and 0.7 from him
  // to the panel, however far apart they are.
  float normalizedDurationOfFirstMovementCurve = 0.65f;  // share of the swim on the way to the king
  Curve movementCurve, rotationCurve, scaleCurve;
  float rotationSpeed = 360;  // degrees a second
  // Limit for the control point on either side; the curve's middle strays half as far, so 5 allows
  // 2.5.
  float maxDistanceFromConnectingLineForBezierControlPoint = 5;
  // At 0 the fish moves to the front as soon as its share of the swim rises above 0.
  float normalizedTimeBeforeInFront = 0;
  std::string fishPivotName = "Fish_CTRL_Main", standardAnimationName = "Fish_swim",
              highFiveAnimationName = "Fish_swim_high_5";

 private:
  void HandleRabbitBushGoalPiece(RabbitBushAnimatingGoalPiece& fish);
  void DoNormalGoalPieceAnimation(RabbitBushAnimatingGoalPiece& fish) const;
  void DoHighFiveGoalPieceAnimation(RabbitBushAnimatingGoalPiece& fish);
  RabbitBushSwim SwimOf(const RabbitBushAnimatingGoalPiece& fish, const std::string& animation) const;
  Step PlayKingHighFiveAnimation(KingBusyReason reason);

  // Not owned. Null is allowed and means no high fives.
  IKingInGameLogicController* king_ = nullptr;
  std::shared_ptr<Fiber> kingAnimation_;
  engine::ScopedToken initialized_;
};

// Passes its king on to each system it initializes; the pointer may be null, which the system
// handles.
class RabbitBushGoalAnimationSystemController final
    : public ComponentLifecycleHandler<RabbitBushGoalAnimationSystem> {
 public:
  explicit RabbitBushGoalAnimationSystemController(IKingInGameLogicController* king)
      : ComponentLifecycleHandler(InitializationTiming::Creation), king_(king) {}
  void InitializeComponent(RabbitBushGoalAnimationSystem* system) override { system->Inject(king_); }

 private:
  IKingInGameLogicController* king_;
};

}  // namespace DunmereGameBoard::Visuals
