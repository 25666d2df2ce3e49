#pragma once

#include "cloud/client/CloudRequest.h"
#include "diagnostics/device/InstallId.h"

namespace QuellarModules::QuellarCloud::RequestManagement::RequestInterception {

class IClientDeviceRegistrator {
 public:
  virtual ~IClientDeviceRegistrator() = default;
  virtual Step Register() = 0;  // and so obtains an installation id
};

class IDeviceRegistrationRequestGate {
 public:
  virtual ~IDeviceRegistrationRequestGate() = default;
  virtual bool CanBeProcessed(const std::string& endpoint) const = 0;  // without registering first
};
class DeviceRegistrationRequestGate final : public IDeviceRegistrationRequestGate {
 public:
  explicit DeviceRegistrationRequestGate(const IInstallId& installId) : installId_(installId) {}
  bool CanBeProcessed(const std::string& endpoint) const override;

 private:
  const IInstallId& installId_;
};

// The runner that everybody uses: registers the device first where a request would go out without an
// installation id. Its events tell of every attempt.
class CloudRequestRunnerInterceptor final : public ICloudRequestRunner {
 public:
  CloudRequestRunnerInterceptor(ICloudRequestRunner& runner, const IDeviceRegistrationRequestGate& gate);
  void SetDeviceRegistrator(IClientDeviceRegistrator* registrator) { deviceRegistrator_ = registrator; }
  Step ExecuteRequest(std::string endpoint, engine::Value parameters, RequestPriority priority,
                      AuthenticationMode mode, std::function<std::shared_ptr<ICloudResponse>()> emptyResponse,
                      ResponseHolder result) override;

 private:
  ICloudRequestRunner& cloudRequestRunner_;
  const IDeviceRegistrationRequestGate& requestGate_;
  IClientDeviceRegistrator* deviceRegistrator_ = nullptr;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement::RequestInterception

namespace QuellarModules::QuellarCloud {

// Through this a module built later hands over what registers the device.
class IDeviceRegistratorPropertyInjector {
 public:
  virtual ~IDeviceRegistratorPropertyInjector() = default;
  virtual void SetDeviceRegistrator(
      RequestManagement::RequestInterception::IClientDeviceRegistrator* deviceRegistrator) = 0;
};
class DeviceRegistratorPropertyInjector final : public IDeviceRegistratorPropertyInjector {
 public:
  using Interceptor = RequestManagement::RequestInterception::CloudRequestRunnerInterceptor;
  explicit DeviceRegistratorPropertyInjector(Interceptor& interceptor) : interceptor_(interceptor) {}
  void SetDeviceRegistrator(
      RequestManagement::RequestInterception::IClientDeviceRegistrator* deviceRegistrator) override {
    interceptor_.SetDeviceRegistrator(deviceRegistrator);
  }

 private:
  Interceptor& interceptor_;
};

}  // namespace QuellarModules::QuellarCloud
