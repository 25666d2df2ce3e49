/*
 * Defines the single shared event that carries a sound effect by reference to its listeners.
 */
#include "board/view/audio/SoundWhenShown.h"

namespace DunmereGameBoard {

TYPE(SoundWhenShown)

engine::Event<const SoundEffectAsset&> SoundWhenShown::Appeared;

}  // namespace DunmereGameBoard
