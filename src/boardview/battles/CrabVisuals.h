#pragma once

#include "board/battles/CreatePieceAbility.h"
#include "boardview/battles/BattleTargetReactions.h"
#include "engine/particles/ParticleSystem.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard::Bosses {

// Giant crab: throws a stone at every piece that it turns into something else.
class CrabVisuals final : public VisualComponent, public IVisualMarinescapeListener {
 public:
  void fields(engine::Fields& f) override;
  void OnInitialized() override;
  void MarinescapeInitialized(DunmereGameBoard::VisualBoard&) override {}
  void frame() override {
    if (!attackFiber_.IsTerminated()) attackFiber_.Step();
  }

  Ref<engine::Animator> animator;
  Ref<BattleTargetHitAnimator> hitAnimator;  // rests during an attack
  std::string deathAnimation, attackAnimation;
  Asset<BoardEffect> knockOutEffect;
  Ref<Place> knockOutEffectPosition;
  Asset<BoardEffect> pieceSpawnEffect;  // one throw
  Ref<Place> pieceSpawnPosition;        // in the sea scene
  float attackEffectWaitDuration = 0;   // seconds from the throws to the end of the attack
  Asset<SoundEffectAsset> landing;
  float shakePower = 0, shakeDuration = 0;
  Ref<engine::Animator> stoneAnimator;
  std::string stoneFallAnimation;

 private:
  void OnDeathStarted();
  Step Attack();
  void Throw(const BoardEngine::Piece& target, Vec3 origin);
  void Land();

  Fiber attackFiber_;
  Ref<engine::Camera> environmentCamera_;
  const CreatePieceAbility* createPieceAbility_ = nullptr;
  CreatePieceAbilityState* createPieceAbilityState_ = nullptr;
  std::optional<std::vector<BoardEngine::Piece*>> targets_;
  engine::ScopedToken piecesCreated_;
};

// Stands on a cell; something flies there from the crab and bursts.
class CrabThrowPieceOnBoardEffect final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override;
  Curve moveCurve, upWardsCurve, scaleCurve, rotateCurve;  // over the share of the flight; degrees
  Ref<Place> moveTransform, rotateTransform;
  Ref<engine::ParticleSystem> spawnParticles, hitParticles;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;
};

// Tells a material where a light stands that goes along with a figure.
class CrabLight final : public Component {
 public:
  void fields(engine::Fields& f) override { f("renderer", renderer), f("boneToFollow", boneToFollow); }
  void late() override;
  Ref<engine::Renderer> renderer;
  Ref<Place> boneToFollow;
};

// Keeps a shadow below a part of the figure.
class CrabShadow final : public Component {
 public:
  void fields(engine::Fields& f) override { f("bone", bone), f("shadow", shadow); }
  void late() override;
  Ref<Place> bone, shadow;
};

}  // namespace DunmereGameBoard::Bosses
