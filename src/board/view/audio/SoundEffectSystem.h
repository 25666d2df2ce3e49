#pragma once

#include "board/view/audio/Feedback.h"
#include "board/view/core/VisualSystem.h"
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

// Give the board's systems the players that only the composed game has.
class SoundEffectSystemLifeCycleHandler final : public ComponentLifecycleHandler<SoundEffectSystem> {
 public:
  explicit SoundEffectSystemLifeCycleHandler(IManagedSoundEffectPlayer* player)
      : ComponentLifecycleHandler(InitializationTiming::Start), player_(*player) {}
  void InitializeComponent(SoundEffectSystem* system) override { system->Inject(player_); }

 private:
  IManagedSoundEffectPlayer& player_;
};

}  // namespace DunmereGameBoard
