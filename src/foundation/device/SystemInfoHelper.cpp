/*
 * Gathers device facts from the plug-in front, the screen utilities and the engine's phone, and
 * derives others such as tablet, device type and version parts. A few texts are kept in the shared
 * variable known after their first non-empty answer, until the Reset hook clears them; the rest
 * are asked again each time. The version parsers work on the text alone and touch no device.
 */
#include "foundation/device/SystemInfoHelper.h"

#include "engine/core/App.h"
#include "engine/device/Phone.h"
#include "foundation/boot/Constants.h"
#include "foundation/device/ActivityAndroid.h"
#include "foundation/device/DeviceUtilsAndroid.h"
#include "foundation/text/Texts.h"

namespace {

// An empty string means "not known yet", so no separate flags are needed.
struct Known {
  std::string deviceId, manufacturer, bundleIdentifier, bundleVersion, bundleShortVersion;
} known;
void forgetDevice() {
  known = {};
}
LOAD_HOOK(Reset, 0, forgetDevice)

std::string cached(std::string& value, std::string (*ask)()) {
  // An empty answer is not kept, and the next call asks again. The version code "-1" given off
  // Android is not empty and does stay until the reset.
  if (value.empty()) value = ask();
  return value;
}

std::int32_t number(std::string_view text) {
  // Text that can't be parsed counts as 0, so a caller can't tell it from a real 0.
  return StringExtensions::ParseInt32(text).value_or(0);
}

}  // namespace

std::string NameOf(TrackingAuthorizationStatus status) {
  constexpr const char* names[] = {"NotSupported", "NotDetermined", "Restricted", "Denied", "Authorized"};
  // Shifts by 1 because the enum starts at -1: Denied is 2 and its name is at index 3. The status
  // must lie between -1 and 3.
  return names[static_cast<std::int32_t>(status) + 1];
}

std::string SystemInfoHelper::Device() {
  return ActivityAndroid::getDevice();
}
std::string SystemInfoHelper::Model() {
  return ActivityAndroid::getModel();
}
std::string SystemInfoHelper::Manufacturer() {
  return cached(known.manufacturer, ActivityAndroid::getManufacturer);
}
std::string SystemInfoHelper::DeviceID() {
  return cached(known.deviceId, ActivityAndroid::uniqueGlobalDeviceIdentifier);
}
std::string SystemInfoHelper::AID() {
  // Asks for availability first, so the id is not requested from the plug-in when there is none to
  // give.
  return ActivityAndroid::getIsAdvertisingInfoAvailable() ? ActivityAndroid::getAdvertisingId() : "";
}
std::string SystemInfoHelper::AdvertisingIdType() {
  return ActivityAndroid::getAdvertisingIdType();
}
std::string SystemInfoHelper::GetAppSetId() {
  return ActivityAndroid::getAppSetId();
}
std::string SystemInfoHelper::GetAndroidId() {
  return ActivityAndroid::getAndroidId();
}
std::string SystemInfoHelper::TypeAllocationCode() {
  return ActivityAndroid::getTypeAllocationCode();
}
TrackingAuthorizationStatus SystemInfoHelper::GetTrackingAuthorizationStatus() {
  return TrackingAuthorizationStatus(engine::device::phone().trackingStatus);
}
bool SystemInfoHelper::AdTrackingEnabled() {
  // False needs both: advertising info is available and tracking is switched off. Without the info
  // the second question is skipped.
  return !ActivityAndroid::getIsAdvertisingInfoAvailable() || ActivityAndroid::getIsAdTrackingEnabled();
}

std::string SystemInfoHelper::BundleIdentifier() {
  return cached(known.bundleIdentifier, ActivityAndroid::getPackageName);
}
std::string SystemInfoHelper::BundleVersion() {
  // The number must become text to fit the cache. The lambda captures nothing, which lets it
  // convert to the plain function pointer that cached() takes.
  return cached(known.bundleVersion, [] { return std::to_string(ActivityAndroid::getPackageVersionCode()); });
}
std::string SystemInfoHelper::BundleShortVersion() {
  return cached(known.bundleShortVersion, ActivityAndroid::getPackageVersionName);
}
std::string SystemInfoHelper::Signature() {
  return ActivityAndroid::getSignature();
}
std::optional<std::string> SystemInfoHelper::GetOverrideVersionName() {
  for (const auto& [name, value] : Constants::All())
    if (name == "OVERRIDE_VERSION_NAME") return *value;
  return {};
}

std::string SystemInfoHelper::DeviceType() {
  // A type set on the phone goes before the one worked out from manufacturer and model.
  if (!engine::device::phone().type.empty()) return engine::device::phone().type;
  return IsKindleFire() ? "FireOS" : "Android";
}
bool SystemInfoHelper::IsKindleFire() {
  const std::string& model = engine::device::phone().deviceModel;
  // Both tests must hold, and they compare case exactly. The maker comes from the plug-in, the
  // model from the engine's phone and not from Model().
  return Manufacturer() == "Amazon" && (model == "Amazon Kindle Fire" || model.starts_with("Amazon KF"));
}
bool SystemInfoHelper::IsHuawei() {
  std::string maker = Manufacturer();
  // Lowers the letters A to Z by hand, so the result doesn't depend on the locale and other
  // characters stay as they are.
  for (char& c : maker) c = static_cast<char>(c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c);
  return maker == "huawei";
}
bool SystemInfoHelper::IsTablet() {
  // A screen of 3 by 6 inches has a diagonal of about 6.7 and counts as a tablet; exactly 6.5 does
  // not.
  return DeviceUtilsAndroid::getScreenInches() > 6.5f;
}
std::string SystemInfoHelper::GetCurrentLocale() {
  return ActivityAndroid::getCurrentLocale();
}
std::string SystemInfoHelper::GetLocaleCountryCode() {
  return ActivityAndroid::getLocaleCountryCode();
}

// A dot in front parts nothing.
std::int32_t SystemInfoHelper::ParseMajorVersion(std::string_view v) {
  std::size_t dot = v.find('.');
  // "2.10.4" gives 2. Without a dot, or with the first one at the front, the whole text goes to
  // number().
  return number(dot != v.npos && dot > 0 ? v.substr(0, dot) : v);
}
std::int32_t SystemInfoHelper::ParsePatchVersion(std::string_view v) {
  std::size_t dot = v.rfind('.');
  // Takes what follows the last dot, so "2.10.4" gives 4.
  return number(dot != v.npos && dot > 0 ? v.substr(dot + 1) : v);
}
std::int32_t SystemInfoHelper::ParseMinorVersion(std::string_view v) {
  std::size_t dot = v.rfind('.');
  // Cuts off the last part so that the patch parser finds the one before it: "2.10.4" becomes
  // "2.10", which gives 10.
  if (dot != v.npos && dot > 0) v = v.substr(0, dot);
  return ParsePatchVersion(v);
}
std::string SystemInfoHelper::ParseMajorAndMinorVersion(std::string_view v) {
  // Joins the parsed numbers and not pieces of the text: "2.10.4" gives "2.10", and a part that
  // can't be read appears as 0.
  return std::to_string(ParseMajorVersion(v)) + "." + std::to_string(ParseMinorVersion(v));
}
