/*
 * Plays the sounds, effects, shakes and haptics of power piece combinations. A shared template
 * listens to the board's combo event, picks out its own logic type by cast and runs a coroutine
 * that its subclass supplies. The coroutines take their timing from the combo logic: they poll its
 * state, wait its build-up time or run a helper over its state. Piece visuals are looked up
 * through the board and may be absent, so they are tested before use. PowerComboEffect is the
 * whirl that the bomb and rocket combination spawns and later ends.
 */
#include <cmath>

#include "board/view/core/VisualBoard.h"
#include "board/view/core/VisualBoardDarkening.h"
#include "board/view/core/VisualBoardShake.h"
#include "board/view/effects/VisualBomb.h"
#include "board/view/effects/VisualMagic.h"
#include "board/view/effects/VisualRippleSystem.h"
#include "board/view/effects/VisualRocket.h"
#include "board/view/effects/VisualSeeker.h"
#include "engine/core/Environment.h"

// What the player sees when two power pieces meet.
namespace DunmereGameBoard {
namespace {

// Shows one kind of combination; the others pass by.
template <class T>
class VisualCombo : public VisualSystem {
 public:
  void OnGameBoardChange(GameBoard& gameBoard, DunmereGameBoard::VisualBoard& visualBoard) override {
    VisualBoard = &visualBoard;
    // The board must have a PowerComboSystem, as the result is used unchecked.
    gameBoard.GetSystem<PowerComboSystem>()->ComboStarted.add(
        Ref<Component>(this), [this](const PowerComboSystem::ComboEventInfo& info) {
          // The input is passed by value because the coroutine runs on after the event returns.
          // The combo stays a raw pointer, so it must outlive the run.
          if (auto* combo = dynamic_cast<T*>(info.Logic)) fiberRunner_.Run(RunVisualCombo(combo, info.Input));
        });
  }
  void frame() override { fiberRunner_.Step(); }

 protected:
  virtual Step RunVisualCombo(T* combo, ComboLogicInput input) = 0;
  DunmereGameBoard::VisualBoard* VisualBoard = nullptr;

 private:
  // Manual fibers advance when frame() steps them, so the visuals stand still if this system gets
  // no frames.
  FiberRunner fiberRunner_{FiberBucket::Manual};
};

}  // namespace

// Two pictures that whirl round each other until the blow.
class PowerComboEffect final : public BoardEffect {
 public:
  struct PieceSpriteEntry {
    std::string id;
    Asset<engine::Sprite> sprite;
    void fields(engine::Fields& f) { f("id", id), f("sprite", sprite); }
  };
  void fields(engine::Fields& f) override {
    f("swapAnimation", swapAnimation), f("distance", distance), f("firstPieceSpriteRenderer", first),
        f("secondPieceSpriteRenderer", second);
    f("spriteEntries", spriteEntries), f("scale", scale);
  }
  // Raises a flag that the loop sees on its next pass. The whirl has no length of its own and
  // spins until its owner calls this.
  void Finish() { shouldFinish_ = true; }
  Curve swapAnimation, distance, scale;  // turns, and how far apart, in cells
  Ref<engine::SpriteRenderer> first, second;
  std::vector<PieceSpriteEntry> spriteEntries;

 protected:
  Step AnimationLogic(EffectParameters parameters) override {
    // A flag left from an earlier run of the same instance would end the loop before its first
    // frame.
    shouldFinish_ = false;
    auto* input = FindParameter<ComboLogicInput>(parameters);
    if (!input) co_return;
    auto show = [this](const Ref<engine::SpriteRenderer>& r, const Piece* piece) {
      // Cleared first, so a piece without an entry shows nothing instead of an earlier picture. If
      // an id is listed twice, the last entry wins.
      r->sprite = {};
      for (const PieceSpriteEntry& e : spriteEntries)
        if (e.id == piece->Definition().id) r->sprite = e.sprite;
    };
    show(first, input->PieceFrom), show(second, input->PieceTo);
    // The first picture starts on the side the swap came from. SwappedFrom (4, 3) with Origin (3,
    // 3) gives (1, 0) and angle 0; SwappedFrom (3, 4) gives (0, 1) and a quarter turn.
    Coord way = input->SwappedFrom - input->Origin;
    float start = std::atan2(static_cast<float>(way.y), static_cast<float>(way.x));
    for (float t = 0; !shouldFinish_; t += engine::environment().delta) {
      // A swapAnimation value of 0.5 adds half a turn. The distance is halved because the pictures
      // sit on opposite sides of the centre: 1 puts them 0.5 away on either side.
      float angle = start + swapAnimation.evaluate(t) * 2 * engine::pi, apart = distance.evaluate(t) / 2;
      Vec2 at{std::cos(angle) * apart, std::sin(angle) * apart};
      // The small z difference keeps the pictures at separate depths when they cross.
      first->place()->setPosition({at, -0.01f}), second->place()->setPosition({-at, 0});
      first->place()->setScale(scale.evaluate(t)), second->place()->setScale(scale.evaluate(t));
      co_yield nullptr;
    }
  }

 private:
  bool shouldFinish_ = false;
};
TYPE(PowerComboEffect)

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
  // The build-up lasts until the combo logic reaches Executing, so the blast follows the game's
  // timing and not the length of the build-up effect. If the piece has no VisualMagic, neither
  // part is shown.
  Step RunVisualCombo(MagicToMagic* combo, ComboLogicInput input) override {
    auto* darkness = VisualBoard->object()->get<VisualBoardDarkening>();
    DunmereGameBoard::VisualPiece* piece = VisualBoard->GetVisualPiece(input.PieceFrom);
    Ref<VisualMagic> magic = piece ? piece->object()->get<VisualMagic>() : nullptr;
    if (!magic) co_return;
    // Layer and position are read now because the magic visual may be gone when the blast spawns.
    // The Ref is tested again after the wait for the same reason.
    int layer = magic->object()->layer();
    Vec3 at = magic->place()->position();
    // Darkness comes on after the early exit above, so leaving there cannot keep the board dark.
    if (darkness) darkness->PlaceGameObjectInFront(magic->EffectPivot()), darkness->EnableDarkness();
    VisualBoard->Pool().SpawnEffectInstance(buildUpEffect.get(), at - Vec3{0, 0, 12}, layer);
    magic->StartMagicToMagicAnimation(input);
    VisualBoard->SoundPlayer().Play(buildUpSound.get());
    while (combo->State != MagicToMagicState::Executing) co_yield nullptr;
    if (visualBoardShake) visualBoardShake->Shake(shakeAmount, shakeDuration);
    VisualBoard->SoundPlayer().Play(blastSound.get());
    if (magic) magic->StopMagicToMagicAnimation();
    if (darkness) darkness->DisableDarkness();
    VisualBoard->Pool().SpawnEffectInstance(blastEffect.get(), at - Vec3{0, 0, 12}, layer);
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
  // Takes its bomb from the combo's active piece, not from the swap input, and ends quietly if
  // that piece has no bomb visual.
  Step RunVisualCombo(BombToBomb* combo, ComboLogicInput) override {
    DunmereGameBoard::VisualPiece* piece = VisualBoard->GetVisualPiece(combo->GetActivePiece());
    Ref<VisualBomb> bomb = piece ? piece->object()->get<VisualBomb>() : nullptr;
    if (!bomb) co_return;
    // These three values are copied before the wait; the blast needs nothing more from the bomb,
    // which is not tested again.
    HapticFeedbackType feedback = bomb->hapticFeedbackType;
    Vec3 at = bomb->place()->position();
    int layer = bomb->object()->layer();
    VisualBoard->SoundPlayer().Play(buildUpSound.get());
    // The blast sound, haptics, effect and shake are held back until this animation ends.
    co_yield bomb->RunComboAnimation();
    VisualBoard->SoundPlayer().Play(blastSound.get());
    VisualBoard->HapticFeedback().StartHapticFeedback(feedback);
    // The ripple system travels in the parameter list, where an effect can find it by type, as
    // PowerComboEffect finds its ComboLogicInput.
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
  // Added to the piece's z, so a piece at z 0 gets its whirl at -2.
  float effectZOffset = -2;

 protected:
  Step RunVisualCombo(BombToRocket* combo, ComboLogicInput input) override {
    VisualBoard->SoundPlayer().Play(sound.get());
    DunmereGameBoard::VisualPiece *from = VisualBoard->GetVisualPiece(input.PieceFrom),
                                  *to = VisualBoard->GetVisualPiece(input.PieceTo);
    // Without a visual for the target piece, the origin's board coordinates serve as the position.
    Vec3 at = to ? to->place()->position() : Vec3{input.Origin.ToVector2()};
    // The whirl draws pictures of both pieces, so their own visuals are hidden to avoid showing
    // them twice.
    for (auto* piece : {from, to})
      if (piece) piece->object()->setActive(false);
    // The whirl needs the input in its parameters; without it the animation ends at once.
    Ref<BoardEffect> whirl = VisualBoard->Pool().SpawnEffectInstance(
        comboEffect.get(), at + Vec3{0, 0, effectZOffset}, object()->layer(), {input});
    co_yield Fiber::Wait(combo->BuildupTime());
    // The instance may be gone after the wait, hence the test. The cast holds because comboEffect
    // is typed as a PowerComboEffect asset.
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
    // Started before the yield, which would otherwise delay it until the rockets are done.
    VisualBoard->SoundPlayer().Play(launchSound.get());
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
    // A missing seeker is logged and ends the visuals, as there would be no object for the helper
    // to move.
    if (!seeker) {
      engine::logError("VisualSeekerToAny null piece ");
      co_return;
    }
    VisualBoard->HapticFeedback().StartHapticFeedback(liftOffFeedback);
    VisualBoard->SoundPlayer().Play(liftOffSound.get());
    // The payload is optional here: one without a visual is skipped and the seeker still runs.
    if (auto* payload = VisualBoard->GetVisualPiece(combo->PayloadPiece)) payload->object()->setActive(false);
    co_yield VisualSeekerUtility::Run(combo->State, seeker->object());
    // Comes after the yield so that it is felt when the seeker's run is over.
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
    // The magic piece can be on either side of the swap. If it is PieceFrom, PieceTo decides the
    // sound, and the other way round.
    const Piece* partner = magic == input.PieceFrom ? input.PieceTo : input.PieceFrom;
    // Bomb is tested before Rocket, and a partner with neither gets the seeker sound. The
    // reference is to a field of this system, so it lasts across the waits below.
    const auto& blast = partner->GetComponent<Bomb>()     ? bombSound
                        : partner->GetComponent<Rocket>() ? rocketSound
                                                          : seekerSound;
    // Waits twice: until the magic piece carries its activated state, then until attackTime has
    // run down to zero. The pointer is kept between frames, so the state must stay in place during
    // the second wait.
    const ActivatedMagicState* state = nullptr;
    while (!(state = magic->Busyness.Get<ActivatedMagicState>())) co_yield nullptr;
    while (state->attackTime > 0) co_yield nullptr;
    VisualBoard->SoundPlayer().Play(blast.get());
  }
};
TYPE(VisualMagicToAny)

}  // namespace DunmereGameBoard
