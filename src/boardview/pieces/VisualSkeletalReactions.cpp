/*
 * Turns landing, falling, spawning, revealing and hits into animations of one figure. They share
 * fiber_, which frame() steps while the piece is not busy. Most go through StartFiber(), which
 * refuses them while an unbreakable one runs; a hit ends that one first and starts its own
 * directly.
 */
#include "boardview/pieces/VisualSkeletalReactions.h"

#include "board/rules/MatchingSystem.h"
#include "boardview/core/VisualPiece.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualSkeletalReactions)

void VisualSkeletalReactions::OnInitialized() {
  const Ref<Component> self = this;
  VisualPiece->Landed.add(self, [this] { StartFiber(PlayLandAnimation(), false); });
  VisualPiece->StartedFalling.add(self, [this] {
    StartFiber(
        PlayAnimationWithLoopSegment(GetGravityAnimationName(), gravityLoopStartTime_, gravityLoopEndTime_),
        false);
  });
  Piece().Busyness.BusyStateChanged.add(self, [this] {
    if (Piece().Busyness.Get<MergeSpawnBusyState>() || Piece().Busyness.Get<SpawnDropAnimationBusyState>())
      StartFiber(PlaySpawnAnimation(), true);
  });
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { PieceOnWasHit(); });
  InitializeGravityAnimation();
  fiber_.Start(PlayAnimation(idleAnimationName, true, 0));
  fiber_.Step();  // now: what else shows its state comes after it
}

// While it falls, the part between the first two event keys is repeated.
void VisualSkeletalReactions::InitializeGravityAnimation() {
  const std::string name = GetGravityAnimationName();
  if (!skeletal || !skeletal->has(name)) return;
  const auto& events = SkeletalAnimationExtensions::GetEvents(*skeletal, name);
  // With fewer than two events the loop times keep their defaults, 0 and 1.
  if (events.size() >= 2) {
    gravityLoopStartTime_ = events[0].time;
    gravityLoopEndTime_ = events[1].time;
  }
}

void VisualSkeletalReactions::frame() {
  if (fiber_.IsTerminated()) return;
  if (Piece().IsBusy())
    EndReaction();
  else
    fiber_.Step();
}

void VisualSkeletalReactions::EndReaction() {
  // Terminating also stops the step that would have cleared the flag, so it is cleared by hand;
  // left set, it would make StartFiber() refuse everything after.
  fiber_.Terminate();
  unbreakableRunning_ = false;
}

void VisualSkeletalReactions::PieceOnWasHit() {
  EndReaction();
  fiber_.Start(PlayAnimation(GetHitAnimationName(), false, 0));
}

void VisualSkeletalReactions::StartFiber(Step animation, bool unbreakable) {
  // The new animation is dropped, not queued.
  if (unbreakableRunning_) return;
  unbreakableRunning_ = unbreakable;
  std::vector<Step> steps;
  steps.push_back(std::move(animation));
  // Clears the flag once the animation is through, also when the figure lacks that animation and
  // it ends at once.
  steps.push_back(FiberHelper::RunDelayed(0, [this] { unbreakableRunning_ = false; }));
  fiber_.Start(FiberHelper::RunSerial(std::move(steps)));
}

Step VisualSkeletalReactions::PlayAnimation(std::string name, bool looping, float startTime) {
  if (!skeletal || !skeletal->has(name)) co_return;
  auto entry = SkeletalAnimationExtensions::PlayAnimation(*skeletal, 0, name, looping);
  entry->setTime(startTime);
  skeletal->update(0);
  while (!entry->complete()) co_yield nullptr;  // of a loop: the first round
}

Step VisualSkeletalReactions::PlayAnimationWithLoopSegment(std::string name, float loopStart, float loopEnd) {
  if (!skeletal || !skeletal->has(name) || unbreakableRunning_) co_return;
  auto entry = SkeletalAnimationExtensions::PlayAnimation(*skeletal, 0, name, false);
  while (!entry->complete()) {
    // With a segment from 0.4 to 0.9, a time of 0.92 jumps back to 0.4. As long as loopEnd lies
    // before the end, the entry does not complete and the fall repeats until something else ends
    // it.
    if (entry->time() > loopEnd) entry->setTime(loopStart);
    co_yield nullptr;
  }
}

Step VisualSkeletalReactions::PlayLandAnimation() {
  // The same animation as for the fall, but from its start and without the loop segment, so it
  // runs on to its end.
  co_yield PlayAnimation(GetGravityAnimationName(), false, 0);
  co_yield PlayAnimation(idleAnimationName, true, 0);
}

Step VisualSkeletalReactions::PlaySpawnAnimation() {
  co_yield PlayAnimation(spawnAnimationName, false, 0);
  // Cleared before the idle animation, whose first round would otherwise still count as
  // unbreakable and hold off landing and falling.
  unbreakableRunning_ = false;
  co_yield PlayAnimation(idleAnimationName, true, 0);
}

}  // namespace DunmereGameBoard
