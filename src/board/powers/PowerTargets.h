#pragma once

#include "board/powers/TargetEvaluation.h"
#include "board/rules/Goals.h"

namespace DunmereGameBoard {

// Where a homing attack goes: a piece, wherever it stands now, or a place.
struct PowerTarget {
  Piece* target = nullptr;
  Coord targetCoord;
  const ITargetEvaluation* evaluation = nullptr;  // which found the piece, and finds it again
  Coord At() const;
  bool WaitForTargetToIdle() const;  // it still falls, and would feel nothing
  friend bool operator==(const PowerTarget& a, const PowerTarget& b) {
    return a.target && b.target ? a.target == b.target : a.targetCoord == b.targetCoord;
  }
};

// Goal pieces, less those that attackers in flight have claimed already.
class PowerTargettedGoalTracker final : public IGoalClassifier {
 public:
  explicit PowerTargettedGoalTracker(const IGoalsTracker& goals) : goals_(goals) {}
  void UpdateTargets(const std::vector<std::pair<Piece*, std::int32_t>>& claims);
  bool IsGoalPiece(const Piece* piece) const override;
  bool IsAlreadyTargettedToCompleteGoal(const Piece* piece) const;

 private:
  const std::int32_t* OffsetOf(const IGoalData* goal) const;
  const IGoalsTracker& goals_;
  std::vector<std::pair<const IGoalData*, std::int32_t>> offsets_;
  bool updated_ = false;
};

// Picks the target of each homing attack and keeps several in flight apart.
class PowerTargetEvaluation final : public ISystem, public ITickableSystem {
 public:
  PowerTargetEvaluation(ITargetEvaluation& evaluation, GameBoard& gameBoard, const IGoalsTracker& goals);
  void Tick() override { calculated_.clear(); }
  // Asked again and again while the attacker searches. `payload` is what it carries, or none.
  PowerTarget FindBestTarget(Piece* searcher, Piece* payload);
  // The scored cells, best first. Without an attacker somebody only looks, and nothing is changed by it.
  std::vector<TargetValue> GetTargetValues(const std::vector<Coord>& formation, Piece* attacker,
                                           Piece* payload);

 private:
  struct Candidate {
    Piece* piece;
    std::int32_t value;
  };
  struct Attacker {
    Piece* piece;
    std::vector<Candidate> candidates;  // of its last full search, best first
    PowerTarget current;
  };
  Attacker& AttackerOf(Piece* piece);
  std::int32_t* ClaimsOn(const Piece* piece);
  bool IsAlreadyTargetted(const Cell* cell);
  void Claim(Piece* piece);
  void ReleaseClaim(Piece* piece);
  void SetTarget(Attacker& attacker, Piece* target);
  void OnPieceRemoved(Piece* piece);

  ITargetEvaluation& evaluation_;
  GameBoard& gameBoard_;
  IRandom& random_;
  PowerTargettedGoalTracker goals_;
  std::vector<Attacker> attackers_;
  std::vector<std::pair<Piece*, std::int32_t>> claims_;
  std::vector<TargetValue> scored_;  // last made without a payload
  std::vector<Piece*> calculated_;   // attackers scored for in this step
};

}  // namespace DunmereGameBoard
