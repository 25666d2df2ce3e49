/*
 * Defines the integer pairs that the board and its presentation count with. Coord is a position or
 * an offset, with the four unit directions as constants; CoordTransformation turns it about the
 * origin by quarter turns, and CoordFormation holds a list of them. Point has similar arithmetic
 * but also multiplies and divides by component, and borrows its length from Coord. They are plain
 * values without bounds checks, so the grid has to judge whether a position exists.
 */
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/math/Math.h"
#include "engine/types/Fields.h"

namespace BoardEngine {

// A position or offset on the board: x counts columns from the left, y rows from the bottom.
struct Coord {
  std::int32_t x = 0, y = 0;

  constexpr Coord() = default;
  constexpr Coord(std::int32_t nx, std::int32_t ny) : x(nx), y(ny) {}
  // Index 0 is x; any other index gives y, without a check.
  constexpr std::int32_t operator[](int i) const { return i == 0 ? x : y; }
  constexpr std::int32_t& operator[](int i) { return i == 0 ? x : y; }

  friend constexpr Coord operator+(Coord a, Coord b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr Coord operator-(Coord a, Coord b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr Coord operator-(Coord a) { return {-a.x, -a.y}; }
  friend constexpr Coord operator*(Coord a, std::int32_t f) { return {a.x * f, a.y * f}; }
  friend constexpr bool operator==(Coord, Coord) = default;

  float Magnitude() const;
  std::string ToString() const;  // [3,5]
  engine::Vec2 ToVector2() const { return {static_cast<float>(x), static_cast<float>(y)}; }
  engine::Vec3 ToVector3() const { return {static_cast<float>(x), static_cast<float>(y), 0}; }

  void fields(engine::Fields& f);

  static const Coord Up, Down, Left, Right, Zero;
};
// Defined after the struct, because a constexpr member of type Coord needs the type to be
// complete.
inline constexpr Coord Coord::Up{0, 1}, Coord::Down{0, -1}, Coord::Left{-1, 0}, Coord::Right{1, 0},
    Coord::Zero{0, 0};

enum class CoordAngle : std::int32_t { Angle0 = 0, Angle90 = 90, Angle180 = 180, Angle270 = 270 };

// A quarter turn of coordinates.
struct CoordTransformation {
  // Where the unit steps land: Right goes to (x0, x1) and Up to (y0, y1).
  std::int32_t x0, x1, y0, y1;

  static const std::array<CoordTransformation, 4> Rotations;  // clockwise: 0, 90, 180, 270 degrees
  // Takes the four named angles and throws MissingKeyError for other values.
  static const CoordTransformation& GetFromAngle(CoordAngle angle);
  static constexpr Coord Rotate(Coord c, const CoordTransformation& t) {
    // By 90 degrees, with {0, -1, 1, 0}, Right [1,0] becomes [0,-1], which is Down, and Up becomes
    // Right.
    return {t.x0 * c.x + t.y0 * c.y, t.x1 * c.x + t.y1 * c.y};
  }
  static std::vector<Coord> TranslateList(const std::vector<Coord>& coords, Coord translation);
  // Both corners included, column by column.
  static std::vector<Coord> GetSquare(Coord min, Coord max);
};

struct CoordFormation {
  std::vector<Coord> coords;
  // These two let a formation stand directly in a range-based for loop.
  auto begin() const { return coords.begin(); }
  auto end() const { return coords.end(); }
  void fields(engine::Fields& f);
};

// Left, right, up, down; no bounds check.
constexpr std::array<Coord, 4> GetNeighbors(Coord at) {
  // The order differs from Cells::GetNeighbors, which goes left, up, right, down; code that
  // depends on order cannot exchange the two.
  return {at + Coord::Left, at + Coord::Right, at + Coord::Up, at + Coord::Down};
}

}  // namespace BoardEngine

namespace DunmereGameBoard {

using namespace BoardEngine;

// An integer pair of the presentation: sizes and steps of meshes and masks.
struct Point {
  std::int32_t x = 0, y = 0;

  constexpr Point() = default;
  // Not explicit, so a plain number can stand for a pair: dividing by 2 divides both components by
  // 2.
  constexpr Point(std::int32_t both) : x(both), y(both) {}
  constexpr Point(std::int32_t x, std::int32_t y) : x(x), y(y) {}

  friend constexpr Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr Point operator-(Point a) { return {-a.x, -a.y}; }
  friend constexpr Point operator*(Point a, Point b) { return {a.x * b.x, a.y * b.y}; }
  friend constexpr Point operator*(Point a, std::int32_t f) { return {a.x * f, a.y * f}; }
  // A component divided by nothing gives nothing.
  friend constexpr Point operator/(Point a, Point b) { return {b.x ? a.x / b.x : 0, b.y ? a.y / b.y : 0}; }
  friend constexpr bool operator==(Point, Point) = default;

  // The same clockwise quarter turn as the 90 degree entry of Rotations: (1, 0) becomes (0, -1).
  constexpr Point Rotate() const { return {y, -x}; }
  float Length() const { return BoardEngine::Coord(x, y).Magnitude(); }
  // Taken per component, so the result may equal neither input: (1, 5) and (3, 2) give (3, 5).
  constexpr Point Max(Point o) const { return {x > o.x ? x : o.x, y > o.y ? y : o.y}; }
  constexpr Point Min(Point o) const { return {x < o.x ? x : o.x, y < o.y ? y : o.y}; }
  static constexpr bool AreAdjacent(Point a, Point b) {
    Point d = a - b;
    // The squared distance is 1 only for a single step along one axis; a diagonal gives 2 and
    // equal points give 0.
    return d.x * d.x + d.y * d.y == 1;
  }
  std::string ToString() const;  // x = 3, y = 5

  void fields(engine::Fields& f);
};

}  // namespace DunmereGameBoard
