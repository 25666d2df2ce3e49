#pragma once

#include <optional>

#include "engine/canvas/Pointer.h"

namespace QuellarModules::CanvasViews {

// Turns touches, the mouse and the navigation keys into events of the interface. Only the first finger on the
// screen counts: no other can press a second button or disturb the first one's drag.
class DisabledMultiTouchInputModule final : public engine::PointerInputModule {
 public:
  void fields(Fields& f) override {
    f("horizontalAxis", horizontalAxis), f("verticalAxis", verticalAxis), f("submitButton", submitButton),
        f("cancelButton", cancelButton);
    f("inputActionsPerSecond", inputActionsPerSecond), f("repeatDelay", repeatDelay),
        f("forceModuleActive", forceModuleActive);
  }
  void updateModule() override;
  bool shouldActivateModule() const override;
  void activateModule() override;
  void process() override;
  Object* GetCurrentFocusedGameObject() const { return focusedObject_.get(); }

  std::string horizontalAxis = "Horizontal", verticalAxis = "Vertical", submitButton = "Submit",
              cancelButton = "Cancel";
  float inputActionsPerSecond = 10;
  float repeatDelay = 0.5f;  // seconds before a held direction repeats
  bool forceModuleActive = false;

 private:
  using PointerEvent = engine::PointerEvent;
  bool processTouch();
  void processMouse();
  void press(PointerEvent& event, bool touch);
  void release(PointerEvent& event, bool touch);
  bool sendUpdate();
  bool sendMove();
  void sendSubmitAndCancel();

  engine::Vec2 mousePosition_, lastMousePosition_, lastMove_;
  double lastMoveTime_ = 0;
  int movesInARow_ = 0;
  Ref<Object> focusedObject_;                // under the mouse
  std::optional<std::int32_t> lastPointer_;  // the record last pressed or released
};

}  // namespace QuellarModules::CanvasViews
