/*
 * Builds a battle target system with the real collaborators, made through the board, but with hit
 * logic that resolves no attack. A test adds its pieces by hand and can then ask about them.
 */
#pragma once

#include "board/battles/BattleTargets.h"

// Targets of a battle without its rules: for what only asks who they are.
struct BareTargets final : DunmereGameBoard::BattleTargetSystem {
  struct Nothing final : DunmereGameBoard::IBulletHitLogic {
    void TryResolveBulletAttack(DunmereGameBoard::Piece*, const DunmereGameBoard::BulletCollider*,
                                const TargetOfCollider&) override {}
    bool TryResolveNonBulletAttack(DunmereGameBoard::Piece*, const DunmereGameBoard::CellAttackInfo&,
                                   DunmereGameBoard::HitInfo&) override {
      return false;
    }
  };
  explicit BareTargets(DunmereGameBoard::GameBoard& board)
      : BattleTargetSystem(
            board, *board.Make<DunmereGameBoard::CompositeAttackResolver>(), *board.Make<Nothing>(),
            *board.Make<DunmereGameBoard::BattleDataWorldFactory>(),
            *board.Make<DunmereGameBoard::BulletSimulation>(
                engine::Vec2{0, 30}, *board.Make<DunmereGameBoard::DefaultBulletCollision>())) {}
  void Add(DunmereGameBoard::Piece* piece) {
    // The piece is in the list before PieceAdded runs, so whatever that calls already finds it
    // among the targets.
    battleTargetPieces_.push_back(piece);
    PieceAdded(piece);
  }
};
