/*
 * Plays effects and music through pooled sources, so that a sound holds no more of them than its
 * maxPool. AudioCore makes one player per asset and gives them all the same pool. An effect draws
 * a clip, acquires a source and starts it, and a fiber hands the source back once it falls silent.
 * Music loops on its source, with the volume worked out again each frame, until a stop or a
 * finished fade releases it.
 */
#include "play/audio/SoundCore.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Environment.h"
#include "engine/resources/Resources.h"

namespace DunmereGameBoard {

TYPE(SoundEffectAsset)
TYPE(MusicAsset)

// --- sources --------------------------------------------------------------------------------------------

AudioSource* AudioSourcePool::AcquireSoundEffectSource(const SoundAsset& asset) {
  auto gone = [](const Ref<AudioSource>& s) { return !s; };
  auto& held = pool_[&asset];
  // Sources destroyed elsewhere leave empty references, which would otherwise count against
  // maxPool or be handed out as spares.
  std::erase_if(held, gone), std::erase_if(released_, gone);
  if (static_cast<std::int32_t>(held.size()) < asset.maxPool) {
    if (released_.empty()) {
      Object* object = Object::create("[AudioSource]");
      object->survivesSceneChanges = true;
      released_.push_back(object->add<AudioSource>());
    }
    held.push_back(released_.front());
    released_.erase(released_.begin());
    return &*held.back();
  }
  if (asset.ignoreAtMaxPoolSize || held.empty()) return nullptr;
  AudioSource* furthest = nullptr;
  float most = -1;
  for (const auto& s : held) {
    // A source that has ended counts as 1 and is taken first; otherwise one at 3 s of 4 (0.75)
    // wins over one at 1 s of 4 (0.25). Starting from -1 ensures that one is chosen.
    float progress = s->playing() && s->clip() ? s->time() / s->clip()->length() : 1;
    if (progress > most) most = progress, furthest = &*s;
  }
  furthest->stop();
  return furthest;
}

void AudioSourcePool::ReleaseAudioSource(const SoundAsset& asset, AudioSource* source) {
  auto& held = pool_[&asset];
  auto at = std::find_if(held.begin(), held.end(), [source](const auto& s) { return s && &*s == source; });
  // A source that this asset no longer holds is left alone, so a second release changes nothing.
  if (at == held.end()) return;
  source->stop();
  source->setClip(nullptr);
  source->volume = source->maxVolume = 1;
  released_.push_back(*at);
  held.erase(at);
}

std::int32_t AudioSourcePool::NumOfAudioSourcesPlaying() const {
  std::int32_t playing = 0;
  for (const auto& [asset, held] : pool_)
    for (const auto& s : held) playing += s && s->playing();
  return playing;
}

void AudioSourcePool::ClearPoolAndReleaseAllAudioSources() {
  // The inner loop walks a copy, because ReleaseAudioSource erases from the held list.
  for (auto& [asset, held] : pool_)
    for (const auto& s : std::vector(held))
      if (s) ReleaseAudioSource(*asset, &*s);
  pool_.clear(), released_.clear();
}

// --- effects --------------------------------------------------------------------------------------------

float SoundEffectPlayer::Pitch() {
  // Steps below 1 leave the pitch alone; step 3 with a sequentialPitch of 0.1 gives 1.3.
  float base = sequentialStep_ >= 1 ? 1 + asset_.sequentialPitch * static_cast<float>(sequentialStep_) : 1;
  QuellarModules::Random::EngineRandom random;
  if (asset_.pitchVariance > 0) base *= random.RangeFloat(1 - asset_.pitchVariance, 1 + asset_.pitchVariance);
  base *= asset_.pitchForAllVariations;
  constexpr float semitone = 1.0594631f;
  // In Tonal mode what exceeds 1 counts as semitones: a base of 3 gives 1.0594631 squared, about
  // 1.12, and a base of 1 gives 1.
  return asset_.pitchMode == PitchMode::Tonal ? std::pow(semitone, base - 1) : base;
}

void SoundEffectPlayer::Play() {
  if (!settings_.IsAllowedToPlaySoundEffects() || asset_.audioData.empty()) return;
  float sum = 0;
  for (const ClipEntry& c : asset_.audioData) sum += c.randomWeight;
  float draw = engine::environment().random.range(0.0f, sum);
  // With weights 1 and 3, a draw of 2.5 drops to 1.5 and then below zero, which picks the second
  // clip. The last clip is the fallback when no subtraction gets below zero.
  const ClipEntry* entry = &asset_.audioData.back();
  for (const ClipEntry& c : asset_.audioData)
    if ((draw -= c.randomWeight) < 0) {
      entry = &c;
      break;
    }
  double now = engine::environment().now;
  // A lastPlayed_ of 0 means not played yet, and a clock that has gone backwards lifts the wait.
  // With a cooldown of 0.5 after a play at 10.0, 10.3 is refused and 10.6 passes.
  if (asset_.cooldown > 0 && now >= lastPlayed_ && lastPlayed_ > 0 && now - lastPlayed_ < asset_.cooldown) return;
  lastPlayed_ = now;
  auto* clip = engine::resources::load<engine::SoundClip>(entry->audioClip);
  AudioSource* source = clip ? pool_.AcquireSoundEffectSource(asset_) : nullptr;
  if (!source) return;
  source_ = source;
  // Counted before this source starts, so it does not count itself, though music from the same
  // pool does count. At 0.1 per sound with three playing, a clip volume of 1 becomes 0.7.
  float lower = asset_.lowerVolumePerPlayingSound > 0 ? asset_.lowerVolumePerPlayingSound * static_cast<float>(pool_.NumOfAudioSourcesPlaying()) : 0;
  source->setClip(clip);
  source->volume = entry->volume - lower;
  source->pitch = Pitch();
  source->loop = false;
  source->play();
  watches_.Run(Watch(source));
  EffectPlayed(asset_);
}

Step SoundEffectPlayer::Watch(Ref<AudioSource> source) {
  const engine::SoundClip* clip = source->clip();
  while (source && source->playing()) co_yield nullptr;
  // After Stop the clip is null, so the comparison keeps this fiber from releasing a source that
  // has already gone back.
  if (source && source->clip() == clip) pool_.ReleaseAudioSource(asset_, &*source);
}

void SoundEffectPlayer::PlaySequential() {
  if (!settings_.IsAllowedToPlaySoundEffects()) return;
  // Starts no sound; Pitch reads the step at the next Play. With three clips it goes 0, 1, 2, 3
  // and then back to 0.
  sequentialStep_ = sequentialStep_ < static_cast<std::int32_t>(asset_.audioData.size()) ? sequentialStep_ + 1 : 0;
}
void SoundEffectPlayer::Stop() {
  // Reaches only the source of the latest Play; earlier ones sound on until Watch returns them.
  if (source_) source_->stop(), pool_.ReleaseAudioSource(asset_, &*source_);
  source_ = nullptr;
}

// --- music ----------------------------------------------------------------------------------------------

MusicPlayer::~MusicPlayer() {
  // Both fibers work on this object's members, so they must end before it does.
  Fiber::TerminateIfAble(fade_);
  Fiber::TerminateIfAble(volume_);
}

void MusicPlayer::ApplyVolume() {
  // Disallowed music keeps running at volume 0, so it can be heard again as soon as the setting
  // allows it.
  if (source_) source_->volume = settings_.IsAllowedToPlayMusic() ? clipVolume_ * fadeVolume_ * settings_.MusicVolume() : 0;
}
Step MusicPlayer::Refresh() {
  while (source_ && source_->playing()) {
    ApplyVolume();
    co_yield nullptr;
  }
}
void MusicPlayer::Release() {
  if (source_) source_->stop(), pool_.ReleaseAudioSource(asset_, &*source_);
  source_ = nullptr;
}

Step MusicPlayer::FadeVolume(float duration, float target, bool stopAfter) {
  // Starting from the present level lets a fade turn round halfway without a jump: from 0.4 up to
  // 1, half the duration gives 0.7.
  float from = fadeVolume_;
  for (float t = 0; t < duration; t += engine::environment().delta) {
    fadeVolume_ = engine::lerp(from, target, t / duration);
    ApplyVolume();
    co_yield nullptr;
  }
  fadeVolume_ = target;
  ApplyVolume();
  if (stopAfter) Release(), isStopping_ = false;
}

void MusicPlayer::Play(float fadeDuration) {
  Fiber::TerminateIfAble(fade_);
  isStopping_ = false;
  if (source_ && source_->playing()) {  // perhaps on its way out: back to full volume
    if (fadeDuration > 0)
      fade_ = Fiber::Create(FadeVolume(fadeDuration, 1, false));
    else
      fadeVolume_ = 1;
    return;
  }
  if (asset_.audioData.empty()) return;
  // Starts at -1, so the first play takes clip 0; each new start moves on by one and wraps at the
  // end.
  sequentialStep_ = (sequentialStep_ + 1) % static_cast<std::int32_t>(asset_.audioData.size());
  const ClipEntry& entry = asset_.audioData[static_cast<std::size_t>(sequentialStep_)];
  auto* clip = engine::resources::load<engine::SoundClip>(entry.audioClip);
  AudioSource* source = clip ? pool_.AcquireSoundEffectSource(asset_) : nullptr;
  if (!source) return;
  source_ = source;
  clipVolume_ = entry.volume;
  // Set before ApplyVolume and play, so that a faded start begins silent.
  fadeVolume_ = fadeDuration > 0 ? 0 : 1;
  source->setClip(clip);
  source->pitch = 1, source->loop = true;
  ApplyVolume();
  source->play();
  if (fadeDuration > 0) fade_ = Fiber::Create(FadeVolume(fadeDuration, 1, false));
  Fiber::TerminateIfAble(volume_);
  volume_ = Fiber::Create(Refresh());
}

void MusicPlayer::Stop(float fadeDuration) {
  if (!source_) return;
  Fiber::TerminateIfAble(fade_);
  if (fadeDuration <= 0) return Release();
  // IsPlaying now reports false although the source still sounds, so PlayMusic can call Play again
  // and bring the track back up.
  isStopping_ = true;
  fade_ = Fiber::Create(FadeVolume(fadeDuration, 0, true));
}

// --- all players ----------------------------------------------------------------------------------------

SoundEffectPlayer* AudioCore::PlayEffect(const SoundEffectAsset* asset) {
  if (!asset) return nullptr;
  auto& player = effects_[asset];
  // Made on first use and kept, so the cooldown and pitch step carry over between plays.
  if (!player) player = std::make_unique<SoundEffectPlayer>(*asset, audioSourcePool, settings_);
  player->Play();
  return player.get();
}
void AudioCore::PlayMusic(const MusicAsset* asset, float fadeDuration) {
  if (!asset) return;
  auto& player = music_[asset];
  if (!player) player = std::make_unique<MusicPlayer>(*asset, audioSourcePool, settings_);
  // The new track starts before the others fade out over the same duration, so the two overlap.
  if (!player->IsPlaying()) player->Play(fadeDuration);
  for (auto& [other, p] : music_)
    if (other != asset && p->IsPlaying()) p->Stop(fadeDuration);
}
void AudioCore::StopMusic() {
  for (auto& [asset, p] : music_) p->Stop(0);
}

}  // namespace DunmereGameBoard
