/*
 * Plays the part of a phone for the game: one shared Phone holds plain data, and a plug-in
 * registered at program start answers the game's calls by reading it. Memory and storage come from
 * the first source that applies: a value set in phone(), fixed figures when there is no window, or
 * the machine itself. The device's id is made once and kept in storage, while the rest of the
 * phone goes back to its defaults at each Reset.
 */
#include "engine/device/Phone.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/device/Facts.h"
#include "engine/device/Plugins.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"

namespace engine::device {
namespace {

// In 64 bits, because 4 * gigabyte is 4294967296 and would not fit into 32.
constexpr std::int64_t gigabyte = std::int64_t{1} << 30;

// False as well before the program has started, so early questions get the fixed figures.
bool hasWindow() {
  return App::current().started() && !App::current().options().offscreen;
}

// Drops what was changed in the phone. An id in storage is not touched, so phoneId() finds it
// again.
void forgetPhone() {
  phone() = {};
}
LOAD_HOOK(Reset, 0, forgetPhone)

// What the game's plug-in for its activity answers.
class Activity final : public Plugin {
 public:
  // Looks the method up in a table that is built at the first call. Its entries are functions
  // without captures that read phone() when they are called, so a change to the phone shows in the
  // next answer. The keys are views of string literals, which live as long as the program.
  Value call(std::string_view method, const List& arguments) override {
    static const std::map<std::string_view, Value (*)(const List&)> methods = {
        {"getManufacturer", [](const List&) -> Value { return phone().manufacturer; }},
        {"getModel", [](const List&) -> Value { return phone().model; }},
        {"getDevice", [](const List&) -> Value { return phone().device; }},
        {"getTypeAllocationCode", [](const List&) -> Value { return phone().typeAllocationCode; }},
        {"getPackageName", [](const List&) -> Value { return phone().packageName; }},
        {"getPackageVersionCode", [](const List&) -> Value { return phone().versionCode; }},
        {"getPackageVersionName", [](const List&) -> Value { return phone().versionName; }},
        {"uniqueGlobalDeviceIdentifier", [](const List&) -> Value { return phoneId(); }},
        {"isPackageInstalled",
         [](const List& a) -> Value { return phone().installedPackages.contains(a.at(0).text()); }},
        {"launchOtherApp", launchOtherApp},
        {"getIsAdvertisingInfoAvailable", [](const List&) -> Value { return phone().hasAdvertisingInfo; }},
        {"getAdvertisingId", [](const List&) -> Value { return phone().advertisingId; }},
        {"getAppSetId", [](const List&) -> Value { return phone().appSetId; }},
        {"getAndroidId", [](const List&) -> Value { return phone().androidId; }},
        {"getAdvertisingIdType", [](const List&) -> Value { return phone().advertisingIdType; }},
        {"getIsAdTrackingEnabled", [](const List&) -> Value { return phone().tracksAds; }},
        {"requestPermissions", requestPermissions},
        {"checkSelfPermission",
         [](const List& a) -> Value { return phone().permissions.contains(a.at(0).text()); }},
        {"shouldShowRequestPermissionRationale", [](const List&) -> Value { return false; }},
        {"getLocaleCountryCode", [](const List&) -> Value { return phoneCountry(); }},
        {"getCurrentLocale", [](const List&) -> Value { return phoneLocale(); }},
        {"externalStorageAvailable", [](const List&) -> Value { return true; }},
        {"getAvailableInternalStorageSize", [](const List&) -> Value { return phoneSpace().available; }},
        {"getTotalInternalStorageSize", [](const List&) -> Value { return phoneSpace().total; }},
        {"getAvailableExternalStorageSize", [](const List&) -> Value { return phoneSpace().available; }},
        {"getTotalExternalStorageSize", [](const List&) -> Value { return phoneSpace().total; }},
        {"getSignature", [](const List&) -> Value { return phone().signature; }},
    };
    auto found = methods.find(method);
    if (found == methods.end()) throw ArgumentError("The activity has no method " + std::string(method));
    return found->second(arguments);
  }

 private:
  // Launches nothing: it logs the package and, if there is one, the second argument.
  static Value launchOtherApp(const List& a) {
    logInfo("Would launch " + a.at(0).text() + (a.size() > 1 ? " with " + a[1].text() : ""));
    return {};
  }
  // Grants all the names or none, as grantsPermissions says. The answer goes out through
  // sendMessage, so the game gets it in a later frame, when this call has long returned and the
  // permissions are already entered.
  static Value requestPermissions(const List& a) {
    const List* names = a.at(0).asList();
    if (phone().grantsPermissions && names)
      for (const Value& name : *names) phone().permissions.insert(name.text());
    sendMessage("ActivityManager", "onRequestPermissionsResult",
                phone().grantsPermissions ? "True" : "False");
    return {};
  }
};
// Registers the plug-in while the program's statics are set up. The comma expression only gives
// the constant a value; the work is in addPlugin.
[[maybe_unused]] const bool added =
    (addPlugin("com.tillowby.dunmere.ActivityPlugin", std::make_shared<Activity>()), true);

}  // namespace

Phone& phone() {
  static Phone one;
  return one;
}

// An id set in phone() wins and is not stored. Otherwise the stored one is used, and the first
// call without one makes it.
std::string phoneId() {
  if (!phone().id.empty()) return phone().id;
  std::string id = storage::getText("deviceId");
  if (id.empty()) {
    storage::setText("deviceId", id = codecs::randomGuid());
    storage::saveToDisk();  // a program that ends badly now must not come back as another device
  }
  return id;
}

// The threshold is 256 MiB in the fixed figures and stays so for a real machine, where only
// available, total and low are replaced.
Phone::Memory phoneMemory() {
  if (phone().memory) return *phone().memory;
  Phone::Memory memory{2 * gigabyte, 4 * gigabyte, gigabyte / 4, false};
  if (!hasWindow()) return memory;
  const std::int64_t page = sysconf(_SC_PAGESIZE);
  memory.available = sysconf(_SC_AVPHYS_PAGES) * page;
  memory.total = sysconf(_SC_PHYS_PAGES) * page;
  // What the system only borrowed for its files counts as available too, where it says so.
  std::ifstream told("/proc/meminfo");
  // Takes the first word of a line and lets getline drop the rest. The number is read only when
  // the name fits, so other lines stay whole for getline. The file counts in units of 1024 bytes:
  // 1000 becomes 1024000. If it can't be opened, the count of free pages stands.
  for (std::string name, unit; told >> name; std::getline(told, unit))
    if (std::int64_t kilobytes = 0; name == "MemAvailable:" && told >> kilobytes)
      memory.available = kilobytes * 1024;
  // Worked out after both readings, as it depends on the final figure: 200 MiB available is low,
  // exactly 256 MiB is not.
  memory.low = memory.available < memory.threshold;
  return memory;
}

Phone::Space phoneSpace() {
  if (phone().storage) return *phone().storage;
  Phone::Space space{32 * gigabyte, 64 * gigabyte};
  if (!hasWindow()) return space;
  std::error_code fault;
  // With an error code the call does not throw; when it fails, the fixed figures remain.
  auto disk = std::filesystem::space(storage::persistentFolder(), fault);
  if (!fault) space = {static_cast<std::int64_t>(disk.available), static_cast<std::int64_t>(disk.capacity)};
  return space;
}

std::string phoneLocale() {
  Locale locale = facts().locale();
  // Without a country there is no underscore either: de alone, but de_DE with one.
  return locale.country.empty() ? locale.language : locale.language + "_" + locale.country;
}
std::string phoneCountry() {
  return facts().locale().country;
}

}  // namespace engine::device
