#pragma once

#include <map>

#include "engine/core/Event.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

// What the player allows to sound.
class IAudioSettings {
 public:
  virtual ~IAudioSettings() = default;
  engine::Event<> MusicOn;
  engine::Event<> MusicOff;
  virtual bool IsAllowedToPlaySoundEffects() const = 0;
  virtual bool IsAllowedToPlayMusic() const = 0;
  virtual float MusicVolume() const = 0;
  virtual void SetMusicVolume(float volume) = 0;
};

// Keeps the player's choice on the device.
class AudioSettings final : public IAudioSettings {
 public:
  AudioSettings();
  bool IsAllowedToPlaySoundEffects() const override { return soundEffects_; }
  bool IsAllowedToPlayMusic() const override { return music_; }
  float MusicVolume() const override { return musicVolume_; }
  void SetMusicVolume(float volume) override;
  void AllowSoundEffects(bool allowed);
  void AllowMusic(bool allowed);

 private:
  bool soundEffects_, music_;
  float musicVolume_;
};

struct LoadedClip {
  engine::SoundClip* audioClip = nullptr;  // none: not loaded
  const ClipEntry* definition = nullptr;
};
struct LoadedSoundData {
  std::vector<LoadedClip> clips;
  std::int32_t Count() const { return static_cast<std::int32_t>(clips.size()); }
};

class IAudioAssetLoader {
 public:
  virtual ~IAudioAssetLoader() = default;
  // One clip for each entry; asked on every play, so what is loaded is answered from memory.
  virtual const LoadedSoundData& LoadAudioClips(const IClipEntryList& list) = 0;
  virtual void UnloadAudioClips(const IClipEntryList& list) = 0;
};

// Finds clips among the game's resources: their guid is the path.
class AudioAssetLoader final : public IAudioAssetLoader {
 public:
  const LoadedSoundData& LoadAudioClips(const IClipEntryList& list) override;
  void UnloadAudioClips(const IClipEntryList& list) override { loaded_.erase(&list); }

 private:
  std::map<const IClipEntryList*, LoadedSoundData> loaded_;
};

}  // namespace DunmereGameBoard
