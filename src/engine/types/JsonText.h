#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/types/Value.h"

namespace engine {

// Reads one JSON value that people write: the first fault ends the reading with an InputOutputError that
// names `file`, line and column.
Value readJson(std::string_view text, std::string_view file);
// Reads what was stored or received as far as it goes: commas are optional, a nested fault reads as null, and
// what follows the first value is ignored. `fault` is where no value stands, -1 when one does. Throws a
// FormatError for a broken number or \u escape.
Value readJsonForgiving(std::string_view text, int& fault);

// Compact, or with `indent` spaces a level when pretty. Numbers keep 15 digits; everything but plain ASCII is
// escaped.
std::string writeJson(const Value& value, bool pretty = false, int indent = 2);
void writeJson(const Value& value, std::string& to, bool pretty, int indent, int level);

// Lone surrogates and anything beyond Unicode become U+FFFD.
void appendUtf8(std::string& text, std::uint32_t code);
// The code point at `at`, which moves behind it; U+FFFD for bytes that are no UTF-8.
std::uint32_t takeUtf8(std::string_view text, std::size_t& at);

}  // namespace engine
