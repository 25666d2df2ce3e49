#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the machine is and how much of it the program takes, for reports.
namespace engine::device {

// Bytes that the program's allocator has given out and holds in all, and of those the many small pieces.
struct Allocated {
  std::int64_t used = 0, reserved = 0, small = 0;
};
Allocated allocated();
std::int64_t textureMemory();  // bytes that textures hold: packed until drawn, then on the device

struct Processor {
  std::int32_t count = 1, megahertz = 0;  // 0: not told
  std::string name;
};
Processor processor();

// What the drawing hardware can do. Without a window it is a usual phone's.
struct Graphics {
  std::string name = "Software";
  std::int32_t vendorId = 0;  // 0: not told
  std::int32_t megabytes = 1024, shaderLevel = 30, maxTextureSize = 4096, renderTargets = 4;
  std::vector<std::string> textureCopies = {"Basic", "TextureToRT", "RTToTexture"};
  bool alphaTextures = true, astc = true, dxt5 = false, etc2 = true;
};
const Graphics& graphics();

float batteryLevel();  // 0 to 1; -1 when nobody knows

}  // namespace engine::device
