#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <string>

#include "bake/Output.h"

namespace bake {

// Draws the SVG files of one folder and packs them into the texture `to` + ".texture" with its sprites in
// `to` + ".json". A folder with a single file gives a texture that is exactly this picture. One unit (a cell
// of the board) is 100 units of the drawing's viewBox. "atlas.json" may hold {pixelsPerUnit, filter, wrap,
// sprites: {name: {pivot, border}}}, the border in units. Adds the names it made to `sprites`.
void makeAtlas(const std::filesystem::path& folder, const std::string& to, Output& output,
               std::map<std::string, std::string>& sprites);
// The same for a bundle, with some of the drawings. Each gets a file of its own that tells its place; gives
// the files that are assets.
std::vector<std::string> makeBundleAtlas(const std::filesystem::path& folder, const std::string& bundle,
                                         const std::set<std::string>& drawings, Output& output);

}  // namespace bake
