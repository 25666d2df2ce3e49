/*
 * Turns the last hit points of a mega blocker into goal items and counts those still held.
 * MegaBlockerSystem listens to each blocker's hit points, works out how many items a change
 * releases and collects the piece that many times. The clear-all goal keeps no counter of its own:
 * it adds up what the states of the matching pieces report, so its amount follows the hit points.
 */
#include "board/blockers/MegaBlocker.h"

#include <algorithm>

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

TYPE(MegaBlockerState, JsonId{"MegaBlockerState"})
TYPE(MegaBlocker)

// A strong last hit leaves fewer than no hit points; what other blockers hold still counts in full.
std::int32_t MegaBlockerState::CollectablesAmount() const {
  // With a maximum of 5, 8 hit points give 5, 3 give 3 and -2 give 0. The inner max keeps the
  // upper bound from falling below the lower one, which std::clamp does not allow.
  return std::clamp(piece->States.GetState<HealthState>()->hitPoints, 0,
                    std::max(0, piece->GetComponent<MegaBlocker>()->maxItemAmount));
}

void MegaBlockerSystem::Start() {
  pieces_.PieceAdded.add([this](Piece* piece) { HandlePiece(piece); });
  for (Piece* piece : pieces_.IteratePieces(OnlyEnabledCells)) HandlePiece(piece);
}

void MegaBlockerSystem::HandlePiece(Piece* piece) {
  const auto* component = piece->GetComponent<MegaBlocker>();
  if (!component) return;
  piece->States.GetState<HealthState>()->HitPointsChanged.add(
      [this, piece, component](std::int32_t previous, std::int32_t current) {
        const std::int32_t items = GetTimesToCollectPiece(*component, previous, current);
        CollectPiece(piece, items);
        ItemsCollectedOnPiece(piece, previous, current, items);
      });
}

// The last item leaves with the blocker itself.
std::int32_t MegaBlockerSystem::GetTimesToCollectPiece(const MegaBlocker& component,
                                                       std::int32_t previousHitPoints,
                                                       std::int32_t currentHitPoints) {
  // Hit points above the maximum hold no items of their own, so losing them releases nothing.
  if (currentHitPoints >= component.maxItemAmount) return 0;
  // With a maximum of 5, going from 7 to 3 releases 5 - 3 = 2. Going from 3 to 0 releases 3 - 1 =
  // 2, because the lower end stops at 1. From 1 to 0 it is 0.
  return std::min(previousHitPoints, component.maxItemAmount) - std::max(currentHitPoints, 1);
}

void MegaBlockerSystem::CollectPiece(Piece* piece, std::int32_t timesToCollectPiece) {
  // A count of zero or less collects nothing.
  for (std::int32_t i = 0; i < timesToCollectPiece; ++i) pieces_.CollectForGoal(piece);
}

namespace {

// Counts the items that all of them still hold.
class MegaBlockerClearAllGoalLogic final : public DefaultGoalLogicBase, public IGoalConsumer {
 public:
  MegaBlockerClearAllGoalLogic(Pieces& pieces, const LevelGoal& goal) : DefaultGoalLogicBase(pieces, goal) {
    pieces.PieceAdded.add([this](Piece* piece) { OnPieceAdded(piece); });
    pieces.PieceRemoved.add([this](Piece* piece) {
      if (!IsMatch(piece)) return;
      // Erased before listeners are told, so that they read the lower amount.
      std::erase(goalItemsContainerStates_, StateOf(piece));
      InvokeChanged();
    });
    // Pieces placed before the goal was made take the same path as later ones, and those in
    // disabled cells count too.
    for (Piece* piece : pieces.IteratePieces(AllCells)) OnPieceAdded(piece);
  }
  std::int32_t GoalAmountLeft() const override {
    std::int32_t left = 0;
    for (const auto* state : goalItemsContainerStates_) left += state->CollectablesAmount();
    return left;
  }
  bool PieceHitForGoal(Piece* piece) override {
    if (!IsMatch(piece)) return false;
    // Nothing is subtracted here, because the amount left is read from the hit points.
    PieceCollected(piece);
    InvokeChanged();
    return true;
  }

 private:
  using DefaultGoalLogicBase::IsMatch;
  static IPieceComponentWithClearAllLogicState* StateOf(const Piece* piece) {
    return piece->States.GetStateImplementing<IPieceComponentWithClearAllLogicState>();
  }
  void OnPieceAdded(Piece* piece) {
    if (!IsMatch(piece)) return;
    // GoalAmountLeft reads through each entry, so a piece that matches this goal must have a state
    // with the clear-all interface.
    goalItemsContainerStates_.push_back(StateOf(piece));
    PieceAdded(piece);
    InvokeChanged();
  }
  std::vector<IPieceComponentWithClearAllLogicState*> goalItemsContainerStates_;
};

}  // namespace

IGoalData* MegaBlocker::CreateLogic(GameBoard& gameBoard, const LevelGoal& assetGoal) const {
  return gameBoard.Make<MegaBlockerClearAllGoalLogic>(gameBoard.Pieces, assetGoal);
}

}  // namespace DunmereGameBoard
