/*
 * Registers the session events under their logged names and fills the two that describe a game
 * start and the device. Their constructors take a snapshot of system values, partly straight from
 * the platform helpers and partly through the ClientDeviceEventUtils functions, which turn raw
 * platform answers into the texts that are reported. Those functions keep no state and ask the
 * platform afresh on each call. An event therefore holds what was true when it was constructed,
 * and its fields() method hands those values on later.
 */
#include "diagnostics/analytics/DefaultEvents.h"

#include <fmt/format.h>

#include <algorithm>

#include "diagnostics/analytics/EventDefinitions.h"
#include "engine/core/Environment.h"
#include "engine/device/Facts.h"
#include "engine/device/Phone.h"
#include "engine/types/Types.h"
#include "foundation/device/ActivityAndroid.h"
#include "foundation/device/SystemInfoHelper.h"
#include "foundation/text/Texts.h"

namespace QuellarModules::Analytics::Events {

using QuellarAnalytics::EventAttribute;
using QuellarAnalytics::EventCategoryAttribute;

// The text in EventAttribute is part of the schema hash, so renaming an event here also gives it a
// new hash.
TYPE(GameEndedEvent, EventAttribute("gameEnded"), EventCategoryAttribute{"QuellarAnalytics"})
TYPE(GameCrashedLastSessionEvent, EventAttribute("gameCrashedLastSession"),
     EventCategoryAttribute{"QuellarAnalytics"})
TYPE(NewPlayerEvent, EventAttribute("newPlayer"), EventCategoryAttribute{"QuellarAnalytics"})
TYPE(UserIdChangedEvent, EventAttribute("userIdChanged"), EventCategoryAttribute{"QuellarAnalytics"})
TYPE(GameStartedEvent, EventAttribute("gameStarted"), EventCategoryAttribute{"QuellarAnalytics"})
TYPE(ClientDeviceEvent, EventAttribute("clientDevice"), EventCategoryAttribute{"QuellarAnalytics"})
TYPE(RequiredParamMissing, EventAttribute("requiredParamMissing"), EventCategoryAttribute{"QuellarAnalytics"})

GameStartedEvent::GameStartedEvent(bool isFirstSession, bool coldBooted)
    : ColdBooted(coldBooted),
      IsFirstSession(isFirstSession),
      PackageName(SystemInfoHelper::BundleIdentifier()),
      PackageSignature(SystemInfoHelper::Signature()),
      Store(SystemInfoHelper::GetStoreName()) {}

// Store comes from GetStore here but from GetStoreName in GameStartedEvent, so the two fields
// needn't hold the same text. The storage sizes become double because their parameters are
// declared that way.
ClientDeviceEvent::ClientDeviceEvent(const ISystemInfo& systemInfo)
    : AdTrackingEnabled(SystemInfoHelper::AdTrackingEnabled()),
      AvailableExternalStorage(double(ActivityAndroid::getAvailableExternalStorageSize())),
      AvailableInternalStorage(double(ActivityAndroid::getAvailableInternalStorageSize())),
      Device(SystemInfoHelper::Device()),
      DeviceLanguageCode(ClientDeviceEventUtils::GetDeviceLanguageCode()),
      DeviceModel(engine::device::phone().deviceModel),
      DeviceName(engine::device::phone().deviceModel),
      DeviceType(ClientDeviceEventUtils::GetDeviceType()),
      Manufacturer(SystemInfoHelper::Manufacturer()),
      Model(SystemInfoHelper::Model()),
      OperatingSystem(ClientDeviceEventUtils::GetOperatingSystem()),
      OperatingSystemEngine(engine::device::phone().operatingSystem),
      OperatingSystemVersion(systemInfo.GetOperatingSystemVersion().ToString()),
      Store(SystemInfoHelper::GetStore()),
      TimezoneOffset(ClientDeviceEventUtils::GetTimezoneOffset()),
      TotalExternalStorage(double(ActivityAndroid::getTotalExternalStorageSize())),
      TotalInternalStorage(double(ActivityAndroid::getTotalInternalStorageSize())),
      TrackingAuthorizationStatus(NameOf(SystemInfoHelper::GetTrackingAuthorizationStatus())),
      TypeAllocationCode(systemInfo.GetTypeAllocationCode()) {}

namespace ClientDeviceEventUtils {

std::string GetDeviceType() {
  using Kind = engine::device::Phone::Kind;
  switch (engine::device::phone().kind) {
    case Kind::Handheld:
      return SystemInfoHelper::IsTablet() ? "TABLET" : "MOBILE_PHONE";
    case Kind::Console:
      return "CONSOLE";
    case Kind::Desktop:
      return "PC";
    // Listed instead of a default label, so that a compiler can warn when a new Kind has no case.
    // Unknown leaves the switch and ends at the last return.
    case Kind::Unknown:
      break;
  }
  return "UNKNOWN";
}

std::string GetOperatingSystem() {
  const std::string system = StringExtensions::ToUpper(engine::device::phone().operatingSystem);
  // Searched from top to bottom, and the first mark found inside the upper-cased system text wins.
  // "Mac OS X" doesn't contain "OSX" because of its space; the "MAC" row is what turns it into
  // "OSX".
  constexpr std::pair<const char*, const char*> families[] = {
      {"WINDOWS", "WINDOWS"}, {"OSX", "OSX"},         {"MAC", "OSX"},
      {"IOS", "IOS"},         {"IPHONE", "IOS"},      {"IPAD", "IOS"},
      {"LINUX", "LINUX"},     {"ANDROID", "ANDROID"}, {"BLACKBERRY", "BLACKBERRY"}};
  for (const auto& [mark, family] : families)
    if (system.find(mark) != std::string::npos) {
      // Only a system that matched the ANDROID row can become FIREOS, and only when the device
      // model contains the maker's name in whatever case.
      const bool fire =
          std::string_view(mark) == "ANDROID" &&
          StringExtensions::ToUpper(engine::device::phone().deviceModel).find("AMAZON") != std::string::npos;
      return fire ? "FIREOS" : family;
    }
  return "UNKNOWN";
}

std::optional<std::string> GetTimezoneOffset() {
  std::int64_t ticks = 0;
  if (!engine::environment().zoneOffset(ticks)) return {};
  // A tick is 100 ns, so this divides by the ticks of one hour and cuts off the remainder.
  // 72'000'000'000 ticks give 2 and "+02"; minus 180'000'000'000 give -5 and "-05".
  const std::int64_t hours = ticks / 36'000'000'000;
  return fmt::format("{}{:02}", hours < 0 ? "-" : "+", std::abs(hours));
}

std::string GetDeviceLanguageCode() {
  constexpr std::string_view known[] = {"af", "ar", "eu", "be", "bg", "ca", "zh", "cs", "da", "nl",
                                        "en", "et", "fo", "fi", "fr", "de", "el", "he", "hu", "is",
                                        "id", "it", "ja", "ko", "lv", "lt", "nn", "pl", "pt", "ro",
                                        "ru", "sr", "sk", "sl", "es", "sv", "th", "tr", "uk", "vi"};
  const std::string language = engine::device::facts().locale().language;
  // The list has "nn" as its only Norwegian entry; without this line both codes would end up as
  // "en".
  if (language == "no" || language == "nb") return "nn";
  // The comparison is exact, so a text in upper case or with a region attached counts as unknown
  // and becomes "en".
  return std::find(std::begin(known), std::end(known), language) != std::end(known) ? language : "en";
}

}  // namespace ClientDeviceEventUtils
}  // namespace QuellarModules::Analytics::Events
