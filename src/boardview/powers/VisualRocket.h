/*
 * Connects the launch of a rocket in the game's state with what is seen of it: a piece body that
 * reacts to the busy state, a free function that spawns the heads, and the effect that flies one
 * of them. Run takes the prefabs and the board as arguments, so it can launch heads without a
 * VisualRocket.
 */
#pragma once

#include "board/powers/Rocket.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/powers/PowerPieceBody.h"
#include "engine/particles/ParticleSystem.h"

namespace DunmereGameBoard {

class VisualRippleSystem;  // on boards that show water

namespace VisualRocketUtility {
// One flying head for each of the state's; they stir the water, if any is given.
Step Run(ActiveRocketState* state, VisualBoard* visualBoard, const BoardEffect* head, int layer,
         const BoardEffect* usageEffect, VisualRippleSystem* ripples = nullptr);
// Raised inside Run right after a head's effect is requested from the pool, in the order of the
// state's heads.
extern engine::Event<ActiveRocketState*, RocketHead*, BoardEffect*> RocketHeadStarted;
}  // namespace VisualRocketUtility

class VisualRocket final : public PowerPieceBody {
 public:
  void fields(engine::Fields& f) override {
    bodyFields(f);
    f("headPrefab", headPrefab), f("rocketBody", rocketBody), f("usageEffect", usageEffect),
        f("launchSound", launchSound);
  }
  void OnInitialized() override;
  Asset<BoardEffect> headPrefab, usageEffect;
  Asset<SoundEffectAsset> launchSound;
  // Scaled to 0 at launch, so the body vanishes without its object being switched off.
  Ref<Place> rocketBody;
};

class FlyingRocketHeadEffect final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override {
    f("lifeTime", lifeTime), f("feedbackInteral", feedbackInteral),
        f("maxFeedbackIterations", maxFeedbackIterations);
    f("hapticFeedbackType", hapticFeedbackType), f("rippleStrength", rippleStrength),
        f("rippleRadius", rippleRadius), f("headVisuals", headVisuals);
    f("transformToRotate", transformToRotate), f("skeletonAnimation", skeletonAnimation),
        f("rightAnimationName", rightAnimationName);
    f("topAnimationName", topAnimationName), f("leftAnimationName", leftAnimationName),
        f("bottomAnimationName", bottomAnimationName), f("startAnimationName", startAnimationName);
    f("trail", trail);
  }
  // lifeTime is the longest flight in seconds and also limits the time at which the movement curve
  // is read.
  float lifeTime = 2, feedbackInteral = 0.2f, rippleStrength = 0, rippleRadius = 0;
  std::int32_t maxFeedbackIterations = 3;
  HapticFeedbackType hapticFeedbackType = HapticFeedbackType::Light;
  Ref<Object> headVisuals;
  Ref<Place> transformToRotate;
  Ref<engine::SkeletalRenderer> skeletonAnimation;
  // An empty name for the flown direction leaves the skeleton as it is, start animation included.
  std::string rightAnimationName, topAnimationName, leftAnimationName, bottomAnimationName;
  std::string startAnimationName;  // once, before it flies
  Ref<engine::ParticleSystem> trail;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;

 private:
  Step Move(RocketHead* head, Curve movementCurve, Ref<VisualBoard> board, Ref<VisualRippleSystem> ripples);
  Step Pulse(RocketHead* head, IHapticFeedback* haptics);
};

}  // namespace DunmereGameBoard
