#pragma once

#include "foundation/fibers/Step.h"
#include "ui/screens/ViewButton.h"
#include "ui/views/ViewStack.h"

namespace BoardEngine {
class LevelData;
}

// What comes before an attempt: a look at the player's lives, then the level's pop-up.
namespace Dunmere::PreAttempts {

class IPreAttemptFlowFactory {
 public:
  virtual ~IPreAttemptFlowFactory() = default;
  // `hasLostLife`: by the attempt just before, which the pop-up then shows.
  virtual std::shared_ptr<IFiberRunnable> CreatePreAttemptFlow(
      std::shared_ptr<BoardEngine::LevelData> currentLevelData, EnumeratorResult<bool> wasAbandonedResult,
      bool hasLostLife) = 0;
  virtual std::shared_ptr<IFiberRunnable> CreatePreAttemptLivesFlow(
      EnumeratorResult<bool> hasLivesResult) = 0;
};

class IPreAttemptView : public virtual QuellarModules::ViewFramework::IView {
 public:
  virtual ViewButton& ClosedButton() = 0;
  virtual ViewButton& PlayButton() = 0;

 protected:
  ~IPreAttemptView() = default;
};
// One for each kind of stage.
class IPreAttemptViewFactory {
 public:
  virtual ~IPreAttemptViewFactory() = default;
  virtual IPreAttemptView* Create(const BoardEngine::LevelData& levelData) = 0;
};

}  // namespace Dunmere::PreAttempts

using Dunmere::PreAttempts::IPreAttemptFlowFactory;
