#include "play/mainlevels/PreAttempt.h"

#include "board/factory/StageTypes.h"
#include "foundation/boot/GameStart.h"
#include "foundation/composition/Producer.h"
#include "meta/economy/lives/Lives.h"
#include "play/boosters/Boosters.h"
#include "play/stages/LevelStage.h"
#include "ui/views/ViewPresentation.h"

namespace Dunmere::PreAttempts {

using BoardEngine::LevelData;
using DunmereGameBoard::StageTypeRegistry;
using PlayFlow::IPreGameBoostersViewControllerFactory;
using QuellarModules::ViewFramework::IViewPresentation;
using QuellarModules::ViewFramework::IViewStack;

SERVICE(StageTypeRegistry<IPreAttemptViewFactory>)

class PreAttemptView final : public engine::Component, public IPreAttemptView {
 public:
  void fields(engine::Fields& f) override { f("closedButton", closedButton), f("playButton", playButton); }
  engine::Object* gameObject() const override { return object(); }
  ViewButton& ClosedButton() override { return closedButton; }
  ViewButton& PlayButton() override { return playButton; }

  ViewButton closedButton, playButton;
};
TYPE(PreAttemptView)

// Without a life there is no attempt. Lives may come while the player is asked.
class PreAttemptLivesFlow final : public IFiberRunnable {
 public:
  PreAttemptLivesFlow(const ILives& lives, ILivesViewControllerFactory& views,
                      EnumeratorResult<bool> hasLives)
      : lives_(lives), views_(views), hasLives_(std::move(hasLives)) {}
  Step Run() override {
    hasLives_.set(!lives_.IsOutOfLives());
    if (hasLives_) co_return;
    auto view = views_.CreateLivesViewController();
    co_yield view->ShowView();
    hasLives_.set(!lives_.IsOutOfLives());
  }

 private:
  const ILives& lives_;
  ILivesViewControllerFactory& views_;
  EnumeratorResult<bool> hasLives_;
};

struct PreAttemptServices {
  IViewStack& viewStack;
  IViewPresentation& presentation;
  const StageTypeRegistry<IPreAttemptViewFactory>& views;
  IPreGameBoostersViewControllerFactory& boosters;
  const IFirstTimePlayingProvider& firstTimePlaying;
};

// The level's pop-up. Somebody new goes on without it.
class PreAttemptFlow final : public IFiberRunnable {
 public:
  PreAttemptFlow(const PreAttemptServices& services, std::shared_ptr<LevelData> level,
                 EnumeratorResult<bool> wasAbandoned)
      : services_(services), level_(std::move(level)), wasAbandoned_(std::move(wasAbandoned)) {}
  Step Run() override;

 private:
  // Of the stage that is played first.
  const LevelData& DecidingStage() const {
    auto* stages = level_->GetData<play::LevelStagesData>();
    return stages && !stages->Stages.empty() && stages->Stages[0].Data ? *stages->Stages[0].Data : *level_;
  }
  const PreAttemptServices& services_;
  std::shared_ptr<LevelData> level_;
  EnumeratorResult<bool> wasAbandoned_;
};

Step PreAttemptFlow::Run() {
  wasAbandoned_.set(false);
  if (services_.firstTimePlaying.IsFirstTimePlaying()) co_return;
  IPreAttemptViewFactory* views = services_.views.TryGetObject(DecidingStage());
  if (!views) throw engine::Error("No pre-attempt view factory found for level");
  IPreAttemptView* view = views->Create(*level_);
  engine::Ref<engine::Object> object(view->gameObject());
  std::shared_ptr<PlayFlow::IPreGameBoostersViewController> boosters;
  if (auto* boostersView = object->get<PlayFlow::IPreGameBoostersView>()) {
    boosters = services_.boosters.Create(boostersView);
    boosters->Initialize();
  }
  EnumeratorResult<bool> closed, play;
  view->ClosedButton().Clicked().add([closed] { closed.set(true); });
  view->PlayButton().Clicked().add([play] { play.set(true); });
  co_yield services_.viewStack.PushView(view, true);
  while (!closed && !play) co_yield nullptr;
  wasAbandoned_.set(closed);
  boosters.reset();  // a purchase that begins now would be cut off
  // The screen may fall dark while the pop-up goes: what lies behind does not flash up between them.
  if (object) services_.presentation.CloseAndDestroyView(view, true);
}

class PreAttemptFlowFactory final : public IPreAttemptFlowFactory {
 public:
  PreAttemptFlowFactory(const PreAttemptServices& services, const ILives& lives,
                        ILivesViewControllerFactory& livesViews)
      : services_(services), lives_(lives), livesViews_(livesViews) {}
  std::shared_ptr<IFiberRunnable> CreatePreAttemptFlow(std::shared_ptr<LevelData> currentLevelData,
                                                       EnumeratorResult<bool> wasAbandonedResult) override {
    return std::make_shared<PreAttemptFlow>(services_, std::move(currentLevelData),
                                            std::move(wasAbandonedResult));
  }
  std::shared_ptr<IFiberRunnable> CreatePreAttemptLivesFlow(EnumeratorResult<bool> hasLivesResult) override {
    return std::make_shared<PreAttemptLivesFlow>(lives_, livesViews_, std::move(hasLivesResult));
  }

 private:
  PreAttemptServices services_;
  const ILives& lives_;
  ILivesViewControllerFactory& livesViews_;
};

struct PreAttemptsSystem {
  std::unique_ptr<IPreAttemptFlowFactory> preAttemptFlowFactory;

  static PreAttemptsSystem Build(IViewStack* viewStack, IViewPresentation* presentation, ILives* lives,
                                 ILivesViewControllerFactory* livesViews,
                                 IPreGameBoostersViewControllerFactory* boosters,
                                 IFirstTimePlayingProvider* firstTimePlaying,
                                 StageTypeRegistry<IPreAttemptViewFactory>* views) {
    return {std::make_unique<PreAttemptFlowFactory>(
        PreAttemptServices{*viewStack, *presentation, *views, *boosters, *firstTimePlaying}, *lives,
        *livesViews)};
  }
};
BUILDER(PreAttemptsSystem)

}  // namespace Dunmere::PreAttempts
