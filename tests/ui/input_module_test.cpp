/*
 * Sends made-up presses, touches, key and focus changes through a multi-touch input module and
 * checks what reaches two buttons and the view behind them. The fixture reports one happening and
 * steps the app once, so that its effect can be checked straight after. Clicks are counted by
 * listeners on the buttons, while Witness, on the view, adds one sign per pointer event, so that a
 * whole gesture compares as one string.
 */
#include "engine/canvas/Button.h"
#include "support/Screen.h"
#include "ui/views/DisabledMultiTouchInputModule.h"

using namespace engine;

namespace {

using K = input::Happening::Kind;

struct Witness final : Component, IPointerEnter, IPointerExit, IDrag, IEndDrag, IMove, ISelect {
  std::string saw;
  std::vector<int> movedIn;  // frames
  void pointerEnter(PointerEvent&) override { saw += "+"; }
  void pointerExit(PointerEvent&) override { saw += "-"; }
  void drag(PointerEvent&) override { saw += "d"; }
  void endDrag(PointerEvent&) override { saw += "."; }
  void selected(bool) override {}
  void moved(MoveEvent& e) override {
    EXPECT_EQ(e.side, MoveEvent::Side::Right);
    movedIn.push_back(environment().frameNumber);
  }
};

class InputModuleTest : public Screen {
 protected:
  InputModuleTest() {
    Object* system = Object::create("EventSystem");
    dispatcher = system->add<EventDispatcher>();
    system->add<QuellarModules::CanvasViews::DisabledMultiTouchInputModule>();
    witness = view->add<Witness>();
    for (int i = 0; i < 2; ++i) {
      // The second button stands 400 above the first, as `high` does above `low` (1360 - 960), so
      // these points hit buttons 1 and 0.
      buttons[i] = make<Image>("Button", view, {0, i * 400.0f}, {200, 100})->object()->add<Button>();
      buttons[i]->clicked.add([this, i] { ++clicks[i]; });
    }
  }
  void happen(K kind, Vec2 at, int which = 0) {
    input::happen({kind, at, which, {}});
    app.step();
  }
  void tap(Vec2 from, Vec2 to) {
    happen(K::Press, from);
    happen(K::Move, to);
    happen(K::Release, to);
  }

  static constexpr Vec2 low{540, 960}, high{540, 1360};
  EventDispatcher* dispatcher;
  Witness* witness;
  Button* buttons[2];
  int clicks[2] = {};
};

}  // namespace

TEST_F(InputModuleTest, ButtonsTakeTapsAndGiveWayToDrags) {
  tap(low, low + Vec2{5, 0});
  EXPECT_EQ(clicks[0], 1);
  tap(low, low + Vec2{20, 0});  // begins a drag of the view behind
  EXPECT_EQ(clicks[0], 1);
  EXPECT_EQ(witness->saw, "+d.");
  buttons[0]->interactable = false;
  tap(low, low);
  EXPECT_EQ(clicks[0], 1);
  buttons[0]->interactable = true;
  // A listener may end the whole view.
  buttons[0]->clicked.add([this] { destroy(view); });
  tap(low, low);
  EXPECT_EQ(clicks[0], 2);
  happen(K::Press, high);
  EXPECT_EQ(clicks[1], 0);
}

TEST_F(InputModuleTest, OnlyTheFirstFingerCounts) {
  happen(K::FingerDown, low, 71);
  // The later finger has the lower id, so what counts is who touched first and not the number.
  happen(K::FingerDown, high, 35);
  happen(K::FingerUp, high, 35);
  EXPECT_EQ(clicks[1], 0);
  happen(K::FingerUp, low, 71);
  EXPECT_EQ(clicks[0], 1);
  EXPECT_EQ(witness->saw, "+-");
}

TEST_F(InputModuleTest, LosingTheFocusEndsADrag) {
  happen(K::Press, {100, 100});
  // Its centre lies at 540 - 440, 960 - 860, which puts it under the pointer between press and
  // release.
  make<Image>("Back", view, {-440, -860}, {200, 200});
  happen(K::Release, {100, 100});
  happen(K::Press, {100, 100});
  happen(K::Move, {100, 150});
  EXPECT_EQ(witness->saw, "+d");
  happen(K::Focus, {}, 0);
  EXPECT_EQ(witness->saw, "+d.");
  // Without the focus nothing is taken in, so this whole tap on a button must go uncounted.
  happen(K::Release, {100, 150});
  tap(low, low);
  EXPECT_EQ(clicks[0], 0);
  happen(K::Focus, {}, 1);
  tap(low, low);
  EXPECT_EQ(clicks[0], 1);
}

TEST_F(InputModuleTest, HeldKeysRepeat) {
  dispatcher->select(view);
  app.step(20);
  input::happen({K::KeyDown, {}, 0, "Right"});
  app.step(50);
  // An assertion, since the lines below index the first three entries.
  ASSERT_GE(witness->movedIn.size(), 3u);
  int first = witness->movedIn[0];
  EXPECT_NEAR(witness->movedIn[1] - first, 31, 1);
  EXPECT_NEAR(witness->movedIn[2] - witness->movedIn[1], 7, 1);
}
