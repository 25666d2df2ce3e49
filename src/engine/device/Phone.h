#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "engine/device/Facts.h"

namespace engine::device {

// The phone that the program pretends to be on a desktop, as plain data. A test changes it before it asks:
// `phone().screen = {2048, 1536, 200}` makes a tablet. Each game starts with a new one.
struct Phone {
  enum class Kind : std::int32_t { Unknown = 0, Handheld = 1, Console = 2, Desktop = 3 };
  struct Screen {
    std::int32_t width = 0, height = 0;  // pixels; 0: those of the game's own screen
    float dotsPerInch = 400;
    float density = 2.5f;
  };
  struct Cutouts {  // pixels that cameras and rounded corners take from the edges of the screen
    std::int32_t left = 0, right = 0, top = 0, bottom = 0;
    friend bool operator==(const Cutouts&, const Cutouts&) = default;
  };
  struct Memory {  // bytes
    std::int64_t available = 0, total = 0, threshold = 0;
    bool low = false;
  };
  struct Space {  // bytes
    std::int64_t available = 0, total = 0;
  };

  bool android = true;  // false: a platform without the game's plug-ins

  std::string packageName = "com.tillowby.dunmere", versionName = "1.0.0", signature = "desktop";
  std::string packagePath;  // the installed package itself
  std::int32_t versionCode = 1;

  std::string id;  // empty: a name that each installation makes for itself
  std::string manufacturer = "Generic", model = "Desktop", device = "desktop";
  std::string deviceModel = "Generic Desktop", operatingSystem = "Android OS 13 / API-33";
  Kind kind = Kind::Handheld;
  std::int32_t apiLevel = 33;
  Screen screen;
  Cutouts cutouts;
  std::int32_t rotation = 0;                                                       // quarter turns
  std::map<std::string, std::int32_t> settings = {{"accelerometer_rotation", 0}};  // the system's
  std::set<Orientation> turnsTo = {Orientation::Portrait};  // what the game is made for
  std::optional<Orientation> heldAt;  // how the game asks to be shown; none: as the phone is turned
  std::optional<Memory> memory;       // none: the machine's own, or a usual phone's without a window
  std::optional<Space> storage;       // the same

  std::string type;                  // the name of another system, such as "iOS"
  std::int32_t trackingStatus = -1;  // such a system's answer to whether apps may track the player

  bool hasAdvertisingInfo = false, tracksAds = true;
  std::string advertisingId, advertisingIdType, appSetId, androidId, typeAllocationCode;

  std::set<std::string> installedPackages, permissions;
  bool grantsPermissions = true;  // how the player answers
};
Phone& phone();

std::string phoneId();
Phone::Memory phoneMemory();
Phone::Space phoneSpace();
// "de_DE" and "DE"; English of the United States when the system names none.
std::string phoneLocale();
std::string phoneCountry();

}  // namespace engine::device
