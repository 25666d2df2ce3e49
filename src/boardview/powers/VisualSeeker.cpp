/*
 * Shows a seeker from its appearance to its impact. VisualSeeker::Logic waits for the
 * ActivatedSeekerState, sets off the lift-off effects and then steps a nested fiber, in which
 * VisualSeekerUtility::Run hands the state to the movement component frame by frame. The movement
 * places and scales the piece and its shadow, after which Logic draws the trail along. When the
 * flight is over the trail stops emitting, and Exit plays the impact and switches the object off.
 */
#include "boardview/powers/VisualSeeker.h"

#include "board/powers/Magic.h"
#include "board/rules/MatchingSystem.h"

namespace DunmereGameBoard {

TYPE(VisualSeekerShadow)
TYPE(VisualPropellerMovement)
TYPE(VisualSeekerTrail)
TYPE(SeekerAnimation)
TYPE(VisualSeeker)

Step VisualSeekerUtility::Run(ActivatedSeekerState* state, Ref<Object> visualSeeker) {
  // Without an object or a movement component the flight ends at its first step, and Logic goes
  // straight on to the impact.
  auto* movement = visualSeeker ? visualSeeker->get<IVisualSeekerMovement>() : nullptr;
  if (!movement) co_return;
  movement->Initialize(*state);
  while (!state->reachedTarget && visualSeeker) {
    movement->UpdateFromState(*state);
    co_yield nullptr;
  }
}

void VisualSeekerShadow::created() {
  if (!sprite) return;
  orgColor_ = sprite->color = sprite->color.withAlpha(alphaOverScale.evaluate(0));
}

void VisualSeekerShadow::UpdateShadow(float scaleValue, engine::Quat rotation) {
  shadowPivotToMove->setPosition({direction * scaleValue, 0.01f});
  shadowToRotate->setRotation(rotation);
  // The curve begins at scale 1: a scale of 1.5 reads it at 0.5, and a scale of 1 reads it at 0,
  // the same alpha that created() sets.
  sprite->color = orgColor_.withAlpha(alphaOverScale.evaluate(scaleValue - 1));
}

void VisualPropellerMovement::Initialize(const ActivatedSeekerState&) {
  if (auto* piece = object()->get<VisualPiece>()) board_ = &piece->VisualBoard();
  z_ = place()->position().z;
  baseScale_ = pivotForScaleAndRotation->scale();
  scaleModifier_ = 1;
  if (shadow) shadow->UpdateShadow(1, pivotForScaleAndRotation->rotation());
}

void VisualPropellerMovement::UpdateFromState(const ActivatedSeekerState& state) {
  const Vec2 offset = board_ ? board_->PieceOffset().xy() : Vec2{};
  // z_ is the depth from before the flight, so the 5 taken off does not add up over the frames.
  place()->setPosition({state.position + offset, z_ - 5});
  float t = state.normalizedPhaseProgress;
  if (state.phase == SeekerPhase::Hovering) {
    scaleModifier_ = hoverScaleCurve.evaluate(t);
    pivotForScaleAndRotation->setScale(baseScale_ * scaleModifier_);
  } else {
    // Stretches from baseScale_, not from the last hover scale: a base of 2 with curve values of
    // 0.5 and 1.5 gives 1 and 3. scaleModifier_ keeps its last hover value, so the shadow holds
    // its place and alpha through the attack.
    pivotForScaleAndRotation->setScale({attackXScaleCurve.evaluate(t) * baseScale_.x,
                                        attackYScaleCurve.evaluate(t) * baseScale_.y, baseScale_.z});
  }
  if (shadow) shadow->UpdateShadow(scaleModifier_, pivotForScaleAndRotation->rotation());
}

Step VisualSeekerTrail::AnimationLogic(EffectParameters) {
  if (particleSystem) particleSystem->play();
  co_yield Fiber::Wait(1);
  while (particleSystem && particleSystem->alive()) co_yield nullptr;
}

void VisualSeeker::OnInitialized() {
  PowerPieceBody::OnInitialized();
  PlaySpawnAnimation();  // also out of a chest
  hasPlayedImpactEffect_ = false;
  fiber_.Start(Logic());
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    PieceBusyness& busy = Piece().Busyness;
    if (busy.Get<MergeSpawnBusyState>() || busy.Get<SpawnDropAnimationBusyState>() ||
        busy.Get<ControlledByMagicBusyState>())
      VisualBoard().SoundPlayer().Play(spawnSound.get());
  });
}

// Seen where the seeker is, and as large: some fly away into the distance.
BoardEffect* VisualSeeker::SpawnEffect(const Asset<BoardEffect>& effect, float nearer) {
  BoardEffect* instance = VisualBoard().Pool().SpawnEffectInstance(
      effect.get(), place()->position() - Vec3{0, 0, nearer}, object()->layer());
  if (instance) instance->place()->setScale(place()->scale());
  return instance;
}

void VisualSeeker::PlayImpactEffect() {
  // Exit reads this, so the impact plays once for each OnInitialized, whoever calls Exit first.
  hasPlayedImpactEffect_ = true;
  VisualBoard().SoundPlayer().Play(impactSound.get());
  SpawnEffect(impactEffectPrefab, 1);
  object()->setActive(false);
}

Step VisualSeeker::Logic() {
  if (light) light->setActive(false);
  co_yield nullptr;
  ActivatedSeekerState* state = nullptr;
  while (!(state = Piece().Busyness.Get<ActivatedSeekerState>())) co_yield nullptr;
  // The type needs its namespace here, because the plain name finds the inherited method
  // VisualBoard().
  DunmereGameBoard::VisualBoard& board = VisualBoard();
  for (const auto& effect : liftoffEffectPrefabs) SpawnEffect(effect, 0);
  if (light) light->setActive(true);
  if (skeletal) skeletal->set(0, flyingAnimation, true);
  Ref<BoardEffect> trail = SpawnEffect(trailEffectPrefab, 1);
  if (forwardPivot)
    forwardPivot->setPosition(forwardPivot->position() + Vec3{0, 0, board.PieceOffset().z - 0.1f});
  board.SoundPlayer().Play(startSound.get());
  board.HapticFeedback().StartHapticFeedback(liftOffFeedback);
  Fiber flight;
  flight.Start(VisualSeekerUtility::Run(state, object()));
  // The flight is stepped before the trail is moved, so the trail takes this frame's position and
  // not the last one's.
  for (; flight.Step(); co_yield nullptr) {
    if (!trail) continue;
    trail->place()->setWorldPosition(place()->worldPosition());
    trail->place()->setScale(place()->scale());
    trail->object()->setLayer(object()->layer(), true);
  }
  if (auto* bubbles = trail ? trail->object()->get<engine::ParticleSystem>() : nullptr) bubbles->stop();
  board.HapticFeedback().StartHapticFeedback(impactFeedback);
  Exit();
}

void SeekerAnimation::frame() {
  if (state_ == State::Idle && fiber_->IsTerminated()) fiber_->Start(PlayAnimation(idleAnimation, true));
  fiber_->Step();
}
Step SeekerAnimation::PlayAnimation(std::string name, bool loop) {
  currentAnimation_ = name;
  // Shared with the callback, so the counter outlives whichever of the two goes first. The token
  // lives in the coroutine and goes with it.
  auto rounds = std::make_shared<int>(0);
  auto counting = std::make_shared<engine::ScopedToken>(
      skeletal->set(0, name, loop)->completed.add([rounds] { ++*rounds; }));
  while (*rounds == 0) co_yield nullptr;
}

}  // namespace DunmereGameBoard
