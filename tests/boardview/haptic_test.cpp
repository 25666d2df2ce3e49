/*
 * Checks that the haptic decorator passes calls on only while a device is attached, the settings
 * allow it and the device supports it.
 */
#include <gtest/gtest.h>

#include "boardview/core/Feedback.h"

using namespace DunmereGameBoard;

TEST(HapticFeedback, ReachesTheDeviceOnlyWhenWantedAndSupported) {
  struct Settings final : IHapticFeedbackSettings {
    bool IsEnabled() const override { return on; }
    void Enable() override { on = true; }
    void Disable() override { on = false; }
    bool on = true;
  } settings;
  struct Device final : IHapticFeedback {
    void StartHapticFeedback(HapticFeedbackType) override { ++felt; }
    void BlockFeedbackForSeconds(float) override { ++felt; }
    bool IsDeviceSupported() const override { return supported; }
    bool supported = true;
    int felt = 0;
  } device;
  HapticFeedbackDecorator feedback(settings);
  // One call makes two requests, so felt grows by 2 when they get through.
  auto start = [&] {
    feedback.StartHapticFeedback(HapticFeedbackType::Light);
    feedback.BlockFeedbackForSeconds(1);
  };
  // Without a device the calls must do nothing and support reads as false.
  start();
  EXPECT_FALSE(feedback.IsDeviceSupported());
  feedback.Decorate(&device);
  start();
  EXPECT_EQ(device.felt, 2);
  settings.Disable();
  start();
  settings.Enable();
  // Settings are on again here, so support alone holds the requests back.
  device.supported = false;
  start();
  EXPECT_EQ(device.felt, 2);
}
