#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class IGoalsTracker;

// Oyster: counts for its goal every time it is hit, and stays.
class EndlessCollector final : public PieceComponent {
 public:
  void PieceInitialized(Piece& piece) const override;
};

// Sponge: counts like an oyster until its goal is reached, then all of them go.
class LimitedCollector final : public PieceComponent {};

class LimitedCollectorSystem final : public ISystem, public ITickableSystem {
 public:
  LimitedCollectorSystem(Pieces& pieces, IGoalsTracker& goalsTracker, AttackSystem& attackSystem,
                         const IPieceDefinitionDatabase& pieceDefinitionDatabase);
  void Tick() override;

 private:
  void OnPieceHit(const HitInfo& hitInfo);
  void DestroyAllLimitedCollectorPieces();

  Pieces& pieces_;
  IGoalsTracker& goalsTracker_;
  const PieceDefinition* limitedCollectorDefinition_ = nullptr;  // the game has one such type at most
  bool isDirty_ = false;
};

}  // namespace DunmereGameBoard
