/*
 * Reveals text letter by letter. The runner advances a progression, counted in letters, by the
 * frame time; the effect then changes the alpha and corners of each letter's four vertices when
 * the mesh is built. Progression runs beyond the text's length by the fade size, so that the last
 * letters finish fading.
 */
#include "ui/widgets/TypeWriterEffect.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Environment.h"

namespace QuellarModules::CanvasViews {

using namespace engine;

TYPE(TypeWriterEffect)
TYPE(TypeWriterEffectRunner)

void TypeWriterEffect::SetProgression(float progression) {
  // The runner sets a value in every frame; once it has reached the end, this spares a refresh
  // each time.
  if (progression == progression_) return;
  progression_ = progression;
  Refresh();
}

// A letter's shadow and rim come and go with it.
void TypeWriterEffect::ModifyMesh(CanvasMesh& mesh) {
  if (!activeAndEnabled()) return;
  constexpr Vec2 corners[] = {{-1, 1}, {1, 1}, {1, -1}, {-1, -1}};
  const float revealed = std::floor(progression_);
  const std::size_t layer = mesh.perLayer(), top = mesh.topLayer();
  for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
    // The letter's index within its layer, the same in every layer. With 40 vertices a layer,
    // vertex 46 is number 6 there and belongs to letter 1.
    const float ahead = revealed - static_cast<float>(i % layer / 4);
    // At a progression of 5.7 and a fade size of 2, letter 3 is fully shown, letter 4 half and
    // letter 5 not yet.
    const float shown = fadeSize_ > 0 ? clamp01(ahead / fadeSize_) : ahead > 0 ? 1 : 0;
    Vertex& v = mesh.vertices[i];
    // Layers below keep their own alpha as the upper limit; the top layer fades up to full
    // opacity.
    const float own = i < top ? static_cast<float>(v.color >> 24) : 255;
    v.color = (v.color & 0xFFFFFF) | static_cast<std::uint32_t>(shown * own) << 24;
    // Corners start pushed outwards and settle in place as the letter appears.
    v.position += corners[i % 4] * (scaleEffectAmount_ * (1 - shown));
  }
}

// --- the runner -----------------------------------------------------------------------------------------

void TypeWriterEffectRunner::EnsureEffect() {
  if (typeWriterEffect) return;
  typeWriterEffect = object()->get<TypeWriterEffect>();
  text = object()->get<Text>();
}

float TypeWriterEffectRunner::Length() const {
  if (!text) return 0;
  const std::string& letters = text->text();
  // Counts UTF-8 characters, not bytes, by skipping continuation bytes: a letter of two bytes
  // counts once.
  return static_cast<float>(
      std::count_if(letters.begin(), letters.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

void TypeWriterEffectRunner::enabledChanged(bool on) {
  if (!on) return;
  EnsureEffect();
  if (restartOnEnable) Restart();
}

void TypeWriterEffectRunner::Restart() {
  if (typeWriterEffect) typeWriterEffect->SetProgression(0);
}

// On past the last letter, until that has faded in as well.
void TypeWriterEffectRunner::frame() {
  EnsureEffect();
  if (!typeWriterEffect) return;
  float next = typeWriterEffect->Progression() + charactersPerSecond * environment().delta;
  typeWriterEffect->SetProgression(std::min(next, Length() + typeWriterEffect->FadeSize()));
}

bool TypeWriterEffectRunner::IsRunning() const {
  return typeWriterEffect &&
         typeWriterEffect->Progression() < Length() + typeWriterEffect->FadeSize() - 0.001f;
}

}  // namespace QuellarModules::CanvasViews
