#include "engine/canvas/Text.h"

#include <algorithm>
#include <cmath>

#include "engine/core/App.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"

namespace engine {

TYPE(Text)

Event<Text&> Text::textChanged;

namespace {

char32_t codeAt(std::string_view text, std::size_t at) {
  auto byte = [&](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
  unsigned first = byte(at);
  if (first < 0x80) return first;
  if (first < 0xE0) return (first & 0x1F) << 6 | (byte(at + 1) & 0x3F);
  if (first < 0xF0) return (first & 0x0F) << 12 | (byte(at + 1) & 0x3F) << 6 | (byte(at + 2) & 0x3F);
  return (first & 0x07) << 18 | (byte(at + 1) & 0x3F) << 12 | (byte(at + 2) & 0x3F) << 6 | (byte(at + 3) & 0x3F);
}

}  // namespace

Font* Text::font() const { return font_ ? font_.get() : resources::load<Font>("Fonts/Fredoka"); }

// Glyphs are drawn as large as they appear on the screen.
int Text::pixels(float units) const {
  const Canvas* c = canvas();
  const Camera* camera = c ? c->root()->camera() : nullptr;
  float scale = camera ? place()->worldScale().y * camera->pixelSize().y / (2 * camera->size) : 1;
  return std::clamp(static_cast<int>(std::lround(units * std::abs(scale))), 4, 400);
}

std::vector<Text::Line> Text::lines(Font& font, int pixels, float width) const {
  std::vector<Line> lines;
  auto add = [&](std::size_t from, std::size_t to) {
    Line line;
    line.text = std::string_view(text_).substr(from, to - from);
    line.from = from;
    line.glyphs = font.shape(line.text, pixels);
    std::string_view seen = line.text.substr(0, line.text.find_last_not_of(' ') + 1);
    for (const auto& g : line.glyphs)
      if (g.from < seen.size()) line.width = std::max(line.width, g.x + g.advance);
    lines.push_back(std::move(line));
  };
  for (std::size_t start = 0; start <= text_.size();) {
    std::size_t end = std::min(text_.find('\n', start), text_.size());
    std::size_t from = start;
    if (wrap_ && width > 0) {
      std::string_view whole = std::string_view(text_).substr(start, end - start);
      std::vector<Font::Placed> glyphs = font.shape(whole, pixels);
      float lineStart = 0;
      std::size_t lastBreak = 0;
      float lastBreakX = 0;
      for (const auto& g : glyphs) {
        char c = whole[g.from];
        if (c != ' ' && c != '\r' && g.x + g.advance - lineStart > width && lastBreak > from - start) {
          add(from, start + lastBreak);
          from = start + lastBreak;
          lineStart = lastBreakX;
        }
        // After a space, or where a carriage return marks a place to break.
        if (c == ' ' || c == '\r') lastBreak = g.from + 1, lastBreakX = g.x + (c == '\r' ? 0 : g.advance);
      }
    }
    add(from, end);
    start = end + 1;
  }
  return lines;
}

Vec2 Text::preferredSize() const {
  Font* f = font();
  if (!f) return {};
  int px = pixels(size_);
  float unit = size_ / static_cast<float>(px), width = wrap_ && rect() ? rect()->size().x / unit : 0, widest = 0;
  std::vector<Line> all = lines(*f, px, width);
  for (const Line& l : all) widest = std::max(widest, l.width);
  return Vec2{std::ceil(widest), static_cast<float>(all.size()) * f->lineHeight(px) * lineSpacing_} * unit;
}

void Text::placeCharacters(Font* f) {
  characters_.clear(), outlineBoxes_.clear(), outlineUv_.clear();
  if (!f) return;
  Rect box = rect()->rect();
  int px = pixels(size_);
  float unit = size_ / static_cast<float>(px);
  std::vector<Line> all = lines(*f, px, box.width / unit);
  if (shrink_)  // as small as it must be to fit
    for (float size = size_; size > size_ * 0.3f;) {
      float widest = 0;
      for (const Line& l : all) widest = std::max(widest, l.width);
      float height = static_cast<float>(all.size()) * f->lineHeight(px) * lineSpacing_;
      if (widest * unit <= box.width + 0.5f && height * unit <= box.height * 1.2f) break;
      size *= 0.92f;
      px = pixels(size), unit = size / static_cast<float>(px);
      all = lines(*f, px, box.width / unit);
    }
  laidOutIn_ = box.size();
  int thick = outline_ > 0 ? std::max(1, static_cast<int>(std::lround(outline_ / unit))) : 0;

  float step = f->lineHeight(px) * lineSpacing_, ascent = f->ascent(px), descent = f->descent(px);
  float height = ascent + descent + step * static_cast<float>(all.size() - 1);
  float top = vertical_ == Vertical::Top ? box.max().y : vertical_ == Vertical::Bottom ? box.y + height * unit : box.center().y + height * unit / 2;
  for (std::size_t i = 0; i < all.size(); ++i) {
    const Line& line = all[i];
    float base = top - (ascent + step * static_cast<float>(i)) * unit;
    float left = align_ == Align::Left ? box.x : align_ == Align::Right ? box.max().x - line.width * unit : box.center().x - line.width * unit / 2;
    auto boxOf = [&](const Font::Placed& g, const Font::Glyph& picture) {
      return Rect{left + (g.x + picture.left) * unit, base + (g.y + picture.bottom) * unit, picture.width * unit, picture.height * unit};
    };
    for (const Font::Placed& g : line.glyphs) {
      Character c;
      c.code = codeAt(text_, line.from + g.from);
      if (c.code == U'\r') {
        c.visible = false;
        characters_.push_back(c);
        continue;
      }
      const Font::Glyph& picture = f->glyph(g.glyph, px, 0);
      c.visible = picture.width > 0;
      c.uv = picture.uv;
      Rect r = boxOf(g, picture);
      c.corners[0] = r.min(), c.corners[1] = {r.x, r.max().y}, c.corners[2] = r.max(), c.corners[3] = {r.max().x, r.y};
      characters_.push_back(c);
      if (thick && c.visible) {
        const Font::Glyph& rim = f->glyph(g.glyph, px, thick);
        outlineBoxes_.push_back(boxOf(g, rim)), outlineUv_.push_back(rim.uv);
      }
    }
  }
}

void Text::layOut() {
  laidOut_ = true;
  Font* f = font();
  for (int attempt = 0; attempt < 2; ++attempt) {
    generation_ = f ? f->generation() : 0;
    placeCharacters(f);
    if (!f || f->generation() == generation_) break;  // else the texture was full and began anew half way
  }
  textChanged(*this);
}

std::vector<Text::Character>& Text::characters() {
  Font* f = font();
  Vec2 size = rect() ? rect()->size() : Vec2{};
  if (!laidOut_ || size.x != laidOutIn_.x || size.y != laidOutIn_.y || (f && f->generation() != generation_)) edited_ = false, layOut();
  return characters_;
}

void Text::rebuildNow() {
  edited_ = false;
  layOut();
  markDirty();
}

Rect Text::textBounds() {
  Vec2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
  for (const Character& c : characters())
    if (c.visible)
      for (Vec2 p : c.corners) low = {std::min(low.x, p.x), std::min(low.y, p.y)}, high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  return low.x > high.x ? Rect{} : Rect{low.x, low.y, high.x - low.x, high.y - low.y};
}

void Text::build(Built& mesh) {
  Font* f = font();
  if (!f || !rect()) return;
  characters();
  mesh.texture = &f->texture();
  std::uint32_t rim = toBytes(outlineColor_.withAlpha(outlineColor_.a * color_.a)), tint = toBytes(color_);
  for (std::size_t i = 0; i < outlineBoxes_.size(); ++i) mesh.quad(outlineBoxes_[i], outlineUv_[i], rim);
  for (const Character& c : characters_) {
    if (!c.visible) continue;
    mesh.quad({0, 0, 0, 0}, c.uv, tint);
    for (std::size_t k = 0; k < 4; ++k) mesh.vertices[mesh.vertices.size() - 4 + k].position = c.corners[k];
  }
}

namespace {
// Texts whose place on the screen, or whose texture, has changed are made anew before they are drawn.
std::uint32_t seenGeneration = 0;
Vec2 seenScreen;
void renewTexts() {
  auto* font = resources::exists("Fonts/Fredoka") ? resources::load<Font>("Fonts/Fredoka") : nullptr;
  Vec2 screen{static_cast<float>(App::current().width()), static_cast<float>(App::current().height())};
  if (!font || (font->generation() == seenGeneration && screen.x == seenScreen.x && screen.y == seenScreen.y)) return;
  seenGeneration = font->generation(), seenScreen = screen;
  for (Object* root : Scene::current().roots())
    for (Text* t : root->getAllBelow<Text>(true)) t->rebuildNow();
}
FRAME_PART(Layout, 50, renewTexts)
}  // namespace

}  // namespace engine
