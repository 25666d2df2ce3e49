#pragma once

#include <cstdint>
#include <string>

// What the system itself tells of screen, rotation and memory. The screen is that of the first question.
class DeviceUtilsAndroid {
 public:
  struct MemoryInfo {  // bytes
    std::int64_t availMem = 0;
    bool lowMemory = false;
    std::int64_t threshold = 0, totalMem = 0;
  };

  static std::int32_t getWidthPixels();
  static std::int32_t getHeightPixels();
  static float getXDPI();
  static float getYDPI();
  static float getWidthInches();
  static float getHeightInches();
  static float getScreenInches();  // its diagonal
  static std::int32_t getDensityDpi();
  static float getDensity();
  static std::int32_t getRotation();  // quarter turns
  static std::int32_t getSystemSetting(const std::string& settingName, std::int32_t defaultValue);
  static std::int32_t getAccelerometerRotation() { return getSystemSetting("accelerometer_rotation", 0); }
  static std::int32_t getUserRotation(std::int32_t defaultValue) {
    return getSystemSetting("user_rotation", defaultValue);
  }
  static void openAppSettings();  // the game's page there
  static std::int32_t getAPILevel();
  static MemoryInfo getMemoryInfo();
};
