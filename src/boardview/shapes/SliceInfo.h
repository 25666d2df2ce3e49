/*
 * Works out the nine cells of a stretchable frame from four cuts on each axis. The constructors
 * fill xValues and yValues, either as lengths or as shares of a picture, and GetRect picks two
 * neighbouring cuts per axis for the part asked for.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "engine/math/Math.h"

namespace DunmereGameBoard {

// Whole pixels from the lower left of a picture.
struct RectOffset {
  std::int32_t left = 0, right = 0, top = 0, bottom = 0;
};

// Cuts a rectangle into four corners, four edges and a centre, for frames that stretch.
class SliceInfo {
 public:
  // The numbers index the table in GetRect, so both must change together.
  enum class Part : std::int32_t {
    Left = 0,
    Top = 1,
    Bottom = 2,
    Center = 3,
    Right = 4,
    TopLeft = 5,
    TopRight = 6,
    BottomRight = 7,
    BottomLeft = 8
  };
  struct FloatRectOffset {
    float left = 0, right = 0, top = 0, bottom = 0;
    // Takes bottom before top, unlike the order of the fields.
    FloatRectOffset(float l, float r, float b, float t) : left(l), right(r), top(t), bottom(b) {}
    void Translate(float x, float y) {
      left += x;
      right += x;
      top += y;
      bottom += y;
    }
    std::array<engine::Vec2, 4> AsVectors() const {
      // Lower left, lower right, upper left, upper right.
      return {{{left, bottom}, {right, bottom}, {left, top}, {right, top}}};
    }
  };

  // The cuts of both axes.
  explicit SliceInfo(std::span<const float, 4> values) {
    std::ranges::copy(values, xValues.begin());
    yValues = xValues;
  }
  // A total of 10 with an edge of 2 cuts at 0, 2, 8 and 10. yValues copies xValues, which must
  // stay declared first.
  SliceInfo(float total, float edge) : xValues{0, edge, total - edge, total}, yValues(xValues) {}
  // Texture coordinates of a frame cut out of a picture.
  SliceInfo(RectOffset area, std::int32_t edgeSize, std::int32_t totalImageX, std::int32_t totalImageY)
      : xValues(Cuts(area.left, area.right, edgeSize, totalImageX)),
        yValues(Cuts(area.bottom, area.top, edgeSize, totalImageY)) {}

  FloatRectOffset GetRect(Part part) const {
    // Column and row of each part's first cut, counted from the lower left: TopRight has {2, 2}
    // and spans cuts 2 to 3 both ways.
    static constexpr std::array<std::array<std::size_t, 2>, 9> first{
        {{0, 1}, {1, 2}, {1, 0}, {1, 1}, {2, 1}, {0, 2}, {2, 2}, {2, 0}, {0, 0}}};
    auto [x, y] = first.at(static_cast<std::size_t>(part));
    return {xValues[x], xValues[x + 1], yValues[y], yValues[y + 1]};
  }

  std::array<float, 4> xValues{0, 0.1f, 0.9f, 1}, yValues{0, 0.1f, 0.9f, 1};

 private:
  static std::array<float, 4> Cuts(std::int32_t from, std::int32_t to, std::int32_t edge,
                                   std::int32_t total) {
    auto share = [&](std::int32_t at) { return static_cast<float>(at) / static_cast<float>(total); };
    // Pixels 10 to 50 with an edge of 5 in a picture of 100 give 0.1, 0.15, 0.45 and 0.5.
    return {share(from), share(from + edge), share(to - edge), share(to)};
  }
};

}  // namespace DunmereGameBoard
