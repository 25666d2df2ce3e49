#pragma once

#include "engine/canvas/Graphic.h"

namespace engine {

// How one element wants to be treated by the group above it.
class LayoutElement final : public Component {
 public:
  void fields(Fields& f) override {
    f("ignoreLayout", ignoreLayout_), f("minimum", minimum), f("preferred", preferred),
        f("flexible", flexible);
  }
  void enabledChanged(bool) override { changed(); }
  void fieldsWritten() override { changed(); }  // by a clip
  bool ignoreLayout() const { return ignoreLayout_; }
  void setIgnoreLayout(bool ignore) {
    ignoreLayout_ = ignore;
    changed();
  }
  void changed();

  // Below 0: not given. Spare room goes to the flexible ones, in proportion.
  Vec2 minimum{-1, -1}, preferred{-1, -1}, flexible{-1, -1};

 private:
  bool ignoreLayout_ = false;
};

// Places the rectangles right below it, in sibling order. Only active ones count.
class LayoutGroup : public Component, public RectDriver, public ILayoutSize {
 public:
  enum class Align : std::int32_t {
    UpperLeft = 0,
    UpperCenter = 1,
    UpperRight = 2,
    MiddleLeft = 3,
    MiddleCenter = 4,
    MiddleRight = 5,
    LowerLeft = 6,
    LowerCenter = 7,
    LowerRight = 8
  };
  void enabledChanged(bool on) override;
  void loaded() override { changed(); }
  void fields(Fields& f) override { f("padding", padding), f("spacing", spacing), f("align", align); }
  void changed();

  Vec4 padding;  // left, bottom, right, top
  Vec2 spacing;
  Align align = Align::UpperLeft;

  struct Wish {
    Vec2 minimum, preferred, flexible;
  };
  static Wish wishOf(const RectPlace* element);

 protected:
  std::vector<RectPlace*> elements() const;
  // Puts an element's lower left corner there, measured from the group's own.
  void put(RectPlace* element, Vec2 corner, Vec2 size) const;
};
using LayoutGroupAlign = LayoutGroup::Align;
ENUM(LayoutGroupAlign, UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft,
     LowerCenter, LowerRight)

// A row or a column.
class LineLayoutGroup : public LayoutGroup {
 public:
  void fields(Fields& f) override {
    LayoutGroup::fields(f);
    f("controlWidth", controlWidth), f("controlHeight", controlHeight), f("expandWidth", expandWidth),
        f("expandHeight", expandHeight);
  }
  void drive() override;
  Vec2 preferredSize() const override;

  bool controlWidth = false, controlHeight = false;  // gives the elements the size they prefer
  bool expandWidth = false, expandHeight = false;    // shares spare room out among them

 protected:
  explicit LineLayoutGroup(bool vertical) : vertical_(vertical) {}

 private:
  Wish sizesOf(const RectPlace* element) const;
  bool vertical_;
};
struct HorizontalLayoutGroup final : LineLayoutGroup {
  HorizontalLayoutGroup() : LineLayoutGroup(false) {}
};
struct VerticalLayoutGroup final : LineLayoutGroup {
  VerticalLayoutGroup() : LineLayoutGroup(true) {}
};

class GridLayoutGroup final : public LayoutGroup {
 public:
  void fields(Fields& f) override {
    LayoutGroup::fields(f);
    f("cellSize", cellSize), f("columns", columns);
  }
  void drive() override;
  Vec2 preferredSize() const override;
  Vec2 cellSize{100, 100};
  std::int32_t columns = 0;  // 0: as many as fit

 private:
  std::int32_t columnCount(std::size_t elements) const;
};

// Reads are right after any change; this also tells components at once of sizes that have changed, from here
// down.
void rebuildLayout(RectPlace& rect);
// What a layout would give it.
Vec2 preferredSize(const RectPlace& rect);

}  // namespace engine
