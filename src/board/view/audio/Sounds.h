/*
 * Declares the board's sound and vibration outputs and the lifecycle handlers that connect them.
 * The board-wide systems begin with a null pointer to their player and receive it through Inject,
 * which the sound handler calls at Start timing and the haptic handler at Creation timing. Sounds
 * that belong to one piece are held by a separate visual component. The systems and handlers own
 * none of the injected objects, so these must live at least as long as their users.
 */
#pragma once

#include "board/view/effects/BoardEffect.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace DunmereGameBoard {

// The sounds of the whole board; silent until it is given a player.
class SoundEffectSystem final : public VisualSystem, public IGameBoardSoundPlayer {
 public:
  void fields(engine::Fields& f) override { f("swap", swap), f("clearFormation", clearFormation); }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void Play(const SoundEffectAsset* sound) override;
  void Inject(IManagedSoundEffectPlayer& player) { player_ = &player; }
  Asset<SoundEffectAsset> swap, clearFormation;

 private:
  IManagedSoundEffectPlayer* player_ = nullptr;
};

class SoundReactions final : public VisualComponent {
 public:
  void fields(engine::Fields& f) override { f("spawn", spawn), f("hit", hit), f("land", land); }
  void OnInitialized() override;
  Asset<SoundEffectAsset> spawn, hit, land;
};

// The device's own vibration.
struct DeviceHapticFeedback final : IHapticFeedback {
  void StartHapticFeedback(HapticFeedbackType type) override { engine::haptics::start(type); }
  bool IsDeviceSupported() const override { return engine::haptics::supported(); }
};

class GameboardHapticFeedback final : public VisualSystem,
                                      public IHapticFeedbackContainer,
                                      public IHapticFeedbackComponent {
 public:
  void fields(engine::Fields& f) override {
    f("invalidSwapAndTap", invalidSwapAndTap), f("clearCluster", clearCluster),
        f("mergeIntoPowerPiece", mergeIntoPowerPiece);
    f("normalPieceDefinition", normalPieceDefinition);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  // Gives null until Inject has run, so a caller has to allow for a board without haptics.
  IHapticFeedback* GetHapticFeedback() override { return feedback_; }
  void Inject(IHapticFeedback& feedback) override { feedback_ = &feedback; }
  HapticFeedbackType invalidSwapAndTap = HapticFeedbackType::Error, clearCluster = HapticFeedbackType::Light,
                     mergeIntoPowerPiece = HapticFeedbackType::Medium;
  std::string normalPieceDefinition;

 private:
  IHapticFeedback* feedback_ = nullptr;
};

// Give the board's systems the players that only the composed game has.
class SoundEffectSystemLifeCycleHandler final : public ComponentLifecycleHandler<SoundEffectSystem> {
 public:
  // The pointer must not be null: it is dereferenced here, in the initializer list, and kept as a
  // reference.
  explicit SoundEffectSystemLifeCycleHandler(IManagedSoundEffectPlayer* player)
      : ComponentLifecycleHandler(InitializationTiming::Start), player_(*player) {}
  void InitializeComponent(SoundEffectSystem* system) override { system->Inject(player_); }

 private:
  IManagedSoundEffectPlayer& player_;
};
// Bound to the interface rather than to one class, so a component takes part by implementing
// IHapticFeedbackComponent.
class HapticFeedbackLifecycleHandler final : public ComponentLifecycleHandler<IHapticFeedbackComponent> {
 public:
  explicit HapticFeedbackLifecycleHandler(IHapticFeedback& feedback)
      : ComponentLifecycleHandler(InitializationTiming::Creation), feedback_(feedback) {}
  void InitializeComponent(IHapticFeedbackComponent* component) override { component->Inject(feedback_); }

 private:
  IHapticFeedback& feedback_;
};
// Owns its parts on the heap, so their addresses stay valid when the struct is moved out of Build.
// Members are destroyed in reverse order, so the handler, which holds a reference to a haptic
// feedback, goes first.
struct HapticFeedbackSystem {
  std::unique_ptr<HapticFeedbackDecorator> hapticFeedback;
  std::unique_ptr<DeviceHapticFeedback> device;
  std::unique_ptr<HapticFeedbackLifecycleHandler> handler;
  static HapticFeedbackSystem Build(IHapticFeedbackSettings* settings);
};

}  // namespace DunmereGameBoard
