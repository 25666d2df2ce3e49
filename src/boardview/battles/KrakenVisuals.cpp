/*
 * Plays the moves of the kraken and the diver beside it: intro, random animations, blinking on
 * hits, and death. KrakenVisuals steps two fibers in UpdateVisuals, one for the random animations
 * and one that brings a replaced root to the origin of its new parent. When a root is replaced,
 * the listeners point their references at the matching components of the new tree.
 * KrakenBackgroundVisuals follows the pieces of one kind and compares their deaths with the number
 * it found at the start.
 */
#include "boardview/battles/KrakenVisuals.h"

#include "board/battles/BossDeaths.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard::Bosses {

TYPE(KrakenHitBlinkAnimator)
TYPE(KrakenDeathAnimator)
TYPE(KrakenVisuals)
TYPE(KrakenBackgroundVisuals)

namespace {

// The list must not be empty; both callers check that before they get here.
const std::string& AnyOf(const std::vector<std::string>& states) {
  return states[static_cast<std::size_t>(
      engine::environment().random.range(0, static_cast<std::int32_t>(states.size())))];
}

template <class T>
void FollowRoot(Ref<T>& component, Object* oldRoot, Object* newRoot) {
  // A reference that is empty, such as a missing diver, stays empty.
  if (component)
    component = GameObjectSharerComponentHelper::FindCorrespondingComponent(oldRoot, newRoot, &*component);
}

}  // namespace

// --- hits and death -------------------------------------------------------------------------------------

void KrakenHitBlinkAnimator::Initialize(VisualPiece& visualPiece) {
  visualPiece.Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) {
    // One fiber serves all hits, so two blinks never write the strength side by side. It moves on
    // only while frame() steps it.
    fiber_.Start(FiberAnimation::Animate(0, hitCurve, [this](float strength) {
      static const int blinkStrength = engine::propertyId("_BlinkStrength");
      for (const auto& renderer : renderers)
        if (renderer) renderer->ownMaterial().properties.set(blinkStrength, strength);
    }));
  });
}

void KrakenHitBlinkAnimator::RootWillBeReplaced(Object* oldRoot, Object* newRoot) {
  for (auto& renderer : renderers) FollowRoot(renderer, oldRoot, newRoot);
}

void KrakenDeathAnimator::PlayDeath() {
  animator->play(deathAnimation, 0);
  animator->play("none", -1, 0);
  if (diverAnimator) diverAnimator->play(deathAnimation);
}

// This is no coroutine itself, so the start is read at the call and not at the first step. From a
// local z of 2 with distanceToMove 10, the figure ends at 12 once the curve reaches 1.
Step KrakenDeathAnimator::FadeOut() {
  const Vec3 start = transformToMove->position();
  return FiberAnimation::MoveLocalTransform(transformToMove, start, start + Vec3{0, 0, distanceToMove},
                                            fadeOutCurve, 0);
}

void KrakenDeathAnimator::RootWillBeReplaced(Object* oldRoot, Object* newRoot) {
  FollowRoot(animator, oldRoot, newRoot);
  FollowRoot(diverAnimator, oldRoot, newRoot);
  FollowRoot(transformToMove, oldRoot, newRoot);
}

// --- the boss -------------------------------------------------------------------------------------------

void KrakenVisuals::fields(engine::Fields& f) {
  f("animator", animator), f("diverAnimator", diverAnimator), f("hitAnimator", hitAnimator);
  f("introAnimation", introAnimation), f("idleAnimation", idleAnimation);
  f("randomAnimations", randomAnimations), f("minMaxRandomTimes", minMaxRandomTimes);
  f("blinkAnimator", blinkAnimator), f("deathAnimator", deathAnimator);
  f("moveToZeroCurve", moveToZeroCurve), f("knockOutEffect", knockOutEffect);
  f("knockOutEffectPosition", knockOutEffectPosition);
}

void KrakenVisuals::OnInitialized() {
  blinkAnimator->Initialize(*VisualPiece);
  if (auto* kraken = Piece().States.GetState<KrakenState>())
    kraken->DeathStarted.add(engine::UntilGone<Component>(this), [this] { OnDeathStarted(); });
  // The flag is already set if the root was replaced before this call. A kraken that comes from
  // afar then doesn't play its intro a second time.
  if (!dontStartIntro_) playRandomAnimationFiber_.Start(PlayRandomAnimations());
}

void KrakenVisuals::UpdateVisuals() {
  if (!moveToZeroFiber_.IsTerminated()) moveToZeroFiber_.Step();
  if (!playRandomAnimationFiber_.IsTerminated()) playRandomAnimationFiber_.Step();
}

void KrakenVisuals::CrossFadeBoth(const std::string& state, float share) {
  animator->crossFade(state, share);
  if (diverAnimator) diverAnimator->crossFade(state, share);
}

Step KrakenVisuals::PlayRandomAnimations() {
  // An empty list also means no intro, as the fiber ends here.
  if (randomAnimations.empty()) co_return;
  animator->play(introAnimation);
  if (diverAnimator) diverAnimator->play(introAnimation);
  // The listener removes itself first, so only the first hit during the intro fades to idle.
  firstHit_ = Piece().WasHit.add(Ref<Component>(this), [this](const HitInfo&) {
    firstHit_.remove();
    CrossFadeBoth(idleAnimation, 0.1f);
  });
  for (;;) {
    co_yield FiberHelper::Wait(engine::environment().random.range(minMaxRandomTimes.x, minMaxRandomTimes.y));
    // Once the first wait is over, a hit must no longer lead to idle, or it would cut off the
    // random animation started below. In later rounds there is nothing left to remove.
    firstHit_.remove();
    CrossFadeBoth(AnyOf(randomAnimations), 0.02f);
  }
}

// The blink and death animators follow the root on their own; only the two animators held here are
// mapped. The listener for the first hit is dropped separately, because ending the fiber doesn't
// remove it.
void KrakenVisuals::RootWillBeReplaced(Object* oldRoot, Object* newRoot) {
  FollowRoot(animator, oldRoot, newRoot);
  FollowRoot(diverAnimator, oldRoot, newRoot);
  moveToZeroFiber_.Start(MoveToZero(newRoot->place(), oldRoot->place()->parent(), moveToZeroCurve));
  playRandomAnimationFiber_.Terminate();
  firstHit_.remove();
  dontStartIntro_ = true;
}

// The root comes below its new parent only at the end of the frame.
Step KrakenVisuals::MoveToZero(Ref<Place> root, Ref<Place> newParent, Curve curve) {
  while (root && newParent && root->parent() != &*newParent) co_yield nullptr;
  // The wait also ends when the new parent is gone; the root then still moves to zero below
  // whatever holds it. Only a lost root stops the move.
  if (!root) co_return;
  const Vec3 position = root->position(), scale = root->scale();
  // At a curve value of 0.25 a local x of 8 has become 6. The unclamped lerp lets a curve that
  // rises above 1 overshoot the origin and swing back.
  co_yield FiberAnimation::Animate(0, std::move(curve), [=](float t) {
    if (!root) return;
    root->setPosition(engine::lerpUnclamped(position, Vec3{}, t));
    root->setScale(engine::lerpUnclamped(scale, Vec3{1, 1, 1}, t));
  });
}

void KrakenVisuals::OnDeathStarted() {
  BattleTargetVisuals::SpawnKnockOutEffect(VisualBoard(), knockOutEffect.get(), knockOutEffectPosition.get(),
                                           object()->layer());
  hitAnimator->Disable();
  deathAnimator->PlayDeath();
  // Both have to stop, or a random animation or a first hit would fade over the death animation.
  playRandomAnimationFiber_.Terminate();
  firstHit_.remove();
}

// --- from afar ------------------------------------------------------------------------------------------

void KrakenBackgroundVisuals::OnInitialized() {
  FindTargetPieces();
  animator->play(introAnimation);
}

// The pieces are counted once. One that joins the board later is neither listened to nor awaited.
void KrakenBackgroundVisuals::FindTargetPieces() {
  const engine::UntilGone<Component> toTheEnd(this);
  for (BoardEngine::Piece* piece : VisualBoard().Board()->Pieces.IteratePieces(OnlyEnabledCells)) {
    if (piece->Definition().id != pieceId) continue;
    piece->WasHit.add(toTheEnd, [this](const HitInfo&) { OnTargetWasHit(); });
    piece->DeathSequenceStarted.add(toTheEnd, [this] { OnTargetDied(); });
    ++targetCount_;
  }
}

// The kraken in front took the figure over, and is gone once it was beaten.
void KrakenBackgroundVisuals::OnTargetWasHit() {
  // After the last target has died, the goal animation must not be cut off by a late hit.
  if (!animator || currentCount_ == targetCount_ || hitAnimations.empty()) return;
  const std::string& state = AnyOf(hitAnimations);
  animator->crossFade(state, 0.05f);
  if (diverAnimator) diverAnimator->crossFade(state, 0.05f);
}

void KrakenBackgroundVisuals::OnTargetDied() {
  // The count goes up before the animator is checked, so deaths count even without a figure. With
  // 3 targets, the third death plays the animation.
  if (++currentCount_ != targetCount_ || !animator) return;
  animator->play(goalReachedAnimation);
  if (diverAnimator) diverAnimator->play(goalReachedAnimation);
}

}  // namespace DunmereGameBoard::Bosses
