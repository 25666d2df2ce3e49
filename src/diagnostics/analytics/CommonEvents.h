#pragma once

#include "diagnostics/analytics/Analytics.h"

namespace QuellarModules::Analytics::Events {

using QuellarAnalytics::OptionalParam;
using QuellarAnalytics::RequiredParam;

// A handled error worth looking into, told where throwing would be wrong.
struct ClientErrorEvent {
  ClientErrorEvent() = default;
  // An ArgumentError without a name or a stack text (engine::stackText()).
  ClientErrorEvent(std::string errorName, std::string stackTrace, std::exception_ptr exception = nullptr,
                   OptionalParam<std::string> data0 = {}, OptionalParam<std::string> data1 = {},
                   OptionalParam<std::string> data2 = {}, OptionalParam<std::string> data3 = {},
                   OptionalParam<std::string> data4 = {}, OptionalParam<std::string> data5 = {});

  OptionalParam<std::string> data0, data1, data2, data3, data4, data5;
  RequiredParam<std::string> errorName;
  OptionalParam<std::string> exception;
  RequiredParam<std::string> stackTrace;
  void fields(Fields& f) {
    f("data0", data0), f("data1", data1), f("data2", data2), f("data3", data3), f("data4", data4);
    f("data5", data5), f("errorName", errorName), f("exception", exception), f("stackTrace", stackTrace);
  }
};

// The base of the events of levels, economy, purchases and ads; decorators fill its parameters.
struct BasicEvent {
  OptionalParam<std::string> LevelSessionId;
  OptionalParam<std::int32_t> AvailableMainMapLevels;
  RequiredParam<std::int32_t> UserLives;
  void SetLevelPlayingParameters(const std::string& levelSessionId) {
    LevelSessionId = levelSessionId;
    AvailableMainMapLevels = 0;
  }
  void SetInventoryManagerParameters(std::int32_t userLives) { UserLives = userLives; }
  void fields(Fields& f) {
    f("LevelSessionId", LevelSessionId), f("AvailableMainMapLevels", AvailableMainMapLevels);
    f("UserLives", UserLives);
  }
};

}  // namespace QuellarModules::Analytics::Events

using QuellarModules::Analytics::Events::BasicEvent;
using QuellarModules::Analytics::Events::ClientErrorEvent;
