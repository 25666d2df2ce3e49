/*
 * Tints a sprite once, at the start, with the colour that the piece's wall index picks.
 */
#include "boardview/blockers/VisualCrumblingWall.h"

#include <fmt/format.h>

#include "board/blockers/CrumblingWall.h"

namespace DunmereGameBoard {

TYPE(VisualCrumblingWall)

void VisualCrumblingWall::OnInitialized() {
  const std::int32_t index = Piece().States.GetState<CrumblingWallState>()->Index;
  if (index < 0) return engine::logError(fmt::format("There is no wall of index {}", index));
  // An index past the colours keeps the sprite's own: with 3 colours, index 3.
  if (static_cast<std::size_t>(index) < indexColors.size())
    spriteRenderer->color = indexColors[static_cast<std::size_t>(index)];
}

}  // namespace DunmereGameBoard
