/*
 * Passes log messages on to the transports and maps their levels to the engine's types. The filter
 * has already run by the time LogToTransports is called.
 */
#include "foundation/logging/Logger.h"

#include <algorithm>

namespace QuellarLogging {

engine::LogType EngineDebugTransport::LogTypeFromLevel(Level level) {
  switch (level) {
    case Level::Warning:
      return engine::LogType::Warning;
    case Level::Error:
    case Level::Fatal:
      return engine::LogType::Error;
    // Trace, Debug and Info share the plain type, so the engine's log does not tell them apart.
    default:
      return engine::LogType::Plain;
  }
}

void EngineDebugTransport::Log(Level level, std::string_view category, const std::string& message) {
  logger_(LogTypeFromLevel(level), message, category);
}

void Logger::AddTransport(std::shared_ptr<ITransport> transport) {
  // Compares pointers: the same transport is not added twice, but two objects of one type both
  // are.
  if (std::find(transports_.begin(), transports_.end(), transport) == transports_.end())
    transports_.push_back(std::move(transport));
}

void Logger::EnableCategory(std::string_view name) {
  // Enabling a category that is not disabled changes nothing.
  if (auto found = disabledCategories_.find(name); found != disabledCategories_.end())
    disabledCategories_.erase(found);
}

void Logger::LogToTransports(Level level, std::string_view category, const std::string& message) {
  for (const auto& t : transports_) t->Log(level, category, message);
}

}  // namespace QuellarLogging
