#include "bake/Lathe.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/math/Math.h"
#include "engine/types/JsonText.h"

namespace bake {

using engine::List;
using engine::Table;

namespace {

using Outline = std::vector<engine::Vec2>;

struct Lists {
  List vertices, texture, colors, triangles;
  void add(engine::Vec3 at, engine::Vec2 uv, bool isEdge) {
    auto exact = [](float v) { return std::round(static_cast<double>(v) * 10000) / 10000; };
    vertices.push_back(List{exact(at.x), exact(at.y), exact(at.z)});
    texture.push_back(List{exact(uv.x), exact(uv.y)});
    colors.push_back(isEdge ? "#FFFFFF00" : "#FFFFFF");
  }
  void connect(std::initializer_list<int> corners) {
    for (int corner : corners) triangles.push_back(corner);
  }
};

Lists arm(const Outline& outline, int sides, float height, const engine::Rect& uv, bool upright) {
  float widest = 0;
  for (engine::Vec2 p : outline) widest = std::max(widest, p.y);
  Lists mesh;
  const float length = outline.back().x - outline.front().x;
  for (const engine::Vec2& ring : outline)
    for (int side = 0; side <= sides; ++side) {
      const float angle = engine::pi * (1 - static_cast<float>(side) / static_cast<float>(sides));
      const float x = ring.y * std::cos(angle), y = 2 * ring.y * height * std::sin(angle);
      const float along = (ring.x - outline.front().x) / length, across = 0.5f - x / widest / 2;
      mesh.add(
          {x, y, ring.x},
          uv.min() + uv.size() * (upright ? engine::Vec2{across, 1 - along} : engine::Vec2{along, across}),
          side == 0 || side == sides || &ring == &outline.back());
    }
  const int row = sides + 1;
  for (int a = 0; a < static_cast<int>(mesh.vertices.size()) - row; ++a)
    if (a % row != sides) mesh.connect({a, a + row, a + row + 1, a, a + row + 1, a + 1});
  return mesh;
}

// Nothing but the order of its triangles tells what hides what: those at the back come first.
Lists bell(const Outline& outline, int sides, float droop) {
  std::vector<float> way{0};  // along the outline
  for (std::size_t i = 1; i < outline.size(); ++i)
    way.push_back(way.back() + engine::distance(outline[i - 1], outline[i]));
  Lists mesh;
  const int rings = static_cast<int>(outline.size()) - 1, row = sides + 1, top = rings * row;
  for (std::size_t i = 0; i < outline.size(); ++i)
    for (int side = 0; side <= (static_cast<int>(i) < rings ? sides : 0); ++side) {
      const float angle = 2 * engine::pi * static_cast<float>(side % sides) / static_cast<float>(sides);
      const float x = std::sin(angle), z = std::cos(angle), out = 1 - way[i] / way.back();
      mesh.add({outline[i].x * x, outline[i].y + droop * out * out * z, outline[i].x * z},
               {0.5f + out * x / 2, 0.5f + out * z / 2}, i == 0);
    }
  for (int step = 0; step < sides; ++step) {
    const int side = step % 2 == 0 ? step / 2 : sides - 1 - step / 2, last = top - row + side;
    for (int a = side; a < last; a += row) mesh.connect({a, a + 1, a + row + 1, a, a + row + 1, a + row});
    mesh.connect({last, last + 1, top});
  }
  return mesh;
}

}  // namespace

std::string turnProfile(const std::string& profile, const std::filesystem::path& file) {
  const engine::Value from = engine::readJson(profile, file.string());
  const int sides = static_cast<int>(from["sides"].number(8));
  const auto height = static_cast<float>(from["height"].number(0.5));
  const bool isBell = from["bell"].truth();
  engine::Rect uv{0, 0, 1, 1};
  Outline outline;
  if (const List* points = from["profile"].asList())
    for (const engine::Value& point : *points)
      if (!fromValue(point, outline.emplace_back())) outline.clear();
  const bool uvFits = from["uv"].isNull() || fromValue(from["uv"], uv);
  auto along = isBell ? &engine::Vec2::y : &engine::Vec2::x;
  const bool rises =
      std::ranges::adjacent_find(outline, std::ranges::greater_equal{}, along) == outline.end();
  const bool closes = !isBell || (!outline.empty() && outline.back().x == 0);
  if (outline.size() < 2 || !rises || !closes || sides < 2 || sides > 100 || !(height > 0) || !uvFits)
    throw std::runtime_error(file.string() + ": not the profile of a mesh");
  Lists mesh = isBell ? bell(outline, sides, static_cast<float>(from["droop"].number()))
                      : arm(outline, sides, height, uv, from["upright"].truth());
  Table made{{"vertices", std::move(mesh.vertices)},
             {"uv", std::move(mesh.texture)},
             {"triangles", std::move(mesh.triangles)}};
  if (from["softEdges"].truth()) made.set("colors", std::move(mesh.colors));
  return engine::writeJson(std::move(made));
}

}  // namespace bake
