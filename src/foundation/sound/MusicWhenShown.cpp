/*
 * Defines the event that carries a shown screen's music to the music system.
 */
#include "foundation/sound/MusicWhenShown.h"

#include "foundation/composition/Producer.h"

namespace DunmereGameBoard {

TYPE(MusicWhenShown)
SERVICE(MusicSystem, IManagedMusicPlayer)

engine::Event<const MusicAsset*> MusicWhenShown::Appeared;

}  // namespace DunmereGameBoard
