#pragma once

#include <cstdint>
#include <string>

// "1.10.2", read into its three parts; a part that is missing or no number counts 0.
class VersionName {
 public:
  explicit VersionName(std::string version);

  std::int32_t MajorVersion = 0, MinorVersion = 0, PatchVersion = 0;

  bool Equals(const VersionName& other) const;
  bool IsGreaterThan(const VersionName& other) const;
  bool IsGreaterThanOrEquals(const VersionName& other) const;
  const std::string& GetRaw() const { return version_; }
  std::string ToString() const;  // always three parts

 private:
  std::string version_;
};
