/*
 * Offers the static device helper as an ISystemInfo object and as console commands. The object
 * passes nearly everything on to the helper and adds the parsed system version itself. A builder
 * hands it out inside SystemInfoSystem, which owns it. The commands go to the helper directly,
 * without that object, and both log and return what they find.
 */
#include "foundation/device/SystemInfo.h"

#include "foundation/composition/Producer.h"
#include "foundation/console/Console.h"
#include "foundation/device/OperatingSystemVersion.h"
#include "foundation/device/SystemInfoHelper.h"
#include "foundation/logging/Logger.h"

using Helper = SystemInfoHelper;

// Holds no device answers of its own. What is remembered, such as manufacturer, device id, package
// name and versions, is kept in the helper and shared by all instances.
class SystemInfo final : public ISystemInfo {
 public:
  std::string GetDevice() const override { return Helper::Device(); }
  std::string GetModel() const override { return Helper::Model(); }
  std::string GetManufacturer() const override { return Helper::Manufacturer(); }
  // The same source as GetAid, so the two agree; empty when the device has no advertising info.
  std::string GetAdvertisingId() const override { return Helper::AID(); }
  std::string GetAdvertisingIdType() const override { return Helper::AdvertisingIdType(); }
  std::string GetAppSetId() const override { return Helper::GetAppSetId(); }
  std::string GetAndroidId() const override { return Helper::GetAndroidId(); }
  std::string GetPackageName() const override { return Helper::BundleIdentifier(); }
  // The package's version number as text, from BundleVersion; the readable version name comes from
  // BundleShortVersion in GetVersionName.
  std::string GetVersionCode() const override { return Helper::BundleVersion(); }
  std::string GetDeviceType() const override { return Helper::DeviceType(); }
  std::int32_t GetMajorVersion() const override { return Helper::MajorVersion(); }
  std::int32_t GetMinorVersion() const override { return Helper::MinorVersion(); }
  std::int32_t GetPatchVersion() const override { return Helper::PatchVersion(); }
  // Also true when there is no advertising info at all, so true alone doesn't mean that an
  // advertising id exists.
  bool GetAdTrackingEnabled() const override { return Helper::AdTrackingEnabled(); }
  std::string GetAid() const override { return Helper::AID(); }
  std::string GetVersionName() const override { return Helper::BundleShortVersion(); }
  std::string GetDeviceId() const override { return Helper::DeviceID(); }
  std::string GetIfa() const override { return Helper::IFA(); }
  std::optional<std::string> GetIfv() const override { return Helper::IFV(); }
  std::string GetTypeAllocationCode() const override { return Helper::TypeAllocationCode(); }
  bool IsKindleFire() const override { return Helper::IsKindleFire(); }
  bool IsHuawei() const override { return Helper::IsHuawei(); }
  bool IsTablet() const override { return Helper::IsTablet(); }
  std::string GetCurrentLocale() const override { return Helper::GetCurrentLocale(); }
  std::string GetLocaleCountryCode() const override { return Helper::GetLocaleCountryCode(); }
  bool IsLowMemoryDevice() const override { return Helper::IsLowMemoryDevice(); }
  bool IsLowPerformanceDevice() const override { return Helper::IsLowPerformanceDevice(); }
  std::string GetSignature() const override { return Helper::Signature(); }
  std::string GetStore() const override { return Helper::GetStore(); }
  Environment GetEnvironment() const override { return Helper::GetEnvironment(); }
  PackageType GetPackageType() const override { return Helper::GetPackageType(); }
  bool IsEditor() const override { return Helper::IsEditor(); }
  bool IsCheatMode() const override { return Helper::IsCheatMode(); }
  std::string GetDeviceOperatingSystemVersion() const override {
    return Helper::GetDeviceOperatingSystemVersion();
  }
  // Parsed again on every call and not taken from the helper, unlike the text in
  // GetDeviceOperatingSystemVersion.
  SystemVersion GetOperatingSystemVersion() const override { return version_.Get(); }

 private:
  // Built with its defaults, so it uses the Android pattern on the engine's description of the
  // system.
  OperatingSystemVersion version_;
};

// The unique_ptr makes this movable but not copyable, and the SystemInfo dies with it. Pointers
// taken from it must not outlive it.
struct SystemInfoSystem {
  std::unique_ptr<ISystemInfo> systemInfo;
};
struct SystemInfoHelperSystemBuilder {
  // Makes a new object per call. That is cheap in answers, as the remembered ones live in the
  // helper, but each object compiles its own version patterns.
  static SystemInfoSystem Build() { return {std::make_unique<SystemInfo>()}; }
};
BUILDER(SystemInfoHelperSystemBuilder)

namespace SystemInfoHelperConsoleCommands {

// Builds one line for both the log and the console, so they can't differ: name "Model" and value
// "X1" give "Model=X1". An empty value still shows the name, as "Model=".
std::string tell(std::string_view name, const std::string& value) {
  std::string line = std::string(name) + "=" + value;
  // The lambda borrows line by reference and must therefore run before this function returns.
  QuellarLogging::Log::Debug(QuellarLogging::LogCategory{"SystemInfo"}, [&] { return line; });
  return line;  // for whoever typed the command
}

// Makes a function without parameters and registers it as a command. The value expression sits in
// the function's body, so it is worked out when the command runs and not at registration. Name is
// the label in the output and the end of the command's name alike.
#define TELLS(Name, value, description) \
  std::string Name() {                  \
    return tell(#Name, (value));        \
  }                                     \
  CONSOLE_COMMAND("SystemInfoHelper." #Name, description, Name)
// These functions share names with helper methods, which is why the values are written with
// Helper:: in front.
TELLS(Signature, Helper::Signature(), "Gets the signature of this build.")
TELLS(Model, Helper::Model(), "Gets the model of this device.")
TELLS(Device, Helper::Device(), "Gets the device identifier of this device.")
TELLS(Store, Helper::GetStore(), "Gets the store from where the app was downloaded.")
TELLS(AdvertisingIdType, Helper::AdvertisingIdType(),
      "Gets the advertising id type for the current platform.")
TELLS(Manufacturer, Helper::Manufacturer(), "Gets the device manufacturer.")
TELLS(AdvertisingId, Helper::AID(), "Gets the advertising id.")
TELLS(DeviceId, Helper::DeviceID(), "Gets the device id.")
TELLS(TypeAllocationCode, Helper::TypeAllocationCode(), "Gets the type allocation code.")
#undef TELLS

}  // namespace SystemInfoHelperConsoleCommands
