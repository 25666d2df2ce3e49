/*
 * Starts the sound, if one is set, and ends without yielding, so closing does not wait for it.
 */
#include "ui/views/SoundWhenClosed.h"

#include "foundation/sound/SoundWhenShown.h"

namespace QuellarModules::CanvasViews {

TYPE(SoundWhenClosed)

Step SoundWhenClosed::AnimateOut() {
  if (sound) DunmereGameBoard::SoundWhenShown::Appeared(*sound);
  co_return;
}

}  // namespace QuellarModules::CanvasViews
