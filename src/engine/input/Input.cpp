/*
 * Turns queued happenings into a state that stays the same for a whole frame. happen() only
 * queues; sampleInput applies the queue in order at the start of a frame, up to the first entry
 * that has to wait, and then builds the list of touches. Presses and releases are kept in latches,
 * which stepInput hands on to fixed steps and leaveStep switches back to the frame's view. The
 * questions at the end only read this one shared state.
 */
#include "engine/input/Input.h"

#include <algorithm>
#include <map>

#include "engine/core/App.h"

namespace engine::input {
namespace {

// A press or release: seen by the whole frame in which it is sampled and by one fixed step.
struct Latch {
  // Waiting outlives the frame until a fixed step takes it. A press in a frame without a step is
  // thus seen by the next step, and with two steps in a frame only the first sees it.
  bool frame = false, waiting = false, step = false;
  void set() { frame = waiting = true; }
  void newFrame() { frame = false; }
  void newStep() { step = std::exchange(waiting, false); }
};

struct Button {
  bool held = false;
  Latch down, up;
};

struct Finger {
  Touch touch;
  // The system's own number for the finger, used to match later happenings; the game sees touch.id
  // instead.
  std::int64_t device;
  // Where it was when the frame began, for the delta.
  Vec2 before;
};

struct State {
  Vec2 pointer, scroll;
  Button primary, buttons[3];
  std::vector<Finger> fingers;
  // What the game reads: copies of the fingers, rebuilt once in each sample.
  std::vector<Touch> touches;
  std::map<std::string, Button, std::less<>> keys;
  bool multiTouch = false, mouse = false, mouseTouches = false, focused = true, anything = false,
       inStep = false;
  std::vector<Happening> waiting;
  std::vector<Stroke> strokes;
  std::string composing;
  bool takesText = false;

  template <class F>
  void eachButton(F f) {
    f(primary);
    for (Button& b : buttons) f(b);
    for (auto& [name, b] : keys) f(b);
  }
};

State state;

// Only a change from up to down sets the latch, so a second press of a held button is not a new
// one.
void press(Button& b) {
  if (!b.held) b.down.set();
  b.held = true;
}
void release(Button& b) {
  if (b.held) b.up.set();
  b.held = false;
}

// Stands for the mouse in Finger::device when the mouse acts as a finger.
constexpr std::int64_t mouseFinger = -1;

// What is held down when the program leaves the front would never be let go.
void releaseAll() {
  state.eachButton(release);
  // Ended fingers stay listed for this frame, so that the game sees them end; the next sample
  // removes them.
  for (Finger& f : state.fingers) f.touch.phase = Touch::Phase::Ended;
}

void apply(const Happening& h) {
  using K = Happening::Kind;
  State& s = state;
  // Skips ended fingers: the same device number may already have come down again while the old one
  // is still listed.
  auto finger = [&] {
    return std::find_if(s.fingers.begin(), s.fingers.end(), [&](const Finger& f) {
      return f.device == h.which && f.touch.phase != Touch::Phase::Ended;
    });
  };
  switch (h.kind) {
    case K::Press:
    case K::Release:
      s.mouse = true;
      s.pointer = h.position;
      // Other buttons only move the pointer; the check also guards the array of three.
      if (h.which < 0 || h.which > 2) break;
      if (h.kind == K::Press) {
        press(s.buttons[h.which]);
        s.anything = true;
        if (h.which == 0) press(s.primary);
      } else {
        release(s.buttons[h.which]);
        if (h.which == 0) release(s.primary);
      }
      // A second happening for the finger. Its press of primary changes nothing, as button 0 has
      // already pressed it.
      if (s.mouseTouches && h.which == 0)
        apply({h.kind == K::Press ? K::FingerDown : K::FingerUp, h.position, mouseFinger, {}});
      break;
    case K::Move:
      s.mouse = true;
      s.pointer = h.position;
      if (s.mouseTouches) apply({K::FingerMove, h.position, mouseFinger, {}});
      break;
    case K::FingerDown: {
      // Without multi-touch a second finger is dropped, and its later moves and release find no
      // entry and are dropped too.
      if (!s.multiTouch && !s.fingers.empty()) break;
      Finger f{{}, h.which, h.position};
      // Counts up to an id that no listed finger has, so ids are used again once a finger has left
      // the list.
      while (std::any_of(s.fingers.begin(), s.fingers.end(),
                         [&](const Finger& o) { return o.touch.id == f.touch.id; }))
        ++f.touch.id;
      f.touch.position = h.position;
      // Only the first finger steers the pointer and primary; others appear just in the touches.
      if (s.fingers.empty()) {
        s.pointer = h.position;
        press(s.primary);
      }
      s.fingers.push_back(f);
      s.anything = true;
      break;
    }
    case K::FingerMove:
    case K::FingerUp: {
      auto f = finger();
      if (f == s.fingers.end()) break;
      f->touch.position = h.position;
      if (f == s.fingers.begin()) s.pointer = h.position;
      if (h.kind == K::FingerUp) {
        f->touch.phase = Touch::Phase::Ended;
        if (f == s.fingers.begin()) release(s.primary);
      }
      break;
    }
    case K::Scroll:
      s.scroll += h.position;
      break;
    case K::KeyDown:
      press(s.keys[h.key]);
      // True marks a key and false, as in Type below, entered text.
      s.strokes.push_back({true, h.key});
      s.anything = true;
      break;
    case K::KeyRepeat:
      s.strokes.push_back({true, h.key});
      break;
    case K::Type:
      s.strokes.push_back({false, h.key});
      // The finished text replaces what was being composed.
      s.composing.clear();
      break;
    case K::Compose:
      s.composing = h.key;
      break;
    case K::KeyUp:
      release(s.keys[h.key]);
      break;
    case K::Focus:
      s.focused = h.which != 0;
      if (!s.focused) releaseAll();
      break;
  }
}

// A press and its release in one frame would cancel out: the release waits for the next. So does a movement,
// or the press would be seen where the pointer has got to, and the finger that follows another at once where
// only one counts.
bool mustWait(const Happening& h) {
  using K = Happening::Kind;
  // The ended finger leaves the list in the next sample, and then the new one is let in. While the
  // old one is still down there is no wait, and apply drops the newcomer.
  if (h.kind == K::FingerDown)
    return !state.multiTouch && !state.fingers.empty() && state.fingers[0].touch.phase == Touch::Phase::Ended;
  if (h.kind == K::Move) return state.primary.down.frame;
  if (h.kind == K::Release && h.which >= 0 && h.which <= 2) return state.buttons[h.which].down.frame;
  if (h.kind == K::FingerUp || h.kind == K::FingerMove)
    return std::any_of(state.fingers.begin(), state.fingers.end(), [&](const Finger& f) {
      return f.device == h.which && f.touch.phase == Touch::Phase::Began;
    });
  if (h.kind == K::KeyUp) {
    // Searches instead of indexing, so that asking makes no entry for an unknown key.
    auto key = state.keys.find(h.key);
    return key != state.keys.end() && key->second.down.frame;
  }
  return false;
}

void sampleInput() {
  State& s = state;
  // Must come before the queue is looked at, because mustWait reads these frame flags: a release
  // held back last time would otherwise wait forever.
  s.eachButton([](Button& b) {
    b.down.newFrame();
    b.up.newFrame();
  });
  s.scroll = {};
  s.anything = false;
  s.inStep = false;
  s.strokes.clear();
  // These were shown as ended in the last frame.
  std::erase_if(s.fingers, [](const Finger& f) { return f.touch.phase == Touch::Phase::Ended; });
  for (Finger& f : s.fingers) {
    f.before = f.touch.position;
    f.touch.phase = Touch::Phase::Stationary;
  }
  std::vector<Happening> now = std::exchange(s.waiting, {});
  std::size_t taken = 0;
  while (taken < now.size() && !mustWait(now[taken])) apply(now[taken++]);
  // Everything behind the first waiting entry waits too, which keeps the order. For a key's down,
  // up, down in one batch, the first frame takes the down, and the next takes the up and the
  // second down.
  s.waiting.insert(s.waiting.begin(), now.begin() + static_cast<std::ptrdiff_t>(taken), now.end());
  s.touches.clear();
  for (Finger& f : s.fingers) {
    f.touch.delta = f.touch.position - f.before;
    // Began and Ended are kept even when the finger has moved, or the game would miss them.
    if (f.touch.phase == Touch::Phase::Stationary && (f.touch.delta.x != 0 || f.touch.delta.y != 0))
      f.touch.phase = Touch::Phase::Moved;
    s.touches.push_back(f.touch);
  }
}
FRAME_PART(Sample, 10, sampleInput)

void stepInput() {
  state.inStep = true;
  // Each further step in the same frame clears what the step before it saw.
  state.eachButton([](Button& b) {
    b.down.newStep();
    b.up.newStep();
  });
}
FRAME_PART(FixedStep, 0, stepInput)

void leaveStep() {
  // Code that runs after the steps sees the frame's presses again.
  state.inStep = false;
}
FRAME_PART(Frame, 0, leaveStep)

void resetInput() {
  reset();
}
LOAD_HOOK(Reset, 0, resetInput)

bool seen(const Latch& l) {
  // Lets one question serve both kinds of code: in a fixed step it tells of that step, elsewhere
  // of the frame.
  return state.inStep ? l.step : l.frame;
}
// Null for a key that has had no happening since the last reset; callers check for it.
const Button* key(std::string_view name) {
  auto found = state.keys.find(name);
  return found == state.keys.end() ? nullptr : &found->second;
}

}  // namespace

Vec2 pointer() {
  return state.pointer;
}
bool primaryHeld() {
  return state.primary.held;
}
bool primaryWentDown() {
  return seen(state.primary.down);
}
bool primaryWentUp() {
  return seen(state.primary.up);
}

const std::vector<Touch>& touches() {
  return state.touches;
}
bool multiTouch() {
  return state.multiTouch;
}
void setMultiTouch(bool allowed) {
  state.multiTouch = allowed;
}
void setMouseTouches(bool on) {
  state.mouseTouches = on;
  if (on) return;
  for (Finger& f : state.fingers)  // no release will be told to it
    if (f.device == mouseFinger) f.touch.phase = Touch::Phase::Ended;
}

bool buttonWentDown(int b) {
  // Numbers outside 0 to 2 are answered with false.
  return b >= 0 && b < 3 && seen(state.buttons[b].down);
}
bool buttonWentUp(int b) {
  return b >= 0 && b < 3 && seen(state.buttons[b].up);
}
Vec2 scroll() {
  return state.scroll;
}
bool mousePresent() {
  return state.mouse;
}

bool keyHeld(std::string_view name) {
  return key(name) && key(name)->held;
}
bool keyWentDown(std::string_view name) {
  return key(name) && seen(key(name)->down);
}
float axis(std::string_view name) {
  // Any other name is taken as the vertical one. Right alone gives 1, Left alone -1, both together
  // 0.
  bool across = name == "Horizontal";
  return static_cast<float>(keyHeld(across ? "Right" : "Up")) -
         static_cast<float>(keyHeld(across ? "Left" : "Down"));
}
bool namedWentDown(std::string_view name) {
  auto any = [](std::initializer_list<std::string_view> keys) {
    return std::any_of(keys.begin(), keys.end(), [](std::string_view k) { return keyWentDown(k); });
  };
  if (name == "Submit") return any({"Return", "Keypad Enter", "Space"});
  if (name == "Cancel") return any({"Escape", "AC Back"});
  // An unknown name gives false.
  return name == "Horizontal" ? any({"Left", "Right"}) : name == "Vertical" && any({"Down", "Up"});
}
const std::vector<Stroke>& strokes() {
  return state.strokes;
}
const std::string& composing() {
  return state.composing;
}
bool takesText() {
  return state.takesText;
}
void setTakesText(bool on) {
  state.takesText = on;
  // Unfinished text is dropped both when typing starts and when it stops.
  state.composing.clear();
}
bool anythingWentDown() {
  return state.anything;
}
bool anyPressOrSpace() {
  return !state.touches.empty() || buttonWentDown(0) || keyWentDown("Space");
}
bool focused() {
  return state.focused;
}

// Changes no answer until the next sample. The queue has no lock, so this belongs on the thread
// that samples.
void happen(Happening happening) {
  state.waiting.push_back(std::move(happening));
}
void reset() {
  // Queued happenings go as well, and so do the settings for multi-touch, mouse touches and text.
  state = State{};
}

}  // namespace engine::input
