#pragma once

#include "engine/canvas/Text.h"

// Bends a line of text along a wave.
class TextSineCurve final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("text", text), f("position", position), f("amplitude", amplitude), f("frequency", frequency);
  }
  void late() override;

  Ref<engine::Text> text;
  float position = 0, amplitude = 1, frequency = 1;  // the phase, and how the wave is measured in units
};
