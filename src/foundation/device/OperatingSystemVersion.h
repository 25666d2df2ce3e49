/*
 * Declares the version reader together with the two sources it depends on, the platform and the
 * system's description. Both are virtual and passed in, so other sources can replace them; by
 * default they are Android and the engine's phone.
 */
#pragma once

#include <map>
#include <memory>
#include <regex>
#include <string>

#include "foundation/device/SystemInfo.h"

// Base and default in one: Platform is another name for this class, which answers Android unless a
// derived class overrides it.
class IPlatform {
 public:
  enum class Type : std::int32_t { OSX = 0, Windows = 1, Android = 2, IOS = 3, Editor = 4 };
  virtual ~IPlatform() = default;
  virtual Type GetPlatform() const { return Type::Android; }
};
using Platform = IPlatform;

class IEngineSystemInfo {
 public:
  virtual ~IEngineSystemInfo() = default;
  virtual std::string OperatingSystem() const;  // "Android OS 13 / API-33"
};
using EngineSystemInfo = IEngineSystemInfo;

// Finds the version in the engine's description of the system.
class OperatingSystemVersion {
 public:
  explicit OperatingSystemVersion(
      std::unique_ptr<IPlatform> platform = std::make_unique<Platform>(),
      std::unique_ptr<IEngineSystemInfo> engine = std::make_unique<EngineSystemInfo>());
  SystemVersion Get() const;

 private:
  std::unique_ptr<IPlatform> platform_;
  std::unique_ptr<IEngineSystemInfo> engine_;
  // Compiled once in the constructor, since building a regex costs far more than looking one up. A
  // type without an entry is allowed.
  std::map<IPlatform::Type, std::regex> patterns_;
};
