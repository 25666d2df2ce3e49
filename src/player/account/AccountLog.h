#pragma once

#include <string>

#include "foundation/logging/Logger.h"

namespace QuellarModules::AccountModule {

inline constexpr QuellarLogging::LogCategory LogCategory{"Account"};
inline void info(const std::string& text) {
  QuellarLogging::Log::Info(LogCategory, [&] { return text; });
}
inline void warn(const std::string& text) {
  QuellarLogging::Log::Warning(LogCategory, [&] { return text; });
}
inline void error(const std::string& text) {
  QuellarLogging::Log::Error(LogCategory, [&] { return text; });
}

}  // namespace QuellarModules::AccountModule
