#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

// Without hit points it turns into a piece of the colour of the match beside it.
class Mirror final : public PieceComponent {
 public:
  void fields(engine::Fields& f) override { f("mirrorablePieceDefinition", mirrorablePieceDefinition); }
  std::string mirrorablePieceDefinition;
};

class MirrorSystem final : public ISystem {
 public:
  MirrorSystem(Pieces& pieces, AttackSystem& attackSystem);

 private:
  static bool ShouldActivate(const HitInfo& hitInfo);
  void SpawnPiece(const HitInfo& hitInfo, const std::string& newPiece);
  Pieces& pieces_;
};

}  // namespace DunmereGameBoard
