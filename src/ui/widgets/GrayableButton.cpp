/*
 * Passes on the presses of an inner button only while enabled, and switches between two faces.
 * Enabling and disabling change the flag and both faces together.
 */
#include "ui/widgets/GrayableButton.h"

TYPE(GrayableButton)

// The button below stays a button either way, so that a press on the grey face doesn't go through it.
void GrayableButton::started() {
  if (!button) return;
  button->clicked.add(engine::Ref<GrayableButton>(this), [this] {
    // Checked at the press, so the subscription stays through every change of state.
    if (buttonIsEnabled_) ButtonPressed();
  });
}

bool GrayableButton::IsButtonEnabled() const {
  // Answers by the faces, not by the flag that lets presses through. Without an enabled face it is
  // false.
  return enabledPivot && enabledPivot->active() && !(disabledPivot && disabledPivot->active());
}
void GrayableButton::EnableButton() {
  buttonIsEnabled_ = true;
  if (enabledPivot) enabledPivot->setActive(true);
  if (disabledPivot) disabledPivot->setActive(false);
}
void GrayableButton::DisableButton() {
  buttonIsEnabled_ = false;
  if (enabledPivot) enabledPivot->setActive(false);
  if (disabledPivot) disabledPivot->setActive(true);
}

void GrayableButton::SetAllLabelsText(const std::string& text) {
  SetEnabledText(text);
  SetDisabledText(text);
}
void GrayableButton::SetEnabledText(const std::string& text) {
  if (enabledText) enabledText->setText(text);
}
void GrayableButton::SetDisabledText(const std::string& text) {
  if (disabledText) disabledText->setText(text);
}
