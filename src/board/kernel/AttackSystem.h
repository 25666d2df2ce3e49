#pragma once

#include <vector>

#include "board/kernel/GameBoardBase.h"

namespace BoardEngine {

// Turns one cell attack into a hit on the top-most piece of the cell that accepts it.
class CellAttackResolver final : public IAttackResolver {
 public:
  explicit CellAttackResolver(IGameBoard& board) : board_(board) {}
  bool TryResolveAttack(const CellAttackInfo& attack, HitInfo& result) override;

 private:
  static bool CanBeAttacked(const Piece* piece, const CellAttackInfo& attack);
  IGameBoard& board_;
};

// Asks several resolvers in the order in which they were added.
class CompositeAttackResolver final : public IAttackResolver {
 public:
  void AddAttackResolver(IAttackResolver* resolver) { resolvers_.push_back(resolver); }
  bool TryResolveAttack(const CellAttackInfo& attack, HitInfo& result) override;

 private:
  std::vector<IAttackResolver*> resolvers_;
};

// Everything that damages pieces goes through here: attacks on cells wait for the next board step, direct
// hits apply at once.
class AttackSystem final : public ISystem, public ITickableSystem, public IAttackOrders {
 public:
  AttackSystem(IGameBoard& board, IAttackResolver& resolver) : board_(board), resolver_(resolver) {}

  AttackScope* CreateAttackScope(MatchColors matchColours) {
    return board_.Make<AttackScope>(*this, board_.Cells, matchColours);
  }
  void Tick() override;
  void AttackCell(const CellAttackInfo& attack) override { enqueued_.push_back(attack); }
  void DirectHitCell(const CellAttackInfo& attack) override;
  void DirectHit(const HitInfo& hit) override;

  engine::Event<const HitInfo&> PieceHit;             // before the piece itself reacts
  engine::Event<const CellAttackInfo&> CellAttacked;  // whether or not it hits

 private:
  IGameBoard& board_;
  IAttackResolver& resolver_;
  std::vector<CellAttackInfo> enqueued_;
};

}  // namespace BoardEngine
