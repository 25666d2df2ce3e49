/*
 * Draws an eel along a chain of retractable blockers by sliding one long figure through its hole
 * and cutting off what lies behind the hole. The piece whose direction is End draws the figure,
 * and the other links switch their objects off. OnInitialized turns the figure the way the parent
 * link points and gives that direction to the mask. From then on ReflectState moves the root by
 * the length of the chain in each frame, while the mask setter writes the place of the hole to the
 * material when the skeleton is rebuilt.
 */
#include "boardview/blockers/VisualSingleDirectionEelRetractableBlocker.h"

#include "boardview/blockers/RetractableChain.h"
#include "engine/render/Material.h"

namespace DunmereGameBoard::Visuals {

using namespace SkeletalAnimationExtensions;

TYPE(EelMaskPositionSetter)
TYPE(VisualSingleDirectionEelRetractableBlocker)

// The keyword tells where the chain's links point: the eel lies on the other side of its hole.
SHADER(eelInHole, "uniform float _HoleX = 0.0;\nuniform float _HoleY = 0.0;\nuniform float _HoleCut = 0.0;",
       R"(
#ifdef LEFT
  if (position.x < _HoleX - _HoleCut) return vec4(0.0);
#endif
#ifdef RIGHT
  if (position.x > _HoleX + _HoleCut) return vec4(0.0);
#endif
#ifdef UP
  if (position.y > _HoleY + _HoleCut) return vec4(0.0);
#endif
#ifdef DOWN
  if (position.y < _HoleY - _HoleCut) return vec4(0.0);
#endif
  return colour;
)")

void EelMaskPositionSetter::created() {
  skeletonAnimation->rebuilt.add(Ref<Component>(this), [this](engine::SkeletalAnimation&) { OnRebuilt(); });
}

void EelMaskPositionSetter::OnRebuilt() {
  using enum RetractableBlockerDirection;
  engine::Material& material = meshRenderer->ownMaterial();
  const Vec3 at = meshRenderer->place()->worldPosition();
  material.set(xPropertyName, at.x);
  material.set(yPropertyName, at.y);
  // The cut is given in cells and the shader compares world positions: a cut of 0.4 at a world
  // scale of 0.5 becomes 0.2. The absolute value keeps it positive when the figure is mirrored.
  material.set("_HoleCut", cut * std::abs(meshRenderer->place()->worldScale().y));
  switch (rotation_) {
    case Up:
      return material.setKeyword("UP", true);
    case Down:
      return material.setKeyword("DOWN", true);
    case Left:
      return material.setKeyword("LEFT", true);
    case Right:
      return material.setKeyword("RIGHT", true);
    default:
      // This runs at each rebuild, so the flag keeps the error from being logged more than once.
      if (!std::exchange(toldWrong_, true))
        engine::logError("An eel's hole has no direction (Parameter 'rotation')");
  }
}

void VisualSingleDirectionEelRetractableBlocker::OnInitialized() {
  retractableBlockerState_ = Piece().States.GetState<RetractableBlockerState>();
  if (!retractableBlockerState_ || retractableBlockerState_->Direction != RetractableBlockerDirection::End)
    return object()->setActive(false);
  if (const auto* parent = retractableBlockerState_->Parent) {
    TurnToChain(*rotationPivot, parent->Direction);
    using enum RetractableBlockerDirection;
    const auto way = parent->Direction;
    // Whatever is not Up, Left or Right goes on as Down, so the mask never gets End from here.
    maskPositionSetter->SetRotation(way == Up || way == Left || way == Right ? way : Down);
  }
  // The length of one cell in the figure's own units: at a scale of 0.5 a cell is 2 units long.
  // The scale must not be zero.
  chainStepLength_ = 1 / skeletonAnimation->place()->scale().x;
  skeletonAnimation->localUpdate.add(Ref<Component>(this), [this](engine::SkeletalAnimation& figure) {
    figure.skeleton()->bones.front().position = rootEelTransform->position().xy();
  });
  PlayAnimation(*skeletonAnimation, 0, idleAnimation, true);
  // Stores the first length without a hit animation; otherwise the first frame would take it for a
  // change.
  ReflectState(false);
  Piece().Removed.add(engine::UntilGone<Component>(this), [this] {
    VisualBoard().Pool().SpawnEffectInstance(deathEffect.get(), place()->position(), object()->layer());
  });
}

void VisualSingleDirectionEelRetractableBlocker::ReflectState(bool playAnimations) {
  if (!retractableBlockerState_ || retractableBlockerState_->Direction != RetractableBlockerDirection::End)
    return;
  const float extension = LengthOfChain(*retractableBlockerState_) - 1;
  // While the chain goes on changing, the hit animation that is already playing is left to run
  // instead of starting again in each frame.
  if (extension != lastChainLength_ && playAnimations &&
      skeletonAnimation->current(0)->name() != hitAnimation) {
    PlayAnimation(*skeletonAnimation, 0, hitAnimation, false);
    AddAnimationInQueue(*skeletonAnimation, 0, idleAnimation, true);
  }
  lastChainLength_ = extension;
  // What is not out of the hole is in it.
  Vec3 at = rootEelTransform->position();
  // With a skeleton of 7 cells, an extension of 3 and a step of 2, x is -(7 - 3) * 2 = -8, so four
  // cells stay in the hole. At full extension x is 0.
  at.x = -(static_cast<float>(totalLengthOfSkeleton) - extension) * chainStepLength_;
  rootEelTransform->setPosition(at);
}

}  // namespace DunmereGameBoard::Visuals
