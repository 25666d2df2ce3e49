/*
 * Writes the piece's clusterId into its label, and leaves the label alone without a
 * MatchableState.
 */
#include "boardview/pieces/VisualMatchable.h"

#include "board/rules/Clusters.h"

namespace DunmereGameBoard {

TYPE(VisualMatchable)

void VisualMatchable::UpdateVisuals() {
  auto* state = Piece().States.GetState<MatchableState>();
  if (label && state) label->setText(std::to_string(state->clusterId));
}

}  // namespace DunmereGameBoard
