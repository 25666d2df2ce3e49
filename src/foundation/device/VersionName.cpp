/*
 * Splits a dotted version into numbers once, at construction, and compares those, so that 1.10
 * ranks above 1.9.
 */
#include "foundation/device/VersionName.h"

#include <tuple>

#include "foundation/text/Texts.h"

VersionName::VersionName(std::string version) : version_(std::move(version)) {
  std::string_view rest = version_;
  for (std::int32_t* part : {&MajorVersion, &MinorVersion, &PatchVersion}) {
    std::size_t dot = rest.find('.');
    *part = StringExtensions::ParseInt32(rest.substr(0, dot)).value_or(0);
    if (dot == rest.npos) return;
    rest.remove_prefix(dot + 1);
  }
}

bool VersionName::Equals(const VersionName& o) const {
  return std::tie(MajorVersion, MinorVersion, PatchVersion) ==
         std::tie(o.MajorVersion, o.MinorVersion, o.PatchVersion);
}
bool VersionName::IsGreaterThan(const VersionName& o) const {
  // Tuples compare from the left: 2.0.0 beats 1.9.9 by its first part.
  return std::tie(MajorVersion, MinorVersion, PatchVersion) >
         std::tie(o.MajorVersion, o.MinorVersion, o.PatchVersion);
}
bool VersionName::IsGreaterThanOrEquals(const VersionName& other) const {
  return IsGreaterThan(other) || Equals(other);
}
std::string VersionName::ToString() const {
  return std::to_string(MajorVersion) + "." + std::to_string(MinorVersion) + "." +
         std::to_string(PatchVersion);
}
