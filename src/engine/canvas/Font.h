#pragma once

#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/render/Texture.h"

namespace engine {

// A typeface: shapes text and keeps the pictures of its glyphs, drawn at the sizes asked for, in one texture.
// Lengths are in ems, the size of the text.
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
  std::vector<Placed> shape(std::string_view line);  // without breaks
  bool has(char32_t letter) const;
  float ascent() const { return ascent_; }    // above the base line
  float descent() const { return descent_; }  // below it, positive
  float lineHeight() const { return lineHeight_; }
  float capitals() const { return capitals_; }  // their height

  struct Glyph {
    Rect uv;
    Rect box;  // from the pen
  };
  // `size` and `outline`, by which it is thickened, in quarters of a pixel.
  const Glyph& glyph(std::uint32_t index, int size, int outline = 0);
  const std::shared_ptr<Texture>& texture() const { return atlas_; }
  // Rises when the texture was full and began anew: what was built from it must be built again.
  std::uint32_t generation() const { return generation_; }

 private:
  struct Face;
  struct Key {
    std::uint32_t glyph;
    int size, outline;
    auto operator<=>(const Key&) const = default;
  };
  void restart();
  std::unique_ptr<Face> face_;
  float ascent_ = 0, descent_ = 0, lineHeight_ = 0, capitals_ = 0;
  std::shared_ptr<Texture> atlas_;
  std::map<Key, Glyph> glyphs_;
  int penX_ = 0, penY_ = 0, rowHeight_ = 0;
  std::uint32_t generation_ = 0;
};

// A letter or digit of any script, or what joins words, such as "_".
bool isWordCharacter(char32_t letter);

}  // namespace engine
