/*
 * Reads a version number out of the engine's text about the operating system. The platform picks a
 * pattern, the pattern cuts out digits and dots, and up to three parts are parsed from them. Every
 * failure on the way gives the default SystemVersion, 0.0.1.
 */
#include "foundation/device/OperatingSystemVersion.h"

#include <charconv>

#include "engine/device/Phone.h"

std::string IEngineSystemInfo::OperatingSystem() const {
  return engine::device::phone().operatingSystem;
}

// Takes ownership of both objects, and neither may be null because Get() uses them unchecked.
// Editor has no pattern, so it yields the default version.
OperatingSystemVersion::OperatingSystemVersion(std::unique_ptr<IPlatform> platform,
                                               std::unique_ptr<IEngineSystemInfo> engine)
    : platform_(std::move(platform)),
      engine_(std::move(engine)),
      patterns_{{IPlatform::Type::IOS, std::regex(R"(.*OS ([0-9\.]+))")},
                {IPlatform::Type::Android, std::regex(R"(.*OS ([0-9\.]+).* \/.*)")},
                {IPlatform::Type::OSX, std::regex(R"(.*OS X ([0-9\.]+))")},
                {IPlatform::Type::Windows, std::regex(R"(^Windows ([0-9\.]+))")}} {}

SystemVersion OperatingSystemVersion::Get() const {
  auto pattern = patterns_.find(platform_->GetPlatform());
  std::smatch match;
  // Kept in a named variable because the match points into this string and is read after the
  // search.
  const std::string description = engine_->OperatingSystem();
  if (pattern == patterns_.end() || !std::regex_search(description, match, pattern->second)) return {};
  const std::string text = match[1];
  // Starts from zeros and not from the default, whose Build is 1: "13" must become 13.0.0, not
  // 13.0.1.
  SystemVersion version{0, 0, 0};
  const char *at = text.data(), *end = at + text.size();
  for (std::int32_t* part : {&version.Major, &version.Minor, &version.Build}) {
    auto [stop, fault] = std::from_chars(at, end, *part);
    // An empty part, as after the last dot of "13.", or one too big for 32 bits discards the parts
    // read so far as well.
    if (fault != std::errc()) return {};
    if (stop == end) return version;
    at = stop + 1;  // behind the dot
  }
  return version;
}
