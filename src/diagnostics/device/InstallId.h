#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/core/Event.h"

// The name that the web service gave this installation.
class IInstallId {
 public:
  virtual ~IInstallId() = default;
  engine::Event<> ValueSet;  // after each Set, the same value included
  virtual std::optional<std::string> Get() const = 0;
  virtual void Set(const std::string& installId) = 0;
  virtual bool IsSet() const = 0;
  virtual void Delete() = 0;
};

class IInstallTime {
 public:
  virtual ~IInstallTime() = default;
  virtual std::int32_t GetSecondsSinceFirstInstall() const = 0;  // negative after a clock set back
};
