/*
 * Turns a string into lines, then into placed characters, and at last into the quads of a mesh.
 * Lines are measured in ems, so wrapping needs just the width divided by the size; layOut() scales
 * them into the rectangle and asks the font for pictures at a fitting pixel size. Setters clear
 * generation_, and the next call of characters() does the work. Each frame prepareAll() brings the
 * enabled texts up to date before drawing, since fetching glyphs can renew the font's texture and
 * leave older layouts pointing into the wrong picture.
 */
#include "engine/canvas/Text.h"

#include <algorithm>
#include <cmath>

#include "engine/core/App.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"

namespace engine {

void Text::fields(Fields& f) {
  Graphic::fields(f);
  f("text", text_), f("font", font_), f("size", size_), f("align", align_), f("vertical", vertical_),
      f("wrap", wrap_);
  f("shrink", shrink_), f("lineSpacing", lineSpacing_), f("outline", outline_),
      f("outlineColor", outlineColor_);
  f("shadow", shadow_), f("shadowColor", shadowColor_);
}

TYPE(Text)

Event<Text&> Text::textChanged;

namespace {

// Decodes the UTF-8 letter that begins at this byte: C3 A9 gives 3 << 6 | 0x29 = 0xE9. Bytes past
// the end count as 0, so a sequence cut short reads nothing outside the text.
char32_t codeAt(std::string_view text, std::size_t at) {
  auto byte = [&](std::size_t i) { return i < text.size() ? static_cast<unsigned char>(text[i]) : 0u; };
  unsigned first = byte(at);
  if (first < 0x80) return first;
  if (first < 0xE0) return (first & 0x1F) << 6 | (byte(at + 1) & 0x3F);
  if (first < 0xF0) return (first & 0x0F) << 12 | (byte(at + 1) & 0x3F) << 6 | (byte(at + 2) & 0x3F);
  return (first & 0x07) << 18 | (byte(at + 1) & 0x3F) << 12 | (byte(at + 2) & 0x3F) << 6 |
         (byte(at + 3) & 0x3F);
}

// Made on first use and not freed, so a text that is disabled while the process ends still finds
// the list.
std::vector<Text*>& texts() {
  static auto* all = new std::vector<Text*>;
  return *all;
}
void prepareTexts() {
  Text::prepareAll();
}
FRAME_PART(Layout, 50, prepareTexts)
void forgetListeners() {
  Text::textChanged.clear();
}
// The event is static and outlives any scene, so its listeners have to be dropped at a reset.
LOAD_HOOK(Reset, 0, forgetListeners)

}  // namespace

void Text::enabledChanged(bool on) {
  Graphic::enabledChanged(on);
  // Erased before it is added, so that a text enabled twice is still listed once.
  std::erase(texts(), this);
  if (on) texts().push_back(this);
}

// Just marks the layout as stale; characters() does the work later, so several setters in a row
// cost one layout. Without an object or rectangle there is nobody to tell of a new size.
void Text::renew() {
  generation_ = 0;
  markDirty();
  if (object() && rect()) rect()->markForDrivers();
}

Font* Text::font() const {
  return font_ ? font_.get() : resources::load<Font>("Fonts/Fredoka");
}

// --- lines ----------------------------------------------------------------------------------------------

namespace {

struct Breaks {
  std::vector<std::size_t> at;  // bytes of the paragraph that begin a further line
  float widest = 0;
};

// Shaped once as a whole, so that several widths can be tried without shaping again. It holds a
// view, so the text must outlive it.
struct Paragraph {
  std::string_view text;
  std::vector<Font::Placed> glyphs;
  Paragraph(std::string_view words, Font& font) : text(words), glyphs(font.shape(words)) {}

  // Each line takes the words that fit.
  Breaks breaks(float width) const {
    // With letters and spaces one wide, "aa bb" in a width of 3 overflows at the first b, which
    // ends at 4: the line breaks at byte 3 and both lines are 2 wide. wordEnd stays behind at
    // blanks, so those at a line's end don't count.
    Breaks found;
    float lineStart = 0, wordEnd = 0, breakX = 0;
    std::size_t breakAt = 0, from = 0;
    for (const auto& g : glyphs) {
      const float end = g.x + g.advance;
      if (text[g.from] == ' ' || text[g.from] == '\r') {
        found.widest = std::max(found.widest, wordEnd - lineStart);
        breakAt = g.from + 1;
        breakX = end;
        continue;
      }
      // A break is taken just where a blank has come since the line began. A word wider than the
      // line therefore stays whole and sticks out, and no empty line is made before it.
      if (end - lineStart > width && breakAt > from) {
        found.at.push_back(from = breakAt);
        lineStart = breakX;
      }
      wordEnd = end;
    }
    found.widest = std::max(found.widest, wordEnd - lineStart);
    return found;
  }
  // How many lines but the last one end a sentence; none, where that leaves the last word alone.
  std::ptrdiff_t sentencesEnded(const Breaks& breaks) const {
    // Looks at the last letter before the break, past blanks. A break follows a blank, so at is 1
    // or more.
    auto endsSentence = [this](std::size_t at) {
      const std::size_t end = text.find_last_not_of(" \r", at - 1);
      return end != text.npos && std::string_view(".!?").find(text[end]) != std::string_view::npos;
    };
    if (breaks.at.empty()) return 0;
    const std::size_t last = breaks.at.back();
    // No blank after the last break means that one word stands alone there. That is accepted if
    // the line before it ends a sentence.
    if (text.find(' ', last) == text.npos && !endsSentence(last)) return 0;
    return std::ranges::count_if(breaks.at, endsSentence);
  }
  // As many lines, as narrow as they can be: no last word stands alone. A sentence that can end with its line
  // is worth some width.
  Breaks narrowed(Breaks widely) const {
    // Each pass allows a hair less than the widest line, so that line must break earlier. "aa bb
    // cc dd", one unit per letter and space, in a width of 8 gives lines of 8 and 2, then 5 and 5;
    // the next try needs more lines and ends the search. It ends as well when a single long word
    // keeps the width up. On equal sentences the narrower one wins.
    Breaks best = widely;
    for (;;) {
      if (sentencesEnded(widely) >= sentencesEnded(best)) best = widely;
      Breaks next = breaks(std::nextafter(widely.widest, 0.0f));
      if (next.at.size() > widely.at.size() || next.widest >= widely.widest) return best;
      widely = std::move(next);
    }
  }
};

}  // namespace

std::vector<Text::Line> Text::breakLines(Font& font, float width) const {
  std::vector<Line> lines;
  auto add = [&](std::size_t from, std::size_t to) {
    Line line;
    std::string_view text = std::string_view(text_).substr(from, to - from);
    line.from = from;
    // Shaped again by itself, so that its positions count from its own beginning; g.from does too,
    // and layOut() adds line.from.
    line.glyphs = font.shape(text);
    // For a line of nothing but blanks npos + 1 wraps to 0, and the width stays 0.
    std::size_t seen = text.find_last_not_of(" \r") + 1;  // spaces at the end take no room
    for (const auto& g : line.glyphs)
      if (g.from < seen) line.width = std::max(line.width, g.x + g.advance);
    lines.push_back(std::move(line));
  };
  // With <=, an empty text still gives one empty line, and so does a line feed at the end.
  // heightOf() relies on there being at least one line, as it subtracts 1 from an unsigned count.
  for (std::size_t start = 0; start <= text_.size();) {
    std::size_t end = std::min(text_.find('\n', start), text_.size()), from = start;
    if (wrap_ && width > 0) {
      const Paragraph paragraph{std::string_view(text_).substr(start, end - start), font};
      Breaks breaks = paragraph.breaks(width);
      if (align_ == Align::Center && !breaks.at.empty()) breaks = paragraph.narrowed(std::move(breaks));
      for (std::size_t at : breaks.at) {
        add(from, start + at);
        from = start + at;
      }
    }
    add(from, end);
    start = end + 1;
  }
  return lines;
}

float Text::heightOf(const Font& font, std::size_t lines) const {
  return font.ascent() + font.descent() + static_cast<float>(lines - 1) * font.lineHeight() * lineSpacing_;
}

// The largest size, down to a third of the wanted one, at which everything fits.
float Text::fittingSize(Font& font, std::vector<Line>& lines) const {
  // Goes down in steps of 8 percent and breaks the lines anew for each size, so lines always
  // belongs to the size returned. The first size under a third is taken even if it doesn't fit: 36
  // ends at about 11.2 at the latest. Without shrink_ the first pass returns. A single line may be
  // taller than the room.
  Vec2 room = rect()->size();
  for (float size = size_;; size *= 0.92f) {
    lines = breakLines(font, room.x / size);
    float widest = 0;
    for (const Line& l : lines) widest = std::max(widest, l.width);
    bool fits = widest * size <= room.x + 0.5f &&
                (lines.size() == 1 || heightOf(font, lines.size()) * size <= room.y + 0.5f);
    if (!shrink_ || fits || size < size_ / 3) return size;
  }
}

Vec2 Text::preferredSize() const {
  Font* f = font();
  if (!f || size_ <= 0) return {};
  std::vector<Line> lines = breakLines(*f, wrap_ && rect() ? rect()->size().x / size_ : 0);
  float widest = 0;
  for (const Line& l : lines) widest = std::max(widest, l.width);
  return Vec2{widest, heightOf(*f, lines.size())} * size_;
}

// --- characters -----------------------------------------------------------------------------------------

float Text::screenScale() const {
  // An orthographic camera shows 2 * size units over its height: 1920 pixels at size 5 are 192 for
  // a unit, and 1.92 at a world scale of 0.01. Any other camera, or none, counts as 1.
  const Canvas* c = canvas();
  const Camera* camera = c ? c->root()->camera() : Camera::main();
  if (!camera || !camera->orthographic) return 1;
  return std::abs(place()->worldScale().y) * camera->pixelSize().y / (2 * camera->size);
}

void Text::layOut() {
  characters_.clear();
  rims_.clear();
  edited_ = false;
  markDirty();
  Font* f = font();
  if (!f || !rect() || size_ <= 0) return;
  // Taken before glyphs are fetched: if one of them makes the texture begin anew, the number no
  // longer matches and the text is laid out again.
  generation_ = f->generation();
  Rect box = rect()->rect();
  laidOutIn_ = box.size();
  // While moving this is rounded up to a power of the square root of 2, for example 1.1 to about
  // 1.41.
  laidOutScale_ = screenScale();
  // While it moves few sizes must do: each one takes its room in the font's texture.
  if (moves_ && laidOutScale_ > 0) laidOutScale_ = std::exp2(std::ceil(std::log2(laidOutScale_) * 2) / 2);

  std::vector<Line> lines;
  float size = fittingSize(*f, lines);
  constexpr float smallest = 16, largest = 1600;
  // Size 36 at a scale of 1 asks for 144 pixels. An outline of 2 then becomes 8 of those pixels,
  // as it must keep its proportion to the letters.
  int pixels = static_cast<int>(std::lround(clamp(size * laidOutScale_ * 4, smallest, largest)));
  int thick = static_cast<int>(std::lround(outline_ / size * static_cast<float>(pixels)));

  // Between the tops of the capitals and the last base line: so numbers stand in the middle of their bubble.
  float step = f->lineHeight() * lineSpacing_ * size;
  // With capitals of 20 and a step of 40, two lines in the middle are 60 high: the first base line
  // lies 10 above the centre, the last 30 below it, and the capitals reach 30 above.
  float height = f->capitals() * size + step * static_cast<float>(lines.size() - 1);
  float base = vertical_ == Vertical::Top      ? box.max().y - f->ascent() * size
               : vertical_ == Vertical::Bottom ? box.y + f->descent() * size + height - f->capitals() * size
                                               : box.center().y + height / 2 - f->capitals() * size;
  for (const Line& line : lines) {
    float left = align_ == Align::Left    ? box.x
                 : align_ == Align::Right ? box.max().x - line.width * size
                                          : box.center().x - line.width * size / 2;
    for (const Font::Placed& g : line.glyphs) {
      Character c;
      c.byte = line.from + g.from;
      c.code = codeAt(text_, c.byte);
      c.left = left + g.x * size;
      c.right = c.left + g.advance * size;
      // A break keeps its entry, so that its byte can still be found by place, but no glyph is
      // asked for.
      if (c.code == U'\r') {
        c.visible = false;
        characters_.push_back(c);
        continue;
      }
      auto boxOf = [&](const Font::Glyph& picture) {
        return Rect{left + (g.x + picture.box.x) * size, base + (g.y + picture.box.y) * size,
                    picture.box.width * size, picture.box.height * size};
      };
      const Font::Glyph& picture = f->glyph(g.glyph, pixels);
      c.visible = picture.box.width > 0;
      c.uv = picture.uv;
      Rect r = boxOf(picture);
      c.corners[0] = r.min();
      c.corners[1] = {r.x, r.max().y};
      c.corners[2] = r.max();
      c.corners[3] = {r.max().x, r.y};
      characters_.push_back(c);
      if (thick > 0 && c.visible) {
        const Font::Glyph& rim = f->glyph(g.glyph, pixels, thick);
        // Keeps the character's index, so that hiding the letter hides its rim too.
        rims_.push_back({boxOf(rim), rim.uv, characters_.size() - 1});
      }
    }
    base -= step;
  }
  // Comes last, so that listeners find the characters and rims complete.
  textChanged(*this);
}

std::vector<Text::Character>& Text::characters() {
  Font* f = font();
  Vec2 size = rect() ? rect()->size() : Vec2{};
  if (!f || generation_ != f->generation() || size.x != laidOutIn_.x || size.y != laidOutIn_.y) layOut();
  return characters_;
}

void Text::rebuildNow() {
  layOut();
}

Rect Text::textBounds() {
  // If nothing is visible, low stays above high and the result is an empty rectangle.
  Vec2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
  for (const Character& c : characters())
    if (c.visible)
      for (Vec2 p : c.corners) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
      }
  return low.x > high.x ? Rect{} : Rect{low.x, low.y, high.x - low.x, high.y - low.y};
}

// Takes the first character at or after the byte: in "ab", 1 gives the left of b and 2 the right
// end of b. An empty text answers by its alignment, so a caret has a place there too.
float Text::placeOf(std::size_t byte) {
  const std::vector<Character>& all = characters();
  for (const Character& c : all)
    if (c.byte >= byte) return c.left;
  if (!all.empty()) return all.back().right;
  if (!rect()) return 0;
  Rect box = rect()->rect();
  return align_ == Align::Left ? box.x : align_ == Align::Right ? box.max().x : box.center().x;
}
// The middle of a letter decides: for one from 10 to 20, 14 gives its own byte and 16 goes on to
// the next.
std::size_t Text::byteAt(float x) {
  for (const Character& c : characters())
    if (x < (c.left + c.right) / 2) return c.byte;
  return text_.size();
}

// --- pictures -------------------------------------------------------------------------------------------

// While it grows or shrinks its glyphs are stretched; at rest, or when that would show, they are drawn anew.
void Text::prepare() {
  float scale = screenScale();
  // The first frame has no earlier scale and so doesn't count as movement.
  moves_ = seenScale_ > 0 && scale != seenScale_;
  seenScale_ = scale;
  characters();
  float stretched = laidOutScale_ > 0 ? scale / laidOutScale_
                    : scale > 0       ? 2
                                      : 1;  // it may grow out of nothing
  // A new layout would undo what a caller changed in the characters. A changed rectangle or
  // texture still forces one, in characters() above.
  if (edited_) return;
  // From a layout at scale 1, a move to 1.4 just stretches; 1.6 lays out anew, at 2. Coming to
  // rest at 1.7 gives 0.85 and one more layout, now exact.
  if ((!moves_ && std::abs(stretched - 1) > 0.004f) || stretched > 1.5f) layOut();
}

void Text::prepareAll() {
  // A copy, as listeners of textChanged may enable or disable texts and so change the list during
  // the loop.
  const std::vector<Text*> all = texts();
  for (Text* t : all)
    if (!t->dying()) Scene::guarded(t, [t] { t->prepare(); });
  // Again where a texture was full half way and began anew.
  for (Text* t : all)
    if (!t->dying()) Scene::guarded(t, [t] { t->characters(); });
}

void Text::draw(DrawList& list, const Camera& camera) {
  Font* f = font();
  // With another generation the uvs would point into a texture that has since been filled
  // differently.
  if (f && generation_ == f->generation()) Graphic::draw(list, camera);
}

// Corners from the upper left, clockwise.
void Text::build(CanvasMesh& mesh) {
  mesh.texture = font()->texture().get();
  // The alpha of the text also scales rim and shadow, so that all fade together.
  std::uint32_t tint = toBytes(color_), rim = toBytes(outlineColor_.withAlpha(outlineColor_.a * color_.a));
  auto add = [&mesh](const Vec2(&c)[4], const Rect& uv, std::uint32_t color, Vec2 offset) {
    auto at = static_cast<std::uint32_t>(mesh.vertices.size());
    // Characters keep their corners from the lower left, the mesh begins at the upper left: hence
    // 1, 2, 3, 0.
    mesh.vertices.push_back({c[1] + offset, {uv.x, uv.y + uv.height}, color, 0});
    mesh.vertices.push_back({c[2] + offset, {uv.x + uv.width, uv.y + uv.height}, color, 0});
    mesh.vertices.push_back({c[3] + offset, {uv.x + uv.width, uv.y}, color, 0});
    mesh.vertices.push_back({c[0] + offset, {uv.x, uv.y}, color, 0});
    for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) mesh.indices.push_back(at + i);
  };
  auto addRims = [&](std::uint32_t color, Vec2 offset) {
    for (const Rim& r : rims_)
      if (characters_[r.of].visible)
        add({r.box.min(), {r.box.x, r.box.max().y}, r.box.max(), {r.box.max().x, r.box.y}}, r.uv, color,
            offset);
  };
  auto addLetters = [&](std::uint32_t color, Vec2 offset) {
    for (const Character& c : characters_)
      if (c.visible) add(c.corners, c.uv, color, offset);
  };
  bool shadowed = shadow_.x != 0 || shadow_.y != 0;
  // One layer for the letters, one more for a shadow and one for rims: 3 with both.
  mesh.layers = 1u + (shadowed ? 1 : 0) + (rims_.empty() ? 0 : 1);
  if (shadowed) {
    std::uint32_t dark = toBytes(shadowColor_.withAlpha(shadowColor_.a * color_.a));
    // The rims are the wider shape, so where there are any, they cast the shadow. Shadow, rims and
    // letters are added in this order so that the letters lie on top.
    rims_.empty() ? addLetters(dark, shadow_) : addRims(dark, shadow_);
  }
  addRims(rim, {});
  addLetters(tint, {});
}

}  // namespace engine
