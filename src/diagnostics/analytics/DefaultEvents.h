/*
 * Declares the events that report on a session, its player and its device. Each struct holds its
 * parameters and lists them by name in fields(), which is how EventDefinitions learns the columns
 * and later reads the values. The order of the calls in fields() has no effect on the columns,
 * because these are numbered by sorted name, but the names themselves go into the schema hash. A
 * field that is left out of fields() is not reported.
 */
#pragma once

#include "diagnostics/analytics/Analytics.h"

class ISystemInfo;

// What is told of every session.
namespace QuellarModules::Analytics::Events {

using QuellarAnalytics::OptionalParam;
using QuellarAnalytics::RequiredParam;
using Text = RequiredParam<std::string>;

// An event without parameters: its schema hash rests on the event name and the default keys alone.
struct GameEndedEvent {
  void fields(Fields&) {}
};
struct GameCrashedLastSessionEvent {
  Text CrashedSessionId;
  void fields(Fields& f) { f("CrashedSessionId", CrashedSessionId); }
};
struct NewPlayerEvent {
  Text Store;
  void fields(Fields& f) { f("Store", Store); }
};
struct UserIdChangedEvent {
  Text LastUserId;
  void fields(Fields& f) { f("LastUserId", LastUserId); }
};
struct GameStartedEvent {
  // Needed although the game uses the other constructor: GenerateEventDefinition makes an example
  // object without arguments to read the fields.
  GameStartedEvent() = default;
  GameStartedEvent(bool isFirstSession, bool coldBooted);
  RequiredParam<bool> ColdBooted, IsFirstSession;
  Text PackageName, PackageSignature, Store;
  void fields(Fields& f) {
    f("ColdBooted", ColdBooted), f("IsFirstSession", IsFirstSession), f("PackageName", PackageName);
    f("PackageSignature", PackageSignature), f("Store", Store);
  }
};
// Sorted by name and counted by type, AdTrackingEnabled gets b_param1, the storage sizes f_param1
// to f_param4 and the texts s_param1 to s_param14. A new text in the middle of the alphabet shifts
// the columns of those after it.
struct ClientDeviceEvent {
  ClientDeviceEvent() = default;
  explicit ClientDeviceEvent(const ISystemInfo& systemInfo);
  OptionalParam<bool> AdTrackingEnabled;
  OptionalParam<double> AvailableExternalStorage, AvailableInternalStorage;
  Text Device, DeviceLanguageCode, DeviceModel, DeviceName, DeviceType, Manufacturer, Model, OperatingSystem,
      OperatingSystemEngine, OperatingSystemVersion, Store, TimezoneOffset;
  OptionalParam<double> TotalExternalStorage, TotalInternalStorage;
  Text TrackingAuthorizationStatus;
  OptionalParam<std::string> TypeAllocationCode;
  void fields(Fields& f) {
    f("AdTrackingEnabled", AdTrackingEnabled), f("AvailableExternalStorage", AvailableExternalStorage);
    f("AvailableInternalStorage", AvailableInternalStorage), f("Device", Device);
    f("DeviceLanguageCode", DeviceLanguageCode), f("DeviceModel", DeviceModel), f("DeviceName", DeviceName);
    f("DeviceType", DeviceType), f("Manufacturer", Manufacturer), f("Model", Model);
    f("OperatingSystem", OperatingSystem), f("OperatingSystemEngine", OperatingSystemEngine);
    f("OperatingSystemVersion", OperatingSystemVersion), f("Store", Store),
        f("TimezoneOffset", TimezoneOffset);
    f("TotalExternalStorage", TotalExternalStorage), f("TotalInternalStorage", TotalInternalStorage);
    f("TrackingAuthorizationStatus", TrackingAuthorizationStatus),
        f("TypeAllocationCode", TypeAllocationCode);
  }
};
// The members are declared in another order than fields() lists them. The columns follow the
// sorted names: MissingEventName is s_param1, MissingEventType s_param2, MissingParamName
// s_param3.
struct RequiredParamMissing {
  Text MissingEventName, MissingParamName, MissingEventType;
  void fields(Fields& f) {
    f("MissingEventName", MissingEventName), f("MissingEventType", MissingEventType);
    f("MissingParamName", MissingParamName);
  }
};

namespace ClientDeviceEventUtils {
std::string GetDeviceType();
std::string GetOperatingSystem();
std::optional<std::string> GetTimezoneOffset();  // "+02"; none when the system does not tell
std::string GetDeviceLanguageCode();
}  // namespace ClientDeviceEventUtils

}  // namespace QuellarModules::Analytics::Events
