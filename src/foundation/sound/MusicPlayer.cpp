/*
 * Plays looping music on a source borrowed from the pool. Two fibers work beside the calls: one
 * moves fadeVolume_, the other reapplies the volume while music plays, so that changed settings
 * are heard. Both go through ApplyVolume(), which multiplies clip, fade and settings volume.
 * Stop() ends with the source back in the pool, at once or after a fade.
 */
#include "foundation/sound/MusicPlayer.h"

#include "engine/core/Environment.h"
#include "engine/math/Math.h"

namespace DunmereGameBoard {

MusicPlayer::~MusicPlayer() {
  // Both fibers hold a bare pointer to this player, so they must end before it does.
  fadeFiber_->Terminate();
  volumeFiber_->Terminate();
}

void MusicPlayer::Play(float fadeDuration) {
  fadeFiber_->Terminate();
  isStopping_ = false;
  if (audioSource_ && audioSource_->IsPlaying()) {
    // It may have been fading out: back from where that had got to.
    FadeIn(fadeDuration);
    // KeepVolume() ends once a fade-out sets isStopping_, so it has to be started again.
    volumeFiber_->Start(KeepVolume(this));
    return;
  }
  const LoadedSoundData& loaded = audioAssetLoader_.LoadAudioClips(musicAsset_);
  if (loaded.clips.empty()) return;
  // Starting at -1, three clips are played as 0, 1, 2 and then 0 again.
  if (++sequentialStep_ >= loaded.Count()) sequentialStep_ = 0;
  const LoadedClip& track = loaded.clips[static_cast<std::size_t>(sequentialStep_)];
  if (!track.audioClip) return;
  audioSource_ = audioSourcePool_.AcquireSoundEffectSource(musicAsset_);
  if (!audioSource_) return;
  clipVolume_ = track.definition->volume;
  fadeVolume_ = 0;
  FadeIn(fadeDuration);
  // Set before Play(), as a released source comes back at full volume.
  ApplyVolume();
  audioSource_->SetClip(track.audioClip);
  audioSource_->SetPitch(1);
  audioSource_->SetLoop(true);
  audioSource_->Play();
  volumeFiber_->Start(KeepVolume(this));
}

void MusicPlayer::FadeIn(float duration) {
  if (duration > 0 && fadeVolume_ < 1)
    fadeFiber_->Start(FadeVolume(this, duration, 1));
  else
    fadeVolume_ = 1;
}

void MusicPlayer::ApplyVolume() {
  if (audioSource_)
    audioSource_->SetVolume(
        audioSettings_.IsAllowedToPlayMusic() ? clipVolume_ * fadeVolume_ * audioSettings_.MusicVolume() : 0);
}

Step MusicPlayer::KeepVolume(MusicPlayer* self) {
  while (self->IsPlaying()) {
    self->ApplyVolume();
    co_yield nullptr;
  }
}

Step MusicPlayer::FadeVolume(MusicPlayer* self, float duration, float target) {
  // A fade starts from the volume reached so far: from 0.4 to 1, half the duration gives 0.7.
  const float from = self->fadeVolume_;
  for (float time = 0; time < duration;) {
    time += engine::environment().delta;
    self->fadeVolume_ = engine::lerp(from, target, time / duration);
    self->ApplyVolume();
    co_yield nullptr;
  }
}

Step MusicPlayer::FadeOut(MusicPlayer* self, float duration) {
  // Registered first, so that the flag is also cleared when Play() or Stop() cuts the fade short.
  co_yield Fiber::OnExit{[self] { self->isStopping_ = false; }};
  self->isStopping_ = true;
  co_yield FadeVolume(self, duration, 0);
  self->StopAndRelease();
}

void MusicPlayer::StopAndRelease() {
  if (audioSource_) audioSource_->Stop();
  audioSourcePool_.ReleaseAudioSource(musicAsset_, audioSource_);
  // The pool may lend this source to another sound now.
  audioSource_ = {};
}

void MusicPlayer::Stop(float fadeDuration) {
  if (!audioSource_) return;
  if (fadeDuration > 0) {
    fadeFiber_->Start(FadeOut(this, fadeDuration));
  } else {
    fadeFiber_->Terminate();
    StopAndRelease();
  }
}

void MusicPlayer::Unload() {
  Stop(0);
  audioAssetLoader_.UnloadAudioClips(musicAsset_);
}

}  // namespace DunmereGameBoard
