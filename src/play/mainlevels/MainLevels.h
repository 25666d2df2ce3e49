#pragma once

#include "meta/economy/rewards/Rewards.h"
#include "play/sessions/LevelAbstractions.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewStack.h"

namespace BoardEngine {
class LevelAsset;
class LevelData;
class Piece;
}  // namespace BoardEngine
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

using QuellarModules::PuzzleGames::GameCore::IFlow;
using QuellarModules::ViewFramework::IView;

// Which of them is next. It keeps nothing, so all who ask agree.
class IMainLevelProvider {
 public:
  virtual ~IMainLevelProvider() = default;
  virtual BoardEngine::LevelAsset* TryGetCurrentLevel() = 0;  // null after the last one
  virtual bool TryGetLevelNumber(std::int32_t& number) = 0;   // from 1; 0 after the last one
  virtual void IncrementToNextLevel() = 0;
};

class IMainLevelStarter {
 public:
  virtual ~IMainLevelStarter() = default;
  virtual bool TryStartLevel() = 0;
};

namespace MainLevelContextProvider {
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
  virtual const std::string& SessionId() const = 0;
  virtual const std::shared_ptr<BoardEngine::LevelData>& LevelData() const = 0;
  virtual play::ILevelAttempt* LevelAttempt() const = 0;  // none before the level is entered
  virtual std::int32_t ContinuesUsed() const = 0;
  virtual const QuellarModules::LevelSessionRunner::ILevelSessionResultData* Result() const = 0;
  virtual std::int32_t LevelNumber() const = 0;
  virtual const std::string& LevelFilename() const = 0;
};

// --- rewards ----------------------------------------------------------------------------------------------

// The coins for the level that was won last, as they grow while its power pieces go off.
class IMainLevelRewardModel {
 public:
  virtual ~IMainLevelRewardModel() = default;
  virtual void Reset(const BoardEngine::LevelData& levelData) = 0;
  virtual std::int32_t Amount() const = 0;
  virtual void SetAmount(std::int32_t amount) = 0;
  virtual void AddPowerPiece(const BoardEngine::Piece& powerPiece) = 0;
  engine::Event<> AmountChanged;
  virtual std::shared_ptr<RewardPackage> GetReward() const = 0;
};

class IMainLevelRewardView : public virtual IView {
 public:
  virtual engine::RectPlace* RewardAnchor() const = 0;
  virtual bool WasContinueClicked() const = 0;

 protected:
  ~IMainLevelRewardView() = default;
};
class IMainLevelRewardFlow : public IFlow {
 public:
  // Counters show what there was before the reward, until it flies to them.
  virtual void HoldBack() = 0;
};
class IMainLevelRewardFlowFactory {
 public:
  virtual ~IMainLevelRewardFlowFactory() = default;
  // Shows the reward; it gives nothing. Without a view of its own, that of the main levels.
  virtual std::shared_ptr<IMainLevelRewardFlow> Create(std::shared_ptr<RewardPackage> reward,
                                                       IMainLevelRewardView* customView) = 0;
};

// --- the screens around an attempt ------------------------------------------------------------------------

class IAttemptEndedView : public virtual IView {
 public:
  virtual ViewButton& SkipButton() = 0;

 protected:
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

class LevelCompleteView;
class MainLevelRewardView;
class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual IAttemptEndedView* CreateOutOfMovesView() = 0;
  virtual LevelCompleteView* CreateLevelCompleteView() = 0;
  virtual play::IAftermathFlyingAnimation* CreateFlyingMainLevelReward() = 0;
  virtual engine::RectPlace* CreateMainLevelReward() = 0;
  virtual MainLevelRewardView* CreateMainLevelRewardView() = 0;
  virtual IMainLevelAftermathView* CreateMainLevelAftermathView() = 0;
  virtual ILevelCompleteTextDatabase* GetLevelCompleteTextDatabase() = 0;
};

}  // namespace Dunmere::MainLevels

using Dunmere::MainLevels::IMainLevelProvider;
using Dunmere::MainLevels::IMainLevelRewardFlowFactory;
using Dunmere::MainLevels::IMainLevelRewardModel;
using Dunmere::MainLevels::IMainLevelStarter;
