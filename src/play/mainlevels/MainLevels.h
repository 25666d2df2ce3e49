/*
 * Holds the shared vocabulary of the main levels: the context that marks a session as one of
 * theirs, the metrics that a session carries, and the screens and assets around an attempt. The
 * metrics travel as custom data of the session, where the analytics look them up by type. The
 * assets are handed out by interface, so the code that uses them doesn't depend on how they are
 * made.
 */
#pragma once

#include "meta/economy/rewards/LevelRewards.h"
#include "player/progress/CurrentLevel.h"
#include "player/progress/LevelAbstractions.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewStack.h"

namespace BoardEngine {
class LevelData;
}
namespace engine {
class RectPlace;
}
namespace play {
class ILevelAttempt;
class IAftermathFlyingAnimation;
}  // namespace play
namespace QuellarModules::LevelSessionRunner {
class ILevelSessionResultData;
}

// The levels that the player wins one after another.
namespace Dunmere::MainLevels {

namespace MainLevelContextProvider {
// Used both to create a context and to recognise it, so the two can't drift apart.
constexpr const char* ContextId = "Main";
inline bool IsContextMain(const LevelPlayingContext& context) {
  return context.IsFlowContextAFullMatch(ContextId);
}
inline LevelPlayingContext Create(std::string_view levelType, std::string_view difficulty) {
  return {ContextId, levelType, difficulty};
}
}  // namespace MainLevelContextProvider

// What a session at a main level leaves for those who measure it.
class IMainLevelAttemptMetrics : public ICustomLevelSessionData {
 public:
  // The analytics put this id into the level events, which ties those of one session together.
  virtual const std::string& SessionId() const = 0;
  // Must be set by the time an event is built, since the analytics read the level through it
  // without a check.
  virtual const std::shared_ptr<BoardEngine::LevelData>& LevelData() const = 0;
  virtual play::ILevelAttempt* LevelAttempt() const = 0;  // none before the level is entered
  virtual std::int32_t ContinuesUsed() const = 0;
  // May be null; the analytics then take the result as Invalid.
  virtual const QuellarModules::LevelSessionRunner::ILevelSessionResultData* Result() const = 0;
  virtual std::int32_t LevelNumber() const = 0;
  virtual const std::string& LevelFilename() const = 0;
};

// --- the screens around an attempt ------------------------------------------------------------------------

class IAttemptEndedView : public virtual IView {
 public:
  virtual ViewButton& SkipButton() = 0;

 protected:
  // Protected and not virtual: a screen can't be deleted through this interface.
  ~IAttemptEndedView() = default;
};
class IMainLevelAftermathView : public virtual IView {
 public:
  virtual ViewButton& SkipButton() = 0;

 protected:
  ~IMainLevelAftermathView() = default;
};
class ILevelCompleteTextDatabase {
 public:
  virtual ~ILevelCompleteTextDatabase() = default;
  virtual const std::string& GetRandomText() const = 0;  // to be translated
};

// Declared by name only, which is enough to pass pointers. Whoever converts one to an interface
// needs the full class.
class LevelCompleteView;
class MainLevelRewardView;
class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual IAttemptEndedView* CreateOutOfMovesView() = 0;
  virtual LevelCompleteView* CreateLevelCompleteView() = 0;
  virtual play::IAftermathFlyingAnimation* CreateFlyingMainLevelReward() = 0;
  virtual engine::RectPlace* CreateMainLevelReward() = 0;
  // The reward flow calls this only if it was given no view, and closes and destroys the view
  // through the presentation when the claim is done.
  virtual MainLevelRewardView* CreateMainLevelRewardView() = 0;
  virtual IMainLevelAftermathView* CreateMainLevelAftermathView() = 0;
  virtual ILevelCompleteTextDatabase* GetLevelCompleteTextDatabase() = 0;
};

}  // namespace Dunmere::MainLevels
