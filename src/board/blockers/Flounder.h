/*
 * Declares the flounder, the checker that tracks its carpets, and the system that links the two
 * and runs the death sequence.
 */
#pragma once

#include "board/kernel/GameBoard.h"
#include "board/rules/IGravitySystem.h"

namespace DunmereGameBoard {

// Hides under carpets and is collected when the last of them is gone.
class Flounder final : public PieceComponent {
 public:
  void PieceInitialized(Piece& piece) const override;
};

// The carpets that still lie over one flounder.
class FlounderCoverRemovedChecker final {
 public:
  FlounderCoverRemovedChecker(Piece* flounderPiece, std::vector<Piece*> piecesCoveringIt);
  bool IsPieceCoveringFlounder(const Piece* piece) const;
  Piece* const FlounderPiece;
  engine::Event<> AllPiecesCoveringWereRemoved;

 private:
  void OnPieceCoveringRemoved(Piece* piece);
  // Shrinks as carpets are removed and never grows after construction; each carpet is listed once.
  std::vector<Piece*> piecesCoveringIt_;
};

class FlounderSystem final : public ISystem {
 public:
  // Carpets are looked up on this layer alone.
  static constexpr std::int32_t layerThatCanCoverFlounder = 1;
  // Seconds the death sequence waits after its attacks; gravity over the flounder's cells is
  // blocked for the same 0.25.
  static constexpr float DELAY_BEFORE_ANIMATING_COLLECTION = 0.25f;
  FlounderSystem(IGravitySystem& gravitySystem, AttackSystem& attackSystem, Pieces& pieces)
      : gravitySystem_(gravitySystem), attackSystem_(attackSystem), pieces_(pieces) {}
  void Start() override;
  bool IsPieceCoveringFlounder(const Piece* piece) const;
  Step StartDeathSequence(Piece* flounder);

 private:
  void HandlePiece(Piece* piece);

  IGravitySystem& gravitySystem_;
  AttackSystem& attackSystem_;
  Pieces& pieces_;
  std::vector<FlounderCoverRemovedChecker*> flounderCheckers_;
};

}  // namespace DunmereGameBoard
