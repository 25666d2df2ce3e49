/*
 * Plays one effect: draws a clip by weight, checks the cooldown, borrows a source and sets it up
 * before starting it. A fiber for each borrowed source waits for silence and gives it back through
 * Return(). watched_ lists the sources that have such a fiber, and audioSource_ is the latest of
 * them.
 */
#include "foundation/sound/SoundEffectPlayer.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Math.h"
#include "foundation/random/Lottery.h"

namespace DunmereGameBoard {

void SoundEffectPlayer::Play() {
  if (!audioSettings_.IsAllowedToPlaySoundEffects()) return;
  Lottery<const LoadedClip*> lottery;
  for (const LoadedClip& clip : audioAssetLoader_.LoadAudioClips(soundEffectAsset_).clips)
    lottery.Add(clip.definition->randomWeight, &clip);
  const LoadedClip* picked = lottery.PickRandomItem();
  if (!picked) return;

  double now = engine::environment().now, passed = now - lastPlayedTimestamp_;
  // With a cooldown of 0.5, a play 0.3 after the last is dropped and one at 0.5 goes ahead. A
  // clock that reads earlier than the last play doesn't block.
  if (soundEffectAsset_.Cooldown() > 0 && passed >= 0 && passed < soundEffectAsset_.Cooldown()) return;
  // Set before the clip and source checks, so a play that fails there starts the cooldown too.
  lastPlayedTimestamp_ = now;
  if (!picked->audioClip) return;
  Ref<IAudioSource> source = audioSourcePool_.AcquireSoundEffectSource(soundEffectAsset_);
  if (!source) return;
  audioSource_ = source;

  float volume = picked->definition->volume;
  // Counts playing sources across the whole pool: at volume 1 and 0.1 per sound, three of them
  // leave 0.7.
  if (float lower = soundEffectAsset_.LowerVolumePerPlayingSound(); lower > 0)
    volume -= lower * static_cast<float>(audioSourcePool_.NumOfAudioSourcesPlaying());
  source->SetClip(picked->audioClip);
  source->SetVolume(volume);
  source->SetPitch(Pitch());
  source->SetLoop(false);
  source->Play();
  // A source taken over from an earlier clip is watched already.
  if (std::find(watched_.begin(), watched_.end(), source) == watched_.end()) {
    watched_.push_back(source);
    releaseFibers_.Run(ReturnWhenSilent(this, source));
  }
  EffectPlayed(soundEffectAsset_);
}

float SoundEffectPlayer::Pitch() {
  float base = 1;
  // Steps -1 and 0 add nothing; step 3 at 0.1 gives 1.3.
  if (sequentialStep_ >= 1) base += soundEffectAsset_.SequentialPitch() * static_cast<float>(sequentialStep_);
  if (float v = soundEffectAsset_.PitchVariance(); v > 0)
    base *= engine::lerp(1 - v, 1 + v, random_.GetNextFloat());
  float pitch = base * soundEffectAsset_.PitchForAllVariations();
  // In tonal mode a pitch of 3 lies two semitones up, a factor of about 1.122.
  return soundEffectAsset_.PitchMode() == PitchMode::Tonal ? std::pow(1.0594631f, pitch - 1) : pitch;
}

Step SoundEffectPlayer::ReturnWhenSilent(SoundEffectPlayer* self, Ref<IAudioSource> source) {
  // Registered before the wait, so the source also goes back when Stop() ends the fiber early.
  co_yield Fiber::OnExit{[self, source] { self->Return(source); }};
  while (source && source->IsPlaying()) co_yield nullptr;
}

void SoundEffectPlayer::Return(const Ref<IAudioSource>& source) {
  audioSourcePool_.ReleaseAudioSource(soundEffectAsset_, source);
  std::erase(watched_, source);
  if (audioSource_ == source) audioSource_ = {};
}

void SoundEffectPlayer::PlaySequential() {
  if (!audioSettings_.IsAllowedToPlaySoundEffects()) return;
  std::int32_t clips = audioAssetLoader_.LoadAudioClips(soundEffectAsset_).Count();
  // With three clips the steps run 0, 1, 2, 3 and back to 0.
  sequentialStep_ = sequentialStep_ < clips ? sequentialStep_ + 1 : 0;
}

void SoundEffectPlayer::Stop() {
  for (const auto& source : watched_)
    if (source) source->Stop();
  // Comes after the loop, because ending a fiber calls Return(), which erases from watched_.
  releaseFibers_.Terminate();
}

void SoundEffectPlayer::Unload() {
  Stop();
  audioAssetLoader_.UnloadAudioClips(soundEffectAsset_);
}

}  // namespace DunmereGameBoard
