#pragma once

#include "engine/animation/Animator.h"
#include "engine/animation/Clip.h"
#include "engine/canvas/Canvas.h"
#include "engine/particles/ParticleSystem.h"
#include "ui/animations/GameObjectAnimations.h"

// The kinds of animation that views and widgets are authored with. Curves hold what their names say.
namespace Dunmere::GameObjectAnimations {

using engine::Curve;
using engine::Fields;
using engine::Ref;
using QuellarModules::GameObjectAnimations::GameObjectAnimation;

// Moves a pivot between two others and fades a group; interrupted, it lands at the end.
class CanvasGroupAnimation final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override {
    f("animatorPivot", animatorPivot), f("sourcePivot", sourcePivot), f("destPivot", destPivot),
        f("alphaGroup", alphaGroup);
    f("duration", duration), f("movementCurve", movementCurve), f("alphaCurve", alphaCurve),
        f("delay", delay);
  }
  Ref<Place> animatorPivot, sourcePivot, destPivot;
  Ref<engine::CanvasGroup> alphaGroup;
  float duration = 0, delay = 0;
  Curve movementCurve, alphaCurve;
};
class WaitForParticleEffect final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override { f("particleSystemToWaitFor", particleSystemToWaitFor); }
  Ref<engine::ParticleSystem> particleSystemToWaitFor;
};
// Calls a method by its name after a while.
class WaitInvoker final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override {
    f("duration", duration), f("target", target), f("methodName", methodName);
  }
  float duration = 0;
  Ref<Component> target;
  std::string methodName;
};
class WidgetCanvasGroupFader final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override {
    f("startAlpha", startAlpha), f("endAlpha", endAlpha), f("duration", duration), f("curve", curve);
  }
  float startAlpha = 0, endAlpha = 0, duration = 0;
  Curve curve;
};
class WidgetColorAnimation final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override { f("curve", curve), f("color", color); }
  Curve curve;
  engine::Color color;
};
// From its place to a point past the edge of the screen, away from the centre.
class WidgetMoveFromCenter final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override { f("curve", curve); }
  Curve curve;
};
class WidgetScalerAnimation final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override { f("ScaleCurve", ScaleCurve); }
  Curve ScaleCurve;
};
class WidgetSkeletalFader final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override { f("duration", duration), f("curve", curve); }
  float duration = 0;
  Curve curve;
};
class WidgetTranslateOffScreenAnimation final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override { f("curve", curve), f("offsetPos", offsetPos); }
  Curve curve;
  engine::Vec3 offsetPos{-40000, 0, 0};
};
class PlayEngineAnimation final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override { f("delay", delay), f("animationClip", animationClip); }
  float delay = 0;
  Asset<engine::AnimationClip> animationClip;
};
class PlayAnimatorAnimation final : public GameObjectAnimation {
 public:
  void fields(Fields& f) override { f("animator", animator), f("animationName", animationName); }
  Ref<engine::Animator> animator;
  std::string animationName;
};

// Where the ray from the centre through `point` leaves the rectangle; the centre itself stays where it is.
engine::Vec2 FindPointOnRect(engine::Vec2 point, const engine::Rect& rect);

struct ClientGameObjectAnimationsSystem {
  static ClientGameObjectAnimationsSystem Build(
      QuellarModules::GameObjectAnimations::IGameObjectAnimationLogicRegistry* registry);
};

}  // namespace Dunmere::GameObjectAnimations
