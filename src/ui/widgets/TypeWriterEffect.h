#pragma once

#include "engine/canvas/Text.h"

namespace QuellarModules::CanvasViews {

// Shows a text letter by letter: the last `fadeSize` of those revealed are still fading in and shrinking to
// their size.
class TypeWriterEffect final : public engine::MeshEffect {
 public:
  void fields(engine::Fields& f) override {
    f("progression", progression_), f("fadeSize", fadeSize_), f("scaleEffectAmount", scaleEffectAmount_);
  }
  void ModifyMesh(engine::CanvasMesh& mesh) override;

  float Progression() const { return progression_; }  // letters
  void SetProgression(float progression);
  float FadeSize() const { return fadeSize_; }
  void SetFadeSize(float letters) {
    fadeSize_ = letters;
    Refresh();
  }
  float ScaleEffectAmount() const { return scaleEffectAmount_; }
  void SetScaleEffectAmount(float units) {
    scaleEffectAmount_ = units;
    Refresh();
  }
  void Refresh() const { refresh(); }

 private:
  float progression_ = 0, fadeSize_ = 5, scaleEffectAmount_ = 2;
};

// Moves the effect on, at its own pace.
class TypeWriterEffectRunner final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("charactersPerSecond", charactersPerSecond), f("restartOnEnable", restartOnEnable);
    f("typeWriterEffect", typeWriterEffect), f("text", text);
  }
  void enabledChanged(bool on) override;
  void frame() override;

  void Restart();
  bool IsDone() const { return typeWriterEffect && typeWriterEffect->Progression() >= Length(); }
  bool IsRunning() const;

  float charactersPerSecond = 0;
  bool restartOnEnable = true;
  Ref<TypeWriterEffect> typeWriterEffect;
  Ref<engine::Text> text;

 private:
  void EnsureEffect();
  float Length() const;  // letters of the text
};

}  // namespace QuellarModules::CanvasViews
