/*
 * Declares static questions that need no object and hold no state in the class. Off Android texts
 * are empty, while the storage sizes and the version code are -1. On Android a call throws
 * engine::NullReferenceError when the plug-in can't be found, so callers there must be ready for
 * it.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The front of the game's plug-in for its activity: the device, the installed package, advertising, storage,
// permissions. On another platform each answers with a fixed value and calls nothing.
class ActivityAndroid {
 public:
  static std::string getManufacturer();
  static std::string getModel();
  static std::string getDevice();
  static std::string getTypeAllocationCode();
  static std::string getPackageName();
  // -1 off Android, so as text it becomes "-1" and not an empty string.
  static std::int32_t getPackageVersionCode();
  static std::string getPackageVersionName();
  static std::string uniqueGlobalDeviceIdentifier();
  static bool isPackageInstalled(const std::string& packageName);
  static void launchOtherApp(const std::string& packageName);
  static void launchOtherApp(const std::string& packageName, const std::string& url);
  // True off Android, as is getIsAdTrackingEnabled, although the advertising id itself is empty
  // there.
  static bool getIsAdvertisingInfoAvailable();
  static std::string getAdvertisingId();
  static std::string getAppSetId();
  static std::string getAndroidId();
  static std::string getAdvertisingIdType();
  static bool getIsAdTrackingEnabled();
  // Returns before any answer is known. ActivityManager's permission event carries a bool and no
  // request code.
  static void requestPermissions(const std::vector<std::string>& permissions, std::int32_t requestCode);
  static bool checkSelfPermission(const std::string& permission);
  static bool shouldShowRequestPermissionRationale(const std::string& permission);
  static std::string getLocaleCountryCode();
  static std::string getCurrentLocale();
  static bool externalStorageAvailable();
  static std::int64_t getAvailableInternalStorageSize();  // bytes
  static std::int64_t getTotalInternalStorageSize();
  static std::int64_t getAvailableExternalStorageSize();
  static std::int64_t getTotalExternalStorageSize();
  static std::string getSignature();
};
