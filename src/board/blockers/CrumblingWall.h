#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class CrumblingWallState final : public State<CrumblingWallState> {
 public:
  bool SameValues(const CrumblingWallState& o) const { return Index == o.Index; }
  void fields(engine::Fields& f) override { f("i", Index); }
  std::int32_t Index = 0;  // neighbours of the same index are one wall
};
// Reef wall: one stone of it.
class CrumblingWall final : public PieceComponentWith<CrumblingWallState> {};

// Lets a whole wall crumble, piece by piece, when one of its pieces goes.
class CrumblingWallSystem final : public ISystem {
 public:
  explicit CrumblingWallSystem(Pieces& pieces) : pieces_(pieces) {}
  void Start() override;
  std::vector<Piece*> FindAllConnectedWallPieces(Piece* startingPiece) const;

 private:
  void HandlePiece(Piece* piece);
  static bool ShouldNeighborBeConnected(const Piece* startingPiece, const Piece* neighborPiece);
  static Step DestroyPiecesOverTime(std::vector<Piece*> pieces);

  Pieces& pieces_;
};

}  // namespace DunmereGameBoard
