#pragma once

#include "foundation/composition/Producer.h"
#include "play/boosters/Boosters.h"
#include "play/flow/PauseLevel.h"
#include "play/stages/VisualLevelAttempt.h"
#include "play/tutorials/TutorialVisuals.h"
#include "player/progress/MainProgression.h"
#include "ui/views/ViewStack.h"

// One attempt at a level on screen, from the view that comes in to the result.
namespace DunmereGameBoard::PlayLevel {

using namespace play;
using QuellarModules::ViewFramework::IViewStack;

// The screen on which a level is played.
class PlayLevelView final : public Component, public QuellarModules::ViewFramework::IView {
 public:
  void fields(engine::Fields& f) override {
    f("boardLocation", boardLocation), f("pivotsToHide", pivotsToHide);
  }
  Object* gameObject() const override { return object(); }
  void HideInterface();
  Ref<RectPlace> boardLocation;
  std::vector<Ref<Object>> pivotsToHide;
};

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual PlayLevelView* CreatePlayLevelView() = 0;
};

struct PlayLevelFlowContext {
  std::shared_ptr<LevelData> Level;
  IAftermathResponder* AftermathResponder = nullptr;
  IAftermathVisualResponder* AftermathVisualResponder = nullptr;
  std::function<Step()> CompletedFlow;  // after a won level's aftermath; may be none
  bool HideInterface = false;           // for those who play for the first time
};

// A level that can't be played is told, and ends at once as if the player had left it.
class IPlayLevelFlow : public IFiberRunnable {
 public:
  virtual Step Setup() = 0;
  virtual Step CleanUp() = 0;
  virtual ILevelAttempt* Attempt() const = 0;  // none before the set-up
};
class IPlayLevelFlowFactory {
 public:
  virtual ~IPlayLevelFlowFactory() = default;
  virtual std::unique_ptr<IPlayLevelFlow> Create(PlayLevelFlowContext context,
                                                 EnumeratorResult<LevelAttemptState> result) = 0;
};

struct PlayLevelNeeds {
  LevelAttemptFactory* levelAttemptFactory;
  LevelStageFactory* levelStageFactory;
  IVisualLevelAttemptFactory* visualLevelAttemptFactory;
  IViewStack* viewStack;
  IPauseFlowRetriever* pauseFlowRetriever;
  PlayFlow::IIngameBoosterControllerFactory* ingameBoosterControllerFactory;
  PlayFlow::IPreGameBoostersApplier* preGameBoostersApplier;
  Tutorials::ITutorialVisualsFactory* tutorialVisualsFactory;
  const IMainProgressionModel* mainProgression;
};
struct PlayLevelSystem {
  std::unique_ptr<IAssetModel> assetModel;
  std::unique_ptr<IPlayLevelFlowFactory> playLevelFlowFactory;
  static PlayLevelSystem Build(PlayLevelNeeds needs);
};

}  // namespace DunmereGameBoard::PlayLevel
