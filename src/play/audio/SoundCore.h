#pragma once

#include <unordered_map>

#include "engine/audio/AudioSource.h"
#include "engine/core/Event.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/random/Random.h"

// Sounds and music of the game: assets that say what may sound, and how often at once.
namespace DunmereGameBoard {

using engine::AudioSource;
using engine::Ref;

struct ClipEntry {
  std::string audioClip;  // where the sound lies
  float volume = 1, randomWeight = 1;
  void fields(engine::Fields& f) { f("audioClip", audioClip), f("volume", volume), f("randomWeight", randomWeight); }
};
class SoundAsset {
 public:
  void fields(engine::Fields& f) { f("audioData", audioData), f("maxPool", maxPool), f("ignoreAtMaxPoolSize", ignoreAtMaxPoolSize); }
  std::vector<ClipEntry> audioData;
  std::int32_t maxPool = 2;          // sources it may hold at once
  bool ignoreAtMaxPoolSize = false;  // else it takes over the one that has played furthest
};

enum class PitchMode : std::int32_t { Multiplier = 0, Tonal = 1 };
ENUM(PitchMode, Multiplier, Tonal)

class SoundEffectAsset final : public SoundAsset {
 public:
  void fields(engine::Fields& f) {
    SoundAsset::fields(f);
    f("cooldown", cooldown), f("pitchVariance", pitchVariance), f("pitchForAllVariations", pitchForAllVariations), f("sequentialPitch", sequentialPitch);
    f("pitchMode", pitchMode), f("lowerVolumePerPlayingSound", lowerVolumePerPlayingSound);
  }
  float cooldown = 0, pitchVariance = 0, pitchForAllVariations = 1, sequentialPitch = 0;
  DunmereGameBoard::PitchMode pitchMode = DunmereGameBoard::PitchMode::Multiplier;
  float lowerVolumePerPlayingSound = 0;
};
class MusicAsset final : public SoundAsset {
 public:
  void fields(engine::Fields& f) { SoundAsset::fields(f); }
};

class IAudioSettings {
 public:
  virtual ~IAudioSettings() = default;
  virtual bool IsAllowedToPlaySoundEffects() const = 0;
  virtual bool IsAllowedToPlayMusic() const = 0;
  virtual float MusicVolume() const = 0;
  engine::Event<> MusicOn, MusicOff;
};
struct OpenAudioSettings final : IAudioSettings {
  bool IsAllowedToPlaySoundEffects() const override { return true; }
  bool IsAllowedToPlayMusic() const override { return true; }
  float MusicVolume() const override { return 1; }
};

// Hands out the game's sources: a few to each sound, reused when they have ended.
class AudioSourcePool {
 public:
  AudioSource* AcquireSoundEffectSource(const SoundAsset& asset);  // none when the sound holds all it may
  void ReleaseAudioSource(const SoundAsset& asset, AudioSource* source);
  std::int32_t NumOfAudioSourcesPlaying() const;
  void ClearPoolAndReleaseAllAudioSources();

 private:
  std::unordered_map<const SoundAsset*, std::vector<Ref<AudioSource>>> pool_;
  std::vector<Ref<AudioSource>> released_;
};

class SoundEffectPlayer {
 public:
  SoundEffectPlayer(const SoundEffectAsset& asset, AudioSourcePool& pool, const IAudioSettings& settings) : asset_(asset), pool_(pool), settings_(settings) {}
  void Play();
  void PlaySequential();  // raises the pitch of later plays
  void Stop();
  bool IsPlaying() const { return source_ && source_->playing(); }
  engine::Event<const SoundEffectAsset&> EffectPlayed;

 private:
  float Pitch();
  Step Watch(Ref<AudioSource> source);
  const SoundEffectAsset& asset_;
  AudioSourcePool& pool_;
  const IAudioSettings& settings_;
  Ref<AudioSource> source_;
  FiberRunner watches_{FiberBucket::Update};  // one for each source that still sounds
  std::int32_t sequentialStep_ = -1;
  double lastPlayed_ = 0;
};

class MusicPlayer {
 public:
  MusicPlayer(const MusicAsset& asset, AudioSourcePool& pool, const IAudioSettings& settings) : asset_(asset), pool_(pool), settings_(settings) {}
  ~MusicPlayer();
  void Play(float fadeDuration);
  void Stop(float fadeDuration);
  bool IsPlaying() const { return source_ && source_->playing() && !isStopping_; }

 private:
  Step Refresh();
  Step FadeVolume(float duration, float target, bool stopAfter);
  void ApplyVolume();
  void Release();
  const MusicAsset& asset_;
  AudioSourcePool& pool_;
  const IAudioSettings& settings_;
  Ref<AudioSource> source_;
  std::shared_ptr<Fiber> fade_, volume_;
  std::int32_t sequentialStep_ = -1;
  bool isStopping_ = false;
  float clipVolume_ = 1, fadeVolume_ = 1;
};

// One player for each sound, and one track of music at a time.
class AudioCore {
 public:
  explicit AudioCore(const IAudioSettings& settings) : settings_(settings) {}
  SoundEffectPlayer* PlayEffect(const SoundEffectAsset* asset);  // none for no sound
  void PlayMusic(const MusicAsset* asset, float fadeDuration);   // the others fade out
  void StopMusic();
  AudioSourcePool audioSourcePool;

 private:
  const IAudioSettings& settings_;
  std::unordered_map<const SoundEffectAsset*, std::unique_ptr<SoundEffectPlayer>> effects_;
  std::unordered_map<const MusicAsset*, std::unique_ptr<MusicPlayer>> music_;
};

}  // namespace DunmereGameBoard
