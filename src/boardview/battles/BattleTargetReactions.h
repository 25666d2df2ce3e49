#pragma once

#include "boardview/battles/BattleVisualSystem.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/core/GameObjectSharer.h"
#include "engine/animation/Animator.h"
#include "engine/render/Renderer.h"

namespace DunmereGameBoard {

// Lets a target flinch where it was hit.
class BattleTargetHitAnimator final : public VisualComponent, public IGameObjectReplacedListener {
 public:
  struct HitAnimationAtLocation {
    std::int32_t x = 0;                   // column, from the target's left one
    std::vector<std::string> animations;  // one of them
    void fields(engine::Fields& f) { f("x", x), f("animations", animations); }
  };
  void fields(engine::Fields& f) override {
    f("animator", animator), f("additionalAnimators", additionalAnimators), f("defaultHit", defaultHit);
    f("hitAnimations", hitAnimations), f("transitionDuration", transitionDuration);
  }
  void OnInitialized() override;
  void enabledChanged(bool on) override {
    if (!on) Disable();
  }
  void Enable();
  void Disable();
  void RootWillBeReplaced(Object* oldRoot, Object* newRoot) override;

  Ref<engine::Animator> animator;
  std::vector<Ref<engine::Animator>> additionalAnimators;  // play the same
  HitAnimationAtLocation defaultHit;
  std::vector<HitAnimationAtLocation> hitAnimations;
  float transitionDuration = 0.05f;  // of the state that is left

 private:
  void PieceOnWasHit(const HitInfo& hit);
  void PlayHitAnimation(const HitAnimationAtLocation& hit);
  const BattleTargetState* battleTargetState_ = nullptr;
  bool isDisabled_ = false;
  engine::ScopedToken wasHit_;
};

// Shows a target's end. No late hit interrupts it.
class BattleTargetDeathAnimator final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override {
    f("animator", animator), f("deathAnimation", deathAnimation), f("hitAnimator", hitAnimator);
  }
  void OnInitialized() override;
  void Disable() { deathStarted_.remove(); }

  Ref<engine::Animator> animator;
  std::string deathAnimation;
  Ref<BattleTargetHitAnimator> hitAnimator;

 private:
  void PieceOnDeathSequenceStarted();
  engine::ScopedToken deathStarted_;
};

// Shows the bullet's splash on the board, and the hit on the figure behind it in the sea scene.
class BattleTargetHitEffectSpawner final : public VisualComponent, public IVisualBattleTargetIndex {
 public:
  void fields(engine::Fields& f) override {
    f("bulletEffect", bulletEffect), f("hitParentTransform", hitParentTransform);
    f("hitEffectScreenOffset", hitEffectScreenOffset), f("hitEffect", hitEffect);
  }
  void OnInitialized() override;
  void SetIndex(std::int32_t index) override;

  Asset<BoardEffect> bulletEffect, hitEffect;
  Ref<Place> hitParentTransform;  // hits lie in its plane z = 0
  Vec3 hitEffectScreenOffset;

 private:
  void PieceOnWasHit(const HitInfo& hit);
  Ref<engine::Camera> environmentCamera_;  // may go before the target
  std::int32_t index_ = 0;
};

// What the visuals of all targets share.
namespace BattleTargetVisuals {

// The ray of the scene's camera through the point of the screen where a cell is seen.
engine::Ray RayBehind(VisualBoard& visualBoard, const engine::Camera& environmentCamera, Coord at);
// The point of the board's space that is seen where the scene's camera shows `world`.
Vec3 OnBoard(const VisualBoard& visualBoard, const engine::Camera* environmentCamera, Vec3 world);
// The splash of a coloured bullet, on the board.
void SpawnBulletEffect(VisualBoard& visualBoard, const BoardEffect* bulletEffect, const HitInfo& hit,
                       Vec3 offset);
// On the plane z = 0 of `parent`, as large and turned like that; it goes on living among the board's effects.
void SpawnHitEffect(VisualBoard& visualBoard, const BoardEffect* hitEffect, Place& parent,
                    const engine::Ray& worldRay, std::int32_t layer, std::int32_t stencilIndex);
// At a place of the sea scene. It stays there when the figure leaves.
void SpawnKnockOutEffect(VisualBoard& visualBoard, const BoardEffect* knockOutEffect, Place* at,
                         std::int32_t layer);
// Each target of a stage draws with a stencil value of its own; its hit effects share it.
void SetRendererIndex(engine::Renderer* renderer, std::int32_t stencilIndex);

}  // namespace BattleTargetVisuals

}  // namespace DunmereGameBoard
