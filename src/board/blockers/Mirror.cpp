/*
 * Replaces a mirror that has run out of hit points with a new piece when a match beside it hits
 * it. The hit gives the new piece its colour, and the mirror's definition says what it becomes.
 */
#include "board/blockers/Mirror.h"

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

TYPE(Mirror)

MirrorSystem::MirrorSystem(Pieces& pieces, AttackSystem& attackSystem) : pieces_(pieces) {
  attackSystem.PieceHit.add([this](const HitInfo& hit) {
    if (const auto* mirror = hit.piece->GetComponent<Mirror>(); mirror && ShouldActivate(hit))
      SpawnPiece(hit, mirror->mirrorablePieceDefinition);
  });
}

// Before this hit has done its damage.
bool MirrorSystem::ShouldActivate(const HitInfo& hitInfo) {
  const auto* health = hitInfo.piece->States.GetState<HealthState>();
  return hitInfo.attackInfo.hitType == HitType::Neighbor && health && health->hitPoints < 1 &&
         hitInfo.piece->GetCell();
}

void MirrorSystem::SpawnPiece(const HitInfo& hitInfo, const std::string& newPiece) {
  const Coord at = hitInfo.piece->GetCell()->coord;
  // The mirror leaves its cell before the new piece is made there, which is why the coordinate is
  // read first.
  hitInfo.piece->SetCell(nullptr);
  pieces_.CreatePieceAt(newPiece, at, [&](Piece* made) {
    // A piece without a colour state is created as it is.
    if (auto* colour = made->States.GetState<ColorableState>())
      colour->SetColors(hitInfo.attackInfo.matchColours);
  });
}

}  // namespace DunmereGameBoard
