#include "foundation/device/SystemInfo.h"

#include "foundation/composition/Producer.h"

class SystemInfo final : public ISystemInfo {
 public:
  std::string GetDevice() const override { return "desktop"; }
  std::string GetModel() const override { return "Desktop"; }
  std::string GetManufacturer() const override { return "Generic"; }
  std::string GetAdvertisingId() const override { return {}; }
  std::string GetAdvertisingIdType() const override { return {}; }
  std::string GetAppSetId() const override { return {}; }
  std::string GetAndroidId() const override { return {}; }
  std::string GetPackageName() const override { return "com.tillowby.dunmere"; }
  std::string GetVersionCode() const override { return "1"; }
  std::string GetDeviceType() const override { return "Android"; }
  std::int32_t GetMajorVersion() const override { return 1; }
  std::int32_t GetMinorVersion() const override { return 0; }
  std::int32_t GetPatchVersion() const override { return 0; }
  bool GetAdTrackingEnabled() const override { return true; }
  std::string GetAid() const override { return {}; }
  std::string GetVersionName() const override { return "1.0.0"; }
  std::string GetDeviceId() const override { return "desktop"; }
  std::string GetIfa() const override { return {}; }
  std::optional<std::string> GetIfv() const override { return {}; }
  std::string GetTypeAllocationCode() const override { return {}; }
  bool IsKindleFire() const override { return false; }
  bool IsHuawei() const override { return false; }
  bool IsTablet() const override { return false; }
  std::string GetCurrentLocale() const override { return "en_US"; }
  std::string GetLocaleCountryCode() const override { return "US"; }
  bool IsLowMemoryDevice() const override { return false; }
  bool IsLowPerformanceDevice() const override { return false; }
  std::string GetSignature() const override { return "desktop"; }
  std::string GetStore() const override { return "google"; }
  Environment GetEnvironment() const override { return Environment::Production; }
  PackageType GetPackageType() const override { return PackageType::Store; }
  bool IsEditor() const override { return false; }
  bool IsCheatMode() const override { return false; }
  std::string GetDeviceOperatingSystemVersion() const override { return {}; }
  SystemVersion GetOperatingSystemVersion() const override { return {13, 0, 0}; }
};
SERVICE(SystemInfo)
