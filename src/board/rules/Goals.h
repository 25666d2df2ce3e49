#pragma once

#include <memory>
#include <string>
#include <vector>

#include "board/kernel/Colors.h"
#include "board/kernel/GameBoardBase.h"
#include "board/kernel/LevelData.h"

namespace DunmereGameBoard {

class GameBoard;

// One thing a stage asks for: how much is left of it and which pieces count.
class IGoalData {
 public:
  virtual ~IGoalData() = default;
  virtual const std::string& PieceId() const = 0;
  virtual MatchColors Colors() const = 0;
  virtual std::int32_t GoalAmountLeft() const = 0;
  virtual std::int32_t VisibleGoalAmountLeft() const { return GoalAmountLeft(); }
  virtual bool IsCollectItemGoal() const { return false; }
  virtual bool IsGoalComplete() const = 0;
  virtual bool IsMatch(std::string_view pieceId, MatchColors colors) const = 0;
  virtual bool CellContributesTowardsActiveGoal(const Cell* cell) const = 0;
  virtual bool ShouldShowCollectionAnimation(const Piece*) const { return true; }

  engine::Event<Piece*> PieceCollected, PieceAdded;
  engine::Event<> GoalStateChanged;
};

// Is offered each collected piece; gives true when it took it, and no one else sees the piece then.
class IGoalConsumer {
 public:
  virtual bool PieceHitForGoal(Piece* piece) = 0;

 protected:
  ~IGoalConsumer() = default;
};
// A further condition for the goals to be complete.
class IExternalGoalTracker {
 public:
  virtual bool IsGoalComplete() const = 0;

 protected:
  ~IExternalGoalTracker() = default;
};
// Pieces with such a state come and go without counting.
class IGoalTrackingIgnoreState {
 public:
  virtual ~IGoalTrackingIgnoreState() = default;
};

struct LevelGoal {
  std::string PieceId;
  std::int32_t PieceGoal = 0;
  bool IsClearAllGoal = false, IsCollectItemGoal = false;
  MatchColors Colors = MatchColors::None;
  void fields(engine::Fields& f);
};
struct LevelGoals final : LevelFeatureData {
  std::vector<LevelGoal> Goals;
  std::int32_t FormerMaxMoves = 100, FormerUnboxingMoves = 0;  // kept in the record, used by nothing
  void fields(engine::Fields& f) override;
};

class IGoalsTracker {
 public:
  virtual const std::vector<IGoalData*>& CollectGoals() const = 0;
  virtual bool CompletedAllGoals() const = 0;
  virtual void SetupGoals(const LevelGoals& assetGoals) = 0;
  virtual bool IsGoalReached(std::string_view pieceId, MatchColors colors) const = 0;
  virtual bool HasActiveGoal(const Piece* piece) const = 0;
  virtual IGoalData* FindGoalData(const Piece* piece) const = 0;
  virtual IGoalData* FindGoalData(std::string_view pieceId, MatchColors colors) const = 0;
  virtual bool CellContributesTowardsActiveGoal(const Cell* cell) const = 0;
  virtual void RegisterExternalGoalConsumer(IGoalConsumer* consumer) = 0;
  virtual IGoalData* CreateGoalDataFromDefinition(
      const LevelGoal& assetGoal) = 0;  // not added to the tracker
  virtual void RegisterExternalGoalTracker(IExternalGoalTracker* tracker) = 0;
  virtual void ForceGoalsComplete() = 0;

  engine::Event<IGoalData*, Piece*> PieceCollected, PieceAdded;

 protected:
  ~IGoalsTracker() = default;
};

class VisualGoalPiece;
// What a stage tells the interface of its goals.
class IGameboardGoals {
 public:
  virtual ~IGameboardGoals() = default;
  virtual VisualGoalPiece* CreateVisualGoalPiece(const IGoalData& goalData) = 0;
  virtual std::vector<IGoalData*> GetRemainingGoals() const = 0;  // those reached included
  virtual std::int32_t GoalPiecesCollected() const = 0;
};

// Makes the logic of goals whose piece names it.
class IGoalLogicFactory {
 public:
  virtual ~IGoalLogicFactory() = default;
  virtual std::string_view ID() const = 0;
  virtual IGoalData* CreateGoalDataFromDefinition(const LevelGoal& assetGoal, GameBoard& gameBoard) const = 0;
};
// Piece components that bring their own logic, for every goal or for clear-all goals.
class IPieceComponentWithCustomGoalLogic {
 public:
  virtual IGoalData* CreateLogic(GameBoard& gameBoard, const LevelGoal& assetGoal) const = 0;

 protected:
  ~IPieceComponentWithCustomGoalLogic() = default;
};
class IPieceComponentWithClearAllLogic {
 public:
  virtual IGoalData* CreateLogic(GameBoard& gameBoard, const LevelGoal& assetGoal) const = 0;

 protected:
  ~IPieceComponentWithClearAllLogic() = default;
};

// A piece that makes more of a goal's piece as long as it stands.
class ISpawnsGoalPieces {
 public:
  virtual const std::string& GoalPieceId() const = 0;

 protected:
  ~ISpawnsGoalPieces() = default;
};
// A piece that is collected where it can fall no further.
class IDropCollectible {
 protected:
  ~IDropCollectible() = default;
  virtual void DropCollectibleMarker() const {}
};

// A piece that is collected at the bottom can't be while the cell below it is closed.
bool WaitsForRegion(const Piece* piece, const Cell* cell);

class PieceSpecificGoalLogic final : public PieceComponent {
 public:
  void fields(engine::Fields& f) override;
  std::string goalLogicType;
};
class CollectItem final : public PieceComponent {
 public:
  void fields(engine::Fields& f) override;
  std::int32_t collectAmount = 1;
};
class PieceCollectedForGoalState final : public State<PieceCollectedForGoalState> {};

// The pieces of a board that pass a test, followed as they come and go.
class PieceTrackingList {
 public:
  PieceTrackingList(Pieces& pieces, std::function<bool(const Piece*)> predicate);
  std::int32_t Count() const { return static_cast<std::int32_t>(list_.size()); }
  auto begin() const { return list_.begin(); }
  auto end() const { return list_.end(); }
  engine::Event<Piece*> Added, Removed;

 private:
  std::vector<Piece*> list_;
};

// Reads a stage's goals, counts pieces as the rules collect them, and tells when all is reached.
class GoalsTracker final : public ISystem, public ILevelDataLoadingSystem, public IGoalsTracker {
 public:
  explicit GoalsTracker(GameBoard& gameBoard);
  void LoadLevelData(const LevelData& levelData) override;

  const std::vector<IGoalData*>& CollectGoals() const override { return goalData_; }
  bool CompletedAllGoals() const override;
  void SetupGoals(const LevelGoals& assetGoals) override;
  bool IsGoalReached(std::string_view pieceId, MatchColors colors) const override;
  bool HasActiveGoal(const Piece* piece) const override;
  IGoalData* FindGoalData(const Piece* piece) const override;
  IGoalData* FindGoalData(std::string_view pieceId, MatchColors colors) const override;
  bool CellContributesTowardsActiveGoal(const Cell* cell) const override;
  void RegisterExternalGoalConsumer(IGoalConsumer* consumer) override { consumers_.push_back(consumer); }
  IGoalData* CreateGoalDataFromDefinition(const LevelGoal& assetGoal) override;
  void RegisterExternalGoalTracker(IExternalGoalTracker* tracker) override { trackers_.push_back(tracker); }
  void ForceGoalsComplete() override { forced_ = true; }
  bool IsGoalPiece(const Piece* piece) const { return FindGoalData(piece) != nullptr; }

 private:
  void OnPieceCollectedForGoal(Piece* piece);

  GameBoard& gameBoard_;
  std::vector<IGoalData*> goalData_;
  std::vector<IGoalConsumer*> consumers_;
  std::vector<IExternalGoalTracker*> trackers_;
  bool forced_ = false;
};

}  // namespace DunmereGameBoard
