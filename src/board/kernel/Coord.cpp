/*
 * Holds the parts of the coordinate types that need no inlining: field lists, text forms, length,
 * the table of quarter turns and helpers that build lists of coordinates.
 */
#include "board/kernel/Coord.h"

#include <fmt/format.h>

#include <cmath>

#include "engine/core/Errors.h"
#include "engine/types/Types.h"

namespace BoardEngine {

void Coord::fields(engine::Fields& f) {
  f("x", x), f("y", y);
}
void CoordFormation::fields(engine::Fields& f) {
  f("coords", coords);
}

float Coord::Magnitude() const {
  return std::sqrt(static_cast<float>(x * x + y * y));
}
std::string Coord::ToString() const {
  return fmt::format("[{},{}]", x, y);
}
TYPE(Coord, JsonId{"Coord"})

const std::array<CoordTransformation, 4> CoordTransformation::Rotations{
    {{1, 0, 0, 1}, {0, -1, 1, 0}, {-1, 0, 0, -1}, {0, 1, -1, 0}}};

const CoordTransformation& CoordTransformation::GetFromAngle(CoordAngle angle) {
  auto degrees = static_cast<std::int32_t>(angle);
  // An enum can carry a value outside its names, so the number is checked before it becomes an
  // index: 270 gives 3, while 45 throws.
  if (degrees < 0 || degrees > 270 || degrees % 90 != 0)
    throw engine::MissingKeyError(fmt::format("There is no turn by {} degrees", degrees));
  return Rotations[static_cast<std::size_t>(degrees / 90)];
}

std::vector<Coord> CoordTransformation::TranslateList(const std::vector<Coord>& coords, Coord translation) {
  // Works on a copy, so the caller's list stays as it was.
  std::vector<Coord> moved(coords);
  for (Coord& c : moved) c = c + translation;
  return moved;
}

std::vector<Coord> CoordTransformation::GetSquare(Coord min, Coord max) {
  std::vector<Coord> square;
  // From [0,0] to [1,2] this gives 6 coordinates. If a corner of min exceeds max on either axis,
  // the list is empty.
  for (std::int32_t x = min.x; x <= max.x; ++x)
    for (std::int32_t y = min.y; y <= max.y; ++y) square.emplace_back(x, y);
  return square;
}

}  // namespace BoardEngine

namespace DunmereGameBoard {

void Point::fields(engine::Fields& f) {
  f("x", x), f("y", y);
}

std::string Point::ToString() const {
  return fmt::format("x = {}, y = {}", x, y);
}

}  // namespace DunmereGameBoard
