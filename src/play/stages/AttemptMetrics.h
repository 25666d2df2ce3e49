/*
 * Defines the read side of an attempt's statistics and the classes that gather them.
 * LevelAttemptMetrics brings them together: it owns the power piece, input and custom metrics, and
 * keeps goal and booster counts itself. Custom metrics are open to extension: a factory registered
 * for a stage type creates an object per matching stage, whose data is later encoded as JSON. Some
 * results are stored counts, while others are worked out from the live stage at the moment of the
 * call.
 */
#pragma once

#include <map>
#include <optional>

#include "board/powers/PowerComboSystem.h"
#include "board/powers/PowerPieces.h"
#include "play/stages/LevelStage.h"

namespace PlayFlow {
class IBoosterModel;
}

// What is counted while an attempt is played. It listens to the attempt and its boards and changes neither.
namespace play {

// A goal as it was when its stage began.
class MetricsGoalData final : public IGoalData {
 public:
  // Copies the values out, so the snapshot keeps its amount while the goal's own goes down during
  // play.
  explicit MetricsGoalData(const IGoalData& goal)
      : pieceId_(goal.PieceId()),
        colors_(goal.Colors()),
        amountLeft_(goal.GoalAmountLeft()),
        isCollectItemGoal_(goal.IsCollectItemGoal()) {}
  const std::string& PieceId() const override { return pieceId_; }
  MatchColors Colors() const override { return colors_; }
  std::int32_t GoalAmountLeft() const override { return amountLeft_; }
  std::int32_t GoalHealthLeft() const { return amountLeft_; }
  bool IsCollectItemGoal() const override { return isCollectItemGoal_; }
  // A snapshot takes no part in play, so this and the two matching queries below answer false
  // whatever the arguments, even if the amount left is 0.
  bool IsGoalComplete() const override { return false; }
  bool IsMatch(std::string_view, MatchColors) const override { return false; }
  bool CellContributesTowardsActiveGoal(const BoardEngine::Cell*) const override { return false; }

 private:
  std::string pieceId_;
  MatchColors colors_;
  std::int32_t amountLeft_;
  bool isCollectItemGoal_;
};

class IPowerPieceMetrics {
 public:
  virtual ~IPowerPieceMetrics() = default;
  virtual std::int32_t GetPowerPiecesFromNormalMerge(PowerPieceType type) const = 0;
  virtual std::int32_t GetPowerPieceCombos(PowerPieceComboType type) const = 0;
  virtual std::int32_t GetTotalCountOfPiecesMergedAndCombos() const = 0;
  virtual std::int32_t GetTotalCountOfCombos() const = 0;
  // Number of different combo types, not of combos: two of one type and one of another give 2 here
  // and 3 in GetTotalCountOfCombos.
  virtual std::int32_t GetUniqueCombos() const = 0;
};
class PowerPieceMetrics final : public IPowerPieceMetrics {
 public:
  explicit PowerPieceMetrics(ILevelAttempt& attempt);
  std::int32_t GetPowerPiecesFromNormalMerge(PowerPieceType type) const override;
  std::int32_t GetPowerPieceCombos(PowerPieceComboType type) const override;
  std::int32_t GetTotalCountOfPiecesMergedAndCombos() const override;
  std::int32_t GetTotalCountOfCombos() const override;
  std::int32_t GetUniqueCombos() const override { return static_cast<std::int32_t>(combos_.size()); }

 private:
  std::map<PowerPieceType, std::int32_t> mergedFromNormal_;
  std::map<PowerPieceComboType, std::int32_t> combos_;
};

// Taps and swaps that the board refused.
class IUserInputMetrics {
 public:
  virtual ~IUserInputMetrics() = default;
  virtual std::int32_t InvalidTapsNormalPieces() const = 0;
  virtual std::int32_t InvalidTapsOtherPieces() const = 0;
  virtual std::int32_t InvalidSwapsNormalSameColor() const = 0;
  virtual std::int32_t InvalidSwapsNormalDifferentColor() const = 0;
  virtual std::int32_t InvalidSwapsIncludingOtherPieces() const = 0;
};
class UserInputMetrics final : public IUserInputMetrics {
 public:
  // Registers callbacks that hold this, so a copied or moved object wouldn't receive the counts:
  // they keep going to the original.
  explicit UserInputMetrics(ILevelAttempt& attempt);
  std::int32_t InvalidTapsNormalPieces() const override { return tapsNormal_; }
  std::int32_t InvalidTapsOtherPieces() const override { return tapsOther_; }
  std::int32_t InvalidSwapsNormalSameColor() const override { return swapsSameColor_; }
  std::int32_t InvalidSwapsNormalDifferentColor() const override { return swapsDifferentColor_; }
  std::int32_t InvalidSwapsIncludingOtherPieces() const override { return swapsOther_; }

 private:
  void CountTap(const Piece* piece);
  // Raises at most one of the three swap counters; if either piece is null it raises none.
  void CountSwap(const Piece* from, const Piece* to);
  std::int32_t tapsNormal_ = 0, tapsOther_ = 0, swapsSameColor_ = 0, swapsDifferentColor_ = 0,
               swapsOther_ = 0;
};

// --- kinds of stages that keep metrics of their own -------------------------------------------------------

// One stage's record; its class has a JsonId.
class CustomStageMetricsData {
 public:
  virtual ~CustomStageMetricsData() = default;
  virtual void fields(engine::Fields&) = 0;
};
class ICustomStageMetrics {
 public:
  virtual ~ICustomStageMetrics() = default;
  virtual std::shared_ptr<CustomStageMetricsData> CreateData() = 0;  // as things stand
};
class ICustomStageMetricsFactory {
 public:
  virtual ~ICustomStageMetricsFactory() = default;
  // Called when a stage of the matching type becomes the present one, which is the time to
  // subscribe to its events.
  virtual std::unique_ptr<ICustomStageMetrics> CreateMetrics(ILevelAttempt& levelAttempt,
                                                             ILevelStage& levelStage) = 0;
};

class ICustomLevelMetrics {
 public:
  virtual ~ICustomLevelMetrics() = default;
  virtual const std::vector<std::unique_ptr<ICustomStageMetrics>>& StageMetrics() const = 0;
  virtual std::optional<std::string> GetMetricsAsString() const = 0;  // none without such stages
};
class CustomLevelMetrics final : public ICustomLevelMetrics {
 public:
  // The root of the JSON document, with one entry in Data per stage that has custom metrics, in
  // the order the stages came.
  struct MetricsData {
    std::vector<std::shared_ptr<CustomStageMetricsData>> Data;
    void fields(engine::Fields& f) { f("Data", Data); }
  };
  CustomLevelMetrics(ILevelAttempt& attempt, const StageTypeRegistry<ICustomStageMetricsFactory>& factories);
  const std::vector<std::unique_ptr<ICustomStageMetrics>>& StageMetrics() const override { return stages_; }
  std::optional<std::string> GetMetricsAsString() const override;

 private:
  // Grows by one on each change to a stage with a factory and isn't cleared, so it covers the
  // attempt so far.
  std::vector<std::unique_ptr<ICustomStageMetrics>> stages_;
};

class ICustomLevelMetricsFactory {
 public:
  virtual ~ICustomLevelMetricsFactory() = default;
  virtual std::unique_ptr<ICustomLevelMetrics> CreateCustomMetrics(ILevelAttempt& levelAttempt) = 0;
};
class CustomLevelMetricsFactory final : public ICustomLevelMetricsFactory {
 public:
  explicit CustomLevelMetricsFactory(const StageTypeRegistry<ICustomStageMetricsFactory>& factories)
      : factories_(factories) {}
  std::unique_ptr<ICustomLevelMetrics> CreateCustomMetrics(ILevelAttempt& levelAttempt) override {
    return std::make_unique<CustomLevelMetrics>(levelAttempt, factories_);
  }

 private:
  // Not owned. The metrics created here keep using it on later stage changes, so it must outlive
  // them too.
  const StageTypeRegistry<ICustomStageMetricsFactory>& factories_;
};

// --- all of an attempt ------------------------------------------------------------------------------------

class ILevelAttemptMetrics {
 public:
  virtual ~ILevelAttemptMetrics() = default;
  // Of the present stage.
  virtual std::int32_t TotalGoalPiecesLeft() const = 0;
  virtual std::int32_t TotalGoalPieces() const = 0;
  // Derived, not counted: the total at the stage's start less what is left now.
  virtual std::int32_t GoalPiecesCollected() const = 0;
  // Of the whole attempt.
  virtual std::int32_t PreGameBoostersUsed() const = 0;
  virtual std::int32_t IngameBoostersUsed() const = 0;
  virtual std::int32_t Seed() const = 0;
  virtual const std::vector<MetricsGoalData>& InitialGoals() const = 0;  // of the present stage
  // The live goals of the present stage, unlike the copies in InitialGoals, so their amounts go on
  // changing.
  virtual std::vector<IGoalData*> GetGoalsLeft() const = 0;
  virtual const IPowerPieceMetrics& PowerPieces() const = 0;
  virtual const IUserInputMetrics& UserInput() const = 0;
  // Inside this interface and its implementation the name means the method, which hides the class
  // of the same name.
  virtual const ICustomLevelMetrics& CustomLevelMetrics() const = 0;
};
class LevelAttemptMetrics final : public ILevelAttemptMetrics {
 public:
  // Stores attempt and boosters by reference, so both must outlive this object; customMetrics is
  // used just during construction.
  LevelAttemptMetrics(ILevelAttempt& attempt, const PlayFlow::IBoosterModel& boosters,
                      ICustomLevelMetricsFactory& customMetrics);
  std::int32_t TotalGoalPiecesLeft() const override;
  std::int32_t TotalGoalPieces() const override { return totalGoalPieces_; }
  std::int32_t GoalPiecesCollected() const override { return totalGoalPieces_ - TotalGoalPiecesLeft(); }
  std::int32_t PreGameBoostersUsed() const override { return preGameBoostersUsed_; }
  std::int32_t IngameBoostersUsed() const override { return ingameBoostersUsed_; }
  std::int32_t Seed() const override { return attempt_.Seed(); }
  const std::vector<MetricsGoalData>& InitialGoals() const override { return initialGoals_; }
  std::vector<IGoalData*> GetGoalsLeft() const override;
  const IPowerPieceMetrics& PowerPieces() const override { return powerPieces_; }
  const IUserInputMetrics& UserInput() const override { return userInput_; }
  // custom_ must not be null, so the factory passed to the constructor has to return an object.
  const ICustomLevelMetrics& CustomLevelMetrics() const override { return *custom_; }

 private:
  void StageChanged(ILevelStage& stage);
  void CountBooster(std::string_view boosterId);

  ILevelAttempt& attempt_;
  const PlayFlow::IBoosterModel& boosters_;
  PowerPieceMetrics powerPieces_;
  UserInputMetrics userInput_;
  std::unique_ptr<ICustomLevelMetrics> custom_;
  std::vector<MetricsGoalData> initialGoals_;
  // totalGoalPieces_ belongs to the present stage, while the two booster counters run through the
  // attempt.
  std::int32_t totalGoalPieces_ = 0, preGameBoostersUsed_ = 0, ingameBoostersUsed_ = 0;
};

}  // namespace play
