/*
 * Declares the marker for pieces collected at the bottom and the system that watches their falls
 * and keeps the list of collection cells.
 */
#pragma once

#include <map>

#include "board/kernel/GameBoard.h"
#include "board/rules/Goals.h"

namespace DunmereGameBoard {

// Hermit crab: is collected where it can fall no further.
class DropCollectible final : public PieceComponent, public IDropCollectible {};

class DropCollectorSystem final : public ISystem {
 public:
  DropCollectorSystem(Cells& cells, Pieces& pieces, BoardInput& input);
  void Start() override;
  bool ShouldCellBeCollectionPoint(const Cell* cell) const;

 private:
  void WatchPiece(Piece* piece);
  void OnBusyStateChanged(Piece* piece);
  void BuildCollectingCellsList();
  void CheckForCollection();
  static Step DieWithDelay(Piece* piece);

  Cells& cells_;
  Pieces& pieces_;
  // Whether each piece was falling at its last report; a piece has no entry before its first one.
  std::map<const Piece*, bool> pieceFallingStates_;
  std::vector<Cell*> collectingCells_;
};

}  // namespace DunmereGameBoard
