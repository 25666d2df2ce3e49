/*
 * Keeps the player's sound choices in memory and on the device, and loads clips on demand.
 * Settings are read once, in the constructor, and stored again by the setters. The loader fills
 * its memory at the first request for a list and answers from it until that list is unloaded.
 */
#include "foundation/sound/AudioServices.h"

#include <fmt/format.h>

#include "engine/core/Environment.h"
#include "engine/math/Math.h"
#include "engine/storage/Storage.h"

namespace DunmereGameBoard {

namespace storage = engine::storage;

// With nothing stored, effects and music are on at full volume; a stored volume outside 0 to 1 is
// brought into that range.
AudioSettings::AudioSettings()
    : soundEffects_(storage::getInt("Audio.SoundEffects", 1) != 0),
      music_(storage::getInt("Audio.Music", 1) != 0),
      musicVolume_(engine::clamp01(storage::getFloat("Audio.MusicVolume", 1))) {}

void AudioSettings::SetMusicVolume(float volume) {
  musicVolume_ = engine::clamp01(volume);
  storage::setFloat("Audio.MusicVolume", musicVolume_);
}

void AudioSettings::AllowSoundEffects(bool allowed) {
  soundEffects_ = allowed;
  storage::setInt("Audio.SoundEffects", allowed);
}

void AudioSettings::AllowMusic(bool allowed) {
  // Without this, repeating a choice would raise MusicOn or MusicOff again.
  if (music_ == allowed) return;
  music_ = allowed;
  storage::setInt("Audio.Music", allowed);
  (allowed ? MusicOn : MusicOff)();
}

const LoadedSoundData& AudioAssetLoader::LoadAudioClips(const IClipEntryList& list) {
  // Finds or adds in one step. The key is the list's address and the clips point at its entries,
  // so the list must stay alive and unchanged until it is unloaded.
  auto [at, isNew] = loaded_.try_emplace(&list);
  if (isNew)
    for (const ClipEntry& entry : list.ClipEntries()) {
      auto* clip = engine::resources::load<engine::SoundClip>(entry.AudioClipGuid());
      // A missing clip is only logged and still takes its place, so the clips match the entries
      // one to one.
      if (!clip) engine::logError(fmt::format("There is no sound \"{}\"", entry.AudioClipGuid()));
      at->second.clips.push_back({clip, &entry});
    }
  // Stays valid while other lists are loaded, since std::map doesn't move its elements, but not
  // after this list is unloaded.
  return at->second;
}

}  // namespace DunmereGameBoard
