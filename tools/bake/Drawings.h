#pragma once

#include <string>

#include "engine/types/Value.h"

namespace bake {

// Turns all boards of a level that are drawn, such as "bd": {"rows": ["# n n4", "cn x2 ."]}, into the lists
// of cells and pieces that the game reads, and their colours into records. False when there are none. How to
// draw is told in docs/levels-and-pieces.md.
bool readDrawings(engine::Value& level, const std::string& file);

}  // namespace bake
