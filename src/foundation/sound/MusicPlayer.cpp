#include "foundation/sound/MusicPlayer.h"

#include "engine/core/Environment.h"
#include "engine/math/Math.h"

namespace DunmereGameBoard {

MusicPlayer::~MusicPlayer() {
  fadeFiber->Terminate();
  volumeFiber->Terminate();
}

void MusicPlayer::Play(float fadeDuration) {
  fadeFiber->Terminate();
  isStopping = false;
  if (audioSource && audioSource->IsPlaying()) {
    // It may have been fading out: back from where that had got to.
    FadeIn(fadeDuration);
    volumeFiber->Start(KeepVolume(this));
    return;
  }
  const LoadedSoundData& loaded = audioAssetLoader.LoadAudioClips(musicAsset);
  if (loaded.clips.empty()) return;
  if (++sequentialStep >= loaded.Count()) sequentialStep = 0;
  const LoadedClip& track = loaded.clips[static_cast<std::size_t>(sequentialStep)];
  if (!track.audioClip) return;
  audioSource = audioSourcePool.AcquireSoundEffectSource(musicAsset);
  if (!audioSource) return;
  clipVolume = track.definition->volume;
  fadeVolume = 0;
  FadeIn(fadeDuration);
  ApplyVolume();
  audioSource->SetClip(track.audioClip);
  audioSource->SetPitch(1);
  audioSource->SetLoop(true);
  audioSource->Play();
  volumeFiber->Start(KeepVolume(this));
}

void MusicPlayer::FadeIn(float duration) {
  if (duration > 0 && fadeVolume < 1)
    fadeFiber->Start(FadeVolume(this, duration, 1));
  else
    fadeVolume = 1;
}

void MusicPlayer::ApplyVolume() {
  if (audioSource)
    audioSource->SetVolume(
        audioSettings.IsAllowedToPlayMusic() ? clipVolume * fadeVolume * audioSettings.MusicVolume() : 0);
}

Step MusicPlayer::KeepVolume(MusicPlayer* self) {
  while (self->IsPlaying()) {
    self->ApplyVolume();
    co_yield nullptr;
  }
}

Step MusicPlayer::FadeVolume(MusicPlayer* self, float duration, float target) {
  const float from = self->fadeVolume;
  for (float time = 0; time < duration;) {
    time += engine::environment().delta;
    self->fadeVolume = engine::lerp(from, target, time / duration);
    self->ApplyVolume();
    co_yield nullptr;
  }
}

Step MusicPlayer::FadeOut(MusicPlayer* self, float duration) {
  co_yield Fiber::OnExit{[self] { self->isStopping = false; }};
  self->isStopping = true;
  co_yield FadeVolume(self, duration, 0);
  self->StopAndRelease();
}

void MusicPlayer::StopAndRelease() {
  if (audioSource) audioSource->Stop();
  audioSourcePool.ReleaseAudioSource(musicAsset, audioSource);
  audioSource = {};
}

void MusicPlayer::Stop(float fadeDuration) {
  if (!audioSource) return;
  if (fadeDuration > 0) {
    fadeFiber->Start(FadeOut(this, fadeDuration));
  } else {
    fadeFiber->Terminate();
    StopAndRelease();
  }
}

void MusicPlayer::Unload() {
  Stop(0);
  audioAssetLoader.UnloadAudioClips(musicAsset);
}

}  // namespace DunmereGameBoard
