#pragma once

#include "board/rules/MatchingSystem.h"
#include "board/view/audio/Feedback.h"
#include "board/view/effects/BoardEffect.h"
#include "engine/animation/Animator.h"

namespace DunmereGameBoard {

// How a piece shows that it has landed.
class VisualLandingHandler : public VisualComponent {
 public:
  virtual bool OverridesDefaultAnimations() const { return true; }
};

// Curves shared by all pieces of a board.
class VisualMovementSettings final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("mergePiecesCurve", mergePiecesCurve), f("spawnDropCurve", spawnDropCurve),
        f("landingSquashCurve", landingSquashCurve);
    f("landingBounceCurve", landingBounceCurve),
        f("defaultLandAnimatorTemplate", defaultLandAnimatorTemplate);
  }
  Curve mergePiecesCurve, spawnDropCurve, landingSquashCurve, landingBounceCurve;
  Ref<VisualLandingHandler> defaultLandAnimatorTemplate;
};

// Squashes the piece on the floor of its cell, then lets it hop.
class VisualLandingUsingTransform final : public VisualLandingHandler {
 public:
  void fields(engine::Fields& f) override { f("squashPivot", squashPivot), f("bouncePivot", bouncePivot); }
  void OnInitialized() override;
  void UpdateVisuals() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  Ref<Place> squashPivot, bouncePivot;

 private:
  Step Land();
  Fiber fiber_;
};

class VisualLandingUsingAnimator final : public VisualLandingHandler {
 public:
  void fields(engine::Fields& f) override { f("animator", animator), f("triggerName", triggerName); }
  void OnInitialized() override;
  Ref<engine::Animator> animator;
  std::string triggerName;
};

// Answers hits and the piece's end with animations.
class VisualAnimator final : public VisualComponent {
 public:
  struct AnimationInfo {
    std::string name;
    float blendTime = 0;
    void fields(engine::Fields& f) { f("name", name), f("blendTime", blendTime); }
  };
  void fields(engine::Fields& f) override { f("animator", animator), f("hit", hit), f("death", death); }
  void OnInitialized() override;
  Ref<engine::Animator> animator;
  AnimationInfo hit, death;
};

class VisualMerge final : public VisualBusyState<MergeBusyState> {
 public:
  void fields(engine::Fields& f) override { f("mergeSound", mergeSound); }
  Asset<SoundEffectAsset> mergeSound;

 protected:
  Step VisualizeBusyState(MergeBusyState* state) override;
};
class VisualSimpleMatchAnim final : public VisualBusyState<SimpleMatchBusyState> {
 public:
  void fields(engine::Fields& f) override { f("scaleCurve", scaleCurve); }
  Curve scaleCurve;

 protected:
  Step VisualizeBusyState(SimpleMatchBusyState* state) override;
};
class VisualSpawnDrop final : public VisualBusyState<SpawnDropAnimationBusyState> {
 public:
  void fields(engine::Fields& f) override { f("animationTransform", animationTransform); }
  Ref<Place> animationTransform;

 protected:
  Step VisualizeBusyState(SpawnDropAnimationBusyState* state) override;
};
class VisualMergeSpawnBusyState final : public VisualBusyState<MergeSpawnBusyState> {
 public:
  void fields(engine::Fields& f) override { f("spawnEffect", spawnEffect); }
  Asset<BoardEffect> spawnEffect;

 protected:
  Step VisualizeBusyState(MergeSpawnBusyState* state) override;
};

// Curves through space for things that fly.
struct QuadraticBezier {
  Curve animationCurve;
  Vec3 startPoint, intermediatePoint, endPoint;
};
// Its middle point lies beside the middle of the way, at a share of its flat length.
struct QuadraticMidPointBezier final : QuadraticBezier {
  void SetIntermediateMidPoint(float distanceWeight);  // to the right of the way; negative: to the left
  void SetIntermediateMidPointWithDirection(float distanceWeight, Vec3 direction);
};
struct CubicBezier {
  Curve animationCurve;
  Vec3 startPoint, intermediatePoint, secondIntermediatePoint, endPoint;
};
namespace TransformMoveUtility {
Vec3 QuadraticBezierInterpolation(const QuadraticBezier& data, float t);
Vec3 CubicBezierInterpolation(const CubicBezier& data, float t);
// None of them sets the end point after its last frame.
Step MoveOnQuadraticBezierCurve(Ref<Place> place, std::function<QuadraticBezier()> data, float duration);
Step MoveOnCubicBezierCurve(Ref<Place> place, std::function<CubicBezier()> data, float duration);
Step MoveFromToWorld(Ref<Place> place, Vec3 from, Vec3 to, Curve curve, float duration);
Step MoveFromToLocal(Ref<Place> place, Vec3 from, Vec3 to, Curve curve, float duration);
}  // namespace TransformMoveUtility

}  // namespace DunmereGameBoard
