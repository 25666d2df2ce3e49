/*
 * Lends audio sources to sound assets and takes them back. pool_ pairs the address of an asset
 * with the sources it holds, while releasedAudioSources_ keeps returned ones, which another asset
 * may take next. An asset's list grows up to MaxPool(); after that a request is either refused or
 * takes over a source that is already lent.
 */
#include "foundation/sound/AudioSourcePool.h"

#include <algorithm>

namespace DunmereGameBoard {
namespace {

// Sources may have gone with their scene objects.
void forgetDestroyed(std::vector<Ref<IAudioSource>>& sources) {
  std::erase_if(sources, [](const auto& s) { return !s; });
}

}  // namespace

AudioSourcePool::Sources* AudioSourcePool::Find(const ISoundAsset& asset) {
  auto found = std::find_if(pool_.begin(), pool_.end(), [&](const auto& p) { return p.first == &asset; });
  return found == pool_.end() ? nullptr : &found->second;
}

Ref<IAudioSource> AudioSourcePool::AcquireSoundEffectSource(const ISoundAsset& asset) {
  if (!Find(asset)) pool_.emplace_back(&asset, Sources());
  Sources& held = *Find(asset);
  // Destroyed sources would otherwise count against MaxPool(), or be lent again from the idle
  // list.
  forgetDestroyed(held);
  forgetDestroyed(releasedAudioSources_);
  if (static_cast<std::int32_t>(held.size()) < asset.MaxPool()) {
    if (releasedAudioSources_.empty()) {
      held.push_back(audioSourceFactory_->CreateAudioSource());
    } else {
      held.push_back(releasedAudioSources_.front());
      releasedAudioSources_.erase(releasedAudioSources_.begin());
    }
    return held.back();
  }
  // With MaxPool() at 0 nothing is held, and front() below needs at least one source.
  if (asset.IgnoreAtMaxPoolSize() || held.empty()) return {};
  Ref<IAudioSource> furthest = held.front();
  // Of sources at 0.2, 0.7 and 0.4 the second is stopped and lent again. If all are at 0, the
  // first one stays chosen.
  float best = 0;
  for (const auto& source : held)
    if (source->Progress() > best) {
      best = source->Progress();
      furthest = source;
    }
  furthest->Stop();
  return furthest;
}

void AudioSourcePool::ReleaseAudioSource(const ISoundAsset& asset, const Ref<IAudioSource>& source) {
  Sources* held = source ? Find(asset) : nullptr;
  if (!held) return;
  auto at = std::find(held->begin(), held->end(), source);
  // A source returned twice in a row is no longer held the second time, so it can't become idle
  // twice.
  if (at == held->end()) return;
  held->erase(at);
  source->Release();
  releasedAudioSources_.push_back(source);
}

std::int32_t AudioSourcePool::NumOfAudioSourcesPlaying() const {
  std::int32_t playing = 0;
  for (const auto& [asset, sources] : pool_)
    for (const auto& source : sources) playing += source && source->IsPlaying();
  return playing;
}

void AudioSourcePool::ClearPoolAndReleaseAllAudioSources() {
  for (const auto& [asset, sources] : pool_)
    for (const auto& source : sources)
      if (source) source->Release();
  pool_.clear();
  releasedAudioSources_.clear();
}

}  // namespace DunmereGameBoard
