/*
 * Declares the visual side of the power pieces: bodies attached to pieces, effects spawned from
 * the board's pool, and systems that serve a whole board. A body derived from PowerPieceBody calls
 * the base OnInitialized from its own, and bodyFields from its fields, which keeps the shared
 * spawn animation working. Tunable members are registered in fields, while private ones hold
 * run-time state. Classes with a Fiber member advance it from UpdateVisuals or frame, so their
 * sequences stand still when those aren't called.
 */
#pragma once

#include "board/powers/Bomb.h"
#include "board/powers/Magic.h"
#include "board/powers/PowerComboSystem.h"
#include "board/view/core/Dressing.h"
#include "board/view/core/Movement.h"
#include "board/view/effects/Effects.h"
#include "board/view/stage/Reveal.h"

namespace DunmereGameBoard {

class VisualRippleSystem;  // on boards that show water

// The body of a power piece: it pops up, then idles.
class PowerPieceBody : public VisualComponent, public IVisualPieceRevealAnimator {
 public:
  void OnInitialized() override;
  void HidePiece() override {}
  void RevealPiece() override { PlaySpawnAnimation(); }
  void PlaySpawnAnimation();

  Ref<engine::SkeletalRenderer> skeletal;
  std::string idleAnimationName, spawnAnimationName;

 protected:
  // A subclass calls this from its own fields, otherwise skeleton and animation names stay unset
  // and PlaySpawnAnimation has nothing to play.
  void bodyFields(engine::Fields& f) {
    f("skeletal", skeletal), f("idleAnimationName", idleAnimationName),
        f("spawnAnimationName", spawnAnimationName);
  }
  // Decides if being held by magic counts as a spawn in the busy-state listener. VisualMagic
  // answers no, so its listener reacts just to merges and drops.
  virtual bool SpawnsWhenMadeByMagic() const { return true; }
};

// --- rockets --------------------------------------------------------------------------------------------

namespace VisualRocketUtility {
// One flying head for each of the state's.
Step Run(ActiveRocketState* state, VisualBoard* visualBoard, const BoardEffect* head, int layer,
         const BoardEffect* usageEffect);
extern engine::Event<ActiveRocketState*, RocketHead*, BoardEffect*> RocketHeadStarted;
}  // namespace VisualRocketUtility

// On launch the body is scaled to zero and a separate head effect is spawned for each RocketHead;
// this class moves nothing itself.
class VisualRocket final : public PowerPieceBody {
 public:
  void fields(engine::Fields& f) override {
    bodyFields(f), f("headPrefab", headPrefab), f("rocketBody", rocketBody), f("usageEffect", usageEffect);
  }
  void OnInitialized() override;
  Asset<BoardEffect> headPrefab, usageEffect;
  Ref<Place> rocketBody;
};

// Head and rocket arrive as effect parameters and are required, haptics are optional. Move steers
// the object while Pulse drives the haptics, both until lifeTime is over or the head is stopped.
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
        f("bottomAnimationName", bottomAnimationName);
    f("trail", trail);
  }
  // Seconds. lifeTime ends the flight even if the head isn't stopped, so it should cover the
  // rocket's movement curve; anything beyond is cut off.
  float lifeTime = 2, feedbackInteral = 0.2f, rippleStrength = 0, rippleRadius = 0;
  std::int32_t maxFeedbackIterations = 3;
  HapticFeedbackType hapticFeedbackType = HapticFeedbackType::Light;
  Ref<Object> headVisuals;
  Ref<Place> transformToRotate;
  Ref<engine::SkeletalRenderer> skeletonAnimation;
  std::string rightAnimationName, topAnimationName, leftAnimationName, bottomAnimationName;
  Ref<engine::ParticleSystem> trail;

 protected:
  Step AnimationLogic(EffectParameters parameters) override;

 private:
  Step Move(RocketHead* head, Curve movementCurve);
  Step Pulse(RocketHead* head, IHapticFeedback* haptics);
};

// --- seekers --------------------------------------------------------------------------------------------

class IVisualSeekerMovement {
 public:
  // Called once before the first UpdateFromState, so starting depth and scale can be stored while
  // still unchanged.
  virtual void Initialize(const ActivatedSeekerState& state) = 0;
  virtual void UpdateFromState(const ActivatedSeekerState& state) = 0;

 protected:
  // Protected and not virtual, so outside code can't delete a component through a pointer to this
  // interface.
  ~IVisualSeekerMovement() = default;
};
namespace VisualSeekerUtility {
Step Run(ActivatedSeekerState* state, Ref<Object> visualSeeker);  // until it has reached its target
}

class VisualSeekerShadow final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("sprite", sprite), f("direction", direction), f("alphaOverScale", alphaOverScale),
        f("shadowToRotate", shadowToRotate), f("shadowPivotToMove", shadowPivotToMove);
  }
  void created() override;
  // scaleValue is 1 at rest. The sprite and both places must be set, as they're used without a
  // check.
  void UpdateShadow(float scaleValue, engine::Quat rotation);
  Ref<engine::SpriteRenderer> sprite;
  Vec2 direction;
  Curve alphaOverScale;
  Ref<Place> shadowToRotate, shadowPivotToMove;

 private:
  engine::Color orgColor_;
};

class VisualPropellerMovement final : public Component, public IVisualSeekerMovement {
 public:
  void fields(engine::Fields& f) override {
    f("pivotForScaleAndRotation", pivotForScaleAndRotation), f("shadow", shadow),
        f("hoverScaleCurve", hoverScaleCurve);
    f("attackXScaleCurve", attackXScaleCurve), f("attackYScaleCurve", attackYScaleCurve);
  }
  void Initialize(const ActivatedSeekerState& state) override;
  void UpdateFromState(const ActivatedSeekerState& state) override;
  Ref<Place> pivotForScaleAndRotation;
  Ref<VisualSeekerShadow> shadow;
  Curve hoverScaleCurve, attackXScaleCurve, attackYScaleCurve;

 private:
  // Taken in Initialize and multiplied by the curves, so a curve value of 1 keeps the size from
  // the start of the flight.
  Vec3 baseScale_{1, 1, 1};
  float scaleModifier_ = 1, z_ = 0;
};

class VisualSeekerTrail final : public BoardEffect {
 public:
  void fields(engine::Fields& f) override { f("particleSystem", particleSystem); }
  Ref<engine::ParticleSystem> particleSystem;

 protected:
  Step AnimationLogic(EffectParameters) override;
};

class VisualSeeker final : public PowerPieceBody {
 public:
  void fields(engine::Fields& f) override {
    bodyFields(f);
    f("startSound", startSound), f("impactSound", impactSound), f("spawnSound", spawnSound),
        f("impactEffectPrefab", impactEffectPrefab);
    f("trailEffectPrefab", trailEffectPrefab), f("liftoffEffectPrefabs", liftoffEffectPrefabs),
        f("liftOffFeedback", liftOffFeedback);
    f("impactFeedback", impactFeedback), f("light", light), f("forwardPivot", forwardPivot),
        f("flyingAnimation", flyingAnimation);
  }
  void OnInitialized() override;
  // Drives Logic: without this call the seeker neither notices its activation nor flies on to its
  // target.
  void UpdateVisuals() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  // Logic calls this at the end of the flight, and a call may also come from outside; the flag
  // lets the impact play just once.
  void Exit() override {
    if (!hasPlayedImpactEffect_) PlayImpactEffect();
  }
  Asset<SoundEffectAsset> startSound, impactSound, spawnSound;
  Asset<BoardEffect> impactEffectPrefab, trailEffectPrefab;
  std::vector<Asset<BoardEffect>> liftoffEffectPrefabs;
  HapticFeedbackType liftOffFeedback = HapticFeedbackType::Light, impactFeedback = HapticFeedbackType::Light;
  Ref<Object> light;
  Ref<Place> forwardPivot;
  std::string flyingAnimation;

 private:
  Step Logic();
  void PlayImpactEffect();
  Fiber fiber_;
  bool hasPlayedImpactEffect_ = false;
};

// --- bombs ----------------------------------------------------------------------------------------------

class VisualBomb final : public PowerPieceBody {
 public:
  void fields(engine::Fields& f) override {
    bodyFields(f), f("endEffects", endEffects), f("hapticFeedbackType", hapticFeedbackType),
        f("comboAnimationName", comboAnimationName);
  }
  void OnInitialized() override;
  Step RunComboAnimation();
  std::vector<Asset<BoardEffect>> endEffects;
  HapticFeedbackType hapticFeedbackType = HapticFeedbackType::Heavy;
  std::string comboAnimationName;
};
class VisualBombShake final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("shakeAmount", shakeAmount), f("shakeDuration", shakeDuration);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  float shakeAmount = 10, shakeDuration = 0.4f;
};

// --- the magic piece ------------------------------------------------------------------------------------

// All rays of the board in one mesh.
class VisualMagicRaySystem final : public VisualSystem {
 public:
  void fields(engine::Fields& f) override {
    f("rayRenderer", rayRenderer), f("tint", tint), f("maxWidth", maxWidth), f("quadDist", quadDist),
        f("distanceAnimation", distanceAnimation);
    f("lengthAnimation", lengthAnimation), f("rayWidthOverLength", rayWidthOverLength),
        f("alphaCurve", alphaCurve);
    f("animationDuration", animationDuration), f("hapticFeedbackWhenReached", hapticFeedbackWhenReached);
  }
  void OnGameBoardChange(GameBoard&, VisualBoard& visualBoard) override;
  void frame() override;
  // delay is in seconds, and a null target adds no ray. Both pieces are held as Ref, so Build can
  // skip a ray whose piece is gone.
  void StartRay(VisualPiece* magic, VisualPiece* target, float delay);

  Ref<engine::MeshRenderer> rayRenderer;
  engine::Color tint;
  // maxWidth counts for each side of the centre line, so 1.5 allows a strip 3 units wide.
  // animationDuration must be above zero, as progress is timer divided by it.
  float maxWidth = 1.5f, quadDist = 0.5f, animationDuration = 0.4f;
  // Read at the ray's progress from 0 to 1, apart from rayWidthOverLength, which is read along the
  // ray from tail (0) to head (1).
  Curve distanceAnimation, lengthAnimation, rayWidthOverLength, alphaCurve;
  HapticFeedbackType hapticFeedbackWhenReached = HapticFeedbackType::Light;

 private:
  struct Ray {
    Ref<VisualPiece> magic, target;
    // timer runs only once delay is used up. With a duration of 0.4, a timer of 0.1 means progress
    // 0.25; at 1 the ray is erased.
    float delay, timer = 0, progress = 0;
  };
  void Build();
  VisualBoard* visualBoard_ = nullptr;
  std::vector<Ray> rays_;
};

// Shakes a piece until the magic piece strikes it.
class MagicShake final : public Component {
 public:
  void frame() override {
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  // There's one fiber per component, so a later call takes the place of an earlier shake. target
  // is read after the delay and must still exist by then.
  void BeginShake(float delay, float duration, DunmereGameBoard::Piece* target, Curve shake) {
    fiber_.Start(Run(delay, duration, target, std::move(shake)));
  }

 private:
  Step Run(float delay, float duration, Piece* target, Curve shake);
  Fiber fiber_;
};

// Sparks that follow a bone of the magic piece's body.
class BoardMagicBallSpinEffect final : public BoardEffect {
 public:
  // The bone is looked up by name on each step, so an unknown name just leaves the sparks in
  // place.
  void StartFollowingBone(Ref<engine::SkeletalRenderer> skeletal, std::string bone, Ref<VisualBoard> board) {
    skeletal_ = skeletal, bone_ = std::move(bone), board_ = board;
  }
  void Stop();

 protected:
  Step AnimationLogic(EffectParameters) override;

 private:
  Ref<engine::SkeletalRenderer> skeletal_;
  std::string bone_;
  Ref<VisualBoard> board_;
};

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
    // The two bone names are registered under longer keys than their members, so renaming a member
    // must leave the key as it is.
    f("comboSpinLoopEffect", comboSpinLoopEffect), f("spinLoopEffectNameOfBoneToFollow", boneToFollow),
        f("spinLoopEffectNameOfBoneInComboToFollow", comboBoneToFollow);
    f("comboHorizontalAnimationName", comboHorizontalAnimationName),
        f("comboVerticalAnimationName", comboVerticalAnimationName);
    f("activateAnimationName", activateAnimationName), f("cycleAnimationName", cycleAnimationName);
  }
  void OnInitialized() override;
  // Delayed effects step first, so those that Visualize queues during this call aren't stepped
  // here until the next one.
  void UpdateVisuals() override {
    fiberRunner_.Step();
    if (!fiber_.IsTerminated()) fiber_.Step();
  }
  void StartMagicToMagicAnimation(const ComboLogicInput& input);
  void StopMagicToMagicAnimation() { StopSpinning(); }
  Object* EffectPivot() const { return skeletal->object(); }

  Asset<SoundEffectAsset> comboSound;
  HapticFeedbackType initialFeedback = HapticFeedbackType::Medium, blastFeedback = HapticFeedbackType::Heavy;
  Curve shakeAnimation;  // degrees
  // Depths are offsets in z, times are seconds. baseRayDelay moves swap rays forward and shakes
  // back. rayAnimationDuration is taken off the attack time so the last ray can land, and so
  // should match the ray system's animationDuration.
  float activateDepth = 0, chargeEffectDepth = 0, blastEffectDepth = 0, blastEffectTime = 0.1f,
        baseRayDelay = 0, rayAnimationDuration = 0;
  float comboAnimationSpinLoopEffectZOffset = -12, outlineExtraTime = 0.2f;
  Asset<BoardEffect> chargeEffect, blastEffect, swapPieceEffect, rayHitEffect, endEffect;
  Asset<BoardMagicBallSpinEffect> spinLoopEffect, comboSpinLoopEffect;
  std::string boneToFollow, comboBoneToFollow, comboHorizontalAnimationName, comboVerticalAnimationName,
      activateAnimationName, cycleAnimationName;

 protected:
  bool SpawnsWhenMadeByMagic() const override { return false; }

 private:
  Step Visualize(ActivatedMagicState* state);
  void Trigger(ActivatedMagicState& state, DunmereGameBoard::Piece* target, float delay, bool isAttachment);
  Step SpawnLater(float delay, const BoardEffect* effect, Vec3 at,
                  std::optional<HapticFeedbackType> feedback = {});
  void Spin(const BoardMagicBallSpinEffect* effect, Vec3 at, const std::string& bone);
  void StopSpinning();
  Fiber fiber_;
  // Holds the many delayed effects, while fiber_ carries the one main sequence.
  FiberRunner fiberRunner_{FiberBucket::Manual};
  // Remembers targets by address for one activation and is cleared when Visualize starts. Without
  // it, each pass would fire new rays at the same pieces.
  std::set<const DunmereGameBoard::Piece*> targetsAlreadyIterated_;
  // Shared by the activation and the magic-to-magic combo, so StopSpinning ends the sparks of
  // both.
  std::vector<Ref<BoardMagicBallSpinEffect>> spinning_;
};

}  // namespace DunmereGameBoard
