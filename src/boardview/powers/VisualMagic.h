/*
 * Declares the body of a magic piece, the shake that it gives to its targets and the sparks that
 * follow its skeleton. The body keeps two strands of work: fiber_ holds the run of Visualize, and
 * fiberRunner_ holds effects that wait for their moment. UpdateVisuals moves both along, so they
 * stand still while it is not called. Targets already struck and sparks still spinning are
 * remembered between frames.
 */
#pragma once

#include "board/powers/Magic.h"
#include "boardview/core/BoardEffect.h"
#include "boardview/powers/PowerPieceBody.h"
#include "engine/animation/Clip.h"

namespace DunmereGameBoard {

// Shakes a piece until the magic piece strikes it.
class MagicShake final : public Component {
 public:
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  // The duration counts from the end of the delay, not from this call.
  void BeginShake(float delay, float duration, DunmereGameBoard::Piece* target,
                  engine::AnimationClip* animation) {
    fiber_.Start(Run(delay, duration, target, animation));
  }

 private:
  Step Run(float delay, float duration, Piece* target, engine::AnimationClip* animation);
  Fiber fiber_;
};

// Sparks that follow a bone of the magic piece's body.
class BoardMagicBallSpinEffect final : public BoardEffect {
 public:
  // Call it after the effect has been spawned, since AnimationLogic clears the skeleton when it
  // begins. Until then the sparks stay in place.
  void StartFollowingBone(Ref<engine::SkeletalRenderer> skeletal, std::string bone, Ref<VisualBoard> board) {
    skeletal_ = skeletal;
    bone_ = std::move(bone);
    board_ = board;
  }
  // Stops the particle systems below; the effect itself goes on until the one that it watches is
  // no longer alive.
  void Stop();

 protected:
  Step AnimationLogic(EffectParameters) override;

 private:
  Ref<engine::SkeletalRenderer> skeletal_;
  std::string bone_;
  Ref<VisualBoard> board_;
};

// Colour wheel: spins, and sends a ray to each piece that it strikes.
class VisualMagic final : public PowerPieceBody {
 public:
  void fields(engine::Fields& f) override {
    bodyFields(f);
    f("comboSound", comboSound), f("initialFeedback", initialFeedback), f("blastFeedback", blastFeedback),
        f("shakeAnimation", shakeAnimation);
    f("activateDepth", activateDepth), f("chargeEffectDepth", chargeEffectDepth),
        f("blastEffectDepth", blastEffectDepth), f("blastEffectTime", blastEffectTime);
    f("baseRayDelay", baseRayDelay), f("rayAnimationDuration", rayAnimationDuration),
        f("outlineExtraTime", outlineExtraTime);
    f("comboAnimationSpinLoopEffectZOffset", comboAnimationSpinLoopEffectZOffset),
        f("chargeEffect", chargeEffect), f("blastEffect", blastEffect);
    f("swapPieceEffect", swapPieceEffect), f("rayHitEffect", rayHitEffect), f("endEffect", endEffect),
        f("spinLoopEffect", spinLoopEffect);
    f("comboSpinLoopEffect", comboSpinLoopEffect), f("spinLoopEffectNameOfBoneToFollow", boneToFollow),
        f("spinLoopEffectNameOfBoneInComboToFollow", comboBoneToFollow);
    f("comboHorizontalAnimationName", comboHorizontalAnimationName),
        f("comboVerticalAnimationName", comboVerticalAnimationName);
    f("activateAnimationName", activateAnimationName), f("cycleAnimationName", cycleAnimationName);
  }
  void OnInitialized() override;
  void UpdateVisuals() override {
    // The waiting effects go first, so those that Visualize adds in this pass are not moved on by
    // this step.
    fiberRunner_.Step();
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  void StartMagicToMagicAnimation(const ComboLogicInput& input);
  void StopMagicToMagicAnimation() { StopSpinning(); }
  // Needs skeletal to be set, as do Visualize and the combo animation.
  Object* EffectPivot() const { return skeletal->object(); }

  // Played with initialFeedback at the start of each activation.
  Asset<SoundEffectAsset> comboSound;
  HapticFeedbackType initialFeedback = HapticFeedbackType::Medium, blastFeedback = HapticFeedbackType::Heavy;
  Asset<engine::AnimationClip> shakeAnimation;
  // Depths are offsets along z, and activateDepth is added to those of the charge and blast
  // effects. Times are in seconds: blastEffectTime counts back from the strike, and
  // rayAnimationDuration is kept free for the last ray.
  float activateDepth = 0, chargeEffectDepth = 0, blastEffectDepth = 0, blastEffectTime = 0.1f,
        baseRayDelay = 0, rayAnimationDuration = 0;
  // The outline outlasts the strike by outlineExtraTime.
  float comboAnimationSpinLoopEffectZOffset = -12, outlineExtraTime = 0.2f;
  Asset<BoardEffect> chargeEffect, blastEffect, swapPieceEffect, rayHitEffect, endEffect;
  Asset<BoardMagicBallSpinEffect> spinLoopEffect, comboSpinLoopEffect;
  // In a combo both bones are followed, otherwise only boneToFollow.
  std::string boneToFollow, comboBoneToFollow, comboHorizontalAnimationName, comboVerticalAnimationName,
      activateAnimationName, cycleAnimationName;

 protected:
  // Being controlled by another magic piece does not make this one pop up.
  bool SpawnsWhenMadeByMagic() const override { return false; }

 private:
  Step Visualize(ActivatedMagicState* state);
  void Trigger(ActivatedMagicState& state, DunmereGameBoard::Piece* target, float delay, bool isAttachment);
  Step SpawnLater(float delay, const BoardEffect* effect, Vec3 at,
                  std::optional<HapticFeedbackType> feedback = {});
  void Spin(const BoardMagicBallSpinEffect* effect, Vec3 at, const std::string& bone);
  void StopSpinning();
  Fiber fiber_;
  // Advances only when UpdateVisuals steps it.
  FiberRunner fiberRunner_{FiberBucket::Manual};
  // Used only to tell pieces apart by address; Visualize clears it at the start of a run.
  std::set<const DunmereGameBoard::Piece*> targetsAlreadyIterated_;
  // References that are checked before use, as an effect may end before StopSpinning is called.
  std::vector<Ref<BoardMagicBallSpinEffect>> spinning_;
};

}  // namespace DunmereGameBoard
