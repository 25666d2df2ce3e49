#pragma once

#include "engine/canvas/Font.h"
#include "engine/canvas/Graphic.h"
#include "engine/core/Event.h"

namespace engine {

// Text in its rectangle, at the screen's own sharpness.
class Text final : public Graphic, public ILayoutSize {
 public:
  enum class Align : std::int32_t { Left = 0, Center = 1, Right = 2 };
  enum class Vertical : std::int32_t { Top = 0, Middle = 1, Bottom = 2 };
  struct Character {
    char32_t code = 0;
    bool visible = true;  // false for spaces and breaks, or when a caller hides it
    Vec2 corners[4];      // lower left, upper left, upper right, lower right
    Rect uv;
  };
  static Event<Text&> textChanged;  // after its characters were made anew

  void fields(Fields& f) override {
    Graphic::fields(f);
    f("text", text_), f("font", font_), f("size", size_), f("align", align_), f("vertical", vertical_), f("wrap", wrap_);
    f("shrink", shrink_), f("outline", outline_), f("outlineColor", outlineColor_), f("lineSpacing", lineSpacing_);
  }
  const std::string& text() const { return text_; }
  void setText(std::string text) {
    if (text == text_) return;
    text_ = std::move(text);
    renew();
  }
  float size() const { return size_; }
  void setSize(float size) { size_ = size, renew(); }
  void setFont(Asset<Font> font) { font_ = std::move(font), renew(); }
  void setAlign(Align align, Vertical vertical) { align_ = align, vertical_ = vertical, renew(); }
  void setWrap(bool wrap) { wrap_ = wrap, renew(); }
  void setOutline(float width, Color color) { outline_ = width, outlineColor_ = color, renew(); }
  void loaded() override { renew(); }

  Vec2 preferredSize() const override;
  Rect textBounds();
  void rebuildNow();
  // Of the present layout. Changes to them show once pushed, and hold until the text is laid out anew.
  std::vector<Character>& characters();
  void pushCharacters() { edited_ = true, markDirty(); }

 protected:
  void build(Built& mesh) override;

 private:
  struct Line {
    std::string_view text;
    std::vector<Font::Placed> glyphs;
    float width = 0;
    std::size_t from = 0;
  };
  void renew() {
    laidOut_ = edited_ = false;
    markDirty();
    if (object() && object()->rect()) object()->rect()->markForDrivers();
  }
  Font* font() const;
  int pixels(float units) const;
  std::vector<Line> lines(Font& font, int pixels, float width) const;
  void placeCharacters(Font* font);
  void layOut();

  std::string text_;
  Asset<Font> font_;
  float size_ = 36, outline_ = 0, lineSpacing_ = 1;
  Align align_ = Align::Center;
  Vertical vertical_ = Vertical::Middle;
  bool wrap_ = false, shrink_ = false;
  Color outlineColor_{0, 0, 0, 1};

  std::vector<Character> characters_;
  std::vector<Rect> outlineBoxes_, outlineUv_;
  Vec2 laidOutIn_{-1, -1};
  std::uint32_t generation_ = 0;
  bool laidOut_ = false, edited_ = false;
};
using TextAlign = Text::Align;
using TextVertical = Text::Vertical;
ENUM(TextAlign, Left, Center, Right)
ENUM(TextVertical, Top, Middle, Bottom)

}  // namespace engine
