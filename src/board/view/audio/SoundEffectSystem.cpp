/*
 * Plays a sound when the board reports a swap or is about to clear a cluster, by listening to
 * events from OnGameBoardChange on.
 */
#include "board/view/audio/SoundEffectSystem.h"

#include "board/rules/MatchingSystem.h"
#include "board/view/core/VisualBoard.h"
#include "foundation/composition/Producer.h"

namespace DunmereGameBoard {

TYPE(SoundEffectSystem)

void SoundEffectSystem::Play(const SoundEffectAsset* sound) {
  // Without a player the sound is dropped silently.
  if (player_) player_->Play(sound);
}

void SoundEffectSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard&) {
  Ref<Component> self = this;
  gameBoard.Input.OnSwap.add(self, [this] { Play(swap.get()); });
  // A board without a MatchingSystem still gets the swap sound.
  if (auto* matching = gameBoard.GetSystem<MatchingSystem>())
    matching->WillClearCluster.add(self, [this](std::vector<Coord>&) { Play(clearFormation.get()); });
}

SERVICE(SoundEffectSystemLifeCycleHandler, IManagedSoundEffectPlayer)

}  // namespace DunmereGameBoard
