/*
 * Carries a level's set-up and clean-up into the moment when the screen is covered. TransitionIn()
 * and TransitionOut() store the code, and the full-screen stack runs it through ScreenAcquired()
 * and ScreenLost(); TransitionInAndOut() leaves the stack alone and covers the screen itself.
 */
#include "play/mainlevels/MainFlowTransitionController.h"

#include "engine/core/Errors.h"
#include "foundation/fibers/FiberHelper.h"

namespace Dunmere::MainLevels {

Step MainFlowTransitionController::TransitionIn(Step transitionInCode) {
  if (IsOnTop()) throw engine::Error("MainFlowTransitionController already on top");
  transitionInCode_ = std::move(transitionInCode);
  co_yield fullScreenStack_.PushWithTransition(shared_from_this());
  ThrowFailure();
}

Step MainFlowTransitionController::TransitionOut(Step transitionOutCode) {
  if (!IsOnTop()) co_return;
  transitionOutCode_ = std::move(transitionOutCode);
  co_yield fullScreenStack_.PopWithTransition(shared_from_this());
  ThrowFailure();
}

Step MainFlowTransitionController::TransitionInAndOut(Step transitionCode) {
  co_yield transition_.TransitionOut();
  co_yield RunCovered(std::move(transitionCode));
  co_yield transition_.TransitionIn();
  ThrowFailure();
}

Step MainFlowTransitionController::RunCovered(Step code) {
  // An exception is kept in failure_, so the transition can still finish and uncover the screen.
  // An empty Step is skipped.
  if (code) co_yield FiberHelper::RunAndCatch(std::move(code), failure_);
}

void MainFlowTransitionController::ThrowFailure() {
  // Cleared as it is taken, or the next transition would throw the same failure again.
  if (auto failure = std::exchange(failure_.value(), nullptr)) std::rethrow_exception(failure);
}

}  // namespace Dunmere::MainLevels
