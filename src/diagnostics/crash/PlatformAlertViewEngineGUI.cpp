/*
 * Draws an alert on a canvas of its own and answers in the name of the device's dialog. A start
 * hook installs showDrawn, which runs answer() in a fiber; that makes the view, waits for Show and
 * then raises the dialog's clicked or cancelled event. Show opens the window and polls the pointer
 * until ButtonAt finds a button under it. Whoever listens to the dialog needn't know which kind of
 * alert was shown.
 */
#include "diagnostics/crash/PlatformAlertViewEngineGUI.h"

#include <algorithm>

#include "engine/canvas/Image.h"
#include "engine/canvas/Pointer.h"
#include "engine/canvas/Text.h"
#include "engine/core/App.h"
#include "engine/device/NativeDialog.h"
#include "engine/input/Input.h"
#include "engine/render/Camera.h"
#include "foundation/fibers/FiberCtrl.h"

using namespace engine;

TYPE(PlatformAlertViewEngineGUI)

namespace {

constexpr float textSize = 24, gap = 40, buttonHeight = 56, padding = 12, titleHeight = 44;

template <class T>
T* part(const char* name, Object* parent, Vec2 at, Vec2 size, Color color) {
  Object* o = Object::createRect(name, parent->place());
  o->rect()->setSize(size);
  o->rect()->setAnchoredPosition(at);
  T* graphic = o->add<T>();
  graphic->setColor(color);
  return graphic;
}

Text* label(Object* parent, Vec2 at, Vec2 size, const std::string& text) {
  Text* made = part<Text>("Label", parent, at, size, {1, 1, 1, 1});
  made->takesHits = false;
  made->setSize(textSize);
  made->setWrap(true);
  made->setText(text);
  return made;
}

// In the place of the system's alert.
Step answer(device::NativeDialog::Alert alert) {
  Ref<Object> object = Object::create("PlatformAlert");
  object->survivesSceneChanges = true;
  auto* view = object->add<PlatformAlertViewEngineGUI>();
  // An alert without a negative label has one button, the positive one, as number 0. With a choice
  // the negative is 0 and the positive 1.
  const bool isChoice = !alert.negativeButton.empty();
  if (isChoice)
    co_yield view->Show(alert.title, alert.message, alert.negativeButton, alert.positiveButton);
  else
    co_yield view->Show(alert.title, alert.message, alert.positiveButton);
  // The object may have been destroyed during the wait, so the view is read only if it still
  // exists. Otherwise the result is -1, which counts as cancelled.
  const std::int32_t pressed = object ? view->ClosingResult : -1;
  if (object) destroy(object.get());
  if (pressed < 0) co_return device::nativeDialog().cancelled();
  // The positive button's number equals isChoice: 1 of two, or 0 when alone. So 1 == true and 0 ==
  // false give the positive label, and 0 == true the negative.
  device::nativeDialog().buttonClicked(pressed == isChoice ? alert.positiveButton : alert.negativeButton);
}

void offerToShow() {
  device::nativeDialog().showDrawn = [](const device::NativeDialog::Alert& alert) {
    // answer() takes the alert by value, since the fiber outlasts this reference.
    FiberCtrl::Pool().Run(answer(alert), false);
  };
}
LOAD_HOOK(Start, 0, offerToShow)

}  // namespace

Object* PlatformAlertViewEngineGUI::OpenWindow(const std::string& title, const std::string& message,
                                               const std::string& button0Text,
                                               const std::string& button1Text) {
  Object* root = Object::create("PlatformAlertView");
  root->survivesSceneChanges = true;
  auto* camera = Object::create("Camera", root->place())->add<Camera>();
  camera->depth = 1000;
  camera->layerMask = 0;  // it sees its canvas alone
  Object* screen = Object::createRect("Screen", root->place());
  auto* canvas = screen->add<Canvas>();
  screen->add<CanvasScaler>();
  screen->add<PointerRaycaster>();
  canvas->setCamera(camera);
  part<Image>("Blocker", screen, {}, {10000, 10000}, {0, 0, 0, 0.5f});

  auto* window = part<Image>("Window", screen, {}, {windowWidth, 0}, {0.13f, 0.15f, 0.2f, 1});
  window->rect()->setScale({2, 2, 1});  // for a finger
  const float inside = windowWidth - 2 * padding;
  // Made with no height first: how tall the wrapped message gets must be measured before the
  // window can be sized.
  Text* text = label(window->object(), {}, {inside, 0}, message);
  const float textHeight = text->preferredSize().y;
  // Offsets count from the window's middle, upwards. A message 100 high gives 44 + 40 + 100 + 40 +
  // 56 + 12 = 292, so the top is at 146, the title's centre at 124, the message's at 12 and the
  // buttons' at -106.
  const float height = titleHeight + gap + textHeight + gap + buttonHeight + padding;
  window->rect()->setSize({windowWidth, height});
  label(window->object(), {0, (height - titleHeight) / 2}, {inside, titleHeight}, title);
  text->rect()->setSize({inside, textHeight});
  text->rect()->setAnchoredPosition({0, height / 2 - titleHeight - gap - textHeight / 2});

  const std::string texts[] = {button0Text, button1Text};
  const int count = button1Text.empty() ? 1 : 2;
  // Inside is 376 wide. Two buttons get (376 - 12) / 2 = 182 each, centred at -97 and 97; a single
  // one gets all 376, centred at 0.
  const float width = (inside - padding * static_cast<float>(count - 1)) / static_cast<float>(count);
  for (int i = 0; i < count; ++i) {
    const Vec2 at{(width - inside) / 2 + static_cast<float>(i) * (width + padding),
                  padding + (buttonHeight - height) / 2};
    // ButtonAt reads the result from this name, so it must start with "Button" and end in the
    // button's digit.
    auto* face = part<Image>(i ? "Button1" : "Button0", window->object(), at, {width, buttonHeight},
                             {0.25f, 0.45f, 0.65f, 1});
    label(face->object(), {}, {width, buttonHeight}, texts[i]);
  }
  return root;
}

Step PlatformAlertViewEngineGUI::Show(std::string title, std::string message, std::string button0Text,
                                      std::string button1Text) {
  // Cleared first, or a view used a second time would end at once with its old answer.
  ClosingResult = -1;
  Ref<Object> window = OpenWindow(title, message, button0Text, button1Text);
  // Tied to the fiber's exit instead of following the loop, so the window's removal doesn't depend
  // on the loop running to its end.
  co_yield Fiber::OnExit{[window] {
    if (window) destroy(window.get());
  }};
  // The view can be destroyed between two steps, so `self` is tested before ClosingResult is read.
  Ref<PlatformAlertViewEngineGUI> self = this;
  for (; self && window && ClosingResult < 0; co_yield nullptr)
    if (input::primaryWentUp()) ClosingResult = ButtonAt(*window, input::pointer());
}

// It reads the finger itself: the game may not have come so far that buttons work.
std::int32_t PlatformAlertViewEngineGUI::ButtonAt(const Object& window, Vec2 pointer) {
  const Vec3 at = window.getBelow<Camera>()->screenToWorld({pointer.x, pointer.y, 100});
  // "Button1" gives '1' - '0' = 1. A tap beside the buttons gives -1, and Show keeps waiting.
  for (const Image* face : window.getAllBelow<Image>())
    if (face->object()->name().starts_with("Button") && face->contains(at.xy()))
      return face->object()->name().back() - '0';
  return -1;
}
