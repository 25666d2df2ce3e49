/*
 * In each late update, rebuilds the text and shifts its visible letters up or down by a sine of
 * their x, then hands them back to be drawn.
 */
#include "ui/widgets/TextSineCurve.h"

#include <cmath>

TYPE(TextSineCurve)

void TextSineCurve::late() {
  text->rebuildNow();  // straight again: the wave doesn't add up
  auto& characters = text->characters();
  if (characters.empty()) return;
  for (engine::Text::Character& c : characters) {
    if (!c.visible) continue;
    auto& [lowerLeft, upperLeft, upperRight, lowerRight] = c.corners;
    // Both corners of a side move by the same amount, so the sides stay upright and the letter
    // slants.
    const float left = amplitude * std::sin(position + lowerLeft.x * frequency);
    const float right = amplitude * std::sin(position + upperRight.x * frequency);
    lowerLeft.y += left;
    upperLeft.y += left;
    upperRight.y += right;
    lowerRight.y += right;
  }
  text->pushCharacters();
}
