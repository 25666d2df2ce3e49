#pragma once

#include <functional>
#include <string>

#include "engine/core/Event.h"

namespace engine::device {

// A message of the system itself, above the game; it needs nothing of the game to be there.
struct NativeDialog {
  struct Alert {
    std::string title, message, positiveButton;
    std::string negativeButton;  // empty: none
  };
  // Returns before the answer comes, which is in a later frame. Without a window the positive button is
  // pressed; tests put their own answer here.
  std::function<void(const Alert&)> show;
  // The game's own, for a system that can't show one.
  std::function<void(const Alert&)> showDrawn;

  Event<const std::string&> buttonClicked;  // the button's text
  Event<> cancelled;
};
NativeDialog& nativeDialog();

}  // namespace engine::device
