/*
 * Creates an attempt at a level and the stages played in it, and decides when a collect-goals
 * stage is won or lost. The attempt owns the moves and the metrics; each stage owns a board that
 * is created with those same moves. LevelStageFactory prepares board, recorder and runner, and the
 * stage's constructor then loads and starts the board. From there the runner watches goals, board
 * and moves until it has a result, while the stage blocks input until StartAttempt, except during
 * its lesson.
 */
#include "play/stages/LevelStage.h"

#include <fmt/format.h>

#include "board/areas/ScrollingBoard.h"
#include "board/battles/BattleTargets.h"
#include "board/levels/LevelMending.h"
#include "board/levels/LevelRecording.h"
#include "board/powers/PowerPieces.h"
#include "board/rules/Goals.h"
#include "board/rules/HintSystem.h"
#include "board/rules/StabilityMonitoringSystem.h"
#include "boardview/goals/GameboardGoals.h"
#include "engine/core/Environment.h"
#include "play/stages/AttemptMetrics.h"
#include "play/tutorials/DynamicTutorials.h"

namespace play {

TYPE(LevelStageInfo)
TYPE(LevelStagesData, JsonId{"LevelStages"})

// --- the rules of winning -------------------------------------------------------------------------------

CollectGoalLevelStageAttemptRunner::CollectGoalLevelStageAttemptRunner(GameBoard& gameBoard)
    : goals_(*gameBoard.GetSystem<IGoalsTracker>()),
      moves_(gameBoard.MovesTracker),
      stability_(*gameBoard.Stability()),
      hints_(gameBoard.GetSystem<IHintSystem>()),
      battle_(gameBoard.GetSystem<BattleTargetSystem>()),
      scrolling_(gameBoard.GetSystem<ScrollingBoardSystem>()) {}

// What can still reach a goal after the last move: a board that hasn't settled or, where there is
// a battle system, a fight that goes on.
bool CollectGoalLevelStageAttemptRunner::IsAnythingUnderWay() const {
  return !stability_.IsBoardStable() || (battle_ && battle_->IsFighting());
}

Step CollectGoalLevelStageAttemptRunner::RunAttempt(EnumeratorResult<LevelAttemptState> result) {
  State = LevelAttemptState::Running;
  // An earlier run that ended out of moves has stopped the scrolling, so a run that continues the
  // attempt must switch it on again.
  if (scrolling_) scrolling_->ScrollingEnabled = true;
  while (State == LevelAttemptState::Running) {
    // Goals are looked at before moves: if the last move reaches the last goal, 0 moves are left
    // and it is still a win. IsDecided() sees this flag through IsBlockingInput().
    isBlockingInput_ = goals_.CompletedAllGoals();
    if (isBlockingInput_) {
      State = LevelAttemptState::CompletedGoals;
      if (hints_) hints_->Enabled = false;
    } else if (IsAnythingUnderWay() || moves_.CurrentMoves() > 0) {
      // With 0 moves and pieces still falling it keeps waiting here; with 0 moves and a settled
      // board the next pass ends in OutOfMoves. State may also be set from outside during the
      // wait, and the loop then stops with that value.
      co_yield nullptr;
    } else {
      State = LevelAttemptState::OutOfMoves;
    }
  }
  // Nobody shall pay for more moves while the tide brings the last pieces by itself.
  if (scrolling_ && State == LevelAttemptState::OutOfMoves) scrolling_->ScrollingEnabled = false;
  // After a win the result is told half a second later than IsDecided() turns true.
  if (State == LevelAttemptState::CompletedGoals) co_yield Fiber::Wait(0.5f);
  result.set(State);
}

// --- attempt and stage ------------------------------------------------------------------------------------

namespace {

class LevelAttempt final : public ILevelAttempt {
 public:
  LevelAttempt(std::shared_ptr<LevelData> data, const PlayFlow::IBoosterModel& boosters,
               ICustomLevelMetricsFactory& customMetrics)
      : data_(std::move(data)),
        basic_(*data_->GetData<LevelBasicData>()),
        moves_(basic_.Moves),
        metrics_(*this, boosters, customMetrics) {}
  const std::shared_ptr<LevelData>& Data() const override { return data_; }
  const LevelBasicData& BasicData() const override { return basic_; }
  IMovesTracker& Moves() override { return moves_; }
  std::int32_t Seed() const override { return data_->Seed; }
  void SetCurrentStage(ILevelStage* newStage) override {
    // Set before the event, so that a listener asking CurrentStage() gets the new stage. The
    // attempt doesn't own it.
    currentStage_ = newStage;
    CurrentStageChanged();
  }
  ILevelStage* CurrentStage() const override { return currentStage_; }
  const ILevelAttemptMetrics& AttemptMetrics() const override { return metrics_; }

 private:
  // The order of these members counts: basic_ refers into data_, moves_ starts from basic_, and
  // metrics_ receives the attempt itself and so comes last. The data must hold a LevelBasicData,
  // which CreateAttempt checks beforehand.
  std::shared_ptr<LevelData> data_;
  const LevelBasicData& basic_;
  MovesTracker moves_;
  ILevelStage* currentStage_ = nullptr;
  LevelAttemptMetrics metrics_;
};

class LevelStage final : public ILevelStage, public IInputBlockingSystem {
 public:
  LevelStage(std::unique_ptr<DunmereGameBoard::GameBoard> board, std::shared_ptr<const LevelData> data,
             LevelStageInformation information, std::unique_ptr<ILevelStageAttemptRunner> runner,
             std::shared_ptr<LevelRecorder> recorder)
      : board_(std::move(board)),
        data_(std::move(data)),
        information_(information),
        runner_(std::move(runner)),
        recorder_(std::move(recorder)),
        powers_(*board_) {
    // Two blockers with different times: the runner's holds once all goals are reached, the
    // stage's own until the attempt starts.
    board_->Input.RegisterInputBlockingSystem(runner_.get());
    board_->Input.RegisterInputBlockingSystem(this);
    // The goals tracker has subscribed before: goals are counted when this tells of a piece.
    board_->Pieces.PieceCollectedForGoal.add([this](Piece* piece) {
      // Without listeners the record, with its copied id, isn't built at all. A piece that has no
      // cell is reported at Coord::Zero.
      if (PieceCollected.empty()) return;
      PieceCollected({piece->Definition().id, ColorableState::TryGetColour(piece),
                      piece->GetCell() ? piece->GetCell()->coord : Coord::Zero});
    });
    // Loading and starting come after the subscriptions above, so that they miss nothing. Start
    // also sets off the recording that LevelStageFactory::Create has hooked to OnStart.
    board_->LoadBoard(data_);
    board_->Start();
    engine::logInfo(fmt::format("Level stage constructed. Seed: {}", board_->Seed()));
  }
  ~LevelStage() override {
    // The lessons work on the board, so they go first, and recording ends before the board is told
    // of its own end. The board's memory is freed only after this body, with the members.
    dynamicTutorials_.reset();
    recorder_->StopRecording();
    board_->OnDestroy();
  }

  bool IsBoardStable() const override { return board_->Stability()->IsBoardStable(); }
  bool IsBoardUnboxed() const override {
    return board_->GetSystem<LevelUnboxingSystem>()->IsUnboxingComplete();
  }
  QuellarModules::Random::IRandom& Random() override {
    // Made at the first request and kept, so later callers draw on from the same sequence instead
    // of beginning a new one.
    if (!random_) random_ = board_->CreateRandom();
    return *random_;
  }
  DunmereGameBoard::GameBoard& GameBoard() const override { return *board_; }
  DunmereGameBoard::PowerPieceUtility& PowerPieceUtility() const override {
    return const_cast<DunmereGameBoard::PowerPieceUtility&>(powers_);
  }
  ILevelStageAttemptRunner& AttemptRunner() const override { return *runner_; }
  IGameboardGoals& GameboardGoals() override { return goals_; }
  const std::shared_ptr<const LevelData>& Data() const override { return data_; }
  const LevelStageInformation& StageInformation() const override { return information_; }
  bool AttemptStarted() const override { return attemptStarted_; }
  // A quick finger must not spoil the lesson that is about to begin.
  bool IsBlockingInput() const override { return !attemptStarted_ && !isPlayingTutorial_; }
  void StartAttempt() override { attemptStarted_ = true; }
  bool IsPlayingTutorial() const override { return isPlayingTutorial_; }
  // Waits until the board allows tutorials, then hands over the lesson and stays until none is
  // active. While the flag is set, the player can touch the board although the attempt hasn't
  // started.
  Step PlayTutorial(ITutorialVisuals& tutorialVisuals) override {
    while (!board_->TutorialEnabled) co_yield nullptr;
    auto& lessons = *board_->GetSystem<SwapTutorialSystem>();
    lessons.SetTutorial(data_->GetData<TutorialDefinition>(), tutorialVisuals);
    // Also when the game is closed meanwhile: the lesson looks at visuals that don't outlive this.
    struct Playing {
      ~Playing() {
        lessons.End();
        flag = false;
      }
      SwapTutorialSystem& lessons;
      bool& flag;
    } playing{lessons, isPlayingTutorial_};
    isPlayingTutorial_ = true;
    while (lessons.HasActiveTutorial()) co_yield nullptr;
  }
  void StartDynamicTutorialsSystem(Tutorials::ITutorialVisualsFactory& tutorialVisualsFactory,
                                   IVisualLevelAttempt& visualLevelAttempt, std::int32_t progress) override {
    // The old system is gone before the progress is checked and before a new one is built, so two
    // never run side by side.
    dynamicTutorials_.reset();
    if (!DynamicTutorialSystem::ShouldBeEnabledForLevelNumber(progress)) return;
    dynamicTutorials_ =
        std::make_unique<DynamicTutorialSystem>(*board_, tutorialVisualsFactory, visualLevelAttempt);
    dynamicTutorials_->Start();
  }
  void EndDynamicTutorials() override { dynamicTutorials_.reset(); }

 private:
  // Members are destroyed from the last to the first. The board stands at the top because the
  // runner, the powers and the goals below refer to it or its systems.
  std::unique_ptr<DunmereGameBoard::GameBoard> board_;
  std::shared_ptr<const LevelData> data_;
  LevelStageInformation information_;
  std::unique_ptr<ILevelStageAttemptRunner> runner_;
  std::shared_ptr<LevelRecorder> recorder_;
  DunmereGameBoard::PowerPieceUtility powers_;
  DunmereGameBoard::GameboardGoals goals_{*board_->GetSystem<IGoalsTracker>()};
  QuellarModules::Random::IRandom* random_ = nullptr;
  std::unique_ptr<DynamicTutorialSystem> dynamicTutorials_;
  bool attemptStarted_ = false, isPlayingTutorial_ = false;
};

}  // namespace

std::unique_ptr<ILevelAttempt> LevelAttemptFactory::CreateAttempt(
    std::shared_ptr<LevelData> levelData) const {
  // LevelAttempt dereferences the basic record without asking, so a document lacking it must be
  // stopped here.
  if (!levelData || !levelData->GetData<LevelBasicData>())
    throw engine::Error("The level document has no basic record 'b'");
  // The document itself is changed: stages without data are taken out, so that later code finds
  // data in each one left.
  if (auto* stages = const_cast<LevelStagesData*>(levelData->GetData<LevelStagesData>()))
    for (std::size_t i = 0; i < stages->Stages.size();) {
      const std::shared_ptr<LevelData>& stage = stages->Stages[i].Data;
      const std::string source = fmt::format("{}: sd.LevelStages.Stages[{}]", SourceOf(*levelData), i);
      if (stage) {
        SetSource(stage, source);
        ++i;
        continue;
      }
      engine::logError(source + ": the stage has no \"data\"");
      // The index stays as it is, since the next stage moves into the gap: after entry 1 of 3 is
      // erased, the former entry 2 is looked at as entry 1.
      stages->Stages.erase(stages->Stages.begin() + static_cast<std::ptrdiff_t>(i));
    }
  return std::make_unique<LevelAttempt>(std::move(levelData), boosters_, customMetrics_);
}

std::unique_ptr<ILevelStage> LevelStageFactory::Create(ILevelAttempt& attempt,
                                                       std::shared_ptr<LevelData> stageLevelData,
                                                       LevelStageInformation information) const {
  auto board = boards_.CreateGameBoard(attempt.Seed(), *stageLevelData, attempt.Moves());
  // Needs the piece definitions of the board, so the board is created first; it must be done
  // before the stage's constructor loads the document.
  MendLevel(*stageLevelData, board->PieceDefinitionDatabase);
  auto recorder = LevelRecorder::Create(stageLevelData, "", std::make_unique<RecordingStopProvider>(*board));
  // Hooked up before the stage is made, because its constructor starts the board. The weak pointer
  // keeps the board's event from prolonging the life of the recorder, which the stage owns.
  board->OnStart.add([recorder = std::weak_ptr(recorder)](BoardEngine::GameBoardBase& started) {
    if (auto r = recorder.lock()) r->StartRecording(static_cast<DunmereGameBoard::GameBoard&>(started));
  });
  // The document decides the kind of runner. A kind that nobody registered ends here, before any
  // stage exists.
  ILevelStageAttemptRunnerFactory* runners = runners_.TryGetObject(*stageLevelData);
  if (!runners) throw engine::Error("No level stage attempt runner found");
  auto runner = runners->Create(*board, *stageLevelData);
  return std::make_unique<LevelStage>(std::move(board), stageLevelData, information, std::move(runner),
                                      std::move(recorder));
}

}  // namespace play
