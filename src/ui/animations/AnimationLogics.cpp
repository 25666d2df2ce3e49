/*
 * Plays the authored kinds of animation. Each kind has a logic class whose AnimateLogic reads the
 * authored data and the target, then yields steps that apply a value frame by frame. Since objects
 * can disappear between frames, many logics hold them as Ref and test them again after a yield.
 * Build creates one instance of each logic for all targets, so values of a single play belong in
 * the step; only the remembered home positions are kept in a logic.
 */
#include "ui/animations/AnimationLogics.h"

#include "engine/animation/ClipPlayer.h"
#include "engine/animation/SkeletalAnimation.h"
#include "engine/canvas/Graphic.h"
#include "engine/core/Environment.h"
#include "foundation/composition/Producer.h"
#include "foundation/fibers/FiberAnimation.h"
#include "foundation/fibers/FiberHelper.h"

namespace Dunmere::GameObjectAnimations {

using namespace QuellarModules::GameObjectAnimations;
using engine::Rect;
using engine::Vec2;
using engine::Vec3;

// The eleven kinds listed here are the same eleven whose logics are registered in Build; a new
// kind belongs in both places.
TYPE(CanvasGroupAnimation)
TYPE(WaitForParticleEffect)
TYPE(WaitInvoker)
TYPE(WidgetCanvasGroupFader)
TYPE(WidgetColorAnimation)
TYPE(WidgetMoveFromCenter)
TYPE(WidgetScalerAnimation)
TYPE(WidgetSkeletalFader)
TYPE(WidgetTranslateOffScreenAnimation)
TYPE(PlayEngineAnimation)
TYPE(PlayAnimatorAnimation)
BUILDER(ClientGameObjectAnimationsSystem)

Vec2 FindPointOnRect(Vec2 p, const Rect& rect) {
  // Follows the line through p and the centre to the side p leans towards, and tries the top or
  // bottom level if that misses. In a square from 0 to 100, p (40, 45) gives dx 10 and dy 5; at x
  // = 0 the line is at y = 45 - 20 = 25, so the answer is (0, 25). For p (45, 40) the side gives y
  // = -50, which is outside, so the level y = 0 is tried and gives (25, 0).
  const Vec2 c = rect.center(), low = rect.min(), high = rect.max();
  const float dx = c.x - p.x, dy = c.y - p.y;
  auto onSide = [&](float x) { return Vec2{x, p.y + dy / dx * (x - p.x)}; };
  auto onLevel = [&](float y) { return Vec2{p.x + (y - p.y) * dx / dy, y}; };
  auto within = [](float v, float from, float to) { return v >= from && v <= to; };
  // The test for 0 keeps onSide from dividing by zero when p is straight above or below the
  // centre; the one for dy does the same for onLevel.
  if (dx != 0)
    if (Vec2 at = onSide(dx > 0 ? low.x : high.x); within(at.y, low.y, high.y)) return at;
  if (dy != 0)
    if (Vec2 at = onLevel(dy > 0 ? low.y : high.y); within(at.x, low.x, high.x)) return at;
  return p;
}

namespace {

class CanvasGroupAnimationLogic final : public GameObjectAnimationLogicBase<CanvasGroupAnimation> {
  Step AnimateLogic(Context, CanvasGroupAnimation* a) override {
    // The raw pointer may be stale after the wait, so everything past it goes through this Ref.
    Ref<CanvasGroupAnimation> animation = a;
    if (a->delay > 0) {
      // Sets the opening alpha before the delay, so the group doesn't show its old alpha while it
      // waits.
      a->alphaGroup->setAlpha(a->alphaCurve.evaluate(0));
      co_yield Fiber::Wait(a->delay);
      if (!animation) co_return;
    }
    // Registered before the movement begins, so an interruption during it still lands at the end.
    // An interruption during the delay comes before this line and moves nothing.
    co_yield Fiber::OnExit{[animation] { Show(animation.get(), 1); }};
    co_yield FiberAnimation::Animate(animation->duration, [animation](float t) { Show(animation.get(), t); });
  }
  static void Show(CanvasGroupAnimation* a, float t) {
    // All three pivots are needed; if one is missing, the alpha is left alone too.
    if (!a || !a->animatorPivot || !a->sourcePivot || !a->destPivot) return;
    const Vec3 from = a->sourcePivot->worldPosition(), to = a->destPivot->worldPosition();
    // The pivots are read anew on each call, so the movement follows them if they move. At t = 1
    // the destination is taken exactly, whatever value the movement curve ends with.
    a->animatorPivot->setWorldPosition(t < 1 ? from + (to - from) * a->movementCurve.evaluate(t) : to);
    if (a->alphaGroup) a->alphaGroup->setAlpha(a->alphaCurve.evaluate(t));
  }
};

// Waits as long as the effect has something alive, so an effect that loops forever holds up
// whatever follows. Without an effect, or once it is destroyed, the step ends.
class WaitForParticleEffectLogic final : public GameObjectAnimationLogicBase<WaitForParticleEffect> {
  Step AnimateLogic(Context, WaitForParticleEffect* a) override {
    Ref<engine::ParticleSystem> particles;
    if (a) particles = a->particleSystemToWaitFor;
    while (particles && particles->alive()) co_yield nullptr;
  }
};

class WaitInvokerLogic final : public GameObjectAnimationLogicBase<WaitInvoker> {
  Step AnimateLogic(Context, WaitInvoker* a) override {
    // The name and the target are copied before the wait, so the animation itself isn't needed
    // afterwards.
    const std::string method = a->methodName;
    const Ref<Component> target = a->target;
    co_yield Fiber::Wait(a->duration);
    // The call goes to the object that holds the target component, so the method need not be on
    // that component.
    if (!method.empty() && target) target->object()->callMethod(method);
  }
};

class WidgetCanvasGroupFaderLogic final : public GameObjectAnimationLogicBase<WidgetCanvasGroupFader> {
  Step AnimateLogic(Context context, WidgetCanvasGroupFader* a) override {
    Ref<engine::CanvasGroup> group = context->Target()->get<engine::CanvasGroup>();
    if (!group) co_return;
    co_yield FiberAnimation::Animate(a->duration, a->curve,
                                     [group, from = a->startAlpha, to = a->endAlpha](float v) {
                                       if (group) group->setAlpha(from + (to - from) * v);
                                     });
  }
};

// A picture that is as good as invisible is switched off.
class WidgetColorAnimationLogic final : public GameObjectAnimationLogicBase<WidgetColorAnimation> {
  static constexpr float ENABLE_ALPHA_THRESHOLD = 0.01f;
  Step AnimateLogic(Context context, WidgetColorAnimation* a) override {
    // A canvas group takes precedence over a graphic, and then only the alpha of the authored
    // colour counts. Both branches start from the present value, so the animation carries on from
    // wherever an earlier one stopped.
    if (Ref<engine::CanvasGroup> group = context->Target()->get<engine::CanvasGroup>()) {
      co_yield AnimateCurve(context, 0, a->curve, [group, from = group->alpha(), to = a->color.a](float v) {
        if (group) group->setAlpha(from + (to - from) * v);
      });
    } else if (Ref<engine::Graphic> graphic = context->Target()->get<engine::Graphic>()) {
      co_yield AnimateCurve(context, 0, a->curve, [graphic, from = graphic->color(), to = a->color](float v) {
        if (!graphic) return;
        // Clamped, so a curve that overshoots can't push the colour past either end.
        graphic->setColor(engine::lerp(from, to, engine::clamp01(v)));
        // Tested on every value, so a fade-in also switches the graphic back on. Fading from alpha
        // 1 to 0, a curve value of 0.98 leaves 0.02 and the graphic stays on; 0.995 leaves 0.005
        // and it goes off.
        graphic->setEnabled(graphic->color().a > ENABLE_ALPHA_THRESHOLD);
      });
    }
  }
};

// Where each target stood when it was first played: every later play starts there too.
class HomePositions {
 public:
  Vec3 Of(Object* target) {
    // Entries of destroyed objects go first, so the list doesn't grow with every widget that ever
    // played.
    std::erase_if(positions_, [](const auto& p) { return !p.first; });
    for (const auto& [known, position] : positions_)
      if (known.get() == target) return position;
    // A new target is recorded as it stands now, so this must be called before the animation moves
    // it. The position is relative to the parent, as setPosition expects.
    return positions_.emplace_back(Ref<Object>(target), target->place()->position()).second;
  }

 private:
  std::vector<std::pair<Ref<Object>, Vec3>> positions_;
};

class WidgetMoveFromCenterLogic final : public GameObjectAnimationLogicBase<WidgetMoveFromCenter> {
  static constexpr float outsideSafeArea = 1.15f;
  Step AnimateLogic(Context context, WidgetMoveFromCenter* a) override {
    Object* target = context->Target();
    const Vec3 start = originalPositions_.Of(target);
    Place* root = target->place();
    while (root->parent()) root = root->parent();
    // Besides ending the step where there is no screen rectangle, this check is what makes the
    // static_cast of root below valid.
    if (!root->isRect()) co_return;
    const Vec3 scale = target->place()->scale();
    // The widget is measured at scale 1, so the result doesn't depend on a scale left by another
    // animation. The old scale is put back before the first yield, so no frame shows the change.
    target->place()->setScale(1);
    const Vec2 at = target->place()->worldPosition().xy();
    // A target without a rectangle counts as a box of 10 by 10.
    const Rect widget = target->rect() ? FindWorldRect(*target->rect()) : Rect{at.x, at.y, 10, 10};
    const Vec2 outside =
        GetOutsidePosition(at, FindWorldRect(*static_cast<engine::RectPlace*>(root)), widget);
    Vec3 end{outside, 0};
    // The point was found in world space, but setPosition works in the parent's space.
    if (Place* parent = target->place()->parent()) end = parent->pointFromWorld(end);
    // Keeps the target at its own depth, since the point was worked out in two dimensions only.
    end.z = start.z;
    target->place()->setScale(scale);
    co_yield AnimateCurve(context, 0, a->curve, [place = target->place(), start, end](float v) {
      place->setPosition(start + (end - start) * v);
    });
  }
  // Builds the rectangle from two opposite corners, which fits places that aren't rotated.
  static Rect FindWorldRect(const engine::RectPlace& place) {
    const Vec2 low = place.pointToWorld({place.rect().min(), 0}).xy(),
               high = place.pointToWorld({place.rect().max(), 0}).xy();
    return {low.x, low.y, high.x - low.x, high.y - low.y};
  }
  static Vec2 GetOutsidePosition(Vec2 at, Rect screen, const Rect& widget) {
    screen.x -= widget.width * 0.5f * outsideSafeArea;
    screen.y -= widget.height * 0.5f * outsideSafeArea;
    screen.width += widget.width;
    screen.height += widget.height;
    return FindPointOnRect(at, screen);
  }
  HomePositions originalPositions_;
};

// The curve value is the scale itself, not a share between two scales, and it isn't clamped, so a
// curve may go above 1 for a bounce.
class WidgetScalerAnimationLogic final : public GameObjectAnimationLogicBase<WidgetScalerAnimation> {
  Step AnimateLogic(Context context, WidgetScalerAnimation* a) override {
    co_yield AnimateCurve(context, 0, a->ScaleCurve,
                          [place = context->Target()->place()](float v) { place->setScale(v); });
  }
};

class WidgetSkeletalFaderLogic final : public GameObjectAnimationLogicBase<WidgetSkeletalFader> {
  Step AnimateLogic(Context context, WidgetSkeletalFader* a) override {
    std::vector<Step> fades;
    for (auto* component : context->Target()->getAllBelow<Component>()) {
      Ref<engine::SkeletalAnimation> skeletal;
      // Only skeletal animations get past the cast; each gets its own step, and all of them run
      // side by side.
      if (dynamic_cast<engine::SkeletalAnimation*>(component) && skeletal.point(component))
        fades.push_back(FadeSkeletal(skeletal, a->duration, a->curve));
    }
    if (!fades.empty()) co_yield FiberHelper::RunParallel(std::move(fades));
  }
  // The arguments are taken by value because the step lives on after the loop that created it.
  static Step FadeSkeletal(Ref<engine::SkeletalAnimation> skeletal, float duration, Curve curve) {
    // With a duration of 0 the loop body never runs, so nothing is divided by zero and the alphas
    // stay as they were.
    for (float timer = 0; timer < duration && skeletal; timer += engine::environment().delta) {
      // Without a skeleton the frame passes unused, but the timer still runs on.
      if (auto* skeleton = skeletal->skeleton())
        for (auto& slot : skeleton->slots) slot.color.a = curve.evaluate(timer / duration);
      co_yield nullptr;
    }
  }
};

class WidgetTranslateOffScreenAnimationLogic final
    : public GameObjectAnimationLogicBase<WidgetTranslateOffScreenAnimation> {
  Step AnimateLogic(Context context, WidgetTranslateOffScreenAnimation* a) override {
    const Vec3 start = startingPositions_.Of(context->Target());
    co_yield AnimateCurve(context, a->curve.duration(), a->curve,
                          [place = context->Target()->place(), start, offset = a->offsetPos](float v) {
                            // Counted from the remembered home, so repeated plays don't add up.
                            // With x at 100 and the offset at -40000, a value of 0.25 gives 100 -
                            // 10000 = -9900. Clamping keeps an overshooting curve between home and
                            // the full offset.
                            place->setPosition(start + offset * engine::clamp01(v));
                          });
  }
  HomePositions startingPositions_;
};

class PlayEngineAnimationLogic final : public GameObjectAnimationLogicBase<PlayEngineAnimation> {
  Step AnimateLogic(Context context, PlayEngineAnimation* a) override {
    Ref<engine::ClipPlayer> player = context->Target()->get<engine::ClipPlayer>();
    const Asset<engine::AnimationClip> clip = a->animationClip;
    if (!player || !clip) co_return;
    if (a->delay > 0) {
      // Keeps the target hidden during the delay, so it isn't seen in its pose before the clip
      // starts.
      context->Target()->setActive(false);
      co_yield Fiber::Wait(a->delay);
      context->Target()->setActive(true);
    }
    // The player may have been destroyed during the delay.
    if (!player) co_return;
    const std::string& name = clip->name;
    // The clip is added on the first play and found by name later. If the player already has a
    // clip of that name, that one is played.
    if (!player->has(name)) player->add(clip.get(), name);
    player->play(name);
    while (player && player->playing()) co_yield nullptr;
  }
};

class PlayAnimatorAnimationLogic final : public GameObjectAnimationLogicBase<PlayAnimatorAnimation> {
  Step AnimateLogic(Context, PlayAnimatorAnimation* a) override {
    Ref<engine::Animator> animator = a->animator;
    const std::string state = a->animationName;
    animator->crossFade(state, 0.05f);
    while (animator && !(animator->is(state) && animator->normalizedTime() > 0.99f)) co_yield nullptr;
  }
};

template <class... Logic>
void registerAll(IGameObjectAnimationLogicRegistry& registry) {
  (registry.RegisterLogic(std::make_unique<Logic>()), ...);
}

}  // namespace

ClientGameObjectAnimationsSystem ClientGameObjectAnimationsSystem::Build(
    IGameObjectAnimationLogicRegistry* registry) {
  registerAll<CanvasGroupAnimationLogic, WaitForParticleEffectLogic, WaitInvokerLogic,
              WidgetCanvasGroupFaderLogic, WidgetColorAnimationLogic, WidgetMoveFromCenterLogic,
              WidgetScalerAnimationLogic, WidgetSkeletalFaderLogic, WidgetTranslateOffScreenAnimationLogic,
              PlayEngineAnimationLogic, PlayAnimatorAnimationLogic>(*registry);
  return {};
}

}  // namespace Dunmere::GameObjectAnimations
