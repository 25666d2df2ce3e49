#pragma once

#include <string>

#include "foundation/device/SystemInfo.h"

namespace QuellarModules::QuellarCloud::RequestManagement {

// The fixed facts of the client; what the device tells is asked anew each time.
class CloudRequestConfiguration final {
 public:
  CloudRequestConfiguration(const ISystemInfo& systemInfo, std::string cloudUrl, std::string sharedGameSecret)
      : Host(std::move(cloudUrl)), SharedGameSecret(std::move(sharedGameSecret)), systemInfo_(systemInfo) {}

  const std::string Host, SharedGameSecret;
  std::string PackageName() const { return systemInfo_.GetPackageName(); }
  std::int32_t VersionCode() const;  // 0 when it is no number
  std::string VersionName() const { return systemInfo_.GetVersionName(); }
  std::string DeviceUid() const { return systemInfo_.GetDeviceId(); }

 private:
  const ISystemInfo& systemInfo_;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
