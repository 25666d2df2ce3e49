/*
 * Ties the sound effect settings to their keys, with the base asset's fields listed first, and
 * registers the effect and music assets.
 */
#include "board/view/audio/SoundAsset.h"

namespace DunmereGameBoard {

void SoundEffectAsset::fields(engine::Fields& f) {
  SoundAsset::fields(f);
  f("cooldown", cooldown), f("pitchVariance", pitchVariance),
      f("pitchForAllVariations", pitchForAllVariations);
  f("sequentialPitch", sequentialPitch), f("pitchMode", pitchMode);
  f("lowerVolumePerPlayingSound", lowerVolumePerPlayingSound);
}

TYPE(SoundEffectAsset)
TYPE(MusicAsset)

}  // namespace DunmereGameBoard
