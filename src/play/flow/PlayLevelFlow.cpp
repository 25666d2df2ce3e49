/*
 * Plays a level from its first stage to its aftermath. Setup enters the first stage, shows the
 * view and loads the assets; Run calls it if need be, then loops over the stages, each with its
 * reveal, lessons and attempt. The result shared with the caller works both ways: a Run that finds
 * OutOfMoves or Failed in it continues the same stage. The attempt sits in a fiber of its own that
 * Run steps once a frame, so a pause can hold it. CleanUp comes after Run, and the destructor
 * takes down a view that is still there.
 */
#include "play/flow/PlayLevelFlow.h"

#include <fmt/format.h>

#include "board/battles/Padlocks.h"
#include "boardview/stage/VisualBoardAnimator.h"
#include "boardview/stage/VisualBoardRevealSystem.h"
#include "engine/resources/Resources.h"
#include "foundation/fibers/FiberHelper.h"
#include "play/boosters/BoosterPanel.h"

namespace DunmereGameBoard::PlayLevel {

TYPE(PlayLevelView)
BUILDER(PlayLevelSystem)

void PlayLevelView::HideInterface() {
  for (const auto& pivot : pivotsToHide)
    if (pivot) pivot->setActive(false);
}

namespace {

class AssetModel final : public IAssetModel {
 public:
  PlayLevelView* CreatePlayLevelView() override {
    auto* view = engine::resources::load<PlayLevelView>("PlayLevel/PlayLevelView");
    if (!view) throw engine::Error("Unable to load the template 'PlayLevel/PlayLevelView'");
    return engine::instantiate(view);
  }
};

// The chosen boosters fall onto the board before the first move.
class BoostersComeFirst final : public IInputBlockingSystem {
 public:
  // True while the boosters are being placed, not afterwards: Run sets arePlaced before the
  // applier starts and clears it when it is done.
  bool IsBlockingInput() const override { return arePlaced; }
  bool arePlaced = false;
};

struct PlayLevelServices : PlayLevelNeeds {
  IAssetModel* assetModel;
};

class PlayLevelFlow final : public IPlayLevelFlow {
 public:
  PlayLevelFlow(const PlayLevelServices& services, PlayLevelFlowContext context,
                EnumeratorResult<LevelAttemptState> result)
      : services_(services),
        context_(std::move(context)),
        result_(std::move(result)),
        stagesData_(context_.Level->GetData<LevelStagesData>()) {}
  ~PlayLevelFlow() override;

  ILevelAttempt* Attempt() const override { return attempt_.get(); }
  Step Setup() override;
  Step Run() override;
  Step CleanUp() override;

 private:
  Step RunAttempt();
  Step Pause(EnumeratorResult<bool> exits, std::unique_ptr<IPauseFlow> pauseFlow);
  void TellIfWon();
  void ForgetPause();
  bool TryMoveToNextStage();
  bool TryEnter(std::shared_ptr<LevelData> data, LevelStageInformation information);
  template <class T>
  T* OnBoard() const {
    return visualAttempt_->VisualBoard().object()->get<T>();
  }
  // Counts as ended when there is no controller, as for a view without a booster panel.
  bool TryEndBoosters() { return !boosterController_ || boosterController_->TryEnd(); }
  IVisualBoardAnimator* BoardAnimator() const { return view_->object()->getBelow<IVisualBoardAnimator>(); }

  PlayLevelServices services_;
  PlayLevelFlowContext context_;
  EnumeratorResult<LevelAttemptState> result_;
  // Null for a level without further stages. Read from context_ in the constructor, so it has to
  // be declared below it.
  const LevelStagesData* stagesData_;
  std::unique_ptr<ILevelAttempt> attempt_;
  BoostersComeFirst boostersFirst_;
  // Visuals of earlier ones may still look at their boards.
  std::vector<std::unique_ptr<ILevelStage>> stages_;
  // How many entries of Stages have been used: 0 stands for the level's own board, 1 for
  // Stages[0].
  std::int32_t currentStageIndex_ = 0;
  Ref<PlayLevelView> view_;
  // Declared after stages_ and so destroyed before the stages it looks at.
  std::unique_ptr<IVisualLevelAttempt> visualAttempt_;
  std::shared_ptr<PlayFlow::IIngameBoosterController> boosterController_;
  std::shared_ptr<Fiber> attemptFiber_;
  bool boostersApplied_ = false, isWon_ = false;
};

bool PlayLevelFlow::TryEnter(std::shared_ptr<LevelData> data, LevelStageInformation information) {
  // Taken before data is moved away, for the message in the catch.
  const std::string source = SourceOf(*data);
  try {
    if (!attempt_) attempt_ = services_.levelAttemptFactory->CreateAttempt(context_.Level);
    // The first stage counts itself and those that follow: with 2 entries in Stages the total is
    // 3. Later stages come with their total set.
    if (information.CurrentStageIndex == 0 && stagesData_)
      information.TotalStageCountInLevel = static_cast<std::int32_t>(stagesData_->Stages.size()) + 1;
    stages_.push_back(services_.levelStageFactory->Create(*attempt_, std::move(data), information));
  } catch (const engine::Error& fault) {
    engine::logError(fmt::format("{}: can't be played: {}", source, fault.what()));
    return false;
  }
  // The pointer holds when stages_ grows, since the vector moves the owners and not the stages.
  attempt_->SetCurrentStage(stages_.back().get());
  return true;
}

Step PlayLevelFlow::Setup() {
  // Leaves visualAttempt_ null, by which Run knows that the level can't be played.
  if (!TryEnter(context_.Level, {})) co_return;
  view_ = services_.assetModel->CreatePlayLevelView();
  if (context_.HideInterface) view_->HideInterface();
  co_yield services_.viewStack->PushView(view_.get(), true);
  auto* layer = services_.viewStack->TryGetLayerFromView(view_.get());
  visualAttempt_ = services_.visualLevelAttemptFactory->Create(
      view_->object()->rect(), view_->boardLocation.get(), layer->Camera()->Camera(), context_.Level);
  co_yield visualAttempt_->LoadAssets();
  // Players who are new see none of it: the panel may never have been active.
  if (auto* panel = view_->object()->getBelow<PlayFlow::InGameBoosterPanel>(true)) {
    panel->Initialize(*visualAttempt_);
    boosterController_ = services_.ingameBoosterControllerFactory->Create(visualAttempt_.get(), panel);
    boosterController_->Initialize();
  }
  visualAttempt_->SetStage(*stages_.back());
  OnBoard<VisualBoardRevealSystem>()->HidePieces();
}

Step PlayLevelFlow::Run() {
  if (!visualAttempt_) co_yield Setup();
  if (!visualAttempt_) {
    result_.set(LevelAttemptState::Quitted);
    co_return;
  }
  do {
    ILevelStage& stage = *stages_.back();
    // Looks at what the last attempt ended with. After a won stage it is CompletedGoals, so a new
    // stage gets its pre-attempt and lesson while a continue skips both.
    const bool continues =
        result_.value() == LevelAttemptState::OutOfMoves || result_.value() == LevelAttemptState::Failed;
    if (continues) {
      ForgetPause();
      visualAttempt_->InvokeContinueUsed();
    } else {
      co_yield stage.AttemptRunner().RunPreAttempt();
    }
    // Setup has already set the first stage, so this swaps and animates in the later ones.
    if (visualAttempt_->LevelStage() != &stage) {
      visualAttempt_->SetStage(stage);
      if (auto* animator = BoardAnimator()) co_yield animator->AnimateBoardIn();
    }
    // Has to replace the old outcome before the loop below, which takes up a pause just while the
    // result is Running.
    result_.set(LevelAttemptState::Running);
    co_yield OnBoard<VisualBoardRevealSystem>()->RevelPieces(1, continues);

    if (!continues) {
      auto lesson = services_.tutorialVisualsFactory->Create(*visualAttempt_);
      co_yield stage.PlayTutorial(*lesson);
      lesson->Clear();
    }
    stage.StartDynamicTutorialsSystem(*services_.tutorialVisualsFactory, *visualAttempt_,
                                      services_.mainProgression->Progress());

    // The choice is for the attempt, not for each of its stages and continues.
    if (!std::exchange(boostersApplied_, true)) {
      stage.GameBoard().Input.RegisterInputBlockingSystem(&boostersFirst_);
      boostersFirst_.arePlaced = true;
      co_yield services_.preGameBoostersApplier->Run(&visualAttempt_->BoosterUtility());
      boostersFirst_.arePlaced = false;
    }

    // Advanced just by the Step call below, so the attempt stands still while Pause is awaited.
    attemptFiber_ = Fiber::Create(RunAttempt(), FiberBucket::Manual);
    stage.StartAttempt();
    EnumeratorResult<bool> exits;
    while (!exits.value() && attemptFiber_->Step()) {
      // Asked on each pass, because the fiber goes on after the win until the goal pieces have
      // landed.
      TellIfWon();
      std::unique_ptr<IPauseFlow> pauseFlow;
      // What is won or lost stays so, whatever the player presses meanwhile.
      if (stage.AttemptRunner().IsDecided())
        TryEndBoosters();
      else if (result_.value() == LevelAttemptState::Running &&
               services_.pauseFlowRetriever->TryGetAndConsumeFlow(pauseFlow))
        co_yield Pause(exits, std::move(pauseFlow));
      if (!exits.value()) co_yield nullptr;
    }
    while (!TryEndBoosters()) co_yield nullptr;
    // Also ends the loop for an attempt that was lost or left, as just a won stage moves on.
    if (!TryMoveToNextStage()) break;
    if (auto* animator = BoardAnimator()) co_yield animator->AnimateBoardOut();
  } while (true);

  // A lost attempt stops here and can be taken up by another Run.
  if (result_.value() != LevelAttemptState::CompletedGoals) co_return;
  TellIfWon();  // with a last stage that can't be played
  ILevelStageAttemptRunner& runner = stages_.back()->AttemptRunner();
  if (runner.ShouldRunAftermath())
    co_yield visualAttempt_->RunAftermath(context_.AftermathResponder, context_.AftermathVisualResponder);
  co_yield runner.RunPostAftermath();
  if (context_.CompletedFlow) co_yield context_.CompletedFlow();
}

// The last stage's runner knows it first. Of a duel only the result tells.
void PlayLevelFlow::TellIfWon() {
  // With 2 entries in Stages there is a next one at index 0 and 1, and none at 2.
  const bool hasNext = stagesData_ && currentStageIndex_ < std::ssize(stagesData_->Stages);
  const bool isReached = stages_.back()->AttemptRunner().State == LevelAttemptState::CompletedGoals ||
                         result_.value() == LevelAttemptState::CompletedGoals;
  // The order matters: isWon_ is set by the last operand, which is reached when the final stage is
  // won, so LevelWon goes out once.
  if (hasNext || !isReached || std::exchange(isWon_, true)) return;
  if (context_.AftermathResponder) context_.AftermathResponder->LevelWon(*stages_.back());
}

// The attempt is over only when every goal piece has landed in the panel, and the last one's tick was seen.
Step PlayLevelFlow::RunAttempt() {
  constexpr float tick = 0.45f;  // seconds
  co_yield stages_.back()->AttemptRunner().RunAttempt(result_);
  while (visualAttempt_->AreGoalsAnimating()) co_yield nullptr;
  if (result_.value() == LevelAttemptState::CompletedGoals) co_yield FiberHelper::Wait(tick);
}

Step PlayLevelFlow::Pause(EnumeratorResult<bool> exits, std::unique_ptr<IPauseFlow> pauseFlow) {
  GameBoardPausing& pausing = stages_.back()->GameBoard().GameboardPausing;
  pausing.Pause();
  // Set up before the menu runs, so the unpausing doesn't depend on how this step ends.
  co_yield Fiber::OnExit{[&pausing] { pausing.Unpause(); }};
  EnumeratorResult<PauseFlowResult> choice;
  co_yield pauseFlow->Run(choice);
  // A flow that ended without a choice counts as Resume.
  if (choice.value() != PauseFlowResult::ExitLevel) co_return;
  result_.set(LevelAttemptState::Quitted);
  exits.set(true);
}

bool PlayLevelFlow::TryMoveToNextStage() {
  if (result_.value() != LevelAttemptState::CompletedGoals || !stagesData_) return false;
  const auto count = static_cast<std::int32_t>(stagesData_->Stages.size());
  // Adds this stage's reward to what earlier ones brought: 10 carried and 5 earned hand 15 to the
  // next stage.
  std::int32_t bonus = stages_.back()->StageInformation().EarlierBonusReward;
  if (auto* rewards = stages_.back()->GameBoard().GetSystem<DunmereGameBoard::BonusRewardProviderSystem>())
    bonus += rewards->RewardAmount;
  while (currentStageIndex_ < count) {
    const auto& next = stagesData_->Stages[static_cast<std::size_t>(currentStageIndex_++)];
    // currentStageIndex_ has been raised already, so Stages[0] is entered as stage 1. One that
    // can't be played is skipped: if Stages[0] fails, Stages[1] is tried as stage 2.
    if (TryEnter(next.Data, {currentStageIndex_, count + 1, bonus})) return true;
  }
  return false;
}

// Whoever drops the flow without its clean-up gets rid of the view all the same: it looks at these boards.
PlayLevelFlow::~PlayLevelFlow() {
  Fiber::TerminateIfAble(attemptFiber_);
  if (boosterController_) boosterController_->CleanUp();
  if (!view_) return;
  // A destructor can't suspend, so the pop runs to its end right here.
  Fiber popping;
  if (services_.viewStack->TryGetLayerFromView(view_.get()))
    popping.Start(services_.viewStack->PopView(view_.get(), false));
  popping.StepUntilTerminated();
  engine::destroyNow(view_->object());
}

Step PlayLevelFlow::CleanUp() {
  // Run starts these for each stage it plays, so all stages are gone through and not just the
  // last.
  for (const auto& stage : stages_) stage->EndDynamicTutorials();
  if (boosterController_) boosterController_->CleanUp();
  if (!view_) co_return;
  if (visualAttempt_) co_yield visualAttempt_->UnloadAssets();
  co_yield services_.viewStack->PopView(view_.get(), true);
  engine::destroyNow(view_->object());
  ForgetPause();
}

// It was asked for too late: nobody wants it in the next attempt.
void PlayLevelFlow::ForgetPause() {
  // The flow that was asked for is dropped unrun at the end of this scope.
  std::unique_ptr<IPauseFlow> asked;
  services_.pauseFlowRetriever->TryGetAndConsumeFlow(asked);
}

class PlayLevelFlowFactory final : public IPlayLevelFlowFactory {
 public:
  explicit PlayLevelFlowFactory(PlayLevelServices services) : services_(services) {}
  std::unique_ptr<IPlayLevelFlow> Create(PlayLevelFlowContext context,
                                         EnumeratorResult<LevelAttemptState> result) override {
    return std::make_unique<PlayLevelFlow>(services_, std::move(context), std::move(result));
  }

 private:
  PlayLevelServices services_;
};

}  // namespace

PlayLevelSystem PlayLevelSystem::Build(PlayLevelNeeds needs) {
  PlayLevelSystem system;
  // Made before the factory, which keeps a plain pointer to it. The system owns both, so it has to
  // outlive the flows.
  system.assetModel = std::make_unique<AssetModel>();
  system.playLevelFlowFactory =
      std::make_unique<PlayLevelFlowFactory>(PlayLevelServices{needs, system.assetModel.get()});
  return system;
}

}  // namespace DunmereGameBoard::PlayLevel
