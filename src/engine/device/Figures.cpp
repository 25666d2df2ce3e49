/*
 * Gathers figures for reports from the allocator, the processor's system files, the drawing
 * context and the battery. Graphics and battery are read only once the program has started with a
 * window; without one, fixed answers are given.
 */
#include "engine/device/Figures.h"

#include <GLES3/gl3.h>
#include <SDL.h>
#include <malloc.h>

#include <fstream>
#include <thread>

#include "engine/core/App.h"
#include "engine/device/Phone.h"

namespace engine::device {
namespace {

bool hasWindow() {
  return App::current().started() && !App::current().options().offscreen;
}

Graphics readGraphics() {
  Graphics found;
  auto text = [](GLenum what) {
    auto* told = reinterpret_cast<const char*>(glGetString(what));
    return std::string(told ? told : "");
  };
  auto number = [](GLenum what, std::int32_t& to) {
    GLint value = 0;
    glGetIntegerv(what, &value);
    // A query that fails leaves value at 0, and the default in found stays.
    if (value > 0) to = value;
  };
  const std::string extensions = text(GL_EXTENSIONS);
  auto has = [&](const char* part) { return extensions.find(part) != std::string::npos; };
  found.name = text(GL_RENDERER);
  number(GL_MAX_TEXTURE_SIZE, found.maxTextureSize);
  number(GL_MAX_COLOR_ATTACHMENTS, found.renderTargets);
  // Shifting by 22 gives a quarter of the memory in megabytes: 4 GiB, or 2^32 bytes, becomes 1024.
  found.megabytes = static_cast<std::int32_t>(phoneMemory().total >> 22);  // phones share their memory
  found.astc = has("texture_compression_astc");
  found.dxt5 = has("texture_compression_s3tc") || has("texture_compression_dxt5");
  return found;
}

}  // namespace

Allocated allocated() {
  const struct mallinfo2 told = mallinfo2();
  auto bytes = [](std::size_t n) { return static_cast<std::int64_t>(n); };
  // Large blocks that are mapped on their own count in hblkhd and not in arena, so they are added
  // to both used and reserved.
  return {bytes(told.uordblks + told.hblkhd), bytes(told.arena + told.hblkhd), bytes(told.uordblks)};
}

Processor processor() {
  Processor found{static_cast<std::int32_t>(std::max(1u, std::thread::hardware_concurrency())), 0, "Unknown"};
  std::ifstream told("/proc/cpuinfo");
  for (std::string line; std::getline(told, line) && !line.empty();)  // of the first one
    if (const std::size_t colon = line.find(": "); colon != std::string::npos) {
      if (line.starts_with("model name")) found.name = line.substr(colon + 2);
      if (line.starts_with("cpu MHz")) found.megahertz = std::atoi(line.c_str() + colon + 2);
    }
  // The highest clock, where it can be read, wins over the one from cpuinfo: 2400000 kilohertz
  // gives 2400.
  if (std::int32_t kilohertz = 0;
      std::ifstream("/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq") >> kilohertz)
    found.megahertz = kilohertz / 1000;
  return found;
}

const Graphics& graphics() {
  static const Graphics usual;
  if (!hasWindow()) return usual;
  // Read once, at the first call with a window, because it needs the drawing context; earlier
  // calls fix nothing.
  static const Graphics real = readGraphics();
  return real;
}

float batteryLevel() {
  int percent = -1;
  if (hasWindow()) SDL_GetPowerInfo(nullptr, &percent);
  // SDL gives -1 for an unknown charge; 73 becomes 0.73.
  return percent < 0 ? -1.0f : static_cast<float>(percent) / 100;
}

}  // namespace engine::device
