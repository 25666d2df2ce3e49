/*
 * Plays a fish being hit out of its bush and swimming to the panel. InitializedFromVisualPiece
 * finds the start, a movement logic is set from outside, and Animate plays the hit before handing
 * over to that logic. Each logic calls Begin once, then Swim for each stretch of its way; Swim
 * passes every frame to Follow. UpdateAfterFrame then corrects the skeleton's offset using the
 * amount Follow left behind.
 */
#include "boardview/goals/RabbitBushAnimatingGoalPiece.h"

#include <algorithm>
#include <cmath>

#include "boardview/blockers/VisualRabbits.h"
#include "boardview/shapes/Bezier.h"

namespace DunmereGameBoard {

using namespace SkeletalAnimationExtensions;

TYPE(RabbitBushAnimatingGoalPiece)

// --- the fish ---------------------------------------------------------------------------------------------

void RabbitBushAnimatingGoalPiece::InitializedFromVisualPiece(VisualPiece* visualPiece) {
  visualBoard_ = &visualPiece->VisualBoard();
  fxPosition_ = visualPiece->place()->position();
  const Piece& bush = visualPiece->Piece();
  const Rabbit* rabbit =
      visualBoard_->Board()
          ->GetSystem<RabbitBushSystem>()
          ->RabbitPresenceChecker.DoesAnyRabbitHaveThisHomeState(bush.States.GetState<RabbitBushState>());
  auto* rabbits = visualBoard_->object()->get<VisualRabbitBushSystem>();
  VisualRabbit* visual = rabbits && rabbits->VisualRabbitRepository()
                             ? rabbits->VisualRabbitRepository()->GetVisualRabbit(rabbit)
                             : nullptr;
  // Without a visual for the rabbit, the bush supplies the depth.
  const Place* depth = visual && visual->Transform() ? visual->Transform() : visualPiece->place();
  startPositionOfMovement_ =
      visualBoard_->BoardRoot()->pointToWorld(rabbit ? Vec3{rabbit->Position()} : fxPosition_);
  startPositionOfMovement_.z = depth->worldPosition().z + zOffset;
  // Particles are simulated in the board's space, so those already emitted do not travel along
  // with the fish.
  if (particleSystem) particleSystem->setSpace(visualBoard_->BoardRoot());
}

const std::string& RabbitBushAnimatingGoalPiece::GetHitAnimationName() const {
  return engine::environment().random.range(0, 2) == 1 ? hitAnimationAlternate : hitAnimation;
}
Step RabbitBushAnimatingGoalPiece::PlayHitAnimation() {
  const auto hit = PlayAnimation(*skeleton, 0, GetHitAnimationName(), false, true);
  while (!hit->complete()) co_yield nullptr;
}

Step RabbitBushAnimatingGoalPiece::Animate(Vec3, Vec3 to, Vec2, float, VisualGoalInfo info, Done onDone) {
  const Ref<RabbitBushAnimatingGoalPiece> self = this;
  // This copy shares ownership, so the logic lives through the swim even if the piece is destroyed
  // or given another one.
  const auto movement = movementLogic_;
  place()->setRotation({});
  // A swim changes rotation, scale and skeleton offset, so all of them are reset before the next.
  skeleton->place()->setScale(1);
  skeleton->place()->setPosition(initialPosition->position());
  place()->setWorldPosition(startPositionOfMovement_);
  skeleton->clearTracks();
  co_yield PlayHitAnimation();
  if (!self) co_return;
  if (visualBoard_)
    visualBoard_->Pool().SpawnEffectInstance(bubblesEffect.get(), fxPosition_, object()->layer());
  if (particleSystem) particleSystem->play();
  // Without a logic the fish stays where it is and the goal is reported right after the hit.
  if (movement) co_yield movement->AnimateMovement(to);
  if (!self) co_return;
  if (particleSystem) particleSystem->stop();
  if (onDone) onDone(info);
}

// --- its way ----------------------------------------------------------------------------------------------

namespace {

// By at most so many degrees, the shorter way round.
float turnTowards(float from, float to, float most) {
  // The remainder lies within -180 to 180. From 350 to 10 it is 20, so with a limit of 5 the
  // result is 355, and with a limit of 30 it is 10.
  const float way = std::remainder(to - from, 360.0f);
  return std::abs(way) <= most ? to : from + std::copysign(most, way);
}
float angleOf(Vec3 direction) {
  return std::atan2(direction.y, direction.x) * 180 / engine::pi;
}

}  // namespace

// Must run before Swim, which needs the depths and scale stored here. It also decides whether
// UpdateAfterFrame does anything: until then hasPivot_ is false.
float RabbitBushSwimmingLogic::Begin(Vec3 to) {
  const float duration = PlayAnimation(*swim_.skeleton, 0, swim_.skeletalAnimationName, false)->duration();
  swim_.transform->setWorldPosition(swim_.rabbitStartPosition);
  startDepth_ = swim_.rabbitStartPosition.z;
  // Smaller z is nearer the front. Start 3 and panel -5 give -5; start 3 and panel 4 give 2.
  movingDepth_ = std::min(startDepth_ - 1, to.z);  // the panel too lies behind it
  startScale_ = swim_.skeleton->place()->scale();
  hasPivot_ = swim_.skeleton->skeleton() && swim_.skeleton->skeleton()->bone(swim_.fishPivotName);
  return duration;
}

Step RabbitBushSwimmingLogic::Swim(Vec3 from, Vec3 bend, Vec3 to, float duration, float begins, float ends) {
  co_yield FiberAnimation::Animate(duration, swim_.movementCurve, [=, this, fish = swim_.transform](float t) {
    if (!fish) return;
    // Maps the stretch's time to the whole swim: halfway from 0.65 to 1 is 0.825. Scale and
    // rotation curves thus run on across stretches instead of starting over.
    const float share = engine::lerpUnclamped(begins, ends, t);
    // A later stretch has begins above 0 and stays in front throughout.
    Follow(Bezier::GetPoint(from, bend, to, t), Bezier::GetFirstDerivative(from, bend, to, t), share,
           begins > 0 || share > swim_.normalizedTimeBeforeInFront);
  });
}

void RabbitBushSwimmingLogic::Follow(Vec3 at, Vec3 heading, float share, bool inFront) {
  swim_.transform->setWorldPosition(Vec3{at.x, at.y, inFront ? movingDepth_ : startDepth_});
  // The turn is limited per frame: 360 degrees a second at a delta of 0.02 allows 7.2.
  const float most = swim_.rotationSpeed * engine::environment().delta;
  // Heading straight up is 90 degrees, which gives rotation 0, so the fish is drawn facing up.
  swim_.transform->setEuler({0, 0, turnTowards(swim_.transform->euler().z, angleOf(heading) - 90, most)});
  if (swim_.skeleton)
    swim_.skeleton->place()->setScale(startScale_ * engine::clamp01(swim_.scaleCurve.evaluate(share)));
  // Share of the sideways pivot movement to cancel: a curve value of 1 leaves all of it, 0 removes
  // it.
  xPositionAmount_ = 1 - swim_.rotationCurve.evaluate(share);
}

// However its animation moves the fish, it stays on its way.
void RabbitBushSwimmingLogic::UpdateAfterFrame() {
  if (!hasPivot_ || !swim_.skeleton) return;
  const Vec2 pivot = swim_.skeleton->skeleton()->bone(swim_.fishPivotName)->worldPosition;
  // Shifting the skeleton against its pivot bone cancels the vertical movement in full and the
  // sideways one by the amount above.
  swim_.skeleton->place()->setPosition({-pivot.x * xPositionAmount_, -pivot.y, 0});
}

Step RabbitBushStandardCollectionMovementLogic::AnimateMovement(Vec3 to) {
  const float duration = Begin(to);
  const Vec3 start = swim_.rabbitStartPosition;
  const float across = engine::radians(angleOf(to - start) + 90),
              distance = engine::environment().random.range(-maxDistanceFromConnectingLine_,
                                                            maxDistanceFromConnectingLine_);
  // The control point sits beside the midpoint. From (0, 0) to (10, 0) with distance 3 it is (5,
  // 3), and the curve itself passes through (5, 1.5).
  const Vec3 bend = (start + to) / 2 + Vec3{std::cos(across), std::sin(across)} * distance;
  co_yield Swim(start, bend, to, duration, 0, 1);
}

Step RabbitBushHighFiveCollectionMovementLogic::AnimateMovement(Vec3 to) {
  const float duration = Begin(to);
  const Vec3 start = swim_.rabbitStartPosition;
  // Both bends share the flipper's x, so the path is vertical there on either side. A swim of 2
  // seconds with share 0.65 splits into 1.3 and 0.7.
  co_yield Swim(start, {highFive_.x, start.y}, highFive_, duration * firstShare_, 0, firstShare_);
  co_yield Swim(highFive_, {highFive_.x, to.y}, to, duration * (1 - firstShare_), firstShare_, 1);
}

}  // namespace DunmereGameBoard
