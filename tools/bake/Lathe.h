#pragma once

#include <filesystem>
#include <string>

namespace bake {

// The mesh of a drawn outline, as the game reads it. A profile lists [how far along, half width] from root to
// tip; the mesh lies along +z, flat below and round above, `sides` faces across. `height` is that of its back
// as a share of the width, `uv` the part of a texture that lies on it as seen from above, its root to the
// left or, with "upright", at its top. With "bell" the profile lists [half width, height] from rim to top and
// is turned around the upright axis; the texture lies on it like a disc, its middle on the top. Its rim hangs
// lower in front by "droop". "softEdges" lets the colours fade towards the mesh's open edges, where the
// shader "jelly" draws its outline.
std::string turnProfile(const std::string& profile, const std::filesystem::path& file);

}  // namespace bake
