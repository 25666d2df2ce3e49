#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/math/Math.h"

namespace engine {

// A picture for drawing: premultiplied RGBA, first row at the bottom. Pixels go to the device when they are
// first drawn and are not kept.
class Texture {
 public:
  // `pixels` hold the levels one after another, each half the size of the one before.
  Texture(int width, int height, std::vector<std::uint8_t> pixels, int levels = 1);
  ~Texture();
  Texture(const Texture&) = delete;
  static std::shared_ptr<Texture> target(int width, int height);  // for cameras to draw into
  static Texture& white();

  int width() const { return width_; }
  int height() const { return height_; }
  bool isTarget() const { return target_; }
  void update(int x, int y, int width, int height, std::vector<std::uint8_t> pixels);

  bool repeat = false;

 private:
  friend class Device;
  struct Change {
    int x, y, width, height;
    std::vector<std::uint8_t> pixels;
  };
  int width_, height_, levels_;
  bool target_ = false;
  std::vector<std::uint8_t> pixels_;
  std::vector<Change> changes_;
  std::uint32_t gpu_ = 0, frame_ = 0;  // device names; 0 before they exist
};

// A part of a texture. Sizes in units: pixels divided by pixelsPerUnit.
struct Sprite {
  std::string name;
  Texture* texture = nullptr;
  Rect rect;                // pixels from the lower left
  Vec2 pivot{0.5f, 0.5f};   // 0 to 1
  Vec4 border;              // left, bottom, right, top, in pixels, for nine-slice
  float pixelsPerUnit = 100;

  Vec2 size() const { return rect.size() / pixelsPerUnit; }
  // Texture coordinates of the corners.
  Rect uv() const {
    float w = static_cast<float>(texture->width()), h = static_cast<float>(texture->height());
    return {rect.x / w, rect.y / h, rect.width / w, rect.height / h};
  }
};

}  // namespace engine
