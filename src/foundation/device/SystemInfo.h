/*
 * Defines the interface through which the game asks about device, package and store, with the
 * value types it returns. Callers hold an ISystemInfo and need not know where an answer comes
 * from. Several answers are plain texts that are empty when the device gives none, so callers
 * should test for that.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>

enum class PackageType : std::int32_t { Local = 0, Inhouse = 1, Store = 2, Unknown = 3 };
// Starts at -1, and NameOf in SystemInfoHelper.cpp adds 1 to find the name in its list. A new
// status needs a name at the matching place there.
enum class TrackingAuthorizationStatus : std::int32_t {
  NotSupported = -1,
  NotDetermined = 0,
  Restricted = 1,
  Denied = 2,
  Authorized = 3
};

// Of the operating system; 0.0.1 when it can't be read.
struct SystemVersion {
  // Build starts at 1 so that an unread version differs from a parsed 0.0.0.
  std::int32_t Major = 0, Minor = 0, Build = 1;
  // Writes all three parts even when the system named fewer: a parsed "13" comes out as "13.0.0".
  std::string ToString() const {
    return std::to_string(Major) + "." + std::to_string(Minor) + "." + std::to_string(Build);
  }
};

// What the device, the installed game and its store tell of themselves.
class ISystemInfo {
 public:
  enum class Environment : std::int32_t { Development = 0, Production = 1, Unknown = 2 };

  // Needed because SystemInfoSystem deletes the object through this base.
  virtual ~ISystemInfo() = default;
  virtual std::string GetDevice() const = 0;
  virtual std::string GetModel() const = 0;
  virtual std::string GetManufacturer() const = 0;
  virtual std::string GetAdvertisingId() const = 0;  // empty when there is none
  virtual std::string GetAdvertisingIdType() const = 0;
  virtual std::string GetAppSetId() const = 0;
  virtual std::string GetAndroidId() const = 0;
  virtual std::string GetPackageName() const = 0;
  virtual std::string GetVersionCode() const = 0;  // a whole number that grows with every release
  virtual std::string GetDeviceType() const = 0;   // "Android" or "FireOS"
  virtual std::int32_t GetMajorVersion() const = 0;
  virtual std::int32_t GetMinorVersion() const = 0;
  virtual std::int32_t GetPatchVersion() const = 0;
  // True as well when the device has no advertising info; check GetAdvertisingId for an empty text
  // before using the id.
  virtual bool GetAdTrackingEnabled() const = 0;
  virtual std::string GetAid() const = 0;
  virtual std::string GetVersionName() const = 0;
  virtual std::string GetDeviceId() const = 0;
  virtual std::string GetIfa() const = 0;
  virtual std::optional<std::string> GetIfv() const = 0;  // other platforms have one
  virtual std::string GetTypeAllocationCode() const = 0;
  virtual bool IsKindleFire() const = 0;
  virtual bool IsHuawei() const = 0;
  // Decided by the screen's diagonal, above 6.5 inches, and not by what the device calls itself.
  virtual bool IsTablet() const = 0;
  virtual std::string GetCurrentLocale() const = 0;  // "en_US"
  virtual std::string GetLocaleCountryCode() const = 0;
  virtual bool IsLowMemoryDevice() const = 0;
  virtual bool IsLowPerformanceDevice() const = 0;
  virtual std::string GetSignature() const = 0;  // of this build
  virtual std::string GetStore() const = 0;
  virtual Environment GetEnvironment() const = 0;
  virtual PackageType GetPackageType() const = 0;
  virtual bool IsEditor() const = 0;
  virtual bool IsCheatMode() const = 0;
  virtual std::string GetDeviceOperatingSystemVersion() const = 0;
  virtual SystemVersion GetOperatingSystemVersion() const = 0;
};
