#include "engine/canvas/Font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_STROKER_H
#include <hb-ft.h>

#include <algorithm>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"

namespace engine {
namespace {

constexpr int atlasSize = 2048;

FT_Library library() {
  static FT_Library library = [] {
    FT_Library l = nullptr;
    FT_Init_FreeType(&l);
    return l;
  }();
  return library;
}

resources::Loaded loadFont(const std::string& bytes, const std::string& file, const std::string&) {
  try {
    return resources::loaded(std::make_shared<Font>(bytes));
  } catch (const FormatError& e) {
    throw FormatError(file + ": " + e.what());
  }
}
ASSET_LOADER(trueType, ".ttf", Font, loadFont)

}  // namespace

struct Font::Face {
  std::string bytes;
  FT_Face face = nullptr;
  hb_font_t* shaper = nullptr;
  int pixels = 0;
  void use(int size) {
    if (size == pixels) return;
    pixels = size;
    FT_Set_Pixel_Sizes(face, 0, static_cast<unsigned>(size));
    hb_ft_font_changed(shaper);
  }
};

Font::Font(std::string bytes) : face_(std::make_unique<Face>()) {
  face_->bytes = std::move(bytes);
  if (FT_New_Memory_Face(library(), reinterpret_cast<const FT_Byte*>(face_->bytes.data()), static_cast<FT_Long>(face_->bytes.size()), 0, &face_->face))
    throw FormatError("not a font");
  face_->shaper = hb_ft_font_create_referenced(face_->face);
  hb_ft_font_set_load_flags(face_->shaper, FT_LOAD_NO_HINTING);
  restart();
}
Font::~Font() {
  if (face_->shaper) hb_font_destroy(face_->shaper);
  if (face_->face) FT_Done_Face(face_->face);
}

void Font::restart() {
  atlas_ = std::make_shared<Texture>(atlasSize, atlasSize, std::vector<std::uint8_t>(std::size_t{4} * atlasSize * atlasSize));
  glyphs_.clear();
  penX_ = penY_ = 1, rowHeight_ = 0;
  ++generation_;
}

float Font::ascent(int pixels) const { return static_cast<float>(face_->face->ascender) * static_cast<float>(pixels) / face_->face->units_per_EM; }
float Font::descent(int pixels) const { return -static_cast<float>(face_->face->descender) * static_cast<float>(pixels) / face_->face->units_per_EM; }
float Font::lineHeight(int pixels) const { return static_cast<float>(face_->face->height) * static_cast<float>(pixels) / face_->face->units_per_EM; }

std::vector<Font::Placed> Font::shape(std::string_view text, int pixels) {
  face_->use(pixels);
  hb_buffer_t* buffer = hb_buffer_create();
  hb_buffer_add_utf8(buffer, text.data(), static_cast<int>(text.size()), 0, static_cast<int>(text.size()));
  hb_buffer_guess_segment_properties(buffer);
  hb_shape(face_->shaper, buffer, nullptr, 0);
  unsigned count = 0;
  const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
  const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
  std::vector<Placed> placed;
  float x = 0;
  for (unsigned i = 0; i < count; ++i) {
    float advance = static_cast<float>(positions[i].x_advance) / 64;
    placed.push_back({infos[i].codepoint, infos[i].cluster, x + static_cast<float>(positions[i].x_offset) / 64, static_cast<float>(positions[i].y_offset) / 64, advance});
    x += advance;
  }
  hb_buffer_destroy(buffer);
  return placed;
}

const Font::Glyph& Font::glyph(std::uint32_t index, int pixels, int outline) {
  Key key{index, pixels, outline};
  auto known = glyphs_.find(key);
  if (known != glyphs_.end()) return known->second;
  face_->use(pixels);
  Glyph made;
  FT_Glyph shape = nullptr;
  if (FT_Load_Glyph(face_->face, index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) == 0 && FT_Get_Glyph(face_->face->glyph, &shape) == 0) {
    if (outline > 0) {
      FT_Stroker stroker;
      FT_Stroker_New(library(), &stroker);
      FT_Stroker_Set(stroker, outline * 64, FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
      FT_Glyph_StrokeBorder(&shape, stroker, false, true);
      FT_Stroker_Done(stroker);
    }
    FT_Glyph_To_Bitmap(&shape, FT_RENDER_MODE_NORMAL, nullptr, true);
    auto* picture = reinterpret_cast<FT_BitmapGlyph>(shape);
    int w = static_cast<int>(picture->bitmap.width), h = static_cast<int>(picture->bitmap.rows);
    if (w > 0 && h > 0 && w < atlasSize - 2 && h < atlasSize - 2) {
      if (penX_ + w + 1 > atlasSize) penX_ = 1, penY_ += rowHeight_ + 1, rowHeight_ = 0;
      if (penY_ + h + 1 > atlasSize) restart();
      std::vector<std::uint8_t> pixelsOf(static_cast<std::size_t>(w) * static_cast<std::size_t>(h) * 4);
      for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) {
          std::uint8_t covered = picture->bitmap.buffer[(h - 1 - y) * picture->bitmap.pitch + x];
          std::fill_n(&pixelsOf[static_cast<std::size_t>(y * w + x) * 4], 4, covered);
        }
      atlas_->update(penX_, penY_, w, h, std::move(pixelsOf));
      constexpr auto size = static_cast<float>(atlasSize);
      made.uv = {static_cast<float>(penX_) / size, static_cast<float>(penY_) / size, static_cast<float>(w) / size, static_cast<float>(h) / size};
      made.left = static_cast<float>(picture->left), made.bottom = static_cast<float>(picture->top - h);
      made.width = static_cast<float>(w), made.height = static_cast<float>(h);
      penX_ += w + 1, rowHeight_ = std::max(rowHeight_, h);
    }
    FT_Done_Glyph(shape);
  }
  return glyphs_.emplace(key, made).first->second;
}

}  // namespace engine
