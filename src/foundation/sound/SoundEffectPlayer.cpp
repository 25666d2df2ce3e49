#include "foundation/sound/SoundEffectPlayer.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Math.h"
#include "foundation/random/Lottery.h"

namespace DunmereGameBoard {

void SoundEffectPlayer::Play() {
  if (!audioSettings.IsAllowedToPlaySoundEffects()) return;
  Lottery<const LoadedClip*> lottery;
  for (const LoadedClip& clip : audioAssetLoader.LoadAudioClips(soundEffectAsset).clips)
    lottery.Add(clip.definition->randomWeight, &clip);
  const LoadedClip* picked = lottery.PickRandomItem();
  if (!picked) return;

  double now = engine::environment().now, passed = now - lastPlayedTimestamp;
  if (soundEffectAsset.Cooldown() > 0 && passed >= 0 && passed < soundEffectAsset.Cooldown()) return;
  lastPlayedTimestamp = now;
  if (!picked->audioClip) return;
  Ref<IAudioSource> source = audioSourcePool.AcquireSoundEffectSource(soundEffectAsset);
  if (!source) return;
  audioSource = source;

  float volume = picked->definition->volume;
  if (float lower = soundEffectAsset.LowerVolumePerPlayingSound(); lower > 0)
    volume -= lower * static_cast<float>(audioSourcePool.NumOfAudioSourcesPlaying());
  source->SetClip(picked->audioClip);
  source->SetVolume(volume);
  source->SetPitch(Pitch());
  source->SetLoop(false);
  source->Play();
  // A source taken over from an earlier clip is watched already.
  if (std::find(watched.begin(), watched.end(), source) == watched.end()) {
    watched.push_back(source);
    releaseFibers.Run(ReturnWhenSilent(this, source));
  }
  EffectPlayed(soundEffectAsset);
}

float SoundEffectPlayer::Pitch() {
  float base = 1;
  if (sequentialStep >= 1) base += soundEffectAsset.SequentialPitch() * static_cast<float>(sequentialStep);
  if (float v = soundEffectAsset.PitchVariance(); v > 0)
    base *= engine::lerp(1 - v, 1 + v, random.GetNextFloat());
  float pitch = base * soundEffectAsset.PitchForAllVariations();
  return soundEffectAsset.PitchMode() == PitchMode::Tonal ? std::pow(1.0594631f, pitch - 1) : pitch;
}

Step SoundEffectPlayer::ReturnWhenSilent(SoundEffectPlayer* self, Ref<IAudioSource> source) {
  co_yield Fiber::OnExit{[self, source] { self->Return(source); }};
  while (source && source->IsPlaying()) co_yield nullptr;
}

void SoundEffectPlayer::Return(const Ref<IAudioSource>& source) {
  audioSourcePool.ReleaseAudioSource(soundEffectAsset, source);
  std::erase(watched, source);
  if (audioSource == source) audioSource = {};
}

void SoundEffectPlayer::PlaySequential() {
  if (!audioSettings.IsAllowedToPlaySoundEffects()) return;
  std::int32_t clips = audioAssetLoader.LoadAudioClips(soundEffectAsset).Count();
  sequentialStep = sequentialStep < clips ? sequentialStep + 1 : 0;
}

void SoundEffectPlayer::Stop() {
  for (const auto& source : watched)
    if (source) source->Stop();
  releaseFibers.Terminate();
}

void SoundEffectPlayer::Unload() {
  Stop();
  audioAssetLoader.UnloadAudioClips(soundEffectAsset);
}

}  // namespace DunmereGameBoard
