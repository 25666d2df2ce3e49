#pragma once

#include <string>
#include <string_view>

#include "engine/types/Value.h"

namespace engine {

// Reads one JSON value for authored content: the first fault ends the reading with an InputOutputError that
// names `file`, line and column. (Stored and received documents go through the game's lenient MiniJSON.)
Value readJson(std::string_view text, std::string_view file);

}  // namespace engine
