#include "foundation/sound/AudioPlayers.h"

#include <algorithm>

namespace DunmereGameBoard {

std::unique_ptr<ISoundEffectPlayer> AudioPlayerFactory::CreateSoundEffectPlayer(
    const ISoundEffectAsset& asset) {
  auto player =
      std::make_unique<SoundEffectPlayer>(*random, audioSettings, audioSourcePool, audioAssetLoader, asset);
  PlayerCreated(*player);
  return player;
}

std::unique_ptr<IMusicPlayer> AudioPlayerFactory::CreateMusicPlayer(const IMusicAsset& asset) {
  return std::make_unique<MusicPlayer>(audioSettings, audioSourcePool, audioAssetLoader, asset);
}

ISoundEffectPlayer& ManagedSoundEffectPlayer::Play(const ISoundEffectAsset* asset) {
  if (!asset) return nullPlayer;
  auto& player = players[asset];
  if (!player) player = factory.CreateSoundEffectPlayer(*asset);
  player->Play();
  return *player;
}

void ManagedMusicPlayer::Play(const IMusicAsset* asset, float fadeDuration) {
  if (!asset) return;
  auto known = [&](const auto& m) { return m.first == asset; };
  auto at = std::find_if(musicInstances.begin(), musicInstances.end(), known);
  if (at == musicInstances.end()) {
    musicInstances.emplace_back(asset, factory.CreateMusicPlayer(*asset));
    at = musicInstances.end() - 1;
  }
  if (!at->second->IsPlaying()) at->second->Play(fadeDuration);
  for (auto& [other, player] : musicInstances)
    if (other != asset && player->IsPlaying()) player->Stop(fadeDuration);
}

void ManagedMusicPlayer::Stop() {
  for (auto& [asset, player] : musicInstances) player->Stop(0);
}

}  // namespace DunmereGameBoard
