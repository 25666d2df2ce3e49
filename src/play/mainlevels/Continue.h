#pragma once

#include "foundation/fibers/Step.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewStack.h"

namespace BoardEngine {
class LevelData;
}
namespace play {
class ILevelAttempt;
class ILevelStage;
}  // namespace play

// More moves, for coins, when an attempt has run out of them.
namespace Dunmere::Continue {

enum class ContinueFlowResult : std::int32_t { Cancelled = 0, Continued = 1 };

class IContinueFlowFactory {
 public:
  virtual ~IContinueFlowFactory() = default;
  virtual std::shared_ptr<IFiberRunnable> Create(std::shared_ptr<BoardEngine::LevelData> levelData,
                                                 play::ILevelAttempt* levelAttempt,
                                                 EnumeratorResult<ContinueFlowResult> result) = 0;
};

class IContinueView : public virtual QuellarModules::ViewFramework::IView {
 public:
  virtual ViewButton& CloseButton() = 0;
  virtual ViewButton& ContinueButton() = 0;
  virtual void UpdateUI(play::ILevelStage& levelStage) = 0;
  virtual void ShowCost(std::int32_t cost) {}  // the configuration may change it

 protected:
  ~IContinueView() = default;
};
// One for each kind of stage.
class IContinueViewFactory {
 public:
  virtual ~IContinueViewFactory() = default;
  virtual IContinueView* Create(const BoardEngine::LevelData& levelData) = 0;
};

}  // namespace Dunmere::Continue
