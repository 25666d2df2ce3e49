#pragma once

#include "engine/scene/Component.h"
#include "foundation/fibers/Step.h"

namespace engine {
class CanvasGroup;
class Curve;
class Graphic;
}  // namespace engine

namespace ViewElements {

// Moves a part of a screen in and out.
class BaseElementAnimation : public Component {
 public:
  void fields(Fields& f) override { f("duration", duration); }
  virtual bool IsActive() const = 0;
  virtual Step AnimateIn() = 0;
  virtual Step AnimateOut() = 0;
  virtual void SetInstantIn() = 0;
  virtual void SetInstantOut() = 0;

  float duration = 0;  // seconds
};

}  // namespace ViewElements

// Steps that fade over `duration` seconds; without a curve, evenly.
namespace UIFadeUtility {
Step FadeAlpha(engine::Ref<engine::Graphic> graphic, float startAlpha, float endAlpha, float duration,
               engine::Curve curve);
Step FadeAlpha(engine::Ref<engine::Graphic> graphic, float startAlpha, float endAlpha, float duration);
Step FadeCanvasGroup(engine::Ref<engine::CanvasGroup> group, float startAlpha, float endAlpha, float duration,
                     engine::Curve curve);
Step FadeCanvasGroup(engine::Ref<engine::CanvasGroup> group, float startAlpha, float endAlpha,
                     float duration);
void SetAlpha(engine::Graphic& graphic, float alpha);
}  // namespace UIFadeUtility
