#pragma once

#include <cstdint>
#include <string>

#include "engine/scene/Object.h"
#include "foundation/fibers/Step.h"

// The same alert drawn by the engine, over everything, where the device has none of its own: nativeDialog()
// turns to it by itself.
class PlatformAlertViewEngineGUI final : public Component {
 public:
  static constexpr float windowWidth = 400;

  // Steps that end when a button was pressed; ClosingResult then tells which.
  Step Show(std::string title, std::string message, std::string button0Text) {
    return Show(std::move(title), std::move(message), std::move(button0Text), {});
  }
  Step Show(std::string title, std::string message, std::string button0Text, std::string button1Text);

  std::int32_t ClosingResult = -1;

 private:
  static Object* OpenWindow(const std::string& title, const std::string& message,
                            const std::string& button0Text, const std::string& button1Text);
  static std::int32_t ButtonAt(const Object& window, engine::Vec2 pointer);  // -1 for none
};
