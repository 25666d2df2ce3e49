#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math/Math.h"

namespace engine {

// A picture for drawing: premultiplied, first row at the bottom. Pixels go to the device when they are first
// drawn and are not kept; until then those of a baked file stay packed.
class Texture {
 public:
  enum class Format : std::uint8_t {
    Color,     // four bytes a pixel
    Coverage,  // one byte: how much white
  };
  // `pixels` hold the levels one after another, each half the size of the one before; 0 levels: one is given,
  // the smaller ones are made from it.
  Texture(int width, int height, std::vector<std::uint8_t> pixels, int levels = 1,
          Format format = Format::Color);
  ~Texture();
  Texture(const Texture&) = delete;

  // Of a PNG or JPEG file's bytes; throws a FormatError for anything else.
  static std::shared_ptr<Texture> fromPicture(std::string_view bytes);
  // Of a baked file's bytes. One that is cut short throws a FormatError; a wrong byte shows when it is drawn:
  // then it is clear, and the log names the file.
  static std::shared_ptr<Texture> fromBaked(const std::string& bytes, const std::string& file);
  // For cameras to draw into; those of `temporary` are taken again once nobody holds them.
  static std::shared_ptr<Texture> target(int width, int height, bool withDepth = true);
  static std::shared_ptr<Texture> temporary(int width, int height, bool withDepth = true, bool smooth = true);
  static Texture& white();
  static const std::shared_ptr<Texture>& nothing();  // one clear pixel

  int width() const { return width_; }
  int height() const { return height_; }
  // Another picture takes the place of this one, whatever its size.
  void replace(int width, int height, std::vector<std::uint8_t> pixels);
  bool replaceByPicture(std::string_view bytes);  // false, and nothing changed, when it can't be read
  void update(int x, int y, int width, int height, std::vector<std::uint8_t> pixels);

  bool repeat = false, smooth = true;  // before it is first drawn

 private:
  friend class Device;
  struct Change {
    int x, y, width, height;
    std::vector<std::uint8_t> pixels;
  };
  std::size_t size() const;                  // of the pixels of all levels
  std::unique_ptr<std::uint8_t[]> unpack();  // and lets the packed ones go; none when there are none
  void count();                              // after what it holds has changed

  int width_, height_, levels_;
  Format format_;
  bool withDepth_ = false;
  std::int64_t held_ = 0;                      // bytes, here and on the device
  std::vector<std::uint8_t> pixels_, packed_;  // until they are drawn
  std::string file_;                           // that the packed ones are from
  std::vector<Change> changes_;
  std::uint32_t gpu_ = 0, frame_ = 0, depth_ = 0;  // device names; 0 before they exist
};

// A part of a texture. Sizes in units: pixels divided by pixelsPerUnit.
struct Sprite {
  std::string name;
  Texture* texture = nullptr;
  Rect rect;               // pixels from the lower left
  Vec2 pivot{0.5f, 0.5f};  // 0 to 1
  Vec4 border;             // left, bottom, right, top, in pixels, for nine-slice
  float pixelsPerUnit = 256;

  Vec2 size() const { return rect.size() / pixelsPerUnit; }
  // Texture coordinates of the corners.
  Rect uv() const {
    float w = static_cast<float>(texture->width()), h = static_cast<float>(texture->height());
    return {rect.x / w, rect.y / h, rect.width / w, rect.height / h};
  }
};

}  // namespace engine
