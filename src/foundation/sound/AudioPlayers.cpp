/*
 * Makes players for single sounds and reuses them. A sound effect is played on every call, while
 * music changes over: the wanted piece starts unless it already plays, and the others that play
 * are stopped with the same fade.
 */
#include "foundation/sound/AudioPlayers.h"

#include <algorithm>

namespace DunmereGameBoard {

std::unique_ptr<ISoundEffectPlayer> AudioPlayerFactory::CreateSoundEffectPlayer(
    const ISoundEffectAsset& asset) {
  auto player = std::make_unique<SoundEffectPlayer>(*random_, audioSettings_, audioSourcePool_,
                                                    audioAssetLoader_, asset);
  // Listeners get the player before the caller does, and so before ManagedSoundEffectPlayer first
  // plays it.
  PlayerCreated(*player);
  return player;
}

std::unique_ptr<IMusicPlayer> AudioPlayerFactory::CreateMusicPlayer(const IMusicAsset& asset) {
  return std::make_unique<MusicPlayer>(audioSettings_, audioSourcePool_, audioAssetLoader_, asset);
}

ISoundEffectPlayer& ManagedSoundEffectPlayer::Play(const ISoundEffectAsset* asset) {
  if (!asset) return nullPlayer_;
  // A sound not met before gets an empty pointer here, which the next line fills.
  auto& player = players_[asset];
  if (!player) player = factory_.CreateSoundEffectPlayer(*asset);
  player->Play();
  return *player;
}

void ManagedMusicPlayer::Play(const IMusicAsset* asset, float fadeDuration) {
  if (!asset) return;
  auto known = [&](const auto& m) { return m.first == asset; };
  auto at = std::find_if(musicInstances_.begin(), musicInstances_.end(), known);
  if (at == musicInstances_.end()) {
    musicInstances_.emplace_back(asset, factory_.CreateMusicPlayer(*asset));
    // Adding may have moved the vector's storage, so the old iterator can't be used any more.
    at = musicInstances_.end() - 1;
  }
  if (!at->second->IsPlaying()) at->second->Play(fadeDuration);
  for (auto& [other, player] : musicInstances_)
    if (other != asset && player->IsPlaying()) player->Stop(fadeDuration);
}

void ManagedMusicPlayer::Stop() {
  for (auto& [asset, player] : musicInstances_) player->Stop(0);
}

}  // namespace DunmereGameBoard
