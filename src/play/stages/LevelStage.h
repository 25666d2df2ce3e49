#pragma once

#include "board/factory/GameBoardFactory.h"
#include "board/rules/Goals.h"
#include "foundation/fibers/Fiber.h"

namespace DunmereGameBoard {
class BattleTargetSystem;
class IHintSystem;
class ITutorialVisuals;
class IVisualLevelAttempt;
class PowerPieceUtility;
class ScrollingBoardSystem;
namespace Tutorials {
class ITutorialVisualsFactory;
}
}  // namespace DunmereGameBoard
namespace PlayFlow {
class IBoosterModel;
}

// One attempt at a level, and the stages it passes through.
namespace play {

using namespace DunmereGameBoard;

struct LevelStageInfo {
  std::shared_ptr<BoardEngine::LevelData> Data;
  void fields(engine::Fields& f) { f("data", Data); }
};
// The stages after the first, in playing order.
struct LevelStagesData final : LevelFeatureData {
  std::vector<LevelStageInfo> Stages;
  void fields(engine::Fields& f) override { f("Stages", Stages); }
};

struct LevelStageInformation {
  std::int32_t CurrentStageIndex = 0, TotalStageCountInLevel = 0;
  std::int32_t EarlierBonusReward = 0;  // coins that the targets of the stages before have left
  bool IsLastStage() const { return TotalStageCountInLevel == CurrentStageIndex + 1; }
};

enum class LevelAttemptState : std::int32_t {
  Running = 0,
  CompletedGoals = 1,
  OutOfMoves = 2,
  Failed = 3,
  Quitted = 4
};
ENUM(LevelAttemptState, Running, CompletedGoals, OutOfMoves, Failed, Quitted)

// Decides when an attempt at a stage is over, and how. Once it is, no move counts any more.
class ILevelStageAttemptRunner : public IInputBlockingSystem {
 public:
  virtual ~ILevelStageAttemptRunner() = default;
  virtual bool SupportsContinue() const { return false; }
  virtual bool RequiresPreGameSpawnMask() const { return false; }
  virtual Step RunPreAttempt() { co_return; }
  virtual Step RunAttempt(EnumeratorResult<LevelAttemptState> result) = 0;
  virtual Step RunPostAftermath() { co_return; }
  virtual Step RunFailedAttempt() { co_return; }
  virtual void CheatComplete() = 0;
  virtual void CheatFail() = 0;
  virtual bool ShouldRunAftermath() const { return true; }
  bool IsBlockingInput() const override { return false; }
  // The result can't change any more, though it may not be told yet.
  bool IsDecided() const { return State != LevelAttemptState::Running || IsBlockingInput(); }
  LevelAttemptState State = LevelAttemptState::Running;  // set from outside it ends the attempt with that
};
class ILevelStageAttemptRunnerFactory {
 public:
  virtual ~ILevelStageAttemptRunnerFactory() = default;
  virtual std::unique_ptr<ILevelStageAttemptRunner> Create(GameBoard& gameBoard,
                                                           const LevelData& levelData) = 0;
};

// Won when all goals are reached, lost when the moves are spent and the board has settled. In a battle the
// last move counts to its last bullet.
class CollectGoalLevelStageAttemptRunner final : public ILevelStageAttemptRunner {
 public:
  explicit CollectGoalLevelStageAttemptRunner(GameBoard& gameBoard);
  bool SupportsContinue() const override { return true; }
  bool IsBlockingInput() const override { return isBlockingInput_; }
  Step RunAttempt(EnumeratorResult<LevelAttemptState> result) override;
  void CheatComplete() override { goals_.ForceGoalsComplete(); }
  void CheatFail() override { moves_.AddMoves(-moves_.CurrentMoves()); }

 private:
  bool IsAnythingUnderWay() const;

  IGoalsTracker& goals_;
  IMovesTracker& moves_;
  IBoardStability& stability_;
  IHintSystem* hints_;
  const BattleTargetSystem* battle_;
  ScrollingBoardSystem* scrolling_;
  bool isBlockingInput_ = false;
};
class CollectGoalLevelStageAttemptRunnerFactory final : public ILevelStageAttemptRunnerFactory {
 public:
  std::unique_ptr<ILevelStageAttemptRunner> Create(GameBoard& gameBoard, const LevelData&) override {
    return std::make_unique<CollectGoalLevelStageAttemptRunner>(gameBoard);
  }
};

struct CollectedPieceInfo {
  std::string Id;
  MatchColors Colors = MatchColors::None;
  Coord CollectCoord;
};

// One stage being played, with its board.
class ILevelStage {
 public:
  virtual ~ILevelStage() = default;
  virtual bool IsBoardStable() const = 0;
  virtual bool IsBoardUnboxed() const = 0;
  virtual bool IsPlayingTutorial() const = 0;
  virtual QuellarModules::Random::IRandom& Random() = 0;
  virtual DunmereGameBoard::GameBoard& GameBoard() const = 0;
  virtual DunmereGameBoard::PowerPieceUtility& PowerPieceUtility() const = 0;
  virtual ILevelStageAttemptRunner& AttemptRunner() const = 0;
  virtual IGameboardGoals& GameboardGoals() = 0;
  virtual const std::shared_ptr<const BoardEngine::LevelData>& Data() const = 0;
  virtual const LevelStageInformation& StageInformation() const = 0;
  virtual bool AttemptStarted() const = 0;
  virtual void StartAttempt() = 0;
  // The lesson of the stage's document, to its end.
  virtual Step PlayTutorial(ITutorialVisuals& tutorialVisuals) = 0;
  // Lessons about what the board offers, where they are wanted; in place of those that run.
  virtual void StartDynamicTutorialsSystem(Tutorials::ITutorialVisualsFactory& tutorialVisualsFactory,
                                           IVisualLevelAttempt& visualLevelAttempt,
                                           std::int32_t progress) = 0;
  virtual void EndDynamicTutorials() = 0;  // before the view that they look at goes
  engine::Event<const CollectedPieceInfo&> PieceCollected;
};

class ILevelAttemptMetrics;
class ICustomLevelMetricsFactory;

class ILevelAttempt {
 public:
  virtual ~ILevelAttempt() = default;
  virtual const std::shared_ptr<BoardEngine::LevelData>& Data() const = 0;
  virtual const LevelBasicData& BasicData() const = 0;
  virtual IMovesTracker& Moves() = 0;
  virtual std::int32_t Seed() const = 0;
  virtual void SetCurrentStage(ILevelStage* newStage) = 0;
  virtual ILevelStage* CurrentStage() const = 0;
  virtual const ILevelAttemptMetrics& AttemptMetrics() const = 0;
  engine::Event<> CurrentStageChanged;
};

class LevelAttemptFactory {
 public:
  LevelAttemptFactory(const PlayFlow::IBoosterModel& boosters, ICustomLevelMetricsFactory& customMetrics)
      : boosters_(boosters), customMetrics_(customMetrics) {}
  std::unique_ptr<ILevelAttempt> CreateAttempt(std::shared_ptr<BoardEngine::LevelData> levelData) const;

 private:
  const PlayFlow::IBoosterModel& boosters_;
  ICustomLevelMetricsFactory& customMetrics_;
};

class LevelStageFactory {
 public:
  LevelStageFactory(IGameBoardFactory& boards,
                    const StageTypeRegistry<ILevelStageAttemptRunnerFactory>& runners)
      : boards_(boards), runners_(runners) {}
  // Its board is loaded and started when this returns.
  std::unique_ptr<ILevelStage> Create(ILevelAttempt& attempt,
                                      std::shared_ptr<BoardEngine::LevelData> stageLevelData,
                                      LevelStageInformation information) const;

 private:
  IGameBoardFactory& boards_;
  const StageTypeRegistry<ILevelStageAttemptRunnerFactory>& runners_;
};

}  // namespace play
