/*
 * Answers questions about the device, the installed package and its version through static
 * functions, so callers need no object. Some answers are constants written here, such as the store
 * name and the production environment; others have to be asked for. The version helpers build on
 * each other: a match function parses the given version and BundleShortVersion with the same
 * parser, then compares the results.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "foundation/device/SystemInfo.h"

std::string NameOf(TrackingAuthorizationStatus status);

// The facts behind ISystemInfo, for those who live without the container. Names and package values are asked
// of the device until it has told them, and then kept.
class SystemInfoHelper {
 public:
  static std::string Device();
  static std::string Model();
  static std::string Manufacturer();
  static std::string DeviceID();
  static std::string AID();
  // Forwards to AID, so the two cannot give different values.
  static std::string AdvertisingId() { return AID(); }
  static std::string AdvertisingIdType();
  // An empty string, while IFV gives an optional without a value: callers test the one with
  // empty() and the other with has_value().
  static std::string IFA() { return {}; }
  static std::optional<std::string> IFV() { return {}; }
  static std::string GetAppSetId();
  static std::string GetAndroidId();
  static std::string TypeAllocationCode();
  static bool AdTrackingEnabled();
  static TrackingAuthorizationStatus GetTrackingAuthorizationStatus();

  static std::string BundleIdentifier();
  static std::string BundleVersion();
  static std::string BundleShortVersion();
  static std::string Signature();
  static std::string GetStore() { return GetStoreName(); }
  static std::string GetStoreName() { return "google"; }
  static ISystemInfo::Environment GetEnvironment() { return ISystemInfo::Environment::Production; }
  static PackageType GetPackageType() { return PackageType::Store; }
  static std::optional<std::string> GetOverrideVersionName();  // of the build's constants

  static std::string DeviceType();  // "Android" or "FireOS"
  static bool IsKindleFire();
  static bool IsHuawei();
  static bool IsTablet();
  // The same answer on every device, so a caller's branch for weak devices is not taken.
  static bool IsLowPerformanceDevice() { return false; }
  static bool IsLowMemoryDevice() { return false; }
  static bool IsEditor() { return false; }
  static bool IsCheatMode() { return false; }
  static std::string GetDeviceOperatingSystemVersion() { return {}; }
  static std::string GetCurrentLocale();
  static std::string GetLocaleCountryCode();

  // --- parts of version names: "1.2.3", the installed one without an argument ----------------------------
  static std::int32_t ParseMajorVersion(std::string_view version);
  static std::int32_t ParseMinorVersion(std::string_view version);
  static std::int32_t ParsePatchVersion(std::string_view version);
  static std::string ParseMajorAndMinorVersion(std::string_view version);
  static std::int32_t MajorVersion() { return ParseMajorVersion(BundleShortVersion()); }
  static std::int32_t MinorVersion() { return ParseMinorVersion(BundleShortVersion()); }
  static std::int32_t PatchVersion() { return ParsePatchVersion(BundleShortVersion()); }
  static std::string MajorAndMinorVersion() { return ParseMajorAndMinorVersion(BundleShortVersion()); }
  // Looks at one part alone: with 2.5.1 installed, "2.0.7" matches.
  static bool IsMajorVersionMatch(std::string_view v) { return ParseMajorVersion(v) == MajorVersion(); }
  // The major part is not compared: with 2.5.1 installed, "7.5.0" matches here.
  static bool IsMinorVersionMatch(std::string_view v) { return ParseMinorVersion(v) == MinorVersion(); }
  static bool IsPatchVersionMatch(std::string_view v) { return ParsePatchVersion(v) == PatchVersion(); }
  // Compares the parsed texts and ignores the patch: with 2.5.1 installed, "2.5.9" matches and
  // "2.4.1" does not.
  static bool IsMajorAndMinorVersionMatch(std::string_view v) {
    return ParseMajorAndMinorVersion(v) == MajorAndMinorVersion();
  }
};
