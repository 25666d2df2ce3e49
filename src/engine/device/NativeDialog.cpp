/*
 * Shows a message box of the system and reports the answer through the events of the shared
 * nativeDialog(). The box blocks until it is closed, but the answer is posted to the program, so
 * listeners hear it after show has returned.
 */
#include "engine/device/NativeDialog.h"

#include <SDL.h>

#include "engine/core/App.h"

namespace engine::device {
namespace {

void showAlert(const NativeDialog::Alert& alert) {
  int pressed = 0;
  // Offscreen, pressed stays 0, which means the positive button.
  if (!App::current().options().offscreen) {
    const SDL_MessageBoxButtonData buttons[] = {
        {SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, 0, alert.positiveButton.c_str()},
        {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, 1, alert.negativeButton.c_str()}};
    SDL_MessageBoxData box{};
    box.flags = SDL_MESSAGEBOX_INFORMATION;
    box.title = alert.title.c_str();
    box.message = alert.message.c_str();
    // With a count of 1 the second entry of buttons is not used.
    box.numbuttons = alert.negativeButton.empty() ? 1 : 2;
    box.buttons = buttons;
    // A box closed without a button gives -1, which is reported as cancelled.
    if (SDL_ShowMessageBox(&box, &pressed) != 0) {
      logWarning("The system shows no alert: " + std::string(SDL_GetError()) + ": " + alert.title + ": " +
                 alert.message);
      if (nativeDialog().showDrawn) return nativeDialog().showDrawn(alert);
      pressed = -1;
    }
  }
  // The alert is captured as a copy, since the caller's may be gone by then.
  App::current().post([pressed, alert] {
    if (pressed < 0) return nativeDialog().cancelled();
    nativeDialog().buttonClicked(pressed == 0 ? alert.positiveButton : alert.negativeButton);
  });
}

void forgetDialog() {
  nativeDialog().show = showAlert;
  nativeDialog().buttonClicked.clear();
  nativeDialog().cancelled.clear();
}
LOAD_HOOK(Reset, 0, forgetDialog)

}  // namespace

NativeDialog& nativeDialog() {
  static NativeDialog one{showAlert, {}, {}, {}};
  return one;
}

}  // namespace engine::device
