#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/math/Math.h"

// What the player does, sampled once per frame. Positions in pixels from the lower left.
// Presses and releases hold for their whole frame; fixed steps see each in exactly one step, the first after
// it, even when that comes a frame later.
namespace engine::input {

struct Touch {
  enum class Phase : std::int8_t { Began, Moved, Stationary, Ended };
  std::int32_t id = 0;  // smallest free number from 0
  Vec2 position, delta;
  Phase phase = Phase::Began;
};

// The primary pointer: left button or first touch.
Vec2 pointer();
bool primaryHeld();
bool primaryWentDown();
bool primaryWentUp();

// In order of going down; a lifted finger stays one frame as ended.
const std::vector<Touch>& touches();
bool multiTouch();
void setMultiTouch(bool allowed);  // off: only the first touch is reported
void setMouseTouches(bool on);     // the left button counts as a finger as well

bool buttonWentDown(int button);  // 0 left, 1 right, 2 middle
bool buttonWentUp(int button);
Vec2 scroll();
bool mousePresent();

bool keyHeld(std::string_view name);
bool keyWentDown(std::string_view name);
float axis(std::string_view name);  // "Horizontal", "Vertical"
// One of the keys that stand for it: "Submit", "Cancel", or an axis.
bool namedWentDown(std::string_view name);
// For text fields, in order: letters as they were typed, or the name of a key that went down or repeats.
struct Stroke {
  bool isKey = false;
  std::string text;
};
const std::vector<Stroke>& strokes();
const std::string& composing();  // letters that are still being put together
bool takesText();
void setTakesText(bool on);  // a phone shows its keyboard meanwhile

bool anythingWentDown();
// True in the frame in which a touch lies on the screen, the primary button went down or space did.
bool anyPressOrSpace();
bool focused();

// --- where it comes from: the window, or a test ---------------------------------------------------------
// Takes effect in the next frame.
struct Happening {
  enum class Kind : std::int8_t {
    Press,
    Move,
    Release,
    FingerDown,
    FingerMove,
    FingerUp,
    Scroll,
    KeyDown,
    KeyUp,
    KeyRepeat,
    Type,
    Compose,
    Focus
  };
  Kind kind;
  Vec2 position;
  std::int64_t which = 0;  // button, the device's finger id, focus
  std::string key;         // or what was typed
};
void happen(Happening happening);
void reset();

}  // namespace engine::input
