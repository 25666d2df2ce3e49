#include "bake/Lathe.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/math/Math.h"
#include "engine/types/JsonText.h"

namespace bake {

using engine::List;
using engine::Table;

std::string turnProfile(const std::string& profile, const std::filesystem::path& file) {
  const engine::Value from = engine::readJson(profile, file.string());
  const int sides = static_cast<int>(from["sides"].number(8));
  const auto height = static_cast<float>(from["height"].number(0.5));
  engine::Rect uv{0, 0, 1, 1};
  std::vector<engine::Vec2> outline;
  if (const List* points = from["profile"].asList())
    for (const engine::Value& point : *points)
      if (!fromValue(point, outline.emplace_back())) outline.clear();
  const bool uvFits = from["uv"].isNull() || fromValue(from["uv"], uv);
  const bool rises =
      std::ranges::adjacent_find(outline, [](auto a, auto b) { return !(a.x < b.x); }) == outline.end();
  if (outline.size() < 2 || !rises || sides < 2 || sides > 100 || !(height > 0) || !uvFits)
    throw std::runtime_error(file.string() + ": not the profile of a mesh");
  float widest = 0;
  for (engine::Vec2 p : outline) widest = std::max(widest, p.y);

  auto exact = [](float v) { return std::round(static_cast<double>(v) * 10000) / 10000; };
  const float length = outline.back().x - outline.front().x;
  List vertices, texture, triangles;
  for (engine::Vec2 ring : outline)
    for (int side = 0; side <= sides; ++side) {
      const float angle = engine::pi * (1 - static_cast<float>(side) / static_cast<float>(sides));
      const float x = ring.y * std::cos(angle), y = 2 * ring.y * height * std::sin(angle);
      vertices.push_back(List{exact(x), exact(y), exact(ring.x)});
      texture.push_back(List{exact(uv.x + uv.width * (ring.x - outline.front().x) / length),
                             exact(uv.y + uv.height * (0.5f - x / widest / 2))});
    }
  const int row = sides + 1;
  for (int a = 0; a < static_cast<int>(vertices.size()) - row; ++a)
    if (a % row != sides)
      for (int corner : {a, a + row, a + row + 1, a, a + row + 1, a + 1}) triangles.push_back(corner);
  return engine::writeJson(Table{
      {"vertices", std::move(vertices)}, {"uv", std::move(texture)}, {"triangles", std::move(triangles)}});
}

}  // namespace bake
