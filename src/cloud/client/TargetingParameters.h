/*
 * Lets several providers add keys to one targeting table, and declares the provider of device
 * facts. Providers are registered first; GetTargetingParameters then walks them in that order and
 * joins what they give. A key may come from one provider only.
 */
#pragma once

#include <vector>

#include "diagnostics/device/InstallId.h"
#include "engine/types/Value.h"
#include "foundation/device/SystemInfo.h"

// What the service may know of the device when it chooses content for it.
namespace QuellarModules::QuellarCloud::TargetingParameters {

class ITargetingParametersProvider {
 public:
  virtual ~ITargetingParametersProvider() = default;
  virtual engine::Table GetAdditionalTargetingParameters() const = 0;
};

class ITargetingParametersHandler {
 public:
  virtual ~ITargetingParametersHandler() = default;
  virtual void RegisterTargetingParametersProvider(const ITargetingParametersProvider* provider) = 0;
  virtual engine::Table GetTargetingParameters() const = 0;  // throws when two providers give one key
};
class TargetingParametersHandler final : public ITargetingParametersHandler {
 public:
  void RegisterTargetingParametersProvider(const ITargetingParametersProvider* provider) override {
    // Must not be null, as it is called later. A provider registered twice would give its keys
    // twice and make GetTargetingParameters throw.
    providers_.push_back(provider);
  }
  engine::Table GetTargetingParameters() const override;

 private:
  // Not owned: a provider must live as long as the table can be asked for.
  std::vector<const ITargetingParametersProvider*> providers_;
};

class CloudTargetingParametersProvider final : public ITargetingParametersProvider {
 public:
  CloudTargetingParametersProvider(const IInstallTime& installTime, const ISystemInfo& systemInfo)
      : installTime_(installTime), systemInfo_(systemInfo) {}
  engine::Table GetAdditionalTargetingParameters() const override;

 private:
  // Both are only referred to and must outlive this provider.
  const IInstallTime& installTime_;
  const ISystemInfo& systemInfo_;
};

}  // namespace QuellarModules::QuellarCloud::TargetingParameters
