/*
 * Pushes small views onto a real view stack, taken from the container as the game configures it,
 * and checks their order, layers, cameras, input, events and animations. Each request is a fiber:
 * it runs to its first wait at once and goes on as the game steps frames, so a view without
 * animations is up as soon as push returns, while a fade of 0.1 s needs about six frames. The
 * stack's events are written into one list of sentences, which most order checks compare. The
 * later tests leave the stack aside and play single animations through a player.
 */
#include <gmock/gmock.h>

#include "engine/animation/ClipPlayer.h"
#include "engine/animation/SkeletalRenderer.h"
#include "engine/canvas/Graphic.h"
#include "engine/canvas/Image.h"
#include "engine/resources/Resources.h"
#include "engine/types/TypeName.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "support/Game.h"
#include "ui/animations/AnimationLogics.h"
#include "ui/views/ViewFramework.h"

using namespace QuellarModules::CanvasViews;
using namespace QuellarModules::GameObjectAnimations;
using testing::ElementsAre;

namespace {

// The least that the stack accepts as a view. The overlay below differs in its interface alone,
// and that is what the stack sorts by.
struct TestView final : Component, IView {
  Object* gameObject() const override { return object(); }
};
struct TestOverlay final : Component, IOverlayView {
  Object* gameObject() const override { return object(); }
};

class ViewTest : public testing::Test {
 protected:
  using WidgetCanvasGroupFader = Dunmere::GameObjectAnimations::WidgetCanvasGroupFader;
  ViewTest() {
    // The container has to be configured before anything is resolved. The next two results are
    // dropped: they are asked for so that the animation logics and the input switch exist before a
    // view is pushed.
    Dunmere::BootStrapping::Boot::Configure(container);
    container.Resolve<Dunmere::GameObjectAnimations::ClientGameObjectAnimationsSystem>();
    container.Resolve<IInputController>();
    stack = container.Resolve<IViewStack>();
    auto& events = *container.Resolve<IViewStackEvents>();
    // Writes down the name at the moment of the event, so it must still be readable when a view
    // whose object was destroyed is told to have hidden.
    auto note = [this](const char* what) {
      return [this, what](IView* view) { happened.push_back(what + view->gameObject()->name()); };
    };
    events.ViewWillShow.add(note("will show "));
    events.ViewDidShow.add(note("did show "));
    events.ViewWillHide.add(note("will hide "));
    events.ViewDidHide.add(note("did hide "));
  }
  template <class V = TestView>
  V* make(const char* name) {
    Object* o = Object::createRect(name);
    // The tests read both of these back: cameraOf finds the view's camera through the canvas, and
    // hears takes an enabled raycaster as the sign that the view gets input.
    o->add<engine::Canvas>();
    o->add<engine::PointerRaycaster>();
    return o->add<V>();
  }
  void push(IView* view) { fibers.Run(stack->PushView(view, true)); }
  void pop(IView* view) { fibers.Run(stack->PopView(view, true)); }
  static bool hears(IView* view) { return view->gameObject()->get<engine::PointerRaycaster>()->enabled(); }
  static engine::Camera* cameraOf(IView* view) { return view->gameObject()->get<engine::Canvas>()->camera(); }
  // Fades the view's picture away over 0.1 s in place of the given animation.
  template <class Part>
  WidgetCanvasGroupFader* fade(IView* view, Ref<GameObjectAnimator> Part::* choice, float to) {
    Object* child = Object::createRect("Part", view->gameObject()->place());
    child->add<engine::CanvasGroup>();
    auto* fader = child->add<WidgetCanvasGroupFader>();
    // Fading to 1 starts at 0, and fading to 0 starts at 1.
    fader->startAlpha = 1 - to;
    fader->endAlpha = to;
    fader->duration = 0.1f;
    auto* animator = child->add<GameObjectAnimator>();
    animator->animation = fader;
    // The pointer to member picks which animator of the part is filled, for example FadeIn or
    // FadeOut. Each call makes a child and a part of its own, so a view with two fades has two
    // parts and two separate alphas.
    child->add<Part>()->*choice = animator;
    return fader;
  }
  static float alpha(Component* part) { return part->object()->get<engine::CanvasGroup>()->alpha(); }

  // Built first and destroyed last, so the container and the fibers below live and end while there
  // is still a game. The stack belongs to the container.
  Game game;
  DIContainer container;
  IViewStack* stack;
  std::vector<std::string> happened;
  FiberRunner fibers{FiberBucket::Update};
};

TEST_F(ViewTest, EveryViewHasItsSliceOfSpaceAndOnlyTheTopHearsThePlayer) {
  auto *a = make("A"), *b = make("B"), *c = make("C");
  // C lets input through to the view beneath it, so B hears as well. B does not, so A is deaf.
  c->object()->add<DisableViewBlocking>();
  for (auto* view : {a, b, c}) push(view);
  EXPECT_THAT((std::vector{hears(a), hears(b), hears(c)}), ElementsAre(false, true, true));
  // Counted from the bottom, each view gets a camera 120 further along z and a layer of its own: A
  // has 0 and 20, B 120 and 21, C 240 and 22. The camera's mask holds just that one layer, so no
  // view is drawn by the camera of another.
  for (int i = 0; auto* view : {a, b, c}) {
    engine::Camera* camera = cameraOf(view);
    EXPECT_EQ(camera->place()->position().z, 120.0f * i);
    EXPECT_EQ(view->object()->layer(), 20 + i);
    EXPECT_EQ(camera->layerMask, 1u << (20 + i));
    ++i;
  }
  container.Resolve<IInputController>()->SetInputEnabled(false);
  EXPECT_FALSE(hears(b) || hears(c));
  container.Resolve<IInputController>()->SetInputEnabled(true);

  // The reference turns empty when the camera is destroyed. With the lowest view gone the others
  // move down a slice: B to depth 0, C from layer 22 to 21.
  Ref<engine::Camera> gone = cameraOf(a);
  pop(a);
  EXPECT_FALSE(gone);
  EXPECT_EQ(cameraOf(b)->place()->position().z, 0);
  EXPECT_EQ(c->object()->layer(), 21);
}

TEST_F(ViewTest, AnOverlayStaysAboveAndViewsWaitForTheirAnimations) {
  auto* overlay = make<TestOverlay>("Overlay");
  auto* a = make("A");
  auto* fadeIn = fade(a, &ViewAnimator::FadeIn, 1);
  push(overlay);
  push(a);
  // Listed from bottom to top: A was pushed later and still lies under the overlay. The overlay
  // has no animation and is done at once, while A is not told as shown before its fade ends.
  EXPECT_THAT(stack->Views(), ElementsAre(static_cast<IView*>(a), static_cast<IView*>(overlay)));
  EXPECT_THAT(happened, ElementsAre("will show Overlay", "did show Overlay", "will show A"));
  EXPECT_TRUE(container.Resolve<IViewAnimationQuerying>()->AreAnimationsRunning());
  // Three of about six frames, so the alpha is near the half. The wide bounds leave room for a
  // frame more or less.
  game.step(3);
  EXPECT_GT(alpha(fadeIn), 0.2f);
  EXPECT_LT(alpha(fadeIn), 0.9f);
  game.step(10);
  EXPECT_EQ(alpha(fadeIn), 1);
  EXPECT_EQ(happened.back(), "did show A");
  EXPECT_FALSE(container.Resolve<IViewAnimationQuerying>()->AreAnimationsRunning());
}

TEST_F(ViewTest, ClosingAViewCutsOffItsAppearance) {
  auto* presentation = container.Resolve<IViewPresentation>();
  auto* a = make("A");
  fade(a, &ViewAnimator::FadeIn, 1);
  Ref<Object> root = a->object();
  presentation->ShowView(a);
  bool waited = false;
  // This fiber waits for A's fade in. Two frames are too few for the fade, so it must still be
  // waiting; after the close it has to end although the fade never came to its end.
  fibers.Run(presentation->WaitForAnimatingViews());
  game.step(2);
  EXPECT_FALSE(waited = fibers.IsDone());
  presentation->CloseAndDestroyView(a, true);
  game.step(2);
  EXPECT_FALSE(root);
  EXPECT_EQ(stack->Count(), 0);
  EXPECT_TRUE(fibers.IsDone());
  // There is no "did show A": an appearance that is cut off is never told as finished.
  EXPECT_THAT(happened, ElementsAre("will show A", "will hide A", "did hide A"));
  EXPECT_THROW(presentation->ShowView(nullptr), engine::NullReferenceError);
}

TEST_F(ViewTest, AViewClosedTwiceIsGoneAtOnce) {
  auto* presentation = container.Resolve<IViewPresentation>();
  auto* a = make("A");
  fade(a, &ViewAnimator::FadeOut, 0);
  push(a);
  // The first close starts the fade out, and two frames later the view is still in the stack. The
  // second one ends it on the spot, with no frame between the call and the check.
  presentation->CloseAndDestroyView(a, true);
  game.step(2);
  EXPECT_EQ(stack->Count(), 1);
  presentation->CloseAndDestroyView(a, true);
  EXPECT_EQ(stack->Count(), 0);
  EXPECT_EQ(happened.back(), "did hide A");
  game.step(2);

  auto* b = make("B");
  fade(b, &ViewAnimator::FadeOut, 0);
  push(b);
  presentation->CloseAndDestroyView(b, true);
  // A view on its way out can't be shown again. Two frames left A in the stack above, but here
  // they are enough: the refused call cuts B's fade short.
  EXPECT_THROW(presentation->ShowView(b), engine::ArgumentError);
  game.step(2);
  EXPECT_EQ(stack->Count(), 0);
}

// Whatever ends the object of a view, the stack goes on without it.
TEST_F(ViewTest, AViewWhoseObjectIsDestroyedLeavesItsStack) {
  auto* below = make("Below");
  auto* exit = fade(below, &ViewFocusAnimator::Exit, 0);
  fade(below, &ViewFocusAnimator::Enter, 1);
  push(below);
  // The object is destroyed while it fades in, after two frames; when it stands, after twelve; and
  // while it fades out, two frames after the pop. Each round has to end the same way, with the
  // lower view alone in the stack and hearing again.
  for (const char* moment : {"comes", "stands", "goes"}) {
    SCOPED_TRACE(moment);
    auto* a = make("A");
    fade(a, &ViewAnimator::FadeIn, 1);
    fade(a, &ViewAnimator::FadeOut, 0);
    Ref<engine::Camera> camera;
    push(a);
    game.step(2);
    camera = cameraOf(a);
    if (moment != std::string("comes")) game.step(10);
    if (moment == std::string("goes")) {
      pop(a);
      game.step(2);
    }
    engine::destroy(a->object());
    game.step(10);
    EXPECT_EQ(stack->Count(), 1);
    EXPECT_EQ(happened.back(), "did hide A");
    EXPECT_TRUE(hears(below));
    EXPECT_FALSE(camera);
    EXPECT_TRUE(fibers.IsDone());
    // The lower view is still in the stack and can't be pushed twice; the destroyed one has left
    // it and can't be popped.
    EXPECT_THROW(push(below), engine::ArgumentError);
    EXPECT_THROW(pop(a), engine::ArgumentError) << "its name is still known";
  }
  // Enter and Exit fade two different children, so the return of the view leaves the alpha of Exit
  // where it ended.
  EXPECT_EQ(alpha(exit), 0);
  // A view whose object was inactive when it was pushed has to leave the stack too.
  auto* sleeping = make("Sleeping");
  sleeping->object()->setActive(false);
  push(sleeping);
  engine::destroy(sleeping->object());
  game.step(2);
  EXPECT_EQ(stack->Count(), 1);
}

TEST_F(ViewTest, AFlowOutlastsTheViewThatWasClosedUnderIt) {
  auto* a = make("A");
  fade(a, &ViewAnimator::FadeIn, 1);
  push(a);
  game.step(2);
  // The close comes from outside while the fiber of push still waits for the fade in. That fiber
  // has to end by itself instead of waiting for an animation that is gone.
  container.Resolve<IViewPresentation>()->CloseAndDestroyView(a, false);
  game.step(10);
  EXPECT_TRUE(fibers.IsDone());
  EXPECT_THAT(happened, ElementsAre("will show A", "will hide A", "did hide A"));
}

TEST_F(ViewTest, ListenersShowAndCloseViews) {
  auto* presentation = container.Resolve<IViewPresentation>();
  auto& events = *container.Resolve<IViewStackEvents>();
  auto *a = make("A"), *b = make("B"), *c = make("C");
  // The calls nest: showing A shows B from within the event, and showing B closes A before A has
  // appeared. Just B may be left.
  auto shown = events.ViewWillShow.add([&](IView* view) {
    if (view == a) presentation->ShowView(b);
    if (view == b) presentation->CloseAndDestroyView(a, false);
  });
  // Here B is closed once more in the middle of its own hiding, after C was shown. Neither call
  // may upset the one that is still under way.
  auto hidden = events.ViewWillHide.add([&](IView* view) {
    if (view == b) {
      presentation->ShowView(c);
      presentation->CloseAndDestroyView(b, false);
    }
  });
  presentation->ShowView(a);
  game.step(2);
  EXPECT_THAT(stack->Views(), ElementsAre(static_cast<IView*>(b)));
  presentation->CloseAndDestroyView(b, true);
  game.step(2);
  EXPECT_THAT(stack->Views(), ElementsAre(static_cast<IView*>(c)));
  // The listeners hold locals of this test by reference, and the events outlive it, so they have
  // to go before it ends.
  shown.remove();
  hidden.remove();
}

TEST_F(ViewTest, ARequestThatFailsLeavesNothingBehind) {
  auto* presentation = container.Resolve<IViewPresentation>();
  auto *a = make("A"), *b = make("B");
  presentation->ShowView(a);
  EXPECT_THROW(presentation->ShowView(a), engine::ArgumentError);
  EXPECT_THROW(presentation->CloseAndDestroyView(b, true), engine::ArgumentError);
  // If one of the refused requests still counted as running, this wait would not be over at once.
  // No frame is stepped here.
  fibers.Run(presentation->WaitForAnimatingViews());
  EXPECT_TRUE(fibers.IsDone());
  EXPECT_EQ(stack->Count(), 1);
}

TEST_F(ViewTest, ASwitcherShowsOneViewAtATime) {
  QuellarModules::ViewFramework::ViewSwitcher switcher(*stack);
  auto *a = make("A"), *b = make("B");
  fade(a, &ViewAnimator::FadeOut, 0);
  fibers.Run(switcher.Switch(a));
  // No frame passes in this test, so A leaves without playing its fade out. B is told to show when
  // A is already hidden.
  fibers.Run(switcher.Switch(b));
  EXPECT_THAT(stack->Views(), ElementsAre(static_cast<IView*>(b)));
  EXPECT_THAT(happened, ElementsAre("will show A", "did show A", "will hide A", "did hide A", "will show B",
                                    "did show B"));
}

TEST_F(ViewTest, ACoveredViewStepsBackAndReturns) {
  auto *a = make("A"), *b = make("B"), *quiet = make("Quiet");
  quiet->object()->add<SupressViewFocusAnimations>();
  auto* exit = fade(a, &ViewFocusAnimator::Exit, 0);
  push(a);
  // The quiet view covers A without sending it back, so the alpha keeps the 1 that it had. The
  // next view on top does start A's Exit, though the quiet one lies between them.
  push(quiet);
  game.step(10);
  EXPECT_EQ(alpha(exit), 1);
  push(b);
  game.step(10);
  EXPECT_EQ(alpha(exit), 0) << "the quiet view is passed over";
}

TEST_F(ViewTest, AWidgetStackMakesViewsPartsOfTheirOuterView) {
  auto *outer = make("Outer"), *page = make("Page");
  push(outer);
  Object* area = Object::createRect("Area", outer->object()->place());
  // The area is made after its outer view was pushed, so it is given the view's layer by hand; the
  // page is expected on that same layer.
  area->setLayer(outer->object()->layer(), false);
  area->rect()->setSize({300, 200});
  auto pages = container.Resolve<IWidgetStackFactory>()->CreateFromRectTransform(area->rect());
  fibers.Run(pages->PushView(page, true));
  game.step();
  EXPECT_EQ(page->object()->place()->parent(), area->place());
  EXPECT_EQ(page->object()->rect()->size(), (engine::Vec2{300, 200}));
  EXPECT_EQ(page->object()->layer(), outer->object()->layer());
  // A page is drawn as part of the outer view, so it loses the canvas that make gave it, and the
  // main stack goes on counting one view.
  EXPECT_FALSE(page->object()->get<engine::Canvas>());
  EXPECT_EQ(stack->Count(), 1);

  // The outer view closes while a page appears.
  auto* next = make("Next");
  fade(next, &ViewAnimator::FadeIn, 1);
  fibers.Run(pages->PushView(next, true));
  game.step(2);
  container.Resolve<IViewPresentation>()->CloseAndDestroyView(outer, false);
  // The widget stack is dropped while the fiber that pushes the next page is still waiting in it.
  // The fiber must come to an end without it.
  pages.reset();
  game.step(10);
  EXPECT_TRUE(fibers.IsDone());
}

// --- authored animations ---------------------------------------------------------------------------------

TEST_F(ViewTest, ACurveLastsAsLongAsItSaysAndAHitchDoesNotSkipIt) {
  // Each frame claims to have taken 0.2 s but moves the curve by about 0.05 s. A duration of 0
  // takes the curve's own length: 2 s are 40 such steps, and with the two ends about 42 values. A
  // duration of 1 squeezes the same curve into 20 steps and still ends at 4. An empty curve runs
  // from 0 to 1 in about five.
  struct Case {
    float duration;
    engine::Curve curve;
    int steps;
    float last;
  } cases[] = {{0, {}, 7, 1}, {0, engine::Curve("0=0 2=4"), 42, 4}, {1, engine::Curve("0=0 2=4"), 22, 4}};
  for (auto& c : cases) {
    auto context =
        std::make_shared<GameObjectAnimationContext>(Object::create("Target"), [] { return 0.2f; });
    std::vector<float> values;
    Fiber fiber;
    fiber.Start(AnimateCurve(context, c.duration, c.curve, [&](float v) { values.push_back(v); }));
    fiber.StepUntilTerminated();
    EXPECT_NEAR(static_cast<double>(values.size()), c.steps, 1);
    EXPECT_EQ(values.front(), 0);
    EXPECT_EQ(values.back(), c.last);
  }
}

TEST_F(ViewTest, EachAuthoredAnimationEndsWhereItShould) {
  using namespace Dunmere::GameObjectAnimations;
  auto player = container.Resolve<IGameObjectAnimationPlayerFactory>()->CreatePlayer();
  Object* screen = Object::createRect("Screen");
  screen->rect()->setSize({100, 100});
  Object* o = Object::createRect("Target", screen->place());
  o->rect()->setPosition({10, 0, 0});
  const engine::Curve straight("0=0 .1=1");
  // Nobody else steps this player, so each round moves the game a frame and then the player. The
  // count of frames is the time that the animation took, at about 60 a second; the limit of 100
  // turns one that never ends into a failure with its name.
  auto play = [&](GameObjectAnimation* animation) {
    player->Play(o, animation);
    int frames = 0;
    for (; player->AnyRunning() && frames < 100; ++frames) {
      game.step();
      player->Step();
    }
    EXPECT_LT(frames, 100) << engine::typeName(typeid(*animation));
    return frames;
  };

  // The target lies 10 to the right of the centre of a screen 100 wide, so it leaves to the right,
  // where the edge is at 50.
  auto* out = o->add<WidgetMoveFromCenter>();
  out->curve = straight;
  play(out);
  EXPECT_GT(o->place()->position().x, 50) << "past the edge";

  auto* there = o->add<CanvasGroupAnimation>();
  there->animatorPivot = o->place();
  there->sourcePivot = screen->place();
  there->destPivot = Object::create("There", screen->place())->place();
  there->destPivot->setPosition({7, 8, 0});
  there->alphaGroup = o->add<engine::CanvasGroup>();
  // Six frames of delay and six of movement make at least 12.
  there->duration = there->delay = 0.1f;
  there->movementCurve = there->alphaCurve = engine::Curve("0=0 1=1");
  EXPECT_GE(play(there), 12);
  EXPECT_EQ(o->place()->position().y, 8);
  EXPECT_EQ(there->alphaGroup->alpha(), 1);

  auto* call = o->add<WaitInvoker>();
  call->duration = 0.1f;
  call->target = o->add<engine::ClipPlayer>();
  // No such method exists on the target. The animation still has to wait out its 0.1 s and end
  // without an error.
  call->methodName = "unheard of";
  EXPECT_GE(play(call), 6);

  auto* sparks = o->add<WaitForParticleEffect>();
  sparks->particleSystemToWaitFor = o->add<engine::ParticleSystem>();
  sparks->particleSystemToWaitFor->duration = 0.1f;
  sparks->particleSystemToWaitFor->play();
  EXPECT_GE(play(sparks), 6);

  engine::AnimationClip clip;
  clip.name = "Grow";
  clip.length = 0.2f;
  clip.tracks = {{.field = "scale", .keys = "0=1 .2=3"}};
  // Linked after the tracks are filled in and before anything plays it. The animations below keep
  // the address of this local clip.
  clip.link();
  auto* grow = o->add<PlayEngineAnimation>();
  grow->delay = 0.1f;
  grow->animationClip = &clip;
  // A delay of 0.1 s and a clip of 0.2 s make 6 + 12 frames.
  EXPECT_GE(play(grow), 18);
  EXPECT_EQ(o->place()->scale().x, 3);

  engine::AnimatorStates states;
  states.layers = {{.states = {{.name = "Rest"}, {.name = "Grow", .clip = &clip}}}};
  auto* change = o->add<PlayAnimatorAnimation>();
  change->animator = o->add<engine::Animator>();
  change->animator->setStates(&states);
  change->animationName = "Grow";
  EXPECT_GE(play(change), 12);

  // The figure is a child of the object with the fader, so the fade has to reach down to it. The
  // curve, 1 s long, is pressed into 0.1 s.
  auto* figure = Object::create("Figure", o->place())->add<engine::SkeletalRenderer>();
  figure->setData(engine::resources::load<engine::SkeletonData>("Skeletons/AnemonesPlanted"));
  auto* fade = o->add<WidgetSkeletalFader>();
  fade->duration = 0.1f;
  fade->curve = engine::Curve("0=1 1=0");
  play(fade);
  EXPECT_LT(figure->skeleton()->slots.front().color.a, 0.2f);
}

TEST_F(ViewTest, AnAnimationWithoutLogicOrWithTwoIsAnError) {
  struct Unknown final : GameObjectAnimation {};
  Object* o = Object::create("Target");
  auto player = container.Resolve<IGameObjectAnimationPlayerFactory>()->CreatePlayer();
  player->Play(o, nullptr);
  EXPECT_FALSE(player->AnyRunning());
  // An animation without a logic is accepted here and counts as running; the error comes with the
  // first step.
  player->Play(o, o->add<Unknown>());
  EXPECT_TRUE(player->AnyRunning());
  EXPECT_THROW(player->Step(), engine::Error);
  AutonomousAnimationPlayer autonomous(
      container.Resolve<IGameObjectAnimationPlayerFactory>()->CreatePlayer());
  auto* fader = fade(make("A"), &ViewAnimator::FadeIn, 1);
  // This player moves with the frames of the game, without a call to Step. The animation that
  // fails is dropped, and the fader beside it gets its full six frames.
  autonomous.Play(o, o->add<Unknown>());
  autonomous.Play(fader->object(), fader);
  game.step(10);
  EXPECT_EQ(alpha(fader), 1) << "the others play on";
  EXPECT_FALSE(autonomous.AnyRunning());
  // The fixture has already registered these logics, so building the system a second time gives
  // the same animations a second logic.
  EXPECT_THROW(Dunmere::GameObjectAnimations::ClientGameObjectAnimationsSystem::Build(
                   container.Resolve<IGameObjectAnimationLogicRegistry>()),
               engine::Error);
}

TEST(FindPointOnRect, LeavesWhereTheRayFromTheCentreDoes) {
  using Dunmere::GameObjectAnimations::FindPointOnRect;
  const engine::Rect rect{-10, -5, 20, 10};
  // The rectangle reaches from -10 to 10 and from -5 to 5. The point is stretched away from the
  // centre until it meets an edge: (-4, 1) grows 2.5 times to (-10, 2.5), while (1, -3) meets the
  // lower edge first, at 5/3 of its length. The centre itself has no direction and stays.
  struct Case {
    engine::Vec2 from, out;
  } cases[] = {{{4, 0}, {10, 0}},
               {{-4, 1}, {-10, 2.5f}},
               {{0, 2}, {0, 5}},
               {{1, -3}, {5 / 3.0f, -5}},
               {{0, 0}, {0, 0}}};
  for (auto& c : cases) {
    auto found = FindPointOnRect(c.from, rect);
    EXPECT_NEAR(found.x, c.out.x, 1e-5f);
    EXPECT_NEAR(found.y, c.out.y, 1e-5f);
  }
}

}  // namespace
