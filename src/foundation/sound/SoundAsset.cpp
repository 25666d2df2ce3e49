/*
 * Names the members of clips and sounds that are handed to engine::Fields. Music adds none of its
 * own.
 */
#include "foundation/sound/SoundAsset.h"

namespace DunmereGameBoard {

void ClipEntry::fields(engine::Fields& f) {
  f("audioClip", audioClip), f("volume", volume), f("randomWeight", randomWeight);
}
void SoundAsset::fields(engine::Fields& f) {
  f("audioData", audioData), f("maxPool", maxPool), f("ignoreAtMaxPoolSize", ignoreAtMaxPoolSize);
}

void SoundEffectAsset::fields(engine::Fields& f) {
  // Overriding hides the base version, so without this call effects would lose their clips and
  // pool limits.
  SoundAsset::fields(f);
  f("cooldown", cooldown), f("pitchVariance", pitchVariance),
      f("pitchForAllVariations", pitchForAllVariations);
  f("sequentialPitch", sequentialPitch), f("pitchMode", pitchMode);
  f("lowerVolumePerPlayingSound", lowerVolumePerPlayingSound);
}

TYPE(SoundEffectAsset)
TYPE(MusicAsset)

}  // namespace DunmereGameBoard
