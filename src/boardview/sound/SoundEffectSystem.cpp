/*
 * Turns events of the board, its view and the interface into sounds. OnGameBoardChange subscribes
 * to the board's events, and the handlers end in Play, which passes the asset to the injected
 * player. Clears take a detour through PlayClear, which chooses the sound by how many waves the
 * current move has set off. The life cycle handler injects that player and uses it directly for
 * button clicks and for sounds that come with something shown.
 */
#include "boardview/sound/SoundEffectSystem.h"

#include <algorithm>

#include "board/rules/MatchingSystem.h"
#include "board/rules/ShuffleSystem.h"
#include "boardview/core/VisualBoard.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "engine/canvas/Button.h"
#include "engine/core/Environment.h"
#include "engine/resources/Resources.h"
#include "foundation/composition/Producer.h"
#include "foundation/sound/SoundWhenShown.h"

namespace DunmereGameBoard {

TYPE(SoundEffectSystem)

void SoundEffectSystem::Play(const SoundEffectAsset* sound) {
  if (player_) player_->Play(sound);
}

void SoundEffectSystem::OnGameBoardChange(GameBoard& gameBoard, VisualBoard& visualBoard) {
  Ref<Component> self = this;
  gameBoard.Input.OnSwap.add(self, [this] { Play(swap.get()); });
  gameBoard.Input.MadeMove.add(self, [this](const SwapInputInfo&) { cascade_ = 0; });
  gameBoard.Input.InvalidTap.add(self, [this, &visualBoard](Coord at) {
    if (visualBoard.TryGetTopVisualPieceInCell(at)) Play(tapRefused.get());
  });
  refused_ = visualBoard.SwapIsRefused.add(self, [this] { Play(swapRefused.get()); });
  if (auto* revealing = object()->get<VisualBoardRevealSystem>())
    revealed_ = revealing->PiecesAppear.add(self, [this] { Play(reveal.get()); });
  // Plays only on the way down to the limit: 6 to 5 sounds, 4 to 5 after a gain doesn't. As
  // `before` starts at 0, a first report of 5 is silent too.
  gameBoard.MovesTracker.MovesAmountChanged.add(self, [this, before = 0](std::int32_t left) mutable {
    if (left == fewMovesLeft && before > left) Play(fewMoves.get());
    before = left;
  });
  if (auto* matching = gameBoard.GetSystem<MatchingSystem>())
    matching->WillClearCluster.add(self, [this](std::vector<Coord>&) { PlayClear(); });
  // Told anew on every step of the shuffle.
  if (auto* shuffling = gameBoard.GetSystem<ShuffleSystem>())
    shuffling->OnShuffleMadeChanges.add(self, [this] {
      const double now = engine::environment().now;
      // The time is stored even when nothing plays, so steps 0.1 s apart sound once, at the first.
      if (now - std::exchange(lastShuffled_, now) > 0.2) Play(shuffle.get());
    });
}

void SoundEffectSystem::PlayClear() {
  const double now = engine::environment().now;
  // Returns before cascade_ is advanced, so clusters cleared together count as one wave.
  if (now - std::exchange(lastCleared_, now) < 0.01) return;  // one sound for all of one step
  const std::size_t wave = cascade_++;
  const bool climbs = wave > 0 && !clearCascades.empty();
  // With three climbing sounds, wave 0 plays clearFormation, wave 1 takes index 0, and wave 3 and
  // later ones stay at index 2.
  Play(climbs ? clearCascades[std::min(wave, clearCascades.size()) - 1].get() : clearFormation.get());
}

SoundEffectSystemLifeCycleHandler::SoundEffectSystemLifeCycleHandler(IManagedSoundEffectPlayer* player)
    : ComponentLifecycleHandler(InitializationTiming::Start), player_(*player) {
  appeared_ = SoundWhenShown::Appeared.add([this](const SoundEffectAsset& sound) { player_.Play(&sound); });
  clicked_ = engine::Button::anyClicked.add(
      [this](engine::Button&) { player_.Play(engine::resources::load<SoundEffectAsset>("Sounds/button")); });
}

SERVICE(SoundEffectSystemLifeCycleHandler, IManagedSoundEffectPlayer)

}  // namespace DunmereGameBoard
