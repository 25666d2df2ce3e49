#pragma once

#include <filesystem>
#include <string>

namespace bake {

// Plays a sound recipe (x.sound.json) into an Ogg Vorbis file: 48 kHz, mono.
std::string synthesise(const std::string& recipe, const std::filesystem::path& file);

}  // namespace bake
