#pragma once

#include "engine/canvas/Font.h"
#include "engine/canvas/Graphic.h"
#include "engine/core/Event.h"

namespace engine {

// Text in its rectangle, at the screen's own sharpness. A line may break at spaces and at U+000D, which has
// no width.
class Text final : public Graphic, public ILayoutSize {
 public:
  enum class Align : std::int32_t { Left = 0, Center = 1, Right = 2 };
  enum class Vertical : std::int32_t { Top = 0, Middle = 1, Bottom = 2 };
  struct Character {
    char32_t code = 0;
    bool visible = true;  // false for spaces and breaks, or when a caller hides it
    Vec2 corners[4];      // lower left, upper left, upper right, lower right
    Rect uv;
    std::size_t byte = 0;       // of the text
    float left = 0, right = 0;  // the room it takes in its line
  };
  static Event<Text&> textChanged;  // after its characters were made anew

  void fields(Fields& f) override;
  void enabledChanged(bool on) override;
  void loaded() override { renew(); }
  void fieldsWritten() override { renew(); }
  void draw(DrawList& list, const Camera& camera) override;

  const std::string& text() const { return text_; }
  void setText(std::string text) {
    if (text != text_) {
      text_ = std::move(text);
      renew();
    }
  }
  float size() const { return size_; }
  void setSize(float size) {
    size_ = size;
    renew();
  }
  void setAlign(Align align, Vertical vertical) {
    align_ = align;
    vertical_ = vertical;
    renew();
  }
  void setWrap(bool wrap) {
    wrap_ = wrap;
    renew();
  }
  void setShrink(bool shrink) {
    shrink_ = shrink;
    renew();
  }
  void setOutline(float width, Color color) {
    outline_ = width;
    outlineColor_ = color;
    renew();
  }
  void setShadow(Vec2 offset, Color color) {
    shadow_ = offset;
    shadowColor_ = color;
    renew();
  }

  Font* font() const;

  Vec2 preferredSize() const override;
  Rect textBounds();
  void rebuildNow();
  // Of a text of one line: where the letter that begins at that byte would stand, and the other way round.
  float placeOf(std::size_t byte);
  std::size_t byteAt(float x);
  // Of the present layout. Changes to them show once pushed, and hold until the text is laid out anew.
  std::vector<Character>& characters();
  void pushCharacters() {
    edited_ = true;
    markDirty();
  }

  static void prepareAll();  // before a frame is drawn: glyphs must not change while it is gathered

 protected:
  void build(CanvasMesh& mesh) override;

 private:
  struct Line {
    std::vector<Font::Placed> glyphs;
    std::size_t from = 0;  // byte of the text
    float width = 0;
  };
  void renew();
  // Lengths in ems of the text.
  std::vector<Line> breakLines(Font& font, float width) const;
  float heightOf(const Font& font, std::size_t lines) const;
  float fittingSize(Font& font, std::vector<Line>& lines) const;
  float screenScale() const;  // pixels of the screen for one unit
  void layOut();
  void prepare();

  std::string text_;
  Asset<Font> font_;
  float size_ = 36, lineSpacing_ = 1, outline_ = 0;
  Align align_ = Align::Center;
  Vertical vertical_ = Vertical::Middle;
  bool wrap_ = false, shrink_ = false;
  Color outlineColor_{0, 0, 0, 1}, shadowColor_{0, 0, 0, 0.35f};
  Vec2 shadow_;

  struct Rim {
    Rect box, uv;
    std::size_t of;  // the character
  };
  std::vector<Character> characters_;
  std::vector<Rim> rims_;
  Vec2 laidOutIn_{-1, -1};
  float laidOutScale_ = 0, seenScale_ = 0;
  bool moves_ = false;            // its scale has changed since the last frame
  std::uint32_t generation_ = 0;  // of the font's texture; 0: not laid out
  bool edited_ = false;
};
using TextAlign = Text::Align;
using TextVertical = Text::Vertical;
ENUM(TextAlign, Left, Center, Right)
ENUM(TextVertical, Top, Middle, Bottom)

}  // namespace engine
