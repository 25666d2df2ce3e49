#pragma once

#include <memory>

#include "foundation/fibers/Fiber.h"
#include "foundation/random/IRandom.h"
#include "foundation/sound/AudioServices.h"
#include "foundation/sound/IAudioSource.h"

namespace DunmereGameBoard {

class ISoundEffectPlayer {
 public:
  virtual ~ISoundEffectPlayer() = default;
  engine::Event<const ISoundEffectAsset&> EffectPlayed;
  virtual engine::SoundClip* CurrentClip() const = 0;
  virtual bool IsPlaying() const = 0;
  virtual void Play() = 0;
  virtual void PlaySequential() = 0;  // starts no sound: raises the pitch of later plays
  virtual void Stop() = 0;
  virtual void Unload() = 0;
};

// Plays one sound effect by the rules of its asset. Clips that still sound when the next begins play on.
class SoundEffectPlayer final : public ISoundEffectPlayer {
 public:
  SoundEffectPlayer(QuellarModules::Random::IRandom& random, IAudioSettings& settings, IAudioSourcePool& pool,
                    IAudioAssetLoader& loader, const ISoundEffectAsset& asset)
      : random_(random),
        audioSettings_(settings),
        audioSourcePool_(pool),
        audioAssetLoader_(loader),
        soundEffectAsset_(asset) {}

  engine::SoundClip* CurrentClip() const override { return audioSource_ ? audioSource_->Clip() : nullptr; }
  bool IsPlaying() const override { return audioSource_ && audioSource_->IsPlaying(); }
  void Play() override;
  void PlaySequential() override;
  void Stop() override;
  void Unload() override;

 private:
  float Pitch();
  static Step ReturnWhenSilent(SoundEffectPlayer* self, Ref<IAudioSource> source);
  void Return(const Ref<IAudioSource>& source);

  QuellarModules::Random::IRandom& random_;
  IAudioSettings& audioSettings_;
  IAudioSourcePool& audioSourcePool_;
  IAudioAssetLoader& audioAssetLoader_;
  const ISoundEffectAsset& soundEffectAsset_;
  Ref<IAudioSource> audioSource_;           // of the latest clip
  std::vector<Ref<IAudioSource>> watched_;  // all that sound
  std::int32_t sequentialStep_ = -1;
  double lastPlayedTimestamp_ = 0;
  FiberRunner releaseFibers_;
};

}  // namespace DunmereGameBoard
