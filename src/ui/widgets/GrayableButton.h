#pragma once

#include "engine/canvas/Button.h"
#include "engine/canvas/Text.h"

// A button with two faces, one for when it may be pressed and one for when not.
class GrayableButton final : public Component {
 public:
  void fields(Fields& f) override {
    f("button", button), f("enabledPivot", enabledPivot), f("disabledPivot", disabledPivot);
    f("enabledText", enabledText), f("disabledText", disabledText);
  }
  void started() override;

  engine::Event<> ButtonPressed;  // only while it is enabled
  bool IsButtonEnabled() const;
  void EnableButton();
  void DisableButton();
  void SetAllLabelsText(const std::string& text);
  void SetEnabledText(const std::string& text);
  void SetDisabledText(const std::string& text);

  engine::Ref<engine::Button> button;
  engine::Ref<Object> enabledPivot, disabledPivot;
  engine::Ref<engine::Text> enabledText, disabledText;

 private:
  bool buttonIsEnabled_ = true;
};
