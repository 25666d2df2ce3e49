#pragma once

#include <cstdint>
#include <string>

#include "engine/core/Event.h"

// What the device's system tells the running game. It also knows when the game itself has handed the screen
// to somebody else (a purchase, an ad, a sign-in): coming back from there is no return to the game.
class ActivityManager {
 public:
  static engine::Event<>& onResumeEvent();              // not after a screen that the game asked for
  static engine::Event<>& onResumeNeverIgnoredEvent();  // after that one too
  static engine::Event<const std::string&>& onOpenUrlEvent();
  static engine::Event<>& onNewIntentEvent();  // opened anew, as from a link
  static engine::Event<bool>& onWindowFocusChangedEvent();
  static engine::Event<bool>& onRequestPermissionsResultEvent();  // granted?
  static engine::Event<std::int32_t>& onTrimMemoryEvent();        // the system's trim level

  // Before the game hands the screen over, and when it is done. A pop counts one or two frames later.
  static void PushIgnoreNextOnResumeEventIfNoNewIntent();
  static void PopIgnoreNextOnResumeEventIfNoNewIntent();
  static bool IgnoreNextOnResumeEventIfNoNewIntent();
};
