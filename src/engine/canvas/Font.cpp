/*
 * Loads a typeface with FreeType, shapes lines with HarfBuzz and draws glyphs into one coverage
 * texture. Shaping yields glyph indices and positions in ems; `glyph` turns such an index into a
 * picture at a given size, drawn on first request and looked up afterwards. Both share one face,
 * whose current size each sets before using it. Pictures fill the texture in rows, and when no row
 * is left everything starts over with a higher generation.
 */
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
  // FreeType reads from these bytes without copying them, so they must live as long as the face.
  std::string bytes;
  FT_Face face = nullptr;
  hb_font_t* shaper = nullptr;
  int size = 0;
  void use(int quarters) {
    if (quarters == size) return;
    size = quarters;
    // FreeType counts in 1/64 of a point, and at 72 dpi a point is a pixel, so a quarter is 16: 96
    // quarters are 1536, or 24 pixels.
    FT_Set_Char_Size(face, 0, quarters * 16, 72, 72);
    // HarfBuzz keeps the scale of the face and would go on shaping at the old size.
    hb_ft_font_changed(shaper);
  }
  ~Face() {
    if (shaper) hb_font_destroy(shaper);
    if (face) FT_Done_Face(face);
  }
};

Font::Font(std::string bytes) : face_(std::make_unique<Face>()) {
  face_->bytes = std::move(bytes);
  if (FT_New_Memory_Face(library(), reinterpret_cast<const FT_Byte*>(face_->bytes.data()),
                         static_cast<FT_Long>(face_->bytes.size()), 0, &face_->face) ||
      !FT_IS_SCALABLE(face_->face))
    throw FormatError("not a font");
  face_->shaper = hb_ft_font_create_referenced(face_->face);
  // The same flag as when drawing, so that advances fit the unhinted outlines.
  hb_ft_font_set_load_flags(face_->shaper, FT_LOAD_NO_HINTING);
  FT_Face f = face_->face;
  auto em = static_cast<float>(std::max<int>(1, f->units_per_EM));
  ascent_ = static_cast<float>(f->ascender) / em;
  // FreeType gives the descender as negative below the base line.
  descent_ = -static_cast<float>(f->descender) / em;
  lineHeight_ = static_cast<float>(f->height) / em;
  bool known = FT_Load_Char(f, 'H', FT_LOAD_NO_SCALE) == 0;
  capitals_ = known ? static_cast<float>(f->glyph->metrics.horiBearingY) / em : ascent_ * 0.75f;
  restart();
}
Font::~Font() = default;

void Font::restart() {
  // A new texture rather than a cleared one: whoever still shares the old one keeps its pictures.
  atlas_ = std::make_shared<Texture>(atlasSize, atlasSize,
                                     std::vector<std::uint8_t>(std::size_t{atlasSize} * atlasSize), 1,
                                     Texture::Format::Coverage);
  glyphs_.clear();
  penX_ = penY_ = 1;
  rowHeight_ = 0;
  ++generation_;
}

std::vector<Font::Placed> Font::shape(std::string_view text) {
  constexpr int quarters = 1024;  // large: advances are rounded to 1/64 of a pixel
  // An em is 256 pixels of 64 parts, 16384 in all, so an advance of 8192 becomes 0.5.
  constexpr float em = quarters / 4 * 64;
  face_->use(quarters);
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
    // A carriage return marks where a line may break, and has no width.
    float advance = text[infos[i].cluster] == '\r' ? 0 : static_cast<float>(positions[i].x_advance) / em;
    // After shaping, `codepoint` holds a glyph index, no longer a character. The cluster is a byte
    // offset, and in text running right to left it falls from glyph to glyph.
    placed.push_back({infos[i].codepoint, infos[i].cluster,
                      x + static_cast<float>(positions[i].x_offset) / em,
                      static_cast<float>(positions[i].y_offset) / em, advance});
    x += advance;
  }
  hb_buffer_destroy(buffer);
  return placed;
}

bool Font::has(char32_t letter) const {
  return FT_Get_Char_Index(face_->face, letter) != 0;
}

// The reference holds until a later call has to restart the texture, which clears the map.
const Font::Glyph& Font::glyph(std::uint32_t index, int size, int outline) {
  Key key{index, size, outline};
  auto known = glyphs_.find(key);
  if (known != glyphs_.end()) return known->second;
  face_->use(size);
  Glyph made;
  FT_Glyph shape = nullptr;
  if (FT_Load_Glyph(face_->face, index, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) == 0 &&
      FT_Get_Glyph(face_->face->glyph, &shape) == 0) {
    if (outline > 0) {
      FT_Stroker stroker;
      FT_Stroker_New(library(), &stroker);
      // The radius is in 1/64 of a pixel: an outline of 8 quarters gives 128, which is 2 pixels on
      // every side.
      FT_Stroker_Set(stroker, outline * 16, FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND, 0);
      FT_Glyph_StrokeBorder(&shape, stroker, false, true);
      FT_Stroker_Done(stroker);
    }
    FT_Glyph_To_Bitmap(&shape, FT_RENDER_MODE_NORMAL, nullptr, true);
    auto* picture = reinterpret_cast<FT_BitmapGlyph>(shape);
    // A clear pixel all around, so that edges stay smooth when it is drawn between pixels.
    int w = static_cast<int>(picture->bitmap.width), h = static_cast<int>(picture->bitmap.rows), wide = w + 2,
        high = h + 2;
    // A glyph without a picture, such as a space, or one too large for the texture keeps an empty
    // box, and is remembered like the others.
    if (w > 0 && h > 0 && wide < atlasSize && high < atlasSize) {
      if (penX_ + wide > atlasSize) {
        penX_ = 0;
        penY_ += rowHeight_;
        rowHeight_ = 0;
      }
      // Must come before the pen is read and the glyph is stored, since it resets the pen and
      // empties the map.
      if (penY_ + high > atlasSize) restart();
      std::vector<std::uint8_t> pixels(static_cast<std::size_t>(wide) * static_cast<std::size_t>(high));
      // FreeType's top row comes first, the texture's bottom row does: with three rows, row 2 is
      // copied first, one pixel in from the edge.
      for (int y = 0; y < h; ++y)
        std::copy_n(picture->bitmap.buffer + (h - 1 - y) * picture->bitmap.pitch, w,
                    &pixels[static_cast<std::size_t>((y + 1) * wide + 1)]);
      atlas_->update(penX_, penY_, wide, high, std::move(pixels));
      constexpr auto whole = static_cast<float>(atlasSize);
      float em = static_cast<float>(size) / 4;
      made.uv = {static_cast<float>(penX_) / whole, static_cast<float>(penY_) / whole,
                 static_cast<float>(wide) / whole, static_cast<float>(high) / whole};
      // The clear pixel shifts the box: at 96 quarters, 24 pixels to the em, a picture 10 wide
      // starting at 2 gets x = 1/24 and width 12/24.
      made.box = {static_cast<float>(picture->left - 1) / em, static_cast<float>(picture->top - h - 1) / em,
                  static_cast<float>(wide) / em, static_cast<float>(high) / em};
      penX_ += wide;
      rowHeight_ = std::max(rowHeight_, high);
    }
    FT_Done_Glyph(shape);
  }
  return glyphs_.emplace(key, made).first->second;
}

// Combining marks, and numbers other than decimal digits, do not count.
bool isWordCharacter(char32_t letter) {
  switch (hb_unicode_general_category(hb_unicode_funcs_get_default(), letter)) {
    case HB_UNICODE_GENERAL_CATEGORY_UPPERCASE_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_LOWERCASE_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_TITLECASE_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_MODIFIER_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_OTHER_LETTER:
    case HB_UNICODE_GENERAL_CATEGORY_DECIMAL_NUMBER:
    case HB_UNICODE_GENERAL_CATEGORY_CONNECT_PUNCTUATION:
      return true;
    default:
      return false;
  }
}

}  // namespace engine
