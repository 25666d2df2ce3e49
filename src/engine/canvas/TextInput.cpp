/*
 * Edits one line of UTF-8 text and shows it in a label with a blinking caret. While it is
 * selected, updateSelected() hands keys to press() and typed text to insert(), which change value_
 * and the caret's byte at_; late() then brings label, hint and caret up to date. at_ has to stand
 * where a letter begins, so it moves by whole letters. Selection also switches the text input of
 * the platform on and off.
 */
#include "engine/canvas/TextInput.h"

#include <cmath>

#include "engine/core/Environment.h"
#include "engine/types/JsonText.h"

namespace engine {

TYPE(TextInput)

namespace {

constexpr double blink = 0.5;  // seconds

// Steps back over continuation bytes, those of the form 10xxxxxx, to where the letter begins; 0
// stays 0.
std::size_t before(std::string_view text, std::size_t at) {
  while (at > 0 && (text[--at] & 0xC0) == 0x80) {
  }
  return at;
}
std::size_t after(std::string_view text, std::size_t at) {
  if (at < text.size()) takeUtf8(text, at);
  return at;
}
std::int32_t unitsOf(std::uint32_t letter) {
  return letter >= 0x10000 ? 2 : 1;
}

}  // namespace

// --- writing --------------------------------------------------------------------------------------------

// Letters that the typeface lacks would show as boxes, to everybody who reads the name.
bool TextInput::insert(std::string_view text) {
  // The limit holds for the whole text, so what is already there is counted first.
  std::int32_t units = 0;
  for (std::size_t i = 0; i < value_.size();) units += unitsOf(takeUtf8(value_, i));
  const Font* font = label ? label->font() : nullptr;
  bool any = false;
  for (std::size_t i = 0; i < text.size();) {
    const std::uint32_t letter = takeUtf8(text, i);
    // Such letters are skipped and the rest goes on; control characters include line feeds, which
    // keeps it one line. The limit below ends the loop instead: at 4 of 5 units, a letter of two
    // stops the input.
    if (letter < 0x20 || letter == 0x7F || letter == 0xFFFD || (font && !font->has(letter))) continue;
    if (limit > 0 && units + unitsOf(letter) > limit) break;
    units += unitsOf(letter);
    std::string bytes;
    appendUtf8(bytes, letter);
    value_.insert(at_, bytes);
    at_ += bytes.size();
    any = true;
  }
  return any;
}

bool TextInput::press(std::string_view key) {
  const std::size_t from = at_;
  if (key == "Left")
    at_ = before(value_, at_);
  else if (key == "Right")
    at_ = after(value_, at_);
  else if (key == "Home")
    at_ = 0;
  else if (key == "End")
    at_ = value_.size();
  else if (key == "Backspace" && at_ > 0) {
    at_ = before(value_, at_);
    value_.erase(at_, from - at_);
  } else if (key == "Delete" && at_ < value_.size())
    value_.erase(at_, after(value_, at_) - at_);
  else
    return false;
  // Tells whether the text changed, not whether the key was known. Backspace at the beginning and
  // Delete at the end have already returned false.
  return key == "Backspace" || key == "Delete";
}

void TextInput::updateSelected(bool& used) {
  used = true;  // letters and arrows move nothing else
  bool written = false, done = false;
  for (const input::Stroke& s : input::strokes()) {
    written |= s.isKey ? press(s.text) : insert(s.text);
    done |= s.isKey && (s.text == "Return" || s.text == "Keypad Enter");
  }
  if (!input::strokes().empty()) lastChange_ = environment().real;
  // Told once for all strokes of the frame, and before Return ends the selection.
  if (written) changed();
  if (done && EventDispatcher::current()) EventDispatcher::current()->select(nullptr);
}

void TextInput::setText(std::string_view text) {
  // Goes through insert(), so the limit and the typeface apply here too; changed stays silent.
  value_.clear();
  at_ = 0;
  insert(text);
  show();
}

// --- being selected -------------------------------------------------------------------------------------

void TextInput::select() {
  if (EventDispatcher* dispatcher = EventDispatcher::current()) dispatcher->select(object());
}

void TextInput::pointerDown(PointerEvent& e) {
  // Comes first, as selected() puts the caret at the end and would undo the place that was
  // pressed.
  select();
  const Canvas* canvas = label ? label->canvas() : nullptr;
  const Camera* camera = canvas ? canvas->root()->camera() : nullptr;
  if (!camera) return;
  const float depth = camera->depthOf(label->place()->worldPosition());
  const Vec3 at = label->place()->pointFromWorld(camera->screenToWorld({e.position.x, e.position.y, depth}));
  // The label may also show letters still being composed, so its byte can lie beyond value_.
  if (!value_.empty()) at_ = std::min(label->byteAt(at.x), value_.size());
  lastChange_ = environment().real;
}

void TextInput::selected(bool on) {
  if (selected_ == on) return;
  selected_ = on;
  input::setTakesText(on);
  if (on) {
    at_ = value_.size();
    lastChange_ = environment().real;
  }
  show();
  selectedChanged(on);
}

void TextInput::enabledChanged(bool on) {
  if (on || !selected_) return;
  // Cleared before the dispatcher is told, so that a selected(false) coming from it returns at
  // once.
  selected_ = false;
  input::setTakesText(false);
  if (EventDispatcher* dispatcher = EventDispatcher::current();
      dispatcher && dispatcher->selected() == object())
    dispatcher->select(nullptr);
}

// --- looks ----------------------------------------------------------------------------------------------

void TextInput::late() {
  show();
}

void TextInput::show() {
  if (!label) return;
  at_ = std::min(at_, value_.size());
  // Letters being composed appear at the caret in this copy; value_ gets them when they arrive as
  // a stroke.
  std::string seen = value_;
  std::size_t at = at_;
  if (selected_) {
    seen.insert(at, input::composing());
    at += input::composing().size();
  }
  label->setText(seen);
  if (hint) hint->setActive(seen.empty());
  if (!caret) return;
  // Visible for the first half second after a change, then hidden for the next: 0.7 s is hidden,
  // 1.2 s is shown.
  const bool on = selected_ && std::fmod(environment().real - lastChange_, 2 * blink) < blink;
  caret->object()->setActive(on);
  if (!on) return;
  // Asked after setText() above, so that the place belongs to the text now shown.
  const Vec3 world = label->place()->pointToWorld({label->placeOf(at), label->rect()->rect().center().y, 0});
  caret->setWorldPosition(world);
}

}  // namespace engine
