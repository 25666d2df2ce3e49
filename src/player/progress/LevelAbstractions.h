#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "engine/core/Event.h"

// What the flows that play levels and those who watch them share, without knowing each other.
namespace QuellarModules::LevelAbstractions {

enum class LevelPlayingContextMatch : std::int32_t {
  None = 0,
  PartialNoMatch = 1,
  PartialOneMatch = 2,
  PartialTwoMatches = 3,
  Full = 4
};

// What kind of level is played, and by which flow: "main", "normal", "hard". All in lower case; "any" stands
// for what is not said.
class LevelPlayingContext {
 public:
  static constexpr const char* Any = "any";
  LevelPlayingContext() : LevelPlayingContext("", "", "") {}
  LevelPlayingContext(std::string_view flowContext, std::string_view levelType, std::string_view difficulty);

  const std::string& FlowContext() const { return flowContext_; }
  const std::string& LevelType() const { return levelType_; }
  const std::string& Difficulty() const { return difficulty_; }
  std::string GetFullContextKey() const { return flowContext_ + "." + levelType_ + "." + difficulty_; }

  // "any" neither matches anything nor differs from it.
  static bool IsMatch(std::string_view a, std::string_view b) { return a != Any && b != Any && a == b; }
  static bool IsMismatch(std::string_view a, std::string_view b) { return a != Any && b != Any && a != b; }
  bool IsFlowContextAFullMatch(std::string_view flowContext) const;
  bool IsLevelTypeAFullMatch(std::string_view levelType) const;
  bool IsDifficultyAFullMatch(std::string_view difficulty) const;
  LevelPlayingContextMatch GetMatchResult(const LevelPlayingContext& other) const;

 private:
  std::string flowContext_, levelType_, difficulty_;
};

// Something that a flow leaves in the data of its session for others.
class ICustomLevelSessionData {
 public:
  virtual ~ICustomLevelSessionData() = default;
};

// A session is one attempt at a level, from the screen before it to its final result.
class ILevelSessionData {
 public:
  virtual ~ILevelSessionData() = default;
  virtual const std::string& SessionId() const = 0;
  virtual bool CompletedLevel() const = 0;
  virtual const LevelPlayingContext& Context() const = 0;
  // What was stored under that very type; null for none.
  template <class T>
  T* GetCustomData() const {
    return static_cast<T*>(FindCustomData(typeid(T)));
  }

 protected:
  virtual void* FindCustomData(std::type_index type) const = 0;
};

// Told at once, in order of subscription.
class ILevelSessionEvents {
 public:
  virtual ~ILevelSessionEvents() = default;
  engine::Event<const ILevelSessionData&> SessionStarted, AbandonedPreAttempt, AttemptStarted, Continue,
      FinalResult, SessionEnded;
};
class ILevelSessionEventsInvoker {
 public:
  virtual ~ILevelSessionEventsInvoker() = default;
  virtual void InvokeSessionStarted(const ILevelSessionData& data) = 0;
  virtual void InvokeAbandonedPreAttempt(const ILevelSessionData& data) = 0;
  virtual void InvokeAttemptStarted(const ILevelSessionData& data) = 0;
  virtual void InvokeContinue(const ILevelSessionData& data) = 0;
  virtual void InvokeFinalResult(const ILevelSessionData& data) = 0;
  virtual void InvokeSessionEnded(const ILevelSessionData& data) = 0;
};

// --- levels of any kind, by the database that has them ----------------------------------------------------

class ILevelLocationData {
 public:
  virtual ~ILevelLocationData() = default;
  virtual const std::string& Identifier() const = 0;
  virtual const std::string& Name() const = 0;
  virtual std::int32_t Revision() const = 0;
};
class LevelLocationData final : public ILevelLocationData {
 public:
  LevelLocationData(std::string identifier, std::string name, std::int32_t revision)
      : identifier_(std::move(identifier)), name_(std::move(name)), revision_(revision) {}
  const std::string& Identifier() const override { return identifier_; }
  const std::string& Name() const override { return name_; }
  std::int32_t Revision() const override { return revision_; }

 private:
  std::string identifier_, name_;
  std::int32_t revision_;
};

class ILevelProxy {
 public:
  virtual ~ILevelProxy() = default;
  virtual const ILevelLocationData& LocationData() const = 0;
};
class ILevelDatabase {
 public:
  virtual ~ILevelDatabase() = default;
  virtual const std::string& Id() const = 0;
  virtual std::int32_t NumAvailableLevels() const = 0;
  virtual ILevelProxy* GetProxy(std::int32_t index) = 0;
};
class ILevelDatabaseGetter {
 public:
  virtual ~ILevelDatabaseGetter() = default;
  virtual ILevelDatabase& Get(std::string_view levelDatabaseId) const = 0;  // throws for an unknown id
};
class ILevelDatabaseRegistry {
 public:
  virtual ~ILevelDatabaseRegistry() = default;
  virtual void Register(ILevelDatabase* levelDatabase) = 0;  // the first of an id stays
};

}  // namespace QuellarModules::LevelAbstractions

using QuellarModules::LevelAbstractions::ICustomLevelSessionData;
using QuellarModules::LevelAbstractions::ILevelSessionData;
using QuellarModules::LevelAbstractions::ILevelSessionEvents;
using QuellarModules::LevelAbstractions::ILevelSessionEventsInvoker;
using QuellarModules::LevelAbstractions::LevelPlayingContext;
