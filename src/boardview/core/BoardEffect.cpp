/*
 * Runs an effect's animation as a fiber and gives the effect back to its pool when the fiber ends,
 * also when it is stopped early.
 */
#include "boardview/core/BoardEffect.h"

namespace DunmereGameBoard {

void BoardEffect::StartEffect(IVisualBoardPool* pool, bool despawnOnExit, EffectParameters parameters) {
  pool_ = pool;
  Fiber::TerminateIfAble(logic_);
  logic_ = Fiber::Create(AnimateAndDespawn(despawnOnExit, std::move(parameters)));
}

Step BoardEffect::AnimateAndDespawn(bool despawnOnExit, EffectParameters parameters) {
  Ref<BoardEffect> self = this;
  // Set up before Started, so that an early stop still returns the effect to the pool it ran in.
  co_yield Fiber::OnExit{[self, despawnOnExit, pool = pool_] {
    if (!self) return;
    despawnOnExit ? pool->Destroy(&*self) : pool->Remove(&*self);
  }};
  Started(parameters);
  co_yield AnimationLogic(std::move(parameters));
  if (self) Ended();
}

Step BoardEffect::WaitUntilFinished() {
  // The copy keeps waiting on this run even if another starts.
  for (auto logic = logic_; logic && !logic->IsTerminated();) co_yield nullptr;
}
void BoardEffect::Terminate() {
  Fiber::TerminateIfAble(logic_);
}
void BoardEffect::destroyed() {
  Fiber::TerminateIfAble(std::exchange(logic_, nullptr));
}

}  // namespace DunmereGameBoard
