/*
 * Turns the rule state of rockets, seekers, bombs and magic pieces into animation, effects, sound
 * and haptics. Bodies listen for busy-state changes, or for the start of the death sequence, and
 * pull the matching state from their piece. A rocket spawns its heads within the event, while
 * seeker and magic keep a coroutine that UpdateVisuals steps. These coroutines hold raw pointers
 * to states, heads and pieces, which have to outlive them. Magic pieces hand their rays to one
 * system that draws them all in a single mesh.
 */
#include "board/view/effects/PowerPieceVisuals.h"

#include <algorithm>
#include <cmath>

#include "board/engine/BoardTime.h"
#include "board/piecevisuals/NormalPiece.h"
#include "engine/core/Environment.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualRocket)
TYPE(FlyingRocketHeadEffect)
TYPE(VisualSeekerShadow)
TYPE(VisualPropellerMovement)
TYPE(VisualSeekerTrail)
TYPE(VisualSeeker)
TYPE(VisualBomb)
TYPE(VisualBombShake)
TYPE(VisualMagicRaySystem)
TYPE(MagicShake)
TYPE(BoardMagicBallSpinEffect)
TYPE(VisualMagic)

// --- a body ---------------------------------------------------------------------------------------------

void PowerPieceBody::OnInitialized() {
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    PieceBusyness& busy = Piece().Busyness;
    if (busy.Get<MergeSpawnBusyState>() || busy.Get<SpawnDropAnimationBusyState>() ||
        (SpawnsWhenMadeByMagic() && busy.Get<ControlledByMagicBusyState>()))
      PlaySpawnAnimation();
  });
}
void PowerPieceBody::PlaySpawnAnimation() {
  if (!skeletal) return;
  skeletal->set(0, spawnAnimationName, false);
  skeletal->queue(0, idleAnimationName, true);
  // Updates with zero time, so the switch doesn't wait for the next regular update and no
  // animation time is used up.
  skeletal->update(0);
}

// --- rockets --------------------------------------------------------------------------------------------

engine::Event<ActiveRocketState*, RocketHead*, BoardEffect*> VisualRocketUtility::RocketHeadStarted;

Step VisualRocketUtility::Run(ActiveRocketState* state, VisualBoard* board, const BoardEffect* head,
                              int layer, const BoardEffect* usageEffect) {
  if (state->heads.empty()) co_return;
  if (usageEffect) board->Pool().SpawnEffectInstance(usageEffect, state->heads[0]->Origin.ToVector2(), layer);
  for (RocketHead* h : state->heads) {
    // The heads get the piece offset added, the usage effect above doesn't. FlyingRocketHeadEffect
    // finds these parameters by type, not by position.
    BoardEffect* effect =
        board->Pool().SpawnEffectInstance(head, h->Origin.ToVector2() + board->PieceOffset().xy(), layer,
                                          {h, state->definition, &board->HapticFeedback()});
    RocketHeadStarted(state, h, effect);
  }
}

void VisualRocket::OnInitialized() {
  PowerPieceBody::OnInitialized();
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    auto* state = Piece().Busyness.Get<ActiveRocketState>();
    if (!state) return;
    rocketBody->setScale(0);
    Fiber launch;
    launch.Start(VisualRocketUtility::Run(state, &VisualBoard(), headPrefab.get(), object()->layer(),
                                          usageEffect.get()));
    // Run never yields, so this drives it to its end and the heads are spawned before the handler
    // returns.
    launch.StepUntilTerminated();
  });
}

Step FlyingRocketHeadEffect::AnimationLogic(EffectParameters parameters) {
  auto* head = FindParameter<RocketHead*>(parameters);
  auto* rocket = FindParameter<const Rocket*>(parameters);
  auto* haptics = FindParameter<IHapticFeedback*>(parameters);
  if (!head || !rocket) co_return;
  headVisuals->setActive(true);
  if (trail) trail->play();
  Coord dir = (*head)->Dir;
  // x is tested before y, so (1, 1) would play the right-hand animation. A zero direction gives an
  // empty name and leaves the skeleton alone. The literal makes the result a temporary, which the
  // reference keeps alive.
  const std::string& name = dir.x >= 1   ? rightAnimationName
                            : dir.x < 0  ? leftAnimationName
                            : dir.y >= 1 ? topAnimationName
                            : dir.y < 0  ? bottomAnimationName
                                         : "";
  if (!name.empty() && skeletonAnimation) skeletonAnimation->set(0, name, true);
  std::vector<Step> both;
  both.push_back(Move(*head, (*rocket)->movementCurve));
  both.push_back(Pulse(*head, haptics ? *haptics : nullptr));
  co_yield FiberHelper::RunParallel(std::move(both));
  if (trail) {  // what trails behind fades out where it is
    trail->stop();
    while (trail && trail->alive()) co_yield nullptr;
  }
}

Step FlyingRocketHeadEffect::Move(RocketHead* head, Curve movementCurve) {
  Vec2 dir = head->Dir.ToVector2();
  // Degrees around z: direction (-1, 0) gives 0, (0, -1) gives 90, (1, 0) gives 180 and (0, 1)
  // gives 270, so unrotated art has to point towards negative x.
  transformToRotate->setEuler({0, 0, (std::atan2(dir.x, -dir.y) + engine::pi / 2) * 180 / engine::pi});
  Vec3 start = place()->position();
  for (float left = lifeTime; left > 0;) {
    // Measured from start each time, so frame errors don't pile up. The 0.5 shifts the path half a
    // unit back: a curve value of 2 puts the head 1.5 units away.
    Vec3 target = start + Vec3{dir * (movementCurve.evaluate(lifeTime - left) - 0.5f)},
         at = place()->position();
    // A target equal to the current spot means the curve has stopped advancing; the head is hidden
    // while the loop lasts out lifeTime.
    if (engine::aboutEqual(target.x, at.x) && engine::aboutEqual(target.y, at.y))
      headVisuals->setActive(false);
    else
      place()->setPosition(target);
    left -= engine::environment().delta;
    if (head->IsStopped) break;
    co_yield nullptr;
  }
  headVisuals->setActive(false);
}

Step FlyingRocketHeadEffect::Pulse(RocketHead* head, IHapticFeedback* haptics) {
  float timer = 0;
  std::int32_t pulses = 0;
  for (float left = lifeTime; left > 0;) {
    left -= engine::environment().delta, timer += engine::environment().delta;
    // The timer restarts from zero and drops the remainder, so an interval of 0.2 gives gaps of
    // 0.2 seconds plus up to a frame.
    if (timer > feedbackInteral && pulses < maxFeedbackIterations) {
      timer = 0, ++pulses;
      if (haptics) haptics->StartHapticFeedback(hapticFeedbackType);
    }
    if (head->IsStopped) co_return;
    co_yield nullptr;
  }
}

// --- seekers --------------------------------------------------------------------------------------------

Step VisualSeekerUtility::Run(ActivatedSeekerState* state, Ref<Object> visualSeeker) {
  // Without a movement component the coroutine ends at once; VisualSeeker::Logic takes that as the
  // end of the flight and goes on to the impact.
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
  // Scale stands in for height: at 1.3 the pivot sits at 1.3 times direction and alpha is read at
  // 0.3.
  shadowPivotToMove->setPosition({direction * scaleValue, 0.01f});
  shadowToRotate->setRotation(rotation);
  sprite->color = orgColor_.withAlpha(alphaOverScale.evaluate(scaleValue - 1));
}

void VisualPropellerMovement::Initialize(const ActivatedSeekerState&) {
  z_ = place()->position().z;
  baseScale_ = pivotForScaleAndRotation->scale();
  scaleModifier_ = 1;
  if (shadow) shadow->UpdateShadow(1, pivotForScaleAndRotation->rotation());
}
void VisualPropellerMovement::UpdateFromState(const ActivatedSeekerState& state) {
  place()->setPosition({state.position, z_ - 5});
  float t = state.normalizedPhaseProgress;
  if (state.phase == SeekerPhase::Hovering) {
    scaleModifier_ = hoverScaleCurve.evaluate(t);
    pivotForScaleAndRotation->setScale(baseScale_ * scaleModifier_);
  } else {
    // scaleModifier_ isn't touched outside hovering, so during the attack the shadow keeps the
    // size of the last hover frame while the body stretches per axis.
    pivotForScaleAndRotation->setScale({attackXScaleCurve.evaluate(t) * baseScale_.x,
                                        attackYScaleCurve.evaluate(t) * baseScale_.y, baseScale_.z});
  }
  if (shadow) shadow->UpdateShadow(scaleModifier_, pivotForScaleAndRotation->rotation());
}

Step VisualSeekerTrail::AnimationLogic(EffectParameters) {
  if (particleSystem) particleSystem->play();
  // Holds on for a full second before asking alive(), so a system that isn't alive yet in its
  // first moments doesn't end the effect.
  co_yield Fiber::Wait(1);
  while (particleSystem && particleSystem->alive()) co_yield nullptr;
}

void VisualSeeker::OnInitialized() {
  PowerPieceBody::OnInitialized();
  hasPlayedImpactEffect_ = false;
  fiber_.Start(Logic());
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    PieceBusyness& busy = Piece().Busyness;
    if (busy.Get<MergeSpawnBusyState>() || busy.Get<SpawnDropAnimationBusyState>() ||
        busy.Get<ControlledByMagicBusyState>())
      VisualBoard().SoundPlayer().Play(spawnSound.get());
  });
}

void VisualSeeker::PlayImpactEffect() {
  hasPlayedImpactEffect_ = true;
  VisualBoard().SoundPlayer().Play(impactSound.get());
  VisualBoard().Pool().SpawnEffectInstance(impactEffectPrefab.get(),
                                           place()->position() + VisualBoard().PieceOffset() - Vec3{0, 0, 1},
                                           object()->layer());
  object()->setActive(false);
}

// Runs from initialisation to impact: it waits for the activated state, flies, then calls Exit.
// The impact thus plays once, whether the flight ends by itself or the piece leaves early.
Step VisualSeeker::Logic() {
  if (light) light->setActive(false);
  co_yield nullptr;
  ActivatedSeekerState* state = nullptr;
  while (!(state = Piece().Busyness.Get<ActivatedSeekerState>())) co_yield nullptr;
  DunmereGameBoard::VisualBoard& board = VisualBoard();
  Vec3 offset = board.PieceOffset();
  int layer = object()->layer();
  for (const auto& effect : liftoffEffectPrefabs)
    board.Pool().SpawnEffectInstance(effect.get(), place()->position() + offset, layer);
  if (light) light->setActive(true);
  if (skeletal) skeletal->set(0, flyingAnimation, true);
  Ref<BoardEffect> trail = board.Pool().SpawnEffectInstance(
      trailEffectPrefab.get(), place()->position() + offset - Vec3{0, 0, 1}, layer);
  if (forwardPivot) forwardPivot->setPosition(forwardPivot->position() + Vec3{0, 0, offset.z - 0.1f});
  board.SoundPlayer().Play(startSound.get());
  board.HapticFeedback().StartHapticFeedback(liftOffFeedback);
  Fiber flight;
  flight.Start(VisualSeekerUtility::Run(state, object()));
  // The flight steps first and the trail moves afterwards, so the trail sits on this frame's
  // position, not the last one.
  while (flight.Step()) {
    if (trail) trail->place()->setWorldPosition(place()->worldPosition());
    co_yield nullptr;
  }
  board.HapticFeedback().StartHapticFeedback(impactFeedback);
  Exit();
}

// --- bombs ----------------------------------------------------------------------------------------------

void VisualBomb::OnInitialized() {
  PowerPieceBody::OnInitialized();
  Piece().DeathSequenceStarted.add(Ref<Component>(this), [this] {
    Vec3 at = place()->position();
    // A bomb with a SeekerPayload explodes at the payload's target, not where its body stands;
    // only the depth is kept.
    if (auto* payload = Piece().States.GetState<SeekerPayload>()) at = {payload->Target.ToVector2(), at.z};
    for (const auto& effect : endEffects)
      VisualBoard().Pool().SpawnEffectInstance(effect.get(), at - Vec3{0, 0, 2}, object()->layer());
    VisualBoard().HapticFeedback().StartHapticFeedback(hapticFeedbackType);
  });
}
// The wait lasts for the board's buildupTime whatever the clip's length, so another clip doesn't
// shift when the caller goes on.
Step VisualBomb::RunComboAnimation() {
  skeletal->place()->setPosition(skeletal->place()->position() - Vec3{0, 0, 4});
  skeletal->set(0, comboAnimationName, false);
  co_yield Fiber::Wait(SettingsOf<BombComboSettings>(*VisualBoard().Board()).buildupTime);
}

void VisualBombShake::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  Ref<VisualBoardShake> shake = visualBoard.object()->get<VisualBoardShake>();
  gameBoard.Attacking()->PieceHit.add(Ref<Component>(this), [this, shake](const HitInfo& hit) {
    if (shake && hit.piece->GetComponent<Bomb>() && !hit.piece->States.HasState<RemovedByComboState>())
      shake->Shake(shakeAmount, shakeDuration);
  });
}

// --- rays -----------------------------------------------------------------------------------------------

void VisualMagicRaySystem::OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) {
  visualBoard_ = &visualBoard;
  rays_.clear();
  rayRenderer->setMesh(std::make_shared<engine::Mesh>());
}
void VisualMagicRaySystem::StartRay(VisualPiece* magic, VisualPiece* target, float delay) {
  if (target) rays_.push_back({magic, target, delay});
}

void VisualMagicRaySystem::frame() {
  if (rays_.empty()) return;
  float delta = engine::environment().delta;
  for (Ray& ray : rays_) {
    // The frame that uses up the delay doesn't count towards the ray's timer. A delay of zero or
    // less starts the ray right away.
    if (ray.delay > 0) {
      ray.delay -= delta;
      continue;
    }
    ray.timer += delta;
    ray.progress = engine::clamp01(ray.timer / animationDuration);
    if (ray.progress >= 1) visualBoard_->HapticFeedback().StartHapticFeedback(hapticFeedbackWhenReached);
  }
  // Erase before Build: when the last ray goes, Build still runs with an empty list and wipes the
  // mesh. From then on the early return above leaves it empty.
  std::erase_if(rays_, [](const Ray& ray) { return ray.progress >= 1; });
  Build();
}

void VisualMagicRaySystem::Build() {
  MeshHelper mesh(*rayRenderer->mesh());
  rayRenderer->mesh()->clear();
  for (Ray& ray : rays_) {
    if (ray.delay > 0 || !ray.magic || !ray.target) continue;
    Vec2 from = ray.magic->place()->position().xy(), to = ray.target->place()->position().xy();
    // head runs from the magic piece towards the target, and tail is pulled back from head: a
    // length of 0 collapses the ray, 1 reaches back to the magic piece. With both at 0.5 the ray
    // covers the way from a quarter to a half.
    Vec2 head = from + (to - from) * engine::clamp01(distanceAnimation.evaluate(ray.progress));
    Vec2 tail = head + (from - head) * engine::clamp01(lengthAnimation.evaluate(ray.progress));
    // The step is a fraction of the ray. Length 3 with quadDist 0.5 gives 6 quads, step 1/6;
    // length 1 would give 2, is raised to 5, step 0.2; length 20 gives 1/40, raised to 0.03, which
    // limits the quads per ray. The 0.01 keeps a zero quadDist from dividing by zero.
    float length = engine::distance(head, tail),
          step = std::max(1 / std::max(std::ceil(length / std::max(quadDist, 0.01f)), 5.0f), 0.03f);
    Vec2 along = engine::normalized(head - tail), side{along.y, -along.x};
    engine::Color color = tint.withAlpha(tint.a * alphaCurve.evaluate(ray.progress));
    for (float t = 0; t < 1; t += step) {
      float next = std::min(t + step, 1.0f);
      Vec2 a = tail + (head - tail) * t, b = tail + (head - tail) * next;
      Vec2 wa = side * (maxWidth * rayWidthOverLength.evaluate(t)),
           wb = side * (maxWidth * rayWidthOverLength.evaluate(next));
      mesh.AddQuad(a + wa, b + wb, a - wa, b - wb, {{0, t}, {0, next}, {1, t}, {1, next}}, &color);
    }
  }
  mesh.Apply();
}

// --- shakes and sparks ----------------------------------------------------------------------------------

Step MagicShake::Run(float delay, float duration, Piece* target, Curve shake) {
  co_yield Fiber::Wait(delay);
  // While the target falls, the time is spent without shaking, so the shake still ends when
  // planned.
  for (; duration > 0 && target->Busyness.Get<GravityBusyState>(); duration -= engine::environment().delta)
    co_yield nullptr;
  for (float t = 0; duration > 0; t += engine::environment().delta, duration -= engine::environment().delta) {
    // The curve repeats: with a length of 0.5, time 1.2 reads it at 0.2. A curve without length is
    // read at 0, as fmod has no result for a zero divisor.
    place()->setEuler({0, 0, shake.evaluate(shake.duration() > 0 ? std::fmod(t, shake.duration()) : 0)});
    co_yield nullptr;
  }
  place()->setEuler({0, 0, 0});
}

void BoardMagicBallSpinEffect::Stop() {
  for (auto* p : object()->getAllBelow<engine::ParticleSystem>()) p->stop();
}
Step BoardMagicBallSpinEffect::AnimationLogic(EffectParameters) {
  // Forgets the skeleton of an earlier use. StartFollowingBone must come after this line has run,
  // or the sparks stay where they were spawned.
  skeletal_ = nullptr;
  auto* particles = object()->getBelow<engine::ParticleSystem>();
  if (!particles) co_return;
  particles->play();
  for (Ref<engine::ParticleSystem> p = particles; p && p->alive();) {
    engine::Skeleton::Bone* bone =
        skeletal_ && skeletal_->skeleton() ? skeletal_->skeleton()->bone(bone_) : nullptr;
    if (bone && board_) {
      Vec2 at = board_->WorldPosToBoardPos(skeletal_->place()->pointToWorld(bone->worldPosition).xy());
      place()->setPosition({at, place()->position().z});
    }
    co_yield nullptr;
  }
}

// --- the magic piece ------------------------------------------------------------------------------------

void VisualMagic::OnInitialized() {
  PowerPieceBody::OnInitialized();
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    auto* state = Piece().Busyness.Get<ActivatedMagicState>();
    if (!state) return;
    fiber_.Start(Visualize(state));
    // The first step is taken here, so charge effect and animation begin within the event instead
    // of at the next UpdateVisuals.
    fiber_.Step();
  });
}

Step VisualMagic::SpawnLater(float delay, const BoardEffect* effect, Vec3 at,
                             std::optional<HapticFeedbackType> feedback) {
  co_yield Fiber::Wait(delay);
  if (feedback) VisualBoard().HapticFeedback().StartHapticFeedback(*feedback);
  VisualBoard().Pool().SpawnEffectInstance(effect, at, object()->layer());
}

void VisualMagic::Spin(const BoardMagicBallSpinEffect* effect, Vec3 at, const std::string& bone) {
  auto* spinning = static_cast<BoardMagicBallSpinEffect*>(
      VisualBoard().Pool().SpawnEffectInstance(effect, at, object()->layer()));
  if (!spinning) return;
  spinning_.push_back(spinning);
  spinning->StartFollowingBone(skeletal, bone, &VisualBoard());
}
void VisualMagic::StopSpinning() {
  for (auto& effect : std::exchange(spinning_, {}))
    if (effect) effect->Stop();
}

Step VisualMagic::Visualize(ActivatedMagicState* state) {
  DunmereGameBoard::VisualBoard& board = VisualBoard();
  int layer = object()->layer();
  // shifted places the charge and blast effects and, through place(), the spinning sparks. The
  // first pass of the loop moves the piece on to start before anything yields.
  Vec3 start{state->origin.ToVector2(), -1}, shifted = place()->position() - Vec3{0, 0, 5};
  place()->setPosition(shifted);
  board.Pool().SpawnEffectInstance(chargeEffect.get(),
                                   shifted + Vec3{0, 0, activateDepth + chargeEffectDepth}, layer);
  board.HapticFeedback().StartHapticFeedback(initialFeedback);
  board.SoundPlayer().Play(comboSound.get());
  Place* body = skeletal->place();
  body->setPosition(body->position() + Vec3{0, 0, activateDepth - 2});
  float loopDelay = skeletal->set(0, activateAnimationName, false)->duration();
  fiberRunner_.Run(SpawnLater(state->attackTime - blastEffectTime, blastEffect.get(),
                              shifted + Vec3{0, 0, blastEffectDepth + activateDepth}, blastFeedback));
  targetsAlreadyIterated_.clear();
  Spin(spinLoopEffect.get(), place()->position(), boneToFollow);

  // Runs until attackTime, which is only read here, has dropped to zero. The target lists are
  // walked on each pass, so pieces added during the attack are picked up too.
  for (;;) {
    if (state->attackTime <= 0) {
      StopSpinning();
      board.Pool().SpawnEffectInstance(endEffect.get(), place()->position() + Vec3{0, 0, blastEffectDepth},
                                       layer);
      co_return;
    }
    auto walk = [&](const std::vector<DunmereGameBoard::Piece*>& targets, bool spread, bool attachments) {
      // Spread so that the last ray can land before the attack: 2 seconds left, a 0.4 ray and a
      // 0.1 delta over 5 targets give 0.3 between starts, the last at 1.2. With too little time
      // the step turns negative and counts as zero.
      float step = spread && !targets.empty()
                       ? (state->attackTime - rayAnimationDuration - BoardTime::DeltaTime()) /
                             static_cast<float>(targets.size())
                       : 0;
      float delay = 0;
      for (DunmereGameBoard::Piece* target : targets)
        if (targetsAlreadyIterated_.insert(target).second) {
          Trigger(*state, target, delay, attachments);
          delay += std::max(0.0f, step);
        }
    };
    // Order matters: a piece in several lists counts for the first one, and only the second list
    // treats it as an attachment.
    walk(state->targets, true, false);
    walk(state->attachmentTargets, true, true);
    walk(state->gravityTargets.GetAllTargets(), false, false);
    place()->setPosition(start);
    co_yield nullptr;
    float before = loopDelay;
    loopDelay -= engine::environment().delta;
    // True on one frame only: going from 0.01 to -0.006 starts the cycle, and the next frame
    // begins below zero.
    if (before >= 0 && loopDelay < 0) skeletal->set(0, cycleAnimationName, true);
  }
}

void VisualMagic::Trigger(ActivatedMagicState& state, DunmereGameBoard::Piece* target, float delay,
                          bool isAttachment) {
  DunmereGameBoard::VisualPiece* visual = VisualBoard().GetVisualPiece(target);
  if (!visual) return;
  Cell* cell = target->GetCell();
  Vec2 at = cell ? cell->coord.ToVector2() : visual->place()->position().xy();
  auto swap = std::find_if(state.willSwapTargetsWithDelay.begin(), state.willSwapTargetsWithDelay.end(),
                           [target](const auto& s) { return s.piece == target; });
  bool swaps = swap != state.willSwapTargetsWithDelay.end();
  // A swap brings its own time, so the spread delay is ignored. With a swap at 1 and baseRayDelay
  // 0.3, the ray leaves at 0.7 and the swap effect follows at 1.3.
  float rayDelay = swaps ? swap->delay - baseRayDelay : delay;
  if (auto* rays = VisualBoard().MagicRaySystem()) rays->StartRay(VisualPiece, visual, rayDelay);
  fiberRunner_.Run(SpawnLater(rayDelay, rayHitEffect.get(), {at, blastEffectDepth}));
  if (swaps) {
    fiberRunner_.Run(SpawnLater(swap->delay + baseRayDelay, swapPieceEffect.get(), {at, -1}));
    return;
  }
  // If the magic piece swaps targets, plain targets without a swap of their own get only ray and
  // hit effect; attachments still get outline and shake.
  if (!state.willSwapTargetsWithDelay.empty() && !isAttachment) return;
  // The shake ends with the attack: 2 seconds left, baseRayDelay 0.3 and delay 0.5 mean a start at
  // 0.8 and 1.2 seconds of shaking. The outline gets outlineExtraTime on top.
  float after = baseRayDelay + delay;
  if (auto* outline = visual->object()->get<IVisualOutline>())
    outline->BeginToShowFullEffect(after, state.attackTime - after + outlineExtraTime);
  auto* shake = visual->object()->get<MagicShake>();
  (shake ? shake : visual->object()->add<MagicShake>())
      ->BeginShake(after, state.attackTime - after, target, shakeAnimation);
}

// Equal rows mean a sideways swap: (3, 4) with (4, 4) plays the horizontal clip. The sparks follow
// two bones of this one skeleton and last until StopMagicToMagicAnimation.
void VisualMagic::StartMagicToMagicAnimation(const ComboLogicInput& input) {
  skeletal->set(
      0, input.Origin.y == input.SwappedFrom.y ? comboHorizontalAnimationName : comboVerticalAnimationName,
      false);
  Vec3 at = place()->position() + Vec3{0, 0, comboAnimationSpinLoopEffectZOffset};
  Spin(comboSpinLoopEffect.get(), at, boneToFollow);
  Spin(comboSpinLoopEffect.get(), at, comboBoneToFollow);
}

}  // namespace DunmereGameBoard
