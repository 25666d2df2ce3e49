/*
 * Answers questions about the screen, system settings and memory from the engine's phone
 * description. Screen values are copied at the first question and kept until the Reset hook clears
 * them, so sizes and densities belong to the same moment. Rotation, settings, API level and memory
 * are read anew on each call.
 */
#include "foundation/device/DeviceUtilsAndroid.h"

#include <cmath>
#include <optional>

#include "engine/core/App.h"
#include "engine/device/Phone.h"

using engine::device::Phone;
using engine::device::phone;

namespace {

std::optional<Phone::Screen> seen;
const Phone::Screen& screen() {
  if (!seen) {
    seen = phone().screen;
    // A width or height of 0 means the phone names none, and the app's own size stands in. The two
    // are tested separately, so one can come from the phone and the other from the app.
    if (seen->width == 0) seen->width = engine::App::current().width();
    if (seen->height == 0) seen->height = engine::App::current().height();
  }
  return *seen;
}
void forgetScreen() {
  seen.reset();
}
LOAD_HOOK(Reset, 0, forgetScreen)

}  // namespace

std::int32_t DeviceUtilsAndroid::getWidthPixels() {
  return screen().width;
}
std::int32_t DeviceUtilsAndroid::getHeightPixels() {
  return screen().height;
}
float DeviceUtilsAndroid::getXDPI() {
  return screen().dotsPerInch;
}
float DeviceUtilsAndroid::getYDPI() {
  return screen().dotsPerInch;
}
float DeviceUtilsAndroid::getWidthInches() {
  // Pixels over dots per inch: 1080 pixels at 400 dots give 2.7 inches. dotsPerInch has no
  // substitute for 0 as the size has, so it must be set for the inch values to mean anything.
  return static_cast<float>(getWidthPixels()) / getXDPI();
}
float DeviceUtilsAndroid::getHeightInches() {
  return static_cast<float>(getHeightPixels()) / getYDPI();
}
float DeviceUtilsAndroid::getScreenInches() {
  return std::hypot(getWidthInches(), getHeightInches());
}
std::int32_t DeviceUtilsAndroid::getDensityDpi() {
  // Android counts density against 160 dots per inch, so 2.75 gives 440. The cast drops a
  // fraction, and the result is independent of dotsPerInch.
  return static_cast<std::int32_t>(screen().density * 160);
}
float DeviceUtilsAndroid::getDensity() {
  return screen().density;
}
std::int32_t DeviceUtilsAndroid::getRotation() {
  return phone().rotation;
}
std::int32_t DeviceUtilsAndroid::getSystemSetting(const std::string& settingName, std::int32_t defaultValue) {
  auto found = phone().settings.find(settingName);
  return found == phone().settings.end() ? defaultValue : found->second;
}
void DeviceUtilsAndroid::openAppSettings() {
  engine::logInfo("Would open the system's settings of " + phone().packageName);
}
std::int32_t DeviceUtilsAndroid::getAPILevel() {
  return phone().apiLevel;
}
DeviceUtilsAndroid::MemoryInfo DeviceUtilsAndroid::getMemoryInfo() {
  Phone::Memory memory = engine::device::phoneMemory();
  // Filled by position, so the order must follow the fields of MemoryInfo: available, low,
  // threshold, total.
  return {memory.available, memory.low, memory.threshold, memory.total};
}
