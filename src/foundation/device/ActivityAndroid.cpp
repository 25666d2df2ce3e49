/*
 * Forwards questions about the device and the installed package to a Java-side plug-in, by method
 * name. The public methods go through call(), mostly by way of text(), truth() or bytes(), which
 * turn its Value into a plain type. call() answers with the given substitute off Android and
 * otherwise uses the plug-in held in the shared variable taken. The Reset hook empties that
 * variable, so the next call looks the plug-in up again.
 */
#include "foundation/device/ActivityAndroid.h"

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/device/Phone.h"
#include "foundation/device/AndroidPluginManager.h"

using engine::List;
using engine::Value;

std::shared_ptr<engine::device::Plugin> AndroidPluginManager::GetPlugin(
    const std::string& fullyQualifiedClassName) {
  auto plugin = engine::device::findPlugin(fullyQualifiedClassName);
  if (!plugin) engine::logError("Failed to get plugin named " + fullyQualifiedClassName);
  return plugin;
}

namespace {

// The flag is kept apart from the pointer so that a failed search is remembered too: asked with a
// null plugin means it was looked for and not found.
struct Taken {
  std::shared_ptr<engine::device::Plugin> plugin;
  bool asked = false;
} taken;
void forgetPlugin() {
  taken = {};
}
LOAD_HOOK(Reset, 0, forgetPlugin)

Value call(std::string_view method, const List& arguments, Value elsewhere) {
  // The platform test comes first, so other platforms neither search for the plug-in nor reach the
  // throw below.
  if (!engine::device::phone().android) return elsewhere;
  // exchange sets the flag and returns its old value, so the search runs once until the next
  // reset. If it found nothing, later calls throw at once without another search or another error
  // line from GetPlugin.
  if (!std::exchange(taken.asked, true))
    taken.plugin = AndroidPluginManager::GetPlugin("com.tillowby.dunmere.ActivityPlugin");
  if (!taken.plugin) throw engine::NullReferenceError("There is no plug-in for the activity");
  return taken.plugin->call(method, arguments);
}
std::string text(std::string_view method) {
  return call(method, {}, "").text();
}
bool truth(std::string_view method, const List& arguments = {}, bool elsewhere = false) {
  return call(method, arguments, elsewhere).truth();
}
// Sizes are -1 off Android, which tells "unknown" from a storage that is full at 0 bytes.
std::int64_t bytes(std::string_view method) {
  return static_cast<std::int64_t>(call(method, {}, -1).number(-1));
}

}  // namespace

// The name serves twice, as the C++ method and, through #name, as the method asked of the plug-in.
// Renaming one here therefore changes the message that is sent.
#define ASKS(Kind, name, ask)    \
  Kind ActivityAndroid::name() { \
    return ask(#name);           \
  }
ASKS(std::string, getManufacturer, text)
ASKS(std::string, getModel, text)
ASKS(std::string, getDevice, text)
ASKS(std::string, getTypeAllocationCode, text)
ASKS(std::string, getPackageName, text)
ASKS(std::string, getPackageVersionName, text)
ASKS(std::string, uniqueGlobalDeviceIdentifier, text)
ASKS(std::string, getAdvertisingId, text)
ASKS(std::string, getAppSetId, text)
ASKS(std::string, getAndroidId, text)
ASKS(std::string, getAdvertisingIdType, text)
ASKS(std::string, getLocaleCountryCode, text)
ASKS(std::string, getCurrentLocale, text)
ASKS(std::string, getSignature, text)
ASKS(bool, externalStorageAvailable, truth)
ASKS(std::int64_t, getAvailableInternalStorageSize, bytes)
ASKS(std::int64_t, getTotalInternalStorageSize, bytes)
ASKS(std::int64_t, getAvailableExternalStorageSize, bytes)
ASKS(std::int64_t, getTotalExternalStorageSize, bytes)
#undef ASKS

std::int32_t ActivityAndroid::getPackageVersionCode() {
  return static_cast<std::int32_t>(call("getPackageVersionCode", {}, -1).number(-1));
}
// Answers true off Android, unlike the other yes-or-no questions that keep truth()'s default of
// false. A caller that checks this first goes on to getAdvertisingId and gets an empty text there.
bool ActivityAndroid::getIsAdvertisingInfoAvailable() {
  return truth("getIsAdvertisingInfoAvailable", {}, true);
}
bool ActivityAndroid::getIsAdTrackingEnabled() {
  return truth("getIsAdTrackingEnabled", {}, true);
}
bool ActivityAndroid::isPackageInstalled(const std::string& packageName) {
  return truth("isPackageInstalled", {packageName});
}
void ActivityAndroid::launchOtherApp(const std::string& packageName) {
  call("launchOtherApp", {packageName}, {});
}
void ActivityAndroid::launchOtherApp(const std::string& packageName, const std::string& url) {
  call("launchOtherApp", {packageName, url}, {});
}
void ActivityAndroid::requestPermissions(const std::vector<std::string>& permissions,
                                         std::int32_t requestCode) {
  // The permissions are packed into one List, so the plug-in gets two arguments, the list and the
  // code, however many permissions there are.
  call("requestPermissions", {List(permissions.begin(), permissions.end()), requestCode}, {});
}
bool ActivityAndroid::checkSelfPermission(const std::string& permission) {
  return truth("checkSelfPermission", {permission});
}
bool ActivityAndroid::shouldShowRequestPermissionRationale(const std::string& permission) {
  return truth("shouldShowRequestPermissionRationale", {permission});
}
