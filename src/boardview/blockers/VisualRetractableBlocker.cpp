/*
 * Shows the picture that fits the link's direction, then shrinks the pictures as RetractionPercent
 * rises towards 1.
 */
#include "boardview/blockers/VisualRetractableBlocker.h"

#include "boardview/core/VisualPiece.h"

namespace DunmereGameBoard::Visuals {

TYPE(VisualRetractableBlocker)
TYPE(VisualMultiDirectionRetractableBlocker)

void DirectionPivots::OnInitialized() {
  VisualBusyState::OnInitialized();
  auto* link = Piece().States.GetState<RetractableBlockerState>();
  for (const DirectionPivot& p : directionPivots) p.pivot->setActive(link && p.direction == link->Direction);
}

Step DirectionPivots::VisualizeBusyState(RetractableBlockerBusyState* state) {
  // A mask of (1, 0, 0) at 0.25 gives the scale (0.75, 1, 1): sides with 0 in the mask keep their
  // size.
  for (; state->RetractionPercent < 1; co_yield nullptr)
    for (const DirectionPivot& p : directionPivots)
      p.pivot->place()->setScale(Vec3{1, 1, 1} - p.scaleMask * state->RetractionPercent);
}

}  // namespace DunmereGameBoard::Visuals
