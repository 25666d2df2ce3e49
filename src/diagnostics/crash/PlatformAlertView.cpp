/*
 * Shows the device's own alert and waits in a fiber for the answer. Both forms of Show fill in an
 * Alert and leave the rest to ShowAlert, which turns the dialog's two events into one text.
 */
#include "diagnostics/crash/PlatformAlertView.h"

#include <optional>

#include "engine/core/Environment.h"
#include "engine/device/NativeDialog.h"

using engine::device::NativeDialog;

namespace {

Step ShowAlert(NativeDialog::Alert alert, std::function<void(const std::string&)> answered) {
  std::optional<std::string> buttonPressed;
  NativeDialog& dialog = engine::device::nativeDialog();
  // Both handlers are in place before show(), so even an answer given during that call is caught.
  // They refer to buttonPressed, which lives in the coroutine's frame.
  engine::ScopedToken clicked = dialog.buttonClicked.add([&](const std::string& text) {
    engine::logInfo("[PlatformAlertView::AlertButtonClicked]: " + text);
    buttonPressed = text;
  });
  engine::ScopedToken cancelled = dialog.cancelled.add([&] {
    engine::logInfo("[PlatformAlertView::AlertButtonCancelled]");
    buttonPressed = "__CANCELLED__";
  });
  dialog.show(alert);
  while (!buttonPressed) co_yield nullptr;
  if (answered) answered(*buttonPressed);
}

}  // namespace

Step PlatformAlertView::Show(std::string title, std::string message, std::string button0Text) {
  return ShowAlert({std::move(title), std::move(message), std::move(button0Text), {}}, {});
}

Step PlatformAlertView::Show(std::string title, std::string message, std::string button0Text,
                             std::string button1Text, std::function<void(std::int32_t)> callback) {
  auto answered = [button1Text, callback](const std::string& pressed) {
    // The label tells the buttons apart: with "No" and "Yes", "Yes" gives 1, while "No" and
    // "__CANCELLED__" give 0.
    if (callback) callback(pressed == button1Text);
  };
  return ShowAlert({std::move(title), std::move(message), button1Text, std::move(button0Text)}, answered);
}
