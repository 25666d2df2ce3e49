#include "ui/views/SoundWhenClosed.h"

#include "board/view/audio/SoundWhenShown.h"

namespace QuellarModules::CanvasViews {

TYPE(SoundWhenClosed)

Step SoundWhenClosed::AnimateOut() {
  if (sound) DunmereGameBoard::SoundWhenShown::Appeared(*sound);
  co_return;
}

}  // namespace QuellarModules::CanvasViews
