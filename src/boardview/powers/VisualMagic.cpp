/*
 * Shows a magic piece from its activation to its strike. When the piece becomes busy with
 * ActivatedMagicState, Visualize starts on fiber_, and UpdateVisuals carries it on frame by frame.
 * It reads the board's state anew each frame, hands each new target to Trigger once, and ends when
 * the attack time is used up. Trigger sends the ray and queues delayed effects on fiberRunner_,
 * then shows either a swap or an outline and a shake. MagicShake runs on a fiber of its own, on
 * the target's object.
 */
#include "boardview/powers/VisualMagic.h"

#include <algorithm>
#include <cmath>

#include "board/kernel/BoardTime.h"
#include "boardview/core/VisualMagicRaySystem.h"
#include "boardview/pieces/IVisualOutline.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/particles/ParticleSystem.h"

namespace DunmereGameBoard {

TYPE(MagicShake)
TYPE(BoardMagicBallSpinEffect)
TYPE(VisualMagic)

Step MagicShake::Run(float delay, float duration, Piece* target, engine::AnimationClip* clip) {
  co_yield Fiber::Wait(delay);
  // While the target falls the shake holds back, but its time runs on, so the end does not shift:
  // of 1 second, 0.3 spent falling leaves 0.7 of shaking.
  for (; duration > 0 && target->Busyness.Get<GravityBusyState>(); duration -= engine::environment().delta)
    co_yield nullptr;
  auto* player = object()->get<engine::ClipPlayer>();
  if (!player) player = object()->add<engine::ClipPlayer>();
  player->add(clip, "_");
  player->play("_");
  // What the blow leaves standing stands still again.
  for (; duration > 0; duration -= engine::environment().delta) co_yield nullptr;
  player->stop();
  // The clip may stop at any point of its swing, so the rotation is set back by hand.
  place()->setEuler({0, 0, 0});
}

void BoardMagicBallSpinEffect::Stop() {
  for (auto* p : object()->getAllBelow<engine::ParticleSystem>()) p->stop();
}

Step BoardMagicBallSpinEffect::AnimationLogic(EffectParameters) {
  // Keeps an instance that is used again from following the bone of its last run; Spin names the
  // new skeleton after the spawn.
  skeletal_ = nullptr;
  auto* particles = object()->getBelow<engine::ParticleSystem>();
  if (!particles) co_return;
  particles->play();
  // Runs until the particles have died out, which is how Stop brings the effect to its end.
  for (Ref<engine::ParticleSystem> p = particles; p && p->alive();) {
    engine::Skeleton::Bone* bone =
        skeletal_ && skeletal_->skeleton() ? skeletal_->skeleton()->bone(bone_) : nullptr;
    // With no skeleton, bone or board the sparks stay where they are.
    if (bone && board_) {
      // The bone's position goes from the skeleton's space to the world and then to the board;
      // only x and y follow it, while the depth stays.
      Vec2 at = board_->WorldPosToBoardPos(skeletal_->place()->pointToWorld(bone->worldPosition).xy());
      place()->setPosition({at + board_->PieceOffset().xy(), place()->position().z});
    }
    co_yield nullptr;
  }
}

void VisualMagic::OnInitialized() {
  PowerPieceBody::OnInitialized();
  Piece().Busyness.BusyStateChanged.add(Ref<Component>(this), [this] {
    auto* state = Piece().Busyness.Get<ActivatedMagicState>();
    if (!state) return;
    fiber_.Start(Visualize(state));
    // The first step is taken here, so that the activation shows without waiting for the next
    // UpdateVisuals.
    fiber_.Step();
  });
}

Step VisualMagic::SpawnLater(float delay, const BoardEffect* effect, Vec3 at,
                             std::optional<HapticFeedbackType> feedback) {
  // The place is held relative to the board's travel, so an effect that comes after a delay still
  // appears over its cell if the board has moved meanwhile.
  const Vec3 start = at - VisualBoard().TravelledWay();
  co_yield Fiber::Wait(delay);
  if (feedback) VisualBoard().HapticFeedback().StartHapticFeedback(*feedback);
  VisualBoard().Pool().SpawnEffectInstance(effect, start + VisualBoard().TravelledWay(), object()->layer());
}

void VisualMagic::Spin(const BoardMagicBallSpinEffect* effect, Vec3 at, const std::string& bone) {
  auto* spinning = static_cast<BoardMagicBallSpinEffect*>(
      VisualBoard().Pool().SpawnEffectInstance(effect, at, object()->layer()));
  // The pool may give nothing back; then there is nothing to follow or to stop later.
  if (!spinning) return;
  spinning_.push_back(spinning);
  spinning->StartFollowingBone(skeletal, bone, &VisualBoard());
}

void VisualMagic::StopSpinning() {
  // The list is emptied before the loop, and effects that are already gone are skipped.
  for (auto& effect : std::exchange(spinning_, {}))
    if (effect) effect->Stop();
}

Step VisualMagic::Visualize(ActivatedMagicState* state) {
  DunmereGameBoard::VisualBoard& board = VisualBoard();
  int layer = object()->layer();
  Vec3 shifted = place()->position() - Vec3{0, 0, 5};
  place()->setPosition(shifted);
  board.Pool().SpawnEffectInstance(chargeEffect.get(),
                                   shifted + Vec3{0, 0, activateDepth + chargeEffectDepth}, layer);
  board.HapticFeedback().StartHapticFeedback(initialFeedback);
  board.SoundPlayer().Play(comboSound.get());
  Place* body = skeletal->place();
  body->setPosition(body->position() + Vec3{0, 0, activateDepth - 2});
  float loopDelay = skeletal->set(0, activateAnimationName, false)->duration();
  // The blast comes blastEffectTime before the strike: with an attack time of 2 and 0.1 for the
  // blast, it waits 1.9 seconds.
  fiberRunner_.Run(SpawnLater(state->attackTime - blastEffectTime, blastEffect.get(),
                              shifted + Vec3{0, 0, blastEffectDepth + activateDepth}, blastFeedback));
  // Has to be empty at the start of a run, or pieces struck in an earlier one would get no ray.
  targetsAlreadyIterated_.clear();
  Spin(spinLoopEffect.get(), place()->position(), boneToFollow);

  for (;;) {
    // The state is read afresh on each pass; this function does not change the attack time, it
    // only waits for it to reach zero.
    if (state->attackTime <= 0) {
      StopSpinning();
      board.Pool().SpawnEffectInstance(endEffect.get(), place()->position() + Vec3{0, 0, blastEffectDepth},
                                       layer);
      co_return;
    }
    auto walk = [&](const std::vector<DunmereGameBoard::Piece*>& targets, bool spread, bool attachments) {
      // Spreads the rays over the time left, less the time that a ray needs: 2 seconds, 0.5 for
      // the ray and 5 targets give steps of just under 0.3. Targets that join in a later frame
      // start again from a delay of 0.
      float step = spread && !targets.empty()
                       ? (state->attackTime - rayAnimationDuration - BoardTime::DeltaTime()) /
                             static_cast<float>(targets.size())
                       : 0;
      float delay = 0;
      for (DunmereGameBoard::Piece* target : targets)
        if (targetsAlreadyIterated_.insert(target).second) {
          Trigger(*state, target, delay, attachments);
          // The step turns negative when less time is left than a ray needs; then the remaining
          // rays start together.
          delay += std::max(0.0f, step);
        }
    };
    walk(state->targets, true, false);
    walk(state->attachmentTargets, true, true);
    // These go without a delay between them. A piece that stands in several lists is handled by
    // the first one that has it.
    walk(state->gravityTargets.GetAllTargets(), false, false);
    // Set from the origin cell on every frame, so that the piece goes along with the board's
    // offset.
    place()->setPosition(board.PieceOffset() + Vec3{state->origin.ToVector2(), -1});
    co_yield nullptr;
    float before = loopDelay;
    loopDelay -= engine::environment().delta;
    // True in just one frame, when the activation animation runs out, so the cycle is not started
    // over and over.
    if (before >= 0 && loopDelay < 0) skeletal->set(0, cycleAnimationName, true);
  }
}

void VisualMagic::Trigger(ActivatedMagicState& state, DunmereGameBoard::Piece* target, float delay,
                          bool isAttachment) {
  DunmereGameBoard::VisualPiece* visual = VisualBoard().GetVisualPiece(target);
  if (!visual) return;
  Cell* cell = target->GetCell();
  // A target without a cell is struck where its visual stands.
  Vec2 at =
      cell ? cell->coord.ToVector2() + VisualBoard().PieceOffset().xy() : visual->place()->position().xy();
  auto swap = std::find_if(state.willSwapTargetsWithDelay.begin(), state.willSwapTargetsWithDelay.end(),
                           [target](const auto& s) { return s.piece == target; });
  bool swaps = swap != state.willSwapTargetsWithDelay.end();
  // A swap sets the time of its own ray: with a swap delay of 1 and a base delay of 0.3, the ray
  // starts at 0.7 and the swap effect comes at 1.3.
  float rayDelay = swaps ? swap->delay - baseRayDelay : delay;
  if (auto* rays = VisualBoard().MagicRaySystem()) rays->StartRay(VisualPiece, visual, rayDelay);
  fiberRunner_.Run(SpawnLater(rayDelay, rayHitEffect.get(), {at, blastEffectDepth}));
  if (swaps) {
    fiberRunner_.Run(SpawnLater(swap->delay + baseRayDelay, swapPieceEffect.get(), {at, -1}));
    return;
  }
  // When the state holds swaps, a target outside them gets only the ray and its hit effect, unless
  // it is an attachment.
  if (!state.willSwapTargetsWithDelay.empty() && !isAttachment) return;
  // Outline and shake begin baseRayDelay after the ray and last up to the strike: 0.5 into an
  // attack of 2 seconds leaves 1.5.
  float after = baseRayDelay + delay;
  if (auto* outline = visual->object()->get<IVisualOutline>())
    outline->BeginToShowFullEffect(after, state.attackTime - after + outlineExtraTime);
  auto* shake = visual->object()->get<MagicShake>();
  (shake ? shake : visual->object()->add<MagicShake>())
      ->BeginShake(after, state.attackTime - after, target, shakeAnimation.get());
}

void VisualMagic::StartMagicToMagicAnimation(const ComboLogicInput& input) {
  // An equal y means that the two pieces were swapped along a row.
  skeletal->set(
      0, input.Origin.y == input.SwappedFrom.y ? comboHorizontalAnimationName : comboVerticalAnimationName,
      false);
  Vec3 at = place()->position() + Vec3{0, 0, comboAnimationSpinLoopEffectZOffset};
  // The same effect runs twice, each on its own bone; StopMagicToMagicAnimation ends both.
  Spin(comboSpinLoopEffect.get(), at, boneToFollow);
  Spin(comboSpinLoopEffect.get(), at, comboBoneToFollow);
}

}  // namespace DunmereGameBoard
