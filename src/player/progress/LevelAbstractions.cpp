/*
 * Compares the contexts in which levels are played, raises the events of a level session and finds
 * level databases by id. A context is normalised once, in its constructor, so the comparisons
 * afterwards are plain comparisons of strings. The events and the databases each have one object
 * behind two interfaces, one for those who supply and one for those who consume, and the system
 * struct creates both objects.
 */
#include "player/progress/LevelAbstractions.h"

#include <algorithm>

#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::LevelAbstractions {
namespace {

// Changes only the letters A to Z, whatever the locale; other bytes, such as those of UTF-8
// letters, stay as they are.
std::string lower(std::string_view text) {
  std::string lowered(text);
  for (char& c : lowered)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
  return lowered;
}
std::string stored(std::string_view text) {
  return text.empty() ? LevelPlayingContext::Any : lower(text);
}

}  // namespace

LevelPlayingContext::LevelPlayingContext(std::string_view flowContext, std::string_view levelType,
                                         std::string_view difficulty)
    : flowContext_(stored(flowContext)), levelType_(stored(levelType)), difficulty_(stored(difficulty)) {}

// The argument is lowered but not turned into "any" when empty. The constructor leaves no field
// empty, so an empty argument gives false, as does "any".
bool LevelPlayingContext::IsFlowContextAFullMatch(std::string_view flowContext) const {
  return IsMatch(lower(flowContext), flowContext_);
}
bool LevelPlayingContext::IsLevelTypeAFullMatch(std::string_view levelType) const {
  return IsMatch(lower(levelType), levelType_);
}
bool LevelPlayingContext::IsDifficultyAFullMatch(std::string_view difficulty) const {
  return IsMatch(lower(difficulty), difficulty_);
}

LevelPlayingContextMatch LevelPlayingContext::GetMatchResult(const LevelPlayingContext& other) const {
  // Must come first: two contexts of "any.any.any" are a full match, though IsMatch counts none of
  // their fields.
  if (GetFullContextKey() == other.GetFullContextKey()) return LevelPlayingContextMatch::Full;
  const std::pair<const std::string&, const std::string&> fields[] = {
      {flowContext_, other.flowContext_}, {levelType_, other.levelType_}, {difficulty_, other.difficulty_}};
  // One contradiction outweighs all matches: main.normal.hard against main.normal.easy gives None.
  if (std::ranges::any_of(fields, [](auto& f) { return IsMismatch(f.first, f.second); }))
    return LevelPlayingContextMatch::None;
  switch (std::ranges::count_if(fields, [](auto& f) { return IsMatch(f.first, f.second); })) {
    case 0:
      return LevelPlayingContextMatch::PartialNoMatch;
    case 1:
      return LevelPlayingContextMatch::PartialOneMatch;
    // Exactly two, since three matches would have made the keys equal above. For example,
    // main.normal.any against main.normal.hard ends here.
    default:
      return LevelPlayingContextMatch::PartialTwoMatches;
  }
}

class LevelSessionEvents final : public ILevelSessionEvents, public ILevelSessionEventsInvoker {
 public:
  void InvokeSessionStarted(const ILevelSessionData& data) override { SessionStarted(data); }
  void InvokeAbandonedPreAttempt(const ILevelSessionData& data) override { AbandonedPreAttempt(data); }
  void InvokeAttemptStarted(const ILevelSessionData& data) override { AttemptStarted(data); }
  void InvokeContinue(const ILevelSessionData& data) override { Continue(data); }
  void InvokeFinalResult(const ILevelSessionData& data) override { FinalResult(data); }
  void InvokeSessionEnded(const ILevelSessionData& data) override { SessionEnded(data); }
};

class LevelDatabaseGetter final : public ILevelDatabaseGetter, public ILevelDatabaseRegistry {
 public:
  ILevelDatabase& Get(std::string_view levelDatabaseId) const override {
    if (ILevelDatabase* found = Find(levelDatabaseId)) return *found;
    throw engine::Error("No level database found for id: " + std::string(levelDatabaseId));
  }
  void Register(ILevelDatabase* levelDatabase) override {
    // The id is read at once and again in later searches, so the database must not be null and its
    // id must not change.
    if (!Find(levelDatabase->Id())) levelDatabases_.push_back(levelDatabase);
  }

 private:
  ILevelDatabase* Find(std::string_view id) const {
    auto found = std::ranges::find_if(levelDatabases_, [&](ILevelDatabase* one) { return one->Id() == id; });
    return found == levelDatabases_.end() ? nullptr : *found;
  }
  std::vector<ILevelDatabase*> levelDatabases_;
};

struct LevelAbstractionsSystem {
  // On the heap, so that its address stays the same when the struct is moved.
  std::unique_ptr<LevelDatabaseGetter> levelDatabases;
  std::unique_ptr<LevelSessionEvents> levelSessionEvents;
  static LevelAbstractionsSystem Build() {
    return {std::make_unique<LevelDatabaseGetter>(), std::make_unique<LevelSessionEvents>()};
  }
};
BUILDER(LevelAbstractionsSystem)

}  // namespace QuellarModules::LevelAbstractions
