#pragma once

#include "boardview/core/BoardEffect.h"
#include "boardview/goals/VisualGoalPiece.h"
#include "engine/animation/SkeletalRenderer.h"
#include "engine/particles/ParticleSystem.h"

namespace DunmereGameBoard {

// How a fish gets from its bush into the panel.
class IRabbitBushCollectionMovementLogic {
 public:
  virtual ~IRabbitBushCollectionMovementLogic() = default;
  virtual Step AnimateMovement(Vec3 to) = 0;
  virtual void UpdateAfterFrame() = 0;
};

// The fish of a bush, hit out of it, swims into the panel.
class RabbitBushAnimatingGoalPiece final : public VisualAnimatingGoalPiece {
 public:
  void fields(engine::Fields& f) override {
    VisualGoalPiece::fields(f);
    f("particleSystem", particleSystem), f("skeleton", skeleton), f("hitAnimation", hitAnimation),
        f("hitAnimationAlternate", hitAnimationAlternate);
    f("initialPosition", initialPosition), f("bubblesEffect", bubblesEffect), f("zOffset", zOffset);
  }
  void Initialize(MatchColors) override {}
  void InitializedFromVisualPiece(VisualPiece* visualPiece) override;
  bool ScaleToCollectGoalArea() const override { return false; }
  void Enable() override {
    object()->setActive(true);
    skeleton->object()->setActive(true);
  }
  void Disable() override { skeleton->object()->setActive(false); }
  void late() override {
    if (movementLogic_) movementLogic_->UpdateAfterFrame();
  }
  Step Animate(Vec3 from, Vec3 to, Vec2 goalSize, float delay, VisualGoalInfo info, Done onDone) override;
  void SetMovementLogic(std::shared_ptr<IRabbitBushCollectionMovementLogic> logic) {
    movementLogic_ = std::move(logic);
  }
  engine::SkeletalRenderer* Skeleton() const { return skeleton.get(); }
  Vec3 StartPositionOfMovement() const { return startPositionOfMovement_; }

  Ref<engine::ParticleSystem> particleSystem;  // while it swims
  Ref<engine::SkeletalRenderer> skeleton;
  std::string hitAnimation, hitAnimationAlternate;
  Ref<Place> initialPosition;  // of the skeleton
  Asset<BoardEffect> bubblesEffect;
  float zOffset = 0;

 private:
  Step PlayHitAnimation();
  const std::string& GetHitAnimationName() const;
  Ref<VisualBoard> visualBoard_;
  Vec3 fxPosition_, startPositionOfMovement_;
  std::shared_ptr<IRabbitBushCollectionMovementLogic> movementLogic_;
};

// What both ways of swimming have in common.
struct RabbitBushSwim {
  Curve movementCurve, rotationCurve, scaleCurve;
  float rotationSpeed = 360;              // degrees a second
  float normalizedTimeBeforeInFront = 0;  // from then on the fish is in front of everything
  std::string fishPivotName, skeletalAnimationName;
  Ref<engine::SkeletalRenderer> skeleton;
  Ref<Place> transform;
  Vec3 rabbitStartPosition;
};

class RabbitBushSwimmingLogic : public IRabbitBushCollectionMovementLogic {
 public:
  explicit RabbitBushSwimmingLogic(RabbitBushSwim swim) : swim_(std::move(swim)) {}
  void UpdateAfterFrame() override;

 protected:
  float Begin(Vec3 to);  // gives the length of the animation
  // A part of the way and of the time: both shares of the whole.
  Step Swim(Vec3 from, Vec3 bend, Vec3 to, float duration, float begins, float ends);
  const RabbitBushSwim swim_;

 private:
  void Follow(Vec3 at, Vec3 heading, float share, bool inFront);
  float startDepth_ = 0, movingDepth_ = 0, xPositionAmount_ = 0;
  Vec3 startScale_;
  bool hasPivot_ = false;
};

// Straight to the panel, bent to a side by chance.
class RabbitBushStandardCollectionMovementLogic final : public RabbitBushSwimmingLogic {
 public:
  RabbitBushStandardCollectionMovementLogic(RabbitBushSwim swim, float maxDistance)
      : RabbitBushSwimmingLogic(std::move(swim)), maxDistanceFromConnectingLine_(maxDistance) {}
  Step AnimateMovement(Vec3 to) override;

 private:
  float maxDistanceFromConnectingLine_;
};

// By way of the king's flipper.
class RabbitBushHighFiveCollectionMovementLogic final : public RabbitBushSwimmingLogic {
 public:
  RabbitBushHighFiveCollectionMovementLogic(RabbitBushSwim swim, Vec3 positionOfHighFive, float firstShare)
      : RabbitBushSwimmingLogic(std::move(swim)), highFive_(positionOfHighFive), firstShare_(firstShare) {}
  Step AnimateMovement(Vec3 to) override;

 private:
  Vec3 highFive_;
  float firstShare_;
};

}  // namespace DunmereGameBoard
