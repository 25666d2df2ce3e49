/*
 * Declares the bundle of sound objects and the builder that fills it.
 */
#pragma once

#include "foundation/sound/AudioPlayers.h"

namespace DunmereGameBoard {

// What the game plays its sounds through.
struct AudioCore {
  // Must stay first: members are destroyed in reverse order, so the players go before the factory,
  // and the factory before the pool.
  std::unique_ptr<IAudioSourcePool> audioSourcePool;
  std::unique_ptr<IAudioPlayerFactory> playerFactory;
  std::unique_ptr<IManagedSoundEffectPlayer> effectPlayer;
  std::unique_ptr<IManagedMusicPlayer> musicPlayer;
};

struct AudioCoreComposer {
  static AudioCore Build(IAudioSettings* audioSettings, IAudioAssetLoader* audioAssetLoader);
};

}  // namespace DunmereGameBoard
