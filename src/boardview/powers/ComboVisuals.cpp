/*
 * Shows and sounds the combinations of two power pieces. Each kind has a system based on
 * VisualCombo, which listens for ComboStarted, picks out its own kind of logic and runs
 * RunVisualCombo() as a fiber that frame() steps. The rules go on by themselves: these fibers read
 * the combo's state or its build-up time to keep in step with it. PowerComboEffect and
 * BombToRocketEffect are effects that play a clip chosen by their parameters and then stay until
 * Finish() is called.
 */
#include <algorithm>

#include "boardview/core/VisualBoard.h"
#include "boardview/effects/VisualRippleSystem.h"
#include "boardview/powers/VisualBomb.h"
#include "boardview/powers/VisualMagic.h"
#include "boardview/powers/VisualRocket.h"
#include "boardview/powers/VisualSeeker.h"
#include "boardview/stage/VisualBoardDarkening.h"
#include "boardview/stage/VisualBoardShake.h"
#include "engine/animation/ClipPlayer.h"

// What the player sees when two power pieces meet.
namespace DunmereGameBoard {
namespace {

// Shows one kind of combination; the others pass by.
template <class T>
class VisualCombo : public VisualSystem {
 public:
  void OnGameBoardChange(GameBoard& gameBoard, DunmereGameBoard::VisualBoard& visualBoard) override {
    // Set before the handler is added, since the combos use it without a test. The member hides
    // the class of the same name, which is why the type is written with its namespace.
    VisualBoard = &visualBoard;
    gameBoard.GetSystem<PowerComboSystem>()->ComboStarted.add(
        Ref<Component>(this), [this](const PowerComboSystem::ComboEventInfo& info) {
          // The cast gives null for logic of another kind, so several of these systems can listen
          // to the same event and only the fitting ones answer.
          if (auto* combo = dynamic_cast<T*>(info.Logic)) fiberRunner_.Run(RunVisualCombo(combo, info.Input));
        });
  }
  void frame() override { fiberRunner_.Step(); }

 protected:
  // Runs over many frames, so whatever an override takes from a piece may be gone after a co_yield
  // and has to be copied before or tested again.
  virtual Step RunVisualCombo(T* combo, ComboLogicInput input) = 0;
  DunmereGameBoard::VisualBoard* VisualBoard = nullptr;

 private:
  // Nothing here moves on unless frame() steps it.
  FiberRunner fiberRunner_{FiberBucket::Manual};
};

}  // namespace

// The pictures of two pieces that whirl round each other until the blow.
class PowerComboEffect final : public BoardEffect {
 public:
  struct PieceSpriteEntry {
    std::string id;
    Asset<engine::Sprite> sprite;
    void fields(engine::Fields& f) { f("id", id), f("sprite", sprite); }
  };
  void fields(engine::Fields& f) override {
    f("animationComponent", animationComponent), f("horizontalSwapAnimation", horizontalSwapAnimation),
        f("verticalSwapAnimation", verticalSwapAnimation);
    f("leftPieceSpriteRenderer", left), f("rightPieceSpriteRenderer", right),
        f("bottomPieceSpriteRenderer", bottom), f("topPieceSpriteRenderer", top);
    f("spriteEntries", spriteEntries);
  }
  // Only sets a flag; AnimationLogic() ends when it next looks at it.
  void Finish() { shouldFinish_ = true; }
  static bool IsMatchHorizontal(const ComboLogicInput& input) {
    // Two cells in the same row, such as (3, 5) and (4, 5), make a horizontal match; otherwise it
    // counts as vertical.
    return input.SwappedFrom.y == input.Origin.y;
  }

  Ref<engine::ClipPlayer> animationComponent;
  Asset<engine::AnimationClip> horizontalSwapAnimation, verticalSwapAnimation;  // hide the other two pictures
  Ref<engine::SpriteRenderer> left, right, bottom, top;
  std::vector<PieceSpriteEntry> spriteEntries;

 protected:
  Step AnimationLogic(EffectParameters parameters) override {
    // An earlier run leaves the flag set, and the loop at the end would then stop at once.
    shouldFinish_ = false;
    if (auto* input = FindParameter<ComboLogicInput>(parameters)) {
      const bool horizontal = IsMatchHorizontal(*input);
      const Piece *lower = input->PieceTo, *upper = input->PieceFrom;
      const Coord to = lower->GetCell()->coord, from = upper->GetCell()->coord;
      // Puts the piece with the smaller coordinate first, for the left or bottom picture. If the
      // piece from (3, 5) meets the one at (4, 5), 3 < 4 swaps them, so PieceFrom goes left and
      // PieceTo right.
      if (horizontal ? from.x < to.x : from.y < to.y) std::swap(lower, upper);
      (horizontal ? left : bottom)->sprite = SpriteOf(*lower);
      (horizontal ? right : top)->sprite = SpriteOf(*upper);
      // Added under a fixed name, so the play() below needs no knowledge of which clip was chosen.
      animationComponent->add((horizontal ? horizontalSwapAnimation : verticalSwapAnimation).get(), "_");
      animationComponent->play("_");
      animationComponent->sample();
    }
    while (!shouldFinish_) co_yield nullptr;
  }

 private:
  Asset<engine::Sprite> SpriteOf(const Piece& piece) const {
    for (const PieceSpriteEntry& entry : spriteEntries)
      if (entry.id == piece.Definition().id) return entry.sprite;
    // A piece without an entry gets an empty sprite, and the animation still plays.
    return {};
  }
  bool shouldFinish_ = false;
};
TYPE(PowerComboEffect)

// A bomb and a rocket in one animation, drawn for one side and mirrored for the other.
enum class BombToRocketAnimationType : std::int32_t {
  // The numbers are 2 for a vertical match plus 1 for a vertical rocket, so both together give 3.
  HorizontalMatch_HorizontalRocket = 0,
  HorizontalMatch_VerticalRocket = 1,
  VerticalMatch_HorizontalRocket = 2,
  VerticalMatch_VerticalRocket = 3
};
ENUM(BombToRocketAnimationType, HorizontalMatch_HorizontalRocket, HorizontalMatch_VerticalRocket,
     VerticalMatch_HorizontalRocket, VerticalMatch_VerticalRocket)
struct VisualBombToRocketEffectInfo {
  BombToRocketAnimationType AnimationType = BombToRocketAnimationType::HorizontalMatch_HorizontalRocket;
  // The two flips are independent, so one clip can serve all four mirrorings.
  bool ShouldBeFlippedHorizontally = false, ShouldBeFlippedVertically = false;
};
class BombToRocketEffect final : public BoardEffect {
 public:
  struct AnimationClipEntry {
    Asset<engine::AnimationClip> clip;
    BombToRocketAnimationType animationType = BombToRocketAnimationType::HorizontalMatch_HorizontalRocket;
    void fields(engine::Fields& f) { f("clip", clip), f("animationType", animationType); }
  };
  void fields(engine::Fields& f) override {
    f("animationComponent", animationComponent), f("playableAssetEntries", playableAssetEntries);
  }
  void Finish() { shouldFinish_ = true; }
  Ref<engine::ClipPlayer> animationComponent;
  std::vector<AnimationClipEntry> playableAssetEntries;

 protected:
  Step AnimationLogic(EffectParameters parameters) override {
    shouldFinish_ = false;
    if (auto* info = FindParameter<VisualBombToRocketEffectInfo>(parameters)) {
      // Both axes are written on each run, so a flip from an earlier run does not stay. Flipped
      // horizontally only, the scale is (-1, 1, 1).
      place()->setScale(Vec3{info->ShouldBeFlippedHorizontally ? -1.0f : 1.0f,
                             info->ShouldBeFlippedVertically ? -1.0f : 1.0f, 1});
      auto entry =
          std::ranges::find(playableAssetEntries, info->AnimationType, &AnimationClipEntry::animationType);
      // Without a clip for this type nothing is played, but the effect still waits for Finish().
      if (entry != playableAssetEntries.end()) {
        animationComponent->add(entry->clip.get(), "_");
        animationComponent->play("_");
      }
    }
    while (!shouldFinish_) co_yield nullptr;
  }

 private:
  bool shouldFinish_ = false;
};
TYPE(BombToRocketEffect)

class VisualMagicToMagic final : public VisualCombo<MagicToMagic> {
 public:
  void fields(engine::Fields& f) override {
    f("buildUpEffect", buildUpEffect), f("blastEffect", blastEffect), f("buildUpSound", buildUpSound),
        f("blastSound", blastSound), f("visualBoardShake", visualBoardShake), f("shakeAmount", shakeAmount),
        f("shakeDuration", shakeDuration);
  }
  Asset<BoardEffect> buildUpEffect, blastEffect;
  Asset<SoundEffectAsset> buildUpSound, blastSound;
  Ref<VisualBoardShake> visualBoardShake;
  float shakeAmount = 10, shakeDuration = 0.4f;

 protected:
  Step RunVisualCombo(MagicToMagic* combo, ComboLogicInput input) override {
    auto* darkness = VisualBoard->object()->get<VisualBoardDarkening>();
    DunmereGameBoard::VisualPiece* piece = VisualBoard->GetVisualPiece(input.PieceFrom);
    Ref<VisualMagic> magic = piece ? piece->object()->get<VisualMagic>() : nullptr;
    // Leaves before the darkness is enabled, so there is nothing to undo.
    if (!magic) co_return;
    // Copied now, as the blast needs it after the wait, when the magic piece may be gone.
    int layer = magic->object()->layer();
    // The position without the way the board has travelled so far; at() adds the present way
    // again, so the effect moves with the board. At x = 5 with a way of 2, start is 3; when the
    // way has grown to 3, at() gives 6.
    const Vec3 start = magic->place()->position() - VisualBoard->TravelledWay();
    auto at = [&] { return start + VisualBoard->TravelledWay(); };
    if (darkness) {
      // Put in front first, so that the piece is not darkened with the rest.
      darkness->PlaceGameObjectInFront(magic->EffectPivot());
      darkness->EnableDarkness();
    }
    Ref<BoardEffect> buildUp =
        VisualBoard->Pool().SpawnEffectInstance(buildUpEffect.get(), at() - Vec3{0, 0, 12}, layer);
    magic->StartMagicToMagicAnimation(input);
    VisualBoard->SoundPlayer().Play(buildUpSound.get());
    // Waits for the rules to reach Executing, and meanwhile carries the piece and the build-up
    // effect along with the board. Both are tested each frame, as either may vanish before the
    // blow.
    for (; combo->State != MagicToMagicState::Executing; co_yield nullptr) {
      if (magic) magic->place()->setPosition(at());
      if (buildUp) buildUp->place()->setPosition(at() - Vec3{0, 0, 12});
    }
    if (visualBoardShake) visualBoardShake->Shake(shakeAmount, shakeDuration);
    VisualBoard->SoundPlayer().Play(blastSound.get());
    if (magic) magic->StopMagicToMagicAnimation();
    // Outside the test for the magic piece, so that the board grows light again even if the piece
    // is gone.
    if (darkness) darkness->DisableDarkness();
    VisualBoard->Pool().SpawnEffectInstance(blastEffect.get(), at() - Vec3{0, 0, 12}, layer);
  }
};
TYPE(VisualMagicToMagic)

class VisualBombToBomb final : public VisualCombo<BombToBomb> {
 public:
  void fields(engine::Fields& f) override {
    f("explosionEffect", explosionEffect), f("buildUpSound", buildUpSound), f("blastSound", blastSound),
        f("visualBoardShake", visualBoardShake), f("shakeAmount", shakeAmount),
        f("shakeDuration", shakeDuration);
  }
  Asset<BoardEffect> explosionEffect;
  Asset<SoundEffectAsset> buildUpSound, blastSound;
  Ref<VisualBoardShake> visualBoardShake;
  float shakeAmount = 10, shakeDuration = 0.4f;

 protected:
  Step RunVisualCombo(BombToBomb* combo, ComboLogicInput) override {
    DunmereGameBoard::VisualPiece* piece = VisualBoard->GetVisualPiece(combo->GetActivePiece());
    Ref<VisualBomb> bomb = piece ? piece->object()->get<VisualBomb>() : nullptr;
    if (!bomb) co_return;
    // Feedback, position and layer are copied here because the bomb is not to be touched after the
    // co_yield below: its animation may outlast it.
    HapticFeedbackType feedback = bomb->hapticFeedbackType;
    Vec3 at = bomb->place()->position();
    int layer = bomb->object()->layer();
    VisualBoard->SoundPlayer().Play(buildUpSound.get());
    co_yield bomb->RunComboAnimation();
    VisualBoard->SoundPlayer().Play(blastSound.get());
    VisualBoard->HapticFeedback().StartHapticFeedback(feedback);
    // The ripple system goes along as a parameter for the explosion effect.
    VisualBoard->Pool().SpawnEffectInstance(explosionEffect.get(), at - Vec3{0, 0, 2}, layer,
                                            {VisualBoard->object()->get<VisualRippleSystem>()});
    if (visualBoardShake) visualBoardShake->Shake(shakeAmount, shakeDuration);
  }
};
TYPE(VisualBombToBomb)

class VisualBombToRocket final : public VisualCombo<BombToRocket> {
 public:
  void fields(engine::Fields& f) override {
    f("comboEffect", comboEffect), f("effectZOffset", effectZOffset), f("bombToRocketComboSound", sound),
        f("rocketHeadEffect", rocketHeadEffect), f("usageEffect", usageEffect), f("launchSound", launchSound);
  }
  Asset<PowerComboEffect> comboEffect;
  Asset<BoardEffect> rocketHeadEffect, usageEffect;
  Asset<SoundEffectAsset> sound, launchSound;
  float effectZOffset = -2;

 protected:
  Step RunVisualCombo(BombToRocket* combo, ComboLogicInput input) override {
    VisualBoard->SoundPlayer().Play(sound.get());
    DunmereGameBoard::VisualPiece *from = VisualBoard->GetVisualPiece(input.PieceFrom),
                                  *to = VisualBoard->GetVisualPiece(input.PieceTo);
    // If PieceTo has no visual piece, the middle of the effect is taken from the cell where the
    // combo started.
    Vec3 at = to ? to->place()->position() : Vec3{input.Origin.ToVector2()};
    for (auto* piece : {from, to})
      if (piece) piece->object()->setActive(false);
    Ref<BoardEffect> whirl = VisualBoard->Pool().SpawnEffectInstance(
        comboEffect.get(), at + Vec3{0, 0, effectZOffset}, object()->layer(), {input});
    co_yield Fiber::Wait(combo->BuildupTime());
    // The effect would wait for ever without this call. The cast holds because comboEffect can
    // only be a PowerComboEffect.
    if (whirl) static_cast<PowerComboEffect&>(*whirl).Finish();
    VisualBoard->SoundPlayer().Play(launchSound.get());
    co_yield VisualRocketUtility::Run(combo->RocketState(), VisualBoard, rocketHeadEffect.get(),
                                      object()->layer(), usageEffect.get());
  }
};
TYPE(VisualBombToRocket)

class VisualRocketToRocket final : public VisualCombo<RocketToRocket> {
 public:
  void fields(engine::Fields& f) override {
    f("rocketHeadEffect", rocketHeadEffect), f("usageEffect", usageEffect), f("launchSound", launchSound);
  }
  Asset<BoardEffect> rocketHeadEffect, usageEffect;
  Asset<SoundEffectAsset> launchSound;

 protected:
  Step RunVisualCombo(RocketToRocket* combo, ComboLogicInput) override {
    VisualBoard->SoundPlayer().Play(launchSound.get());
    // There is no build-up here: the rockets are launched as soon as the combo starts.
    co_yield VisualRocketUtility::Run(combo->RocketState(), VisualBoard, rocketHeadEffect.get(),
                                      object()->layer(), usageEffect.get());
  }
};
TYPE(VisualRocketToRocket)

class VisualSeekerToAny final : public VisualCombo<SeekerToAny> {
 public:
  void fields(engine::Fields& f) override {
    f("liftOffFeedback", liftOffFeedback), f("impackFeedback", impackFeedback),
        f("liftOffSound", liftOffSound), f("impactSound", impactSound);
  }
  HapticFeedbackType liftOffFeedback = HapticFeedbackType::Light, impackFeedback = HapticFeedbackType::Medium;
  Asset<SoundEffectAsset> liftOffSound, impactSound;

 protected:
  Step RunVisualCombo(SeekerToAny* combo, ComboLogicInput) override {
    DunmereGameBoard::VisualPiece* seeker =
        combo->SeekerPiece ? VisualBoard->GetVisualPiece(combo->SeekerPiece) : nullptr;
    // Covers both a combo without a seeker and a seeker that has no visual piece.
    if (!seeker) {
      engine::logError("VisualSeekerToAny null piece ");
      co_return;
    }
    VisualBoard->HapticFeedback().StartHapticFeedback(liftOffFeedback);
    VisualBoard->SoundPlayer().Play(liftOffSound.get());
    // Only the payload is hidden, since the seeker's own object is what flies in Run().
    if (auto* payload = VisualBoard->GetVisualPiece(combo->PayloadPiece)) payload->object()->setActive(false);
    co_yield VisualSeekerUtility::Run(combo->State, seeker->object());
    // Reached only when Run() has ended, so this feedback marks the impact.
    VisualBoard->HapticFeedback().StartHapticFeedback(impackFeedback);
  }
};
TYPE(VisualSeekerToAny)

// What a magic piece made of a whole colour goes off with one sound.
class VisualMagicToAny final : public VisualCombo<MagicToAny> {
 public:
  void fields(engine::Fields& f) override {
    f("rocketSound", rocketSound), f("bombSound", bombSound), f("seekerSound", seekerSound);
  }
  Asset<SoundEffectAsset> rocketSound, bombSound, seekerSound;

 protected:
  Step RunVisualCombo(MagicToAny* combo, ComboLogicInput input) override {
    Piece* magic = combo->MagicPiece();
    // The magic piece may be either of the two that were swapped; the partner is the other one.
    const Piece* partner = magic == input.PieceFrom ? input.PieceTo : input.PieceFrom;
    // Anything that is neither a bomb nor a rocket gets the seeker's sound. The choice is made
    // before the first wait, so the partner is not needed afterwards.
    const auto& blast = partner->GetComponent<Bomb>()     ? bombSound
                        : partner->GetComponent<Rocket>() ? rocketSound
                                                          : seekerSound;
    // Two waits follow: first until the magic piece has its ActivatedMagicState, then until that
    // state's attackTime is down to 0. The sound is played once after both, however many pieces go
    // off.
    const ActivatedMagicState* state = nullptr;
    while (!(state = magic->Busyness.Get<ActivatedMagicState>())) co_yield nullptr;
    while (state->attackTime > 0) co_yield nullptr;
    VisualBoard->SoundPlayer().Play(blast.get());
  }
};
TYPE(VisualMagicToAny)

}  // namespace DunmereGameBoard
