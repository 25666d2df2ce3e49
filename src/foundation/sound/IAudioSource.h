#pragma once

#include "engine/core/Event.h"
#include "engine/scene/Ref.h"
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

// A source of sound that players borrow from the pool. Held through Ref: it may go with its scene object.
class IAudioSource {
 public:
  virtual bool IsActive() const = 0;
  virtual bool IsPlaying() const = 0;
  virtual bool Loop() const = 0;
  virtual void SetLoop(bool loop) = 0;
  virtual float Volume() const = 0;
  virtual void SetVolume(float volume) = 0;
  virtual float MaxVolume() const = 0;
  virtual void SetMaxVolume(float volume) = 0;
  virtual float Time() const = 0;
  virtual void SetTime(float seconds) = 0;
  virtual float Pitch() const = 0;
  virtual void SetPitch(float pitch) = 0;
  virtual float Progress() const = 0;  // 1 when nothing plays
  virtual engine::SoundClip* Clip() const = 0;
  virtual void SetClip(engine::SoundClip* clip) = 0;
  engine::Event<IAudioSource&> OnDestroyed;
  virtual void Play() = 0;
  virtual void Stop() = 0;
  virtual void Pause() = 0;
  virtual void UnPause() = 0;
  virtual void Destroy(float delay) = 0;
  virtual void Release() = 0;  // as new, for its next user

 protected:
  ~IAudioSource() = default;
};

class IAudioSourceFactory {
 public:
  virtual ~IAudioSourceFactory() = default;
  virtual Ref<IAudioSource> CreateAudioSource() = 0;
};

class IAudioSourcePool {
 public:
  virtual ~IAudioSourcePool() = default;
  // None when the sound holds as many as it may and drops further requests.
  virtual Ref<IAudioSource> AcquireSoundEffectSource(const ISoundAsset& asset) = 0;
  virtual void ReleaseAudioSource(const ISoundAsset& asset, const Ref<IAudioSource>& source) = 0;
  virtual std::int32_t NumOfAudioSourcesPlaying() const = 0;
  virtual void ClearPoolAndReleaseAllAudioSources() = 0;
};

}  // namespace DunmereGameBoard
