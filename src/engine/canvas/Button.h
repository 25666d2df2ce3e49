/*
 * Turns pointer and submit events into clicks and a pressed look. A press changes only the sprite;
 * the click arrives as an event of its own, and release, exit and disabling each bring the normal
 * sprite back.
 */
#pragma once

#include "engine/canvas/Image.h"
#include "engine/canvas/Pointer.h"
#include "engine/core/Event.h"
#include "engine/scene/Binding.h"

namespace engine {

class Button : public Component,
               public IPointerClick,
               public IPointerDown,
               public IPointerUp,
               public IPointerExit,
               public ISubmit {
 public:
  void fields(Fields& f) override {
    f("interactable", interactable), f("graphic", graphic), f("pressedSprite", pressedSprite),
        f("press", press);
  }
  void pointerClick(PointerEvent& e) override {
    if (e.button == 0) click();
  }
  // A button that refuses presses shows its normal sprite here.
  void pointerDown(PointerEvent&) override { show(takesPresses()); }
  void pointerUp(PointerEvent&) override { show(false); }
  void pointerExit(PointerEvent&) override { show(false); }
  void submitted(bool& used) override {
    used = true;
    click();
  }
  void enabledChanged(bool on) override {
    // Disabled while held, it may get no release, and would come back still looking pressed.
    if (!on) show(false);
  }

  Event<> clicked;
  static Event<Button&> anyClicked;  // before its own listeners: it may be gone after them
  bool interactable = true;
  Ref<Image> graphic;
  Asset<Sprite> pressedSprite;
  std::vector<Binding> press;  // authored calls, after the event

 private:
  bool takesPresses() const;
  void click();
  void show(bool pressed);
  Asset<Sprite> normal_;
  bool shown_ = false;
};

}  // namespace engine
