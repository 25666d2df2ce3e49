#pragma once

#include <optional>

#include "boardview/goals/VisualCollectGoalsSystem.h"
#include "boardview/stage/IKing.h"
#include "engine/animation/SkeletalAnimation.h"
#include "foundation/random/Lottery.h"
#include "foundation/random/Random.h"
#include "play/stages/VisualLevelAttempt.h"

// The king beside the board: he lives along with the player's fortunes. He draws from the engine's chance,
// never from the board's.
namespace DunmereGameBoard {

struct KingWeightedAnimation {
  void fields(engine::Fields& f) { f("clip", clip), f("weight", weight); }
  friend bool operator==(const KingWeightedAnimation&, const KingWeightedAnimation&) = default;
  std::string clip;  // an animation of his figure
  float weight = 1;
};

struct KingAnimationPool {
  void fields(engine::Fields& f) { f("animations", Animations); }
  // Another one than `ignore`, unless there is only that.
  KingWeightedAnimation GetRandomAnimation(QuellarModules::Random::IRandom& random,
                                           const KingWeightedAnimation& ignore = {}) const;
  std::vector<KingWeightedAnimation> Animations;
};

struct KingCollectGoalAnimation {
  void fields(engine::Fields& f) { f("pieceId", pieceId), f("animationPool", animationPool); }
  std::string pieceId;
  KingAnimationPool animationPool;
};

// A named point of his scene, for others to meet him at.
struct KingAnimationPosition {
  void fields(engine::Fields& f) { f("key", key), f("transform", transform); }
  std::string key;
  Ref<Place> transform;
};

class KingBusyness {
 public:
  const KingBusyReason& BusyReason() const { return reason_; }
  bool IsBusy() const { return reason_ != nullptr; }
  void SetBusy(KingBusyReason reason);
  void ClearBusy(const KingBusyReason& reason);

 private:
  KingBusyReason reason_;
};

// Chooses what he does: idles that fit the moves left, and one-off reactions between them.
class KingInGameLogic final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override {
    f("animator", animator), f("crossFadeNormalizedTime", crossFadeNormalizedTime),
        f("lowOnMovesThreshold", lowOnMovesThreshold);
    f("idleAnimations", idleAnimations), f("lowOnMovesIdleAnimations", lowOnMovesIdleAnimations),
        f("outOfMovesIdleAnimations", outOfMovesIdleAnimations);
    f("everyFiveMoves", everyFiveMoves), f("collectGoalReached", collectGoalReached),
        f("allCollectGoalsReached", allCollectGoalsReached), f("comboUsed", comboUsed),
        f("continueUsed", continueUsed);
    f("specificCollectGoals", specificCollectGoals), f("animationPositions", animationPositions);
  }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  void frame() override;

  // For who borrows him.
  Step PlayAnimation(std::string clip, float crossFade);
  void StartIdles();
  void StopIdles();
  KingBusyness Busyness;

  Ref<engine::SkeletalAnimation> animator;
  float crossFadeNormalizedTime = 0.1f;  // share of the clip that comes
  std::int32_t lowOnMovesThreshold = 5;
  KingAnimationPool idleAnimations, lowOnMovesIdleAnimations, outOfMovesIdleAnimations;
  KingAnimationPool everyFiveMoves, collectGoalReached, allCollectGoalsReached, comboUsed, continueUsed;
  std::vector<KingCollectGoalAnimation> specificCollectGoals;
  std::vector<KingAnimationPosition> animationPositions;

 private:
  void HandleStage(play::ILevelStage& stage);
  void HandleMoves(std::int32_t moves);
  void FollowMoves();
  const KingAnimationPool& IdlePool() const;
  void StartAnimation(const KingAnimationPool& pool);
  Step Idle(const KingAnimationPool* pool);
  Step React(std::string clip);
  Step Celebrate();

  IMovesTracker* moves_ = nullptr;  // of the whole attempt
  Ref<VisualCollectGoalsSystem> goalsSystem_;
  QuellarModules::Random::EngineRandom random_;
  const KingAnimationPool* lastPlayedPool_ = nullptr;
  std::optional<std::int32_t> lastMoves_;
  Fiber fiber_;
  std::function<void()> delayedAction_;  // after the fiber's next step
  bool disabled_ = false;                // he celebrates the end
  engine::ScopedToken movesChanged_;
};

// Takes him away once the level is won.
class KingFadeOutLogic final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override {
    f("animator", animator), f("animationName", animationName), f("hideDelay", hideDelay);
  }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  Ref<engine::SkeletalAnimation> animator;
  std::string animationName;
  float hideDelay = 1;  // seconds after the last goal piece has landed

 private:
  Step FadeOut();
  Ref<VisualCollectGoalsSystem> goalsSystem_;
  Fiber fiber_;
};

}  // namespace DunmereGameBoard
