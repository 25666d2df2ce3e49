#pragma once

#include <cstdint>

#include "engine/types/Fields.h"

class IBuildProperties {
 public:
  virtual ~IBuildProperties() = default;
  virtual std::int32_t GetBuildId() const = 0;  // -1 for a build that was given none
};

// The settings asset "BuildProperties", which the build process writes.
class BuildProperties final : public IBuildProperties {
 public:
  std::int32_t GetBuildId() const override { return buildId; }
  void fields(Fields& f) { f("buildId", buildId); }

  std::int32_t buildId = -1;
};
