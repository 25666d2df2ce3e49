#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/types/Value.h"

namespace engine {

// Reads one JSON value for authored content: the first fault ends the reading with an InputOutputError that
// names `file`, line and column. (Stored and received documents go through the game's lenient MiniJSON.)
Value readJson(std::string_view text, std::string_view file);

// Lone surrogates and anything beyond Unicode become U+FFFD.
void appendUtf8(std::string& text, std::uint32_t code);

}  // namespace engine
