#pragma once

#include "engine/canvas/Text.h"
#include "engine/particles/ParticleSystem.h"
#include "foundation/sound/SoundAsset.h"
#include "play/stages/VisualLevelAttempt.h"

namespace DunmereGameBoard {

// In the goal panel: the reward takes the place of the goals once the level is won.
class AftermathRewardWidget final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override {
    f("goalLabel", goalLabel), f("rewardLabel", rewardLabel), f("rewardAnchor", rewardAnchor);
  }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  void frame() override { fiberRunner_.Step(); }
  Ref<Object> goalLabel, rewardLabel;
  Ref<RectPlace> rewardAnchor;

 private:
  void Show(play::IAftermath& aftermath);
  Step Fly(play::IAftermathFlyingAnimation* reward, Vec3 from, Vec3 to);
  IVisualLevelAttempt* visualLevelAttempt_ = nullptr;
  play::IAftermathVisualResponder* visualResponder_ = nullptr;
  FiberRunner fiberRunner_{FiberBucket::Manual};
  engine::ScopedToken created_, detonated_;
};

// A reward on its way from the board into the panel.
class AftermathFlyingAnimation final : public Component, public play::IAftermathFlyingAnimation {
 public:
  void fields(engine::Fields& f) override {
    f("baseDuration", baseDuration), f("scaleCurve", scaleCurve), f("movementCurve", movementCurve),
        f("yPositionCurve", yPositionCurve);
    f("startEffect", startEffect), f("impactEffect", impactEffect), f("impactSound", impactSound);
  }
  Step Animate(Place* parent, Vec3 localStartPosition, Vec3 localEndPosition) override;
  Step Impact() override;
  float baseDuration = 0;
  Curve scaleCurve, movementCurve, yPositionCurve;
  Ref<engine::ParticleSystem> startEffect, impactEffect;
  Asset<SoundEffectAsset> impactSound;
};

// Where moves left over become power pieces: the counter counts them down...
class AftermathMovesCountdownWidget final : public Component, public IVisualLevelAttemptListener {
 public:
  void fields(engine::Fields& f) override { f("movesLabel", movesLabel); }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  Ref<engine::Text> movesLabel;
};

// ...and for each of them something flies from it to the piece's cell.
class AftermathTransformMovesToEffectsWidget final : public Component,
                                                     public IVisualLevelAttemptListener,
                                                     public play::IPlacePowerPieceAnimation {
 public:
  void fields(engine::Fields& f) override { f("effectPrefab", effectPrefab), f("startPos", startPos); }
  void VisualAttemptCreated(IVisualLevelAttempt& visualLevelAttempt) override;
  void frame() override { impacts_.Step(); }
  void destroyed() override { impacts_.Terminate(); }
  Step Animate(Coord endPosition) override;
  Asset<AftermathFlyingAnimation> effectPrefab;
  Ref<Place> startPos;

 private:
  IVisualLevelAttempt* visualLevelAttempt_ = nullptr;
  FiberRunner impacts_{FiberBucket::Manual};
};

}  // namespace DunmereGameBoard
