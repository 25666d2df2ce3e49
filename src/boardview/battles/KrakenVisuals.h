#pragma once

#include "boardview/battles/BattleTargetReactions.h"

namespace DunmereGameBoard::Bosses {

// Flashes the figure when it is hit.
class KrakenHitBlinkAnimator final : public Component, public IGameObjectReplacedListener {
 public:
  void fields(engine::Fields& f) override { f("renderers", renderers), f("hitCurve", hitCurve); }
  void Initialize(VisualPiece& visualPiece);
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  void RootWillBeReplaced(Object* oldRoot, Object* newRoot) override;
  std::vector<Ref<engine::Renderer>> renderers;
  Curve hitCurve;  // strength over time

 private:
  Fiber fiber_;
};

class KrakenDeathAnimator final : public Component, public IGameObjectReplacedListener {
 public:
  void fields(engine::Fields& f) override {
    f("animator", animator), f("diverAnimator", diverAnimator), f("deathAnimation", deathAnimation);
    f("fadeOutCurve", fadeOutCurve), f("transformToMove", transformToMove),
        f("distanceToMove", distanceToMove);
  }
  void PlayDeath();
  Step FadeOut();  // away from the viewer
  void RootWillBeReplaced(Object* oldRoot, Object* newRoot) override;

  Ref<engine::Animator> animator, diverAnimator;
  std::string deathAnimation;
  Curve fadeOutCurve;
  Ref<Place> transformToMove;
  float distanceToMove = 0;
};

// Kraken, and the diver beside it, who does the same. One that has watched from afar comes to the front
// instead of a new one.
class KrakenVisuals final : public VisualComponent, public IGameObjectReplacedListener {
 public:
  void fields(engine::Fields& f) override;
  void OnInitialized() override;
  void UpdateVisuals() override;
  void Exit() override { playRandomAnimationFiber_.Terminate(); }
  void RootWillBeReplaced(Object* oldRoot, Object* newRoot) override;
  engine::Animator* KrakenAnimator() const { return animator.get(); }
  engine::Animator* DiverAnimator() const { return diverAnimator.get(); }

  Ref<engine::Animator> animator, diverAnimator;
  Ref<BattleTargetHitAnimator> hitAnimator;
  std::string introAnimation;
  std::string idleAnimation;  // after a hit that comes during the intro
  std::vector<std::string> randomAnimations;
  Vec2 minMaxRandomTimes;  // seconds between them
  Ref<KrakenHitBlinkAnimator> blinkAnimator;
  Ref<KrakenDeathAnimator> deathAnimator;
  Curve moveToZeroCurve;  // of one that comes to the front
  Asset<BoardEffect> knockOutEffect;
  Ref<Place> knockOutEffectPosition;

 private:
  void OnDeathStarted();
  Step PlayRandomAnimations();
  static Step MoveToZero(Ref<Place> root, Ref<Place> newParent, Curve curve);
  void CrossFadeBoth(const std::string& state, float share);

  Fiber moveToZeroFiber_, playRandomAnimationFiber_;
  bool dontStartIntro_ = false;
  engine::ScopedToken firstHit_;
};

// Watches from afar: flinches when a certain kind of piece is hit, and is glad when all of them are gone.
class KrakenBackgroundVisuals final : public VisualComponent, public IGameObjectLostListener {
 public:
  void fields(engine::Fields& f) override {
    f("pieceId", pieceId), f("animator", animator), f("diverAnimator", diverAnimator);
    f("introAnimation", introAnimation), f("hitAnimations", hitAnimations),
        f("goalReachedAnimation", goalReachedAnimation);
  }
  void OnInitialized() override;
  void RootWillBeLost(Object*) override {}
  engine::Animator* KrakenAnimator() const { return animator.get(); }
  engine::Animator* DiverAnimator() const { return diverAnimator.get(); }

  std::string pieceId;
  Ref<engine::Animator> animator, diverAnimator;
  std::string introAnimation;
  std::vector<std::string> hitAnimations;
  std::string goalReachedAnimation;

 private:
  void FindTargetPieces();
  void OnTargetWasHit();
  void OnTargetDied();
  std::int32_t targetCount_ = 0, currentCount_ = 0;
};

}  // namespace DunmereGameBoard::Bosses
