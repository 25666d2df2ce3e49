#pragma once

#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/render/Texture.h"

namespace engine {

// A typeface: shapes text and keeps the pictures of its glyphs, drawn at the sizes asked for, in one texture.
class Font {
 public:
  explicit Font(std::string bytes);  // throws a FormatError for what is no font
  ~Font();
  Font(const Font&) = delete;

  struct Placed {
    std::uint32_t glyph;
    std::uint32_t from;  // byte of the text
    float x, y, advance;
  };
  // In pixels at that size; a line without breaks.
  std::vector<Placed> shape(std::string_view text, int pixels);
  float ascent(int pixels) const;  // above the base line
  float descent(int pixels) const; // below it, positive
  float lineHeight(int pixels) const;

  struct Glyph {
    Rect uv;
    float left = 0, bottom = 0, width = 0, height = 0;  // pixels from the pen
  };
  // `outline`: pixels by which it is thickened.
  const Glyph& glyph(std::uint32_t index, int pixels, int outline);
  Texture& texture() { return *atlas_; }
  // Rises when the texture was full and began anew: what was built from it must be built again.
  std::uint32_t generation() const { return generation_; }

 private:
  struct Face;
  struct Key {
    std::uint32_t glyph;
    int pixels, outline;
    auto operator<=>(const Key&) const = default;
  };
  void restart();
  std::unique_ptr<Face> face_;
  std::shared_ptr<Texture> atlas_;
  std::map<Key, Glyph> glyphs_;
  int penX_ = 0, penY_ = 0, rowHeight_ = 0;
  std::uint32_t generation_ = 1;
};

}  // namespace engine
