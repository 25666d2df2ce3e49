/*
 * Spawns an effect over the board when a squeeze attack starts, and lets that effect drive the
 * size of the board. The ability passes the parent of the board root as a parameter, and the
 * effect's fiber scales it until the delay has run out.
 */
#include "boardview/battles/SqueezeVisuals.h"

#include "engine/core/Environment.h"

namespace DunmereGameBoard {

TYPE(VisualSqueezeGameBoardAbility)
TYPE(SquidArmSqueezeGameBoardEffect)

void VisualSqueezeGameBoardAbility::OnInitialized() {
  if (auto* state = Piece().States.GetState<SqueezeGameBoardAbilityState>())
    attackStarted_ = state->AttackStarted.add(Ref<Component>(this), [this] { OnAttackStarted(); });
}

void VisualSqueezeGameBoardAbility::OnAttackStarted() {
  DunmereGameBoard::VisualBoard& board = VisualBoard();
  Place* root = board.BoardRoot();
  BoardEffect* effect = board.Pool().SpawnEffectInstance(
      visualSqueezeGameBoardEffect.get(), {}, board.object()->layer(), {Ref<Place>(root->parent())});
  if (!effect) return;
  // Comes before the position and scale below, which then hold under the new parent.
  effect->place()->setParent(board.place(), Place::Keep::World);
  effect->place()->setWorldPosition(root->pointToWorld(Vec3{board.GetBoardRectWithModifiers().center()}));
  effect->place()->setScale(root->scale());  // its arms reach round the board, whatever its size
}

Step SquidArmSqueezeGameBoardEffect::AnimationLogic(EffectParameters parameters) {
  const Ref<Place> target = *FindParameter<Ref<Place>>(parameters);
  // Registered before the first scaling, so that the board gets its normal size back when the
  // fiber ends.
  co_yield Fiber::OnExit{[target] {
    if (target) target->setScale(1);
  }};
  animation->play();
  // Applies the pose at once, so the loop's first pass already reads a scale from the clip.
  animation->sample();
  for (float remaining = delay; remaining > 0 && target; co_yield nullptr) {
    remaining -= engine::environment().delta;
    target->setScale(boardRootRef->scale());
  }
}

}  // namespace DunmereGameBoard
