#pragma once

#include <string>

// What the device and the installed game tell of themselves.
class ISystemInfo {
 public:
  virtual ~ISystemInfo() = default;
  virtual std::string GetPackageName() const = 0;
  virtual std::string GetVersionCode() const = 0;  // a whole number that grows with every release
  virtual std::string GetVersionName() const = 0;
};

class SystemInfo final : public ISystemInfo {
 public:
  std::string GetPackageName() const override { return "com.tillowby.dunmere"; }
  std::string GetVersionCode() const override { return "1"; }
  std::string GetVersionName() const override { return "1.0.0"; }
};
