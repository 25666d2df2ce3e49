/*
 * Declares music playback for one asset, with fades at both ends. Play() borrows a source or turns
 * a running fade-out back, and Stop() returns the source to the pool. The fibers take the player
 * as a bare pointer, and the player holds its services and asset by reference, so those must
 * outlive it.
 */
#pragma once

#include "foundation/fibers/Fiber.h"
#include "foundation/sound/AudioServices.h"
#include "foundation/sound/IAudioSource.h"

namespace DunmereGameBoard {

class IMusicPlayer {
 public:
  virtual ~IMusicPlayer() = default;
  virtual bool IsPlaying() const = 0;  // false while it fades out to stop
  virtual void Play(float fadeDuration) = 0;
  virtual void Stop(float fadeDuration) = 0;
  virtual void Unload() = 0;
};

// Plays the tracks of one music asset, one after another with each play, looping, with soft ends.
class MusicPlayer final : public IMusicPlayer {
 public:
  MusicPlayer(IAudioSettings& settings, IAudioSourcePool& pool, IAudioAssetLoader& loader,
              const IMusicAsset& asset)
      : audioSettings_(settings), audioSourcePool_(pool), audioAssetLoader_(loader), musicAsset_(asset) {}
  ~MusicPlayer() override;

  // A source that is fading out still sounds, but counts as stopped here, which also lets
  // KeepVolume() end.
  bool IsPlaying() const override { return audioSource_ && audioSource_->IsPlaying() && !isStopping_; }
  void Play(float fadeDuration) override;
  void Stop(float fadeDuration) override;
  void Unload() override;

 private:
  static Step KeepVolume(MusicPlayer* self);
  static Step FadeVolume(MusicPlayer* self, float duration, float target);
  static Step FadeOut(MusicPlayer* self, float duration);
  void FadeIn(float duration);
  void ApplyVolume();
  void StopAndRelease();

  IAudioSettings& audioSettings_;
  IAudioSourcePool& audioSourcePool_;
  IAudioAssetLoader& audioAssetLoader_;
  const IMusicAsset& musicAsset_;
  // Kept apart, so that a new fade replaces the old one without ending the volume updates.
  std::shared_ptr<Fiber> fadeFiber_ = Fiber::Create(), volumeFiber_ = Fiber::Create();
  Ref<IAudioSource> audioSource_;
  // Play() counts up before it picks, so the first track is 0.
  std::int32_t sequentialStep_ = -1;
  bool isStopping_ = false;
  float clipVolume_ = 1, fadeVolume_ = 1;
};

}  // namespace DunmereGameBoard
