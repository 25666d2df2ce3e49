/*
 * Builds the sound objects in the order of their dependencies: the pool, then the factory that
 * uses it, then the two managed players that use the factory. The settings and the loader come
 * from outside, must not be null and have to outlive the result.
 */
#include "foundation/sound/AudioCoreComposer.h"

#include "foundation/composition/Producer.h"
#include "foundation/random/Random.h"
#include "foundation/sound/AudioSourcePool.h"
#include "foundation/sound/AudioSourceWrapper.h"

namespace DunmereGameBoard {

AudioCore AudioCoreComposer::Build(IAudioSettings* audioSettings, IAudioAssetLoader* audioAssetLoader) {
  AudioCore core;
  core.audioSourcePool = std::make_unique<AudioSourcePool>(std::make_unique<AudioSourceFactory>());
  core.playerFactory =
      std::make_unique<AudioPlayerFactory>(std::make_unique<QuellarModules::Random::EngineRandom>(),
                                           *core.audioSourcePool, *audioSettings, *audioAssetLoader);
  core.effectPlayer = std::make_unique<ManagedSoundEffectPlayer>(*core.playerFactory);
  core.musicPlayer = std::make_unique<ManagedMusicPlayer>(*core.playerFactory);
  // The references made above lead to heap objects, which stay in place when the struct and its
  // pointers are moved.
  return core;
}

BUILDER(AudioCoreComposer)
SERVICE(AudioSettings)
SERVICE(AudioAssetLoader)

}  // namespace DunmereGameBoard
