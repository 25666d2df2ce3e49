#pragma once

#include "board/rules/Formations.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

class IGoalsTracker;

// --- what pieces are busy with while they match; the presentation draws their progress -------------------
class MergeBusyState final : public IBusyState {
 public:
  MergeBusyState(Coord from, Coord to) : from(from), to(to) {}
  Coord from, to;
  float progress = 0;
};
class MergeSpawnBusyState final : public IBusyState {};
// Of a piece that takes another one's place without a fall or a merge.
class SpawnDropAnimationBusyState final : public IBusyState {
 public:
  static constexpr float LogicSpeed = 4;  // progress a second
  float Progress = 0;
};
class SimpleMatchBusyState final : public IBusyState {
 public:
  float progress = 0;
};

// The number of the clear to which a piece belonged.
class ClusterInfoState final : public State<ClusterInfoState> {
 public:
  ClusterInfoState() = default;
  explicit ClusterInfoState(std::int32_t id) : clearedClusterId(id) {}
  bool SameValues(const ClusterInfoState& o) const { return clearedClusterId == o.clearedClusterId; }
  std::int32_t clearedClusterId = 0;
};

// Where a merge that no swap decides makes its power piece: near the pieces that landed last.
class MatchDestinationFinder {
 public:
  explicit MatchDestinationFinder(const Cells& cells) : cells_(cells) {}
  Coord FindBasedOnLastFallFrame(const std::vector<Coord>& cluster) const;

 private:
  const Cells& cells_;
};

// Turns groups of pieces of one colour into clears and power pieces.
class MatchingSystem final : public ISystem, public ITickableSystem {
 public:
  MatchingSystem(GameBoard& gameBoard, const MatchDestinationFinder& destinationFinder);
  void Start() override;
  void Tick() override;

  void AddIgnoreClusterCondition(const IgnoreClusterPieceCondition* condition) {
    ignore_.push_back(condition);
    isDirty_ |= waiting_;
  }
  void RemoveIgnoreClusterCondition(const IgnoreClusterPieceCondition* condition);
  // For whoever lets pieces into matches that neither move nor change their colour.
  void LookAgain() { isDirty_ = true; }

  engine::Event<std::vector<Coord>&> WillClearCluster;  // handlers may take cells out
  engine::Event<const std::vector<Coord>&> MergingIntoPowerPiece;
  engine::Event<const std::string&> MergingIntoPowerPieceOfType;

 private:
  bool IsClusterBusy(const std::vector<Coord>& coords) const;
  void AddClusterIdToClearedPieces(const std::vector<Coord>& coords);
  Coord FindMergeDestination(const std::vector<Coord>& cluster) const;

  Step MergeToPowerPiece(std::vector<Coord> cluster, Coord destination, std::string rewardedPieceId);
  Step ClearPlainly(std::vector<Coord> cluster, bool shrink);

  GameBoard& gameBoard_;
  const MatchDestinationFinder& destinationFinder_;
  const FormationSettings& settings_;
  IGoalsTracker* goals_ = nullptr;
  AttackSystem* attack_ = nullptr;
  IGravitySystem* gravity_ = nullptr;
  NeighborCache* neighbours_ = nullptr;
  ClusterUtility clusters_;
  std::vector<const IgnoreClusterPieceCondition*> ignore_;
  std::int32_t clearedClusterId_ = 0;
  bool isDirty_ = true;
  bool anySwapped_ = false;  // may a piece have a SwappedState?
  bool waiting_ = false;     // a cluster has a busy piece
  std::uint64_t waitingSince_ = 0;
};

}  // namespace DunmereGameBoard
