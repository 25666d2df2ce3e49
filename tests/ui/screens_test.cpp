/*
 * Taps through shared screens in a running game and looks for their objects in the scene, then
 * checks the screen stack and the view button by the order of their calls. Screen, Curtain and the
 * button's listeners append to one shared list, so that calls on several objects compare as a
 * single sequence. Between an action and its check the game is stepped, since screens need frames
 * to open and close.
 */
#include <gmock/gmock.h>

#include "diagnostics/analytics/Analytics.h"
#include "engine/canvas/Button.h"
#include "engine/canvas/Text.h"
#include "engine/render/Drawing.h"
#include "foundation/boot/Boot.h"
#include "foundation/composition/Container.h"
#include "support/Game.h"
#include "ui/screens/Flows.h"
#include "ui/screens/PresentationControllerStack.h"
#include "ui/screens/SharedViewControllers.h"
#include "ui/screens/ViewButton.h"

using namespace Dunmere::Controllers;
using testing::ElementsAre;

namespace {

engine::App::Options widgets() {
  engine::App::Options options;
  options.scene = "Widgets";
  return options;
}

// The gallery of widgets, where each button opens one of the shared screens.
class ScreensTest : public testing::Test {
 protected:
  ScreensTest() { game.step(40); }
  static std::string button(const std::string& name) {
    return "WidgetGallery/List/Content/" + name + "/Button";
  }
  Game game{widgets()};
};

TEST_F(ScreensTest, ADialogEndsWithItsAnswer) {
  const std::string dialog = "BasicDialogView/Panel/";
  game.tap(button("TwoButtons"));
  game.step(30);
  ASSERT_TRUE(game.object(dialog + "SecondButton"));
  EXPECT_EQ(game.object(dialog + "FirstButton/Label")->get<engine::Text>()->text(), "Okay");
  game.tap(dialog + "SecondButton");
  game.step(30);
  EXPECT_FALSE(game.object("BasicDialogView"));

  game.tap(button("OneButton"));
  game.step(30);
  // The second button is still found but inactive: a dialog with one answer hides it, and the
  // first moves to the middle.
  EXPECT_FALSE(game.object(dialog + "SecondButton")->activeInScene());
  EXPECT_EQ(game.object(dialog + "FirstButton")->rect()->anchoredPosition().x, 0);
}

TEST(SpinnerTest, WhatFollowsAtOnceHasOneToo) {
  Game game({.scene = "Boot"});
  game.step(5);
  auto spinner = Dunmere::BootStrapping::Boot::Container()
                     ->Resolve<ISharedViewControllersFactory>()
                     ->CreateSpinnerViewController();
  spinner->ShowView("Logging in");
  game.step(5);
  // No step lies between closing and showing again, so the closing of the old view must not take
  // the new one with it.
  spinner->CloseView();
  spinner->ShowView("Switching");
  game.step(30);
  ASSERT_TRUE(game.object("SpinnerView"));
  EXPECT_EQ(game.object("SpinnerView/Panel/Message")->get<engine::Text>()->text(), "Switching");
  spinner->CloseView();
  game.step(30);
  EXPECT_FALSE(game.object("SpinnerView"));
}

TEST_F(ScreensTest, TheScreenDipsToBlackAndBack) {
  game.tap(button("Dip"));
  // The frame of full black is not known beforehand, so the greatest alpha over 40 steps is kept.
  // At the end there must be no fill at all, not just a transparent one.
  float darkest = 0;
  for (int i = 0; i < 40; ++i) {
    game.step();
    if (engine::Drawing::fill) darkest = std::max(darkest, engine::Drawing::fill->a);
  }
  EXPECT_EQ(darkest, 1);
  EXPECT_FALSE(engine::Drawing::fill);
}

// Shared by the tests below and not reset between them, so each clears it before it begins to
// record.
std::vector<std::string> happened;

struct Screen final : IPresentationController, IFullScreenOwner {
  explicit Screen(std::string name) : name(std::move(name)) {}
  void OnPushed() override { happened.push_back(name + " pushed"); }
  Step OnPopped() override {
    happened.push_back(name + " popped");
    co_return;
  }
  Step ScreenLost() override {
    happened.push_back(name + " lost");
    co_return;
  }
  Step ScreenAcquired() override {
    happened.push_back(name + " acquired");
    co_return;
  }
  std::string name;
};
// While `stuck` is set, TransitionOut yields without end, which holds a change halfway with its
// fiber still alive.
struct Curtain final : IFullScreenTransition {
  Step TransitionOut() override {
    happened.push_back("out");
    while (stuck) co_yield nullptr;
  }
  Step TransitionIn() override {
    happened.push_back("in");
    co_return;
  }
  bool stuck = false;
};

TEST(ScreenStackTest, EachChangeHappensBehindTheCurtain) {
  Game game;
  DIContainer container;
  Curtain curtain;
  QuellarModules::CanvasViews::InputController input;
  FullScreenStack screens(&curtain, &input);
  PresentationControllerStack stack(&container.InstanceLocator(), &screens);
  auto home = std::make_shared<Screen>("home"), level = std::make_shared<Screen>("level");
  FiberRunner fibers;
  // Clears the record first, so that each expectation lists the calls of one change only.
  auto run = [&](Step step) {
    happened.clear();
    fibers.Run(std::move(step));
    game.step(3);
  };
  run(stack.Push(home));
  // There is no "out" here, since the first screen has none before it to hide.
  EXPECT_THAT(happened, ElementsAre("home pushed", "home acquired", "in"));
  run(stack.Push(level));
  EXPECT_THAT(happened, ElementsAre("level pushed", "out", "home lost", "level acquired", "in"));
  EXPECT_EQ(stack.Top(), level);
  run(stack.Pop(level));
  EXPECT_THAT(happened, ElementsAre("level popped", "out", "level lost", "home acquired", "in"));
  EXPECT_EQ(screens.Top(), home);

  // No view takes input meanwhile, and all do again however the change ends.
  EXPECT_TRUE(input.InputEnabled());
  curtain.stuck = true;
  run(stack.Push(level));
  EXPECT_FALSE(input.InputEnabled());
  // The fiber is ended in the middle of the change and never reaches its last step, yet input must
  // come back on.
  fibers.Terminate();
  EXPECT_TRUE(input.InputEnabled());
}

TEST(ViewButtonTest, OnePressCallsEachOnceAndIsThenMeasured) {
  Game game({.scene = "Boot"});
  game.step(5);
  happened.clear();
  Dunmere::BootStrapping::Boot::Container()->Resolve<IAnalytics>()->EventLogged.add(
      [](const std::string& name, const auto&, const engine::Table& record) {
        happened.push_back(name + " " + record.find("s_param1")->text());
      });
  ViewButton button;
  button.button = engine::Object::createRect("Buy");
  auto* pressed = button.button->add<engine::Button>();
  // Removed again before any press, so "gone" must not turn up.
  button.Clicked().add([] { happened.push_back("gone"); }).remove();
  button.Clicked().add([] { happened.push_back("first"); });
  button.Clicked().add([] { happened.push_back("second"); });
  pressed->clicked();
  EXPECT_THAT(happened, ElementsAre("first", "second", "buttonClicked Buy"));

  // Also when the press takes the button away.
  happened.clear();
  // Added last, so the button's object is destroyed before the press is logged, and the log must
  // still carry its name.
  button.Clicked().add([&button] { engine::destroy(button.button.get()); });
  pressed->clicked();
  EXPECT_THAT(happened, ElementsAre("first", "second", "buttonClicked Buy"));
}

}  // namespace
