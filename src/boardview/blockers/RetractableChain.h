#pragma once

#include "board/blockers/RetractableBlocker.h"
#include "engine/scene/Place.h"

// What is drawn at the tip of a chain of retractable blockers reaches back to its root.
namespace DunmereGameBoard::Visuals {

// In cells; it shrinks smoothly while links draw back.
float LengthOfChain(const RetractableBlockerState& tip);
// The shape was authored along +x, from the tip to the root.
void TurnToChain(engine::Place& pivot, RetractableBlockerDirection parentsDirection);

}  // namespace DunmereGameBoard::Visuals
