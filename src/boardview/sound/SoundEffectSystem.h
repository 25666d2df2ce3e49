#pragma once

#include "boardview/core/Feedback.h"
#include "boardview/core/VisualSystem.h"
#include "foundation/lifecycle/LifecycleBroadcasting.h"

namespace DunmereGameBoard {

// The sounds of the whole board; silent until it is given a player.
class SoundEffectSystem final : public VisualSystem, public IGameBoardSoundPlayer {
 public:
  void fields(engine::Fields& f) override {
    f("swap", swap), f("swapRefused", swapRefused), f("tapRefused", tapRefused), f("shuffle", shuffle),
        f("reveal", reveal), f("fewMoves", fewMoves);
    f("clearFormation", clearFormation), f("clearCascades", clearCascades);
  }
  void OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) override;
  void Play(const SoundEffectAsset* sound) override;
  void Inject(IManagedSoundEffectPlayer& player) { player_ = &player; }
  Asset<SoundEffectAsset> swap, swapRefused, tapRefused, shuffle, reveal, fewMoves, clearFormation;
  std::vector<Asset<SoundEffectAsset>> clearCascades;  // matches after the first one of a move climb

  static constexpr std::int32_t fewMovesLeft = 5;

 private:
  void PlayClear();
  std::size_t cascade_ = 0;  // waves of matches since the last move
  engine::ScopedToken refused_, revealed_;
  double lastCleared_ = -1, lastShuffled_ = -1;  // on the board's clock
  IManagedSoundEffectPlayer* player_ = nullptr;
};

// Gives the board its player, which only the composed game has, and plays what the interface lets be heard.
class SoundEffectSystemLifeCycleHandler final : public ComponentLifecycleHandler<SoundEffectSystem> {
 public:
  explicit SoundEffectSystemLifeCycleHandler(IManagedSoundEffectPlayer* player);
  void InitializeComponent(SoundEffectSystem* system) override { system->Inject(player_); }

 private:
  IManagedSoundEffectPlayer& player_;
  engine::ScopedToken appeared_, clicked_;
};

}  // namespace DunmereGameBoard
