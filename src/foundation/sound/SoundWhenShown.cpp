/*
 * Defines the event through which shown components announce their sound.
 */
#include "foundation/sound/SoundWhenShown.h"

namespace DunmereGameBoard {

TYPE(SoundWhenShown)

engine::Event<const SoundEffectAsset&> SoundWhenShown::Appeared;

}  // namespace DunmereGameBoard
