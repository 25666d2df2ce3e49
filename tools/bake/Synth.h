#pragma once

#include <filesystem>
#include <string>

namespace bake {

// Plays a sound recipe (x.sound.json) into a WAV file: 48 kHz, mono, 16 bit.
std::string synthesise(const std::string& recipe, const std::filesystem::path& file);

}  // namespace bake
