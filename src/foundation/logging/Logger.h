/*
 * Filters log messages by level and category and passes them to transports, building the text only
 * after the filter lets it through. Callers use the static functions of a Log type, which go
 * through Facade to a logger shared by that type. There are two such types, one for LogCategory
 * and one for Category, and transports, level and disabled categories set on one do not affect the
 * other.
 */
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Environment.h"

namespace QuellarLogging {

// The order matters, since levels are compared as numbers. Off stands above Fatal, so as a
// LogLevel it holds back all six real levels.
enum class Level : std::int32_t {
  Trace = 0,
  Debug = 1,
  Info = 2,
  Warning = 3,
  Error = 4,
  Fatal = 5,
  Off = 6
};

class ITransport {
 public:
  virtual ~ITransport() = default;
  virtual void Log(Level level, std::string_view category, const std::string& message) = 0;
};

// Writes to the engine's log, or to one like it.
class EngineDebugTransport final : public ITransport {
 public:
  using EngineLogger = std::function<void(engine::LogType, std::string_view text, std::string_view tag)>;
  explicit EngineDebugTransport(EngineLogger logger = engine::log) : logger_(std::move(logger)) {}
  void Log(Level level, std::string_view category, const std::string& message) override;
  static engine::LogType LogTypeFromLevel(Level level);

 private:
  EngineLogger logger_;
};

// Decides which messages pass and hands them to every transport. A message is a function: its text is built
// only when somebody will see it.
class Logger {
 public:
  Level LogLevel = Level::Trace;

  // The message is called at most once, and its one string goes to all transports. Anything it
  // does besides building text is skipped when the filter says no.
  template <class Message>
  void Log(Level level, std::string_view category, Message&& message) {
    if (ShouldLog(level, category)) LogToTransports(level, category, message());
  }
  bool ShouldLog(Level level, std::string_view category) const {
    // With LogLevel at Warning, Info fails as 2 < 3 and Error passes as 4 >= 3. Without a
    // transport nothing passes, so messages sent before the first one is added are lost.
    return !transports_.empty() && level >= LogLevel && !disabledCategories_.contains(category);
  }

  void AddTransport(std::shared_ptr<ITransport> transport);
  void RemoveTransport(const std::shared_ptr<ITransport>& transport) { std::erase(transports_, transport); }
  template <class T>
  bool TransportOfTypeExists() const {
    // The cast also accepts classes derived from T.
    for (const auto& t : transports_)
      if (dynamic_cast<const T*>(t.get())) return true;
    return false;
  }
  void EnableCategory(std::string_view name);
  void DisableCategory(std::string name) { disabledCategories_.insert(std::move(name)); }
  // Replaces the whole set: categories disabled earlier and not named here are enabled again.
  void SetDisabledCategories(const std::vector<std::string>& names) {
    disabledCategories_ = {names.begin(), names.end()};
  }

 private:
  void LogToTransports(Level level, std::string_view category, const std::string& message);

  std::vector<std::shared_ptr<ITransport>> transports_;
  // The transparent std::less<> lets a string_view be looked up without building a string for each
  // message.
  std::set<std::string, std::less<>> disabledCategories_;
};

// The operations of a logger for everybody, by category.
template <class Tag, class Category>
struct Facade {
  // Each pair of Tag and Category gets its own logger, created on first use. Tag keeps the two
  // apart and also supplies nameOf.
  static Logger& logger() {
    static Logger one;
    return one;
  }
// Name serves both as the function's name and as the Level, so each name used below must exist in
// the enum. Tag::nameOf is looked up when a function is instantiated, by which time the derived
// Log is complete.
#define QUELLAR_LOG_LEVEL(Name)                                                       \
  template <class Message>                                                            \
  static void Name(const Category& category, Message&& message) {                     \
    logger().Log(Level::Name, Tag::nameOf(category), std::forward<Message>(message)); \
  }
  QUELLAR_LOG_LEVEL(Trace)
  QUELLAR_LOG_LEVEL(Debug)
  QUELLAR_LOG_LEVEL(Info)
  QUELLAR_LOG_LEVEL(Warning)
  QUELLAR_LOG_LEVEL(Error)
  QUELLAR_LOG_LEVEL(Fatal)
#undef QUELLAR_LOG_LEVEL
};

// A module's name in the log; each module has one constant.
struct LogCategory {
  // A view and no copy: the text must outlive the category, as a string literal does.
  std::string_view CategoryName;
};

// QuellarLogging::Log::Info(category, [&] { return fmt::format("Shop/Open - {}", id); });
struct Log : Facade<Log, LogCategory> {
  static std::string_view nameOf(const LogCategory& c) { return c.CategoryName; }
};

}  // namespace QuellarLogging

namespace QuellarLogger {

struct Category {
  std::string_view ID;
  constexpr Category(std::string_view id = {}) : ID(id) {}
  // Lets a plain literal be passed where a Category is wanted; going through string_view would
  // take two conversions, which C++ does not do implicitly.
  constexpr Category(const char* id) : ID(id) {}
  friend constexpr bool operator==(Category, Category) = default;

  // Only declared here, because Category is still incomplete inside its own body; the definitions
  // follow the class.
  static const Category Ads, AppTracking, Foundation, ManagedAssetBundles, Empty;
};
inline constexpr Category Category::Ads{"Ads"}, Category::AppTracking{"AppTracking"},
    Category::Foundation{"Foundation"}, Category::ManagedAssetBundles{"ManagedAssetBundles"},
    Category::Empty{};

// The same by plain name, with a logger of its own.
struct Log : QuellarLogging::Facade<Log, Category> {
  static std::string_view nameOf(Category c) { return c.ID; }
};

}  // namespace QuellarLogger
