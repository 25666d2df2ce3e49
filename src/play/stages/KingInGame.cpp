/*
 * Chooses the king's animations from the moves left, the goals, combos and removed pieces. One
 * fiber carries idles, reactions and the final celebration, so starting one replaces another. A
 * reaction stops listening to moves while it plays, then has HandleMoves pick up the idles again.
 * Being busy or celebrating blocks new reactions, and a second component waits for the last goals
 * to land before it plays his exit.
 */
#include "play/stages/KingInGame.h"

#include <algorithm>

#include "board/powers/PowerComboSystem.h"

namespace DunmereGameBoard {

TYPE(KingInGameLogic)
TYPE(KingFadeOutLogic)

namespace {

// Calls `changed` with each goal that does, whether all are reached then, and whether another stage follows.
template <class F>
void followGoals(Component* owner, play::ILevelStage& stage, F changed) {
  auto& tracker = *stage.GameBoard().GetSystem<IGoalsTracker>();
  const play::LevelStageInformation& info = stage.StageInformation();
  // Of 3 stages, index 1 still has one to follow (3 > 2), index 2 has none (3 > 3 fails).
  const bool more = info.TotalStageCountInLevel > info.CurrentStageIndex + 1;
  for (IGoalData* goal : tracker.CollectGoals())
    goal->GoalStateChanged.add(Ref<Component>(owner), [&tracker, goal, more, changed] {
      changed(*goal, tracker.CompletedAllGoals(), more);
    });
}

}  // namespace

KingWeightedAnimation KingAnimationPool::GetRandomAnimation(QuellarModules::Random::IRandom& random,
                                                            const KingWeightedAnimation& ignore) const {
  // A lone animation is returned even if it is the one to ignore, since leaving it out would empty
  // the draw.
  if (Animations.size() == 1) return Animations[0];
  SeededLottery<KingWeightedAnimation> lottery(random);
  // The whole entry is compared, so the same clip with another weight still takes part.
  for (const KingWeightedAnimation& animation : Animations)
    if (!(animation == ignore)) lottery.Add(animation.weight, animation);
  return lottery.PickRandomItem();
}

void KingBusyness::SetBusy(KingBusyReason reason) {
  // There is no queue: a borrower must wait until the present one has cleared its reason.
  if (IsBusy()) throw engine::Error("King is already busy.");
  reason_ = std::move(reason);
}
void KingBusyness::ClearBusy(const KingBusyReason& reason) {
  // Only the reason that was set can release him, which keeps one borrower from ending another's
  // turn.
  if (reason != reason_) throw engine::Error("Busy reason provided doesn't match current one.");
  reason_ = nullptr;
}

// --- what he hears ----------------------------------------------------------------------------------------

void KingInGameLogic::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  goalsSystem_ = attempt.VisualBoard().object()->get<VisualCollectGoalsSystem>();
  attempt.StageChanged.add(Ref<Component>(this), [this](play::ILevelStage& stage) { HandleStage(stage); });
  attempt.ContinueUsed.add(Ref<Component>(this), [this] { StartAnimation(continueUsed); });
  if (attempt.LevelStage()) HandleStage(*attempt.LevelStage());
}

void KingInGameLogic::HandleStage(play::ILevelStage& stage) {
  GameBoard& board = stage.GameBoard();
  // The tracker is taken from the first stage and kept. The first call to HandleMoves also sets
  // him going: 20 moves start the five-move reaction, 22 go straight to idles.
  if (!moves_) {
    moves_ = &board.MovesTracker;
    FollowMoves();
    HandleMoves(moves_->CurrentMoves());
  }
  followGoals(this, stage, [this](const IGoalData& goal, bool allReached, bool moreStages) {
    if (allReached && !moreStages) {
      if (disabled_) return;
      // Set before the fiber starts, so that later events can't replace the celebration.
      disabled_ = true;
      fiber_.Start(Celebrate());
    } else if (allReached || goal.IsGoalComplete()) {
      // When one goal completes the whole set, the pool for all goals takes precedence over the
      // one for a single goal.
      StartAnimation(allReached ? allCollectGoalsReached : collectGoalReached);
    }
  });
  board.GetSystem<PowerComboSystem>()->ComboStarted.add(
      Ref<Component>(this), [this](const PowerComboSystem::ComboEventInfo&) { StartAnimation(comboUsed); });
  board.Pieces.PieceRemoved.add(Ref<Component>(this), [this](Piece* piece) {
    auto special =
        std::ranges::find(specificCollectGoals, piece->Definition().id, &KingCollectGoalAnimation::pieceId);
    if (special != specificCollectGoals.end()) StartAnimation(special->animationPool);
  });
}

void KingInGameLogic::FollowMoves() {
  movesChanged_ = moves_->MovesAmountChanged.add(Ref<Component>(this),
                                                 [this](std::int32_t moves) { HandleMoves(moves); });
}

// He counts each fifth move once, however often he is told.
void KingInGameLogic::HandleMoves(std::int32_t moves) {
  // The first report of 15 starts the reaction; a repeat of 15 is no news and only checks whether
  // the idles fit. That is how he returns to idling after a reaction without starting it again.
  const bool news = std::exchange(lastMoves_, moves) != moves;
  if (news && moves > 0 && moves % 5 == 0)
    StartAnimation(everyFiveMoves);
  else if (&IdlePool() != lastPlayedPool_)
    StartIdles();
}

// --- what he does -----------------------------------------------------------------------------------------

void KingInGameLogic::frame() {
  if (!fiber_.IsTerminated()) fiber_.Step();
  // Runs after the step, because the action may start fiber_ anew and must not do so from inside
  // it. It is taken out before the call, so it runs once.
  if (auto action = std::exchange(delayedAction_, nullptr)) action();
}

Step KingInGameLogic::PlayAnimation(std::string clip, float crossFade) {
  if (!animator) co_return;
  engine::TrackEntryRef shown = animator->set(0, clip, false);
  // A clip of length 2 with a share of 0.1 blends in over 0.2 and waits 1.8, so the next one can
  // start while its last 0.2 still plays.
  shown->mixDuration = shown->duration() * crossFade;
  co_yield Fiber::Wait(shown->duration() * (1 - crossFade));
}

const KingAnimationPool& KingInGameLogic::IdlePool() const {
  const std::int32_t moves = moves_->CurrentMoves();
  // With a threshold of 5, 0 moves give the out-of-moves pool, 1 to 5 the low one and 6 or more
  // the normal one.
  return moves < 1                     ? outOfMovesIdleAnimations
         : moves > lowOnMovesThreshold ? idleAnimations
                                       : lowOnMovesIdleAnimations;
}

void KingInGameLogic::StartIdles() {
  if (disabled_ || !moves_) return;
  // Noted so that HandleMoves restarts the idles only when the fitting pool changes.
  lastPlayedPool_ = &IdlePool();
  fiber_.Start(Idle(lastPlayedPool_));
}
Step KingInGameLogic::Idle(const KingAnimationPool* pool) {
  KingWeightedAnimation last;
  while (!Busyness.IsBusy()) {
    // Passing the previous pick avoids playing the same entry twice in a row where the pool has
    // others.
    last = pool->GetRandomAnimation(random_, last);
    if (last.clip.empty()) co_return;
    co_yield PlayAnimation(last.clip, crossFadeNormalizedTime);
    // Gives up a step in each round; without an animator PlayAnimation ends at once and the loop
    // would otherwise never pause.
    co_yield nullptr;
  }
}

void KingInGameLogic::StopIdles() {
  if (disabled_) return;
  fiber_.Terminate();
  // With no pool noted, the next report of moves can start the idles again.
  lastPlayedPool_ = nullptr;
}

void KingInGameLogic::StartAnimation(const KingAnimationPool& pool) {
  // A reaction that comes at such a time is dropped, not saved for later.
  if (Busyness.IsBusy() || disabled_) return;
  fiber_.Start(React(pool.GetRandomAnimation(random_).clip));
}
Step KingInGameLogic::React(std::string clip) {
  // Registered before the subscription is removed, so that leaving this fiber brings it back.
  co_yield Fiber::OnExit{[this] { FollowMoves(); }};
  movesChanged_.remove();
  lastPlayedPool_ = nullptr;
  if (!clip.empty()) co_yield PlayAnimation(clip, crossFadeNormalizedTime);
  // Deferred to frame(), since HandleMoves may start a new fiber while this one is still running.
  delayedAction_ = [this] { HandleMoves(moves_->CurrentMoves()); };
}

Step KingInGameLogic::Celebrate() {
  while (goalsSystem_ && goalsSystem_->AnyGoalsAnimating()) co_yield nullptr;
  const std::string clip = allCollectGoalsReached.GetRandomAnimation(random_).clip;
  if (!animator || clip.empty()) co_return;
  engine::TrackEntryRef shown = animator->set(0, clip, true);
  // A thousandth of the clip makes the blend almost a hard cut.
  shown->mixDuration = shown->duration() * 0.001f;
}

// --- his leave --------------------------------------------------------------------------------------------

void KingFadeOutLogic::VisualAttemptCreated(IVisualLevelAttempt& attempt) {
  goalsSystem_ = attempt.VisualBoard().object()->get<VisualCollectGoalsSystem>();
  auto follow = [this](play::ILevelStage& stage) {
    // Only the final stage takes him away; goals reached in earlier ones are ignored here.
    followGoals(this, stage, [this](const IGoalData&, bool allReached, bool moreStages) {
      if (allReached && !moreStages) fiber_.Start(FadeOut());
    });
  };
  attempt.StageChanged.add(Ref<Component>(this), follow);
  if (attempt.LevelStage()) follow(*attempt.LevelStage());
}
Step KingFadeOutLogic::FadeOut() {
  while (goalsSystem_ && goalsSystem_->AnyGoalsAnimating()) co_yield nullptr;
  // The delay counts from the end of the goal animations, not from the moment the goals were
  // reached.
  co_yield Fiber::Wait(hideDelay);
  // Checked only now, as the animator may have gone during the wait.
  if (animator) animator->set(0, animationName, false);
}

}  // namespace DunmereGameBoard
