/*
 * Puts an engine audio source behind IAudioSource, so that pool and players work without the
 * engine's component. Most calls go straight through to source_; playing state, progress,
 * destruction and release first check that it is still there. The factory creates both components
 * on one object and joins them with SetSource() before anyone borrows the result.
 */
#pragma once

#include "engine/audio/AudioSource.h"
#include "foundation/sound/IAudioSource.h"

namespace DunmereGameBoard {

// One engine source on a scene object of its own.
class AudioSourceWrapper final : public Component, public IAudioSource {
 public:
  void SetSource(engine::AudioSource* source) { source_ = source; }

  // False before SetSource() and once the engine's source is gone.
  bool IsActive() const override { return static_cast<bool>(source_); }
  bool IsPlaying() const override { return IsActive() && source_->playing(); }
  // From here on the plain getters and setters use source_ unchecked, so they need an active
  // source.
  bool Loop() const override { return source_->loop; }
  void SetLoop(bool loop) override { source_->loop = loop; }
  float Volume() const override { return source_->volume; }
  void SetVolume(float volume) override { source_->volume = volume; }
  float MaxVolume() const override { return source_->maxVolume; }
  void SetMaxVolume(float volume) override { source_->maxVolume = volume; }
  float Time() const override { return source_->time(); }
  void SetTime(float seconds) override { source_->setTime(seconds); }
  float Pitch() const override { return source_->pitch; }
  void SetPitch(float pitch) override { source_->pitch = pitch; }
  float Progress() const override;
  engine::SoundClip* Clip() const override { return source_->clip(); }
  void SetClip(engine::SoundClip* clip) override { source_->setClip(clip); }
  void Play() override { source_->play(); }
  void Stop() override { source_->stop(); }
  void Pause() override { source_->pause(); }
  void UnPause() override { source_->resume(); }
  void Destroy(float delay) override;
  void Release() override;
  // Passes the component's end on to listeners that know just the interface.
  void destroyed() override { OnDestroyed(*this); }

 private:
  Ref<engine::AudioSource> source_;
};

// The pool turns to this when it has no idle source left to lend.
class AudioSourceFactory final : public IAudioSourceFactory {
 public:
  Ref<IAudioSource> CreateAudioSource() override;
};

}  // namespace DunmereGameBoard
