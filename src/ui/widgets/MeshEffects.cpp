/*
 * Reworks the vertices of a graphic after it has built them: colours by letter or gradient, an
 * outline, texture coordinates from positions, and a bend. Effects that recolour change vertices
 * in place from the top layer on, leaving layers below, such as shadows, alone. The outline and
 * the bend take the mesh as a list of triangles and put a new list back.
 */
#include "ui/widgets/MeshEffects.h"

#include <algorithm>
#include <cmath>

using engine::Vertex;

namespace QuellarModules::CanvasViews {

TYPE(MultiColorText)
TYPE(OutlineWidget)
TYPE(UVRectMeshEffect)
TYPE(WidgetGradientHorizontal)
TYPE(WidgetGradientVertical)

void MultiColorText::ModifyMesh(CanvasMesh& mesh) {
  if (!activeAndEnabled() || colors.empty()) return;
  // Four vertices make a letter. With three colours, vertices 0 to 3 take the first and 12 to 15
  // take it again.
  for (std::size_t first = mesh.topLayer(), i = first; i < mesh.vertices.size(); ++i)
    mesh.vertices[i].color = toBytes(colors[(i - first) / 4 % colors.size()]);
}

void OutlineWidget::ModifyMesh(CanvasMesh& mesh) {
  if (!activeAndEnabled()) return;
  constexpr Vec2 directions[] = {{-1, -1}, {-1, 0}, {-1, 1}, {0, -1}, {0, 1}, {1, -1}, {1, 0}, {1, 1}};
  const std::vector<Vertex> source = mesh.triangles();
  const std::uint32_t tint = toBytes(color);
  std::vector<Vertex> all;
  // Eight shifted copies and the original.
  all.reserve(source.size() * 9);
  for (Vec2 direction : directions)
    for (Vertex v : source) {
      v.position += direction * amount;
      float own = static_cast<float>(v.color >> 24) / 255;
      auto alpha = static_cast<std::uint32_t>(engine::clamp01(std::pow(own, alphaMultiplier)) * 255);
      // Takes the tint's colour, and multiplies its alpha by the vertex's own so that the outline
      // fades with the graphic. An opaque vertex with a tint alpha of 128 gives 128.
      v.color = (tint & 0xFFFFFF) | alpha * (tint >> 24) / 255 << 24;
      all.push_back(v);
    }
  // The original comes last, so it is drawn over its outline.
  all.insert(all.end(), source.begin(), source.end());
  mesh.setTriangles(std::move(all));
  mesh.layers = 1;
}

void UVRectMeshEffect::ModifyMesh(CanvasMesh& mesh) {
  // At a scale of 0.01, a graphic 300 units wide spans three widths of the texture.
  for (Vertex& v : mesh.vertices) v.uv = v.position.xy() * scaleMultiplier;
}

void WidgetGradientBase::ModifyMesh(CanvasMesh& mesh) {
  if (!activeAndEnabled()) return;
  const std::uint32_t top = toBytes(topColor_), bottom = toBytes(bottomColor_);
  for (std::size_t i = mesh.topLayer(); i < mesh.vertices.size(); ++i)
    mesh.vertices[i].color = GetColor(mesh.vertices[i].position, top, bottom);
}

std::uint32_t WidgetGradientBase::Between(std::uint32_t top, std::uint32_t bottom, float share) {
  std::uint32_t mixed = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    auto from = static_cast<float>(top >> shift & 0xFF), to = static_cast<float>(bottom >> shift & 0xFF);
    // Each byte is mixed alone: 200 to 100 at a share of 0.25 gives 175. The share must lie within
    // 0 and 1, or a result could leave its byte and spoil the next; both gradients clamp it.
    mixed |= static_cast<std::uint32_t>(from + (to - from) * share) << shift;
  }
  return mixed;
}

}  // namespace QuellarModules::CanvasViews

namespace Dunmere::UI {

TYPE(UIBendWidget)

void UIBaseWidget::GetMinMax(const std::vector<Vertex>& verts, engine::Vec2& min, engine::Vec2& max) {
  if (verts.empty()) return;
  min = max = verts[0].position.xy();
  for (const Vertex& v : verts) {
    min = {std::min(min.x, v.position.x), std::min(min.y, v.position.y)};
    max = {std::max(max.x, v.position.x), std::max(max.y, v.position.y)};
  }
}

void UIBendWidget::ModifyMesh(engine::CanvasMesh& mesh) {
  if (!activeAndEnabled()) return;
  std::vector<Vertex> all = mesh.triangles();
  engine::Vec2 min, max;
  GetMinMax(all, min, max);
  // The lower limit keeps the division below from dividing by zero when there is no bend set.
  const float circle = std::max(bendAmount, 5.0f), high = max.y - min.y;
  const engine::Vec2 middle = (min + max) / 2;
  for (Vertex& v : all) {
    // Distance from the middle becomes an angle: 50 units on a circle of 100 are half a radian.
    // Height becomes distance from the centre, so vertices with the same x stay on one ray.
    float angle = (v.position.x - middle.x) / circle, radius = circle + high / 2 + v.position.y;
    v.position = {middle.x + std::sin(angle) * radius, middle.y - bendAmount + std::cos(angle) * radius, 0};
  }
  mesh.setTriangles(std::move(all));
}

}  // namespace Dunmere::UI
