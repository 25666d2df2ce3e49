#pragma once

#include <memory>

#include "foundation/sound/IAudioSource.h"

namespace DunmereGameBoard {

// Gives each sound as many sources as it may hold, and keeps idle ones for reuse.
class AudioSourcePool final : public IAudioSourcePool {
 public:
  explicit AudioSourcePool(std::unique_ptr<IAudioSourceFactory> factory)
      : audioSourceFactory_(std::move(factory)) {}
  Ref<IAudioSource> AcquireSoundEffectSource(const ISoundAsset& asset) override;
  void ReleaseAudioSource(const ISoundAsset& asset, const Ref<IAudioSource>& source) override;
  std::int32_t NumOfAudioSourcesPlaying() const override;
  void ClearPoolAndReleaseAllAudioSources() override;

 private:
  using Sources = std::vector<Ref<IAudioSource>>;
  Sources* Find(const ISoundAsset& asset);

  std::unique_ptr<IAudioSourceFactory> audioSourceFactory_;
  std::vector<std::pair<const ISoundAsset*, Sources>> pool_;
  Sources releasedAudioSources_;
};

}  // namespace DunmereGameBoard
