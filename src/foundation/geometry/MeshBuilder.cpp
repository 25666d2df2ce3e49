/*
 * Appends quads to four arrays that are handed to a mesh as a whole. The vertices, uvs and colors
 * grow together, one entry per corner, and triangles holds indices into them. AddQuad,
 * AddInsetQuad and Combine therefore note the vertex count before they append, and shift their
 * indices by it.
 */
#include "foundation/geometry/MeshBuilder.h"

using namespace engine;

void MeshBuilder::Clear() {
  vertices.clear();
  uvs.clear();
  colors.clear();
  triangles.clear();
}

void MeshBuilder::AddCorners(const Mat4& world, Vec2 size, Rect textureCoords, Color color) {
  static constexpr Vec2 corners[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  for (Vec2 corner : corners) {
    vertices.push_back(world.projected(corner * size));
    // Maps -1..1 to 0..1: corner (1, -1) gives (1, 0), the far end of the rect in x at its minimum
    // y.
    uvs.push_back(textureCoords.min() + (corner + Vec2{1, 1}) * 0.5f * textureCoords.size());
    colors.push_back(color);
  }
}

void MeshBuilder::AddQuad(const Mat4& world, Vec2 size, Rect textureCoords, Color color, bool flip) {
  // The second row winds the triangles the other way round, so that they face the opposite side.
  static constexpr std::uint32_t order[2][6] = {{0, 2, 1, 0, 3, 2}, {0, 1, 2, 0, 2, 3}};
  auto base = static_cast<std::uint32_t>(vertices.size());
  AddCorners(world, size, textureCoords, color);
  for (std::uint32_t i : order[flip]) triangles.push_back(base + i);
}

void MeshBuilder::AddInsetQuad(const Mat4& world, Vec2 size, Rect textureCoords, Color color, Color edgeColor,
                               float edgeWidth, bool flip) {
  // Indices 0 to 3 are the outer corners and 4 to 7 the inner ones: eight triangles for the band,
  // then two for the middle.
  static constexpr std::uint32_t order[2][30] = {
      {0, 4, 5, 0, 5, 1, 1, 5, 6, 1, 6, 2, 2, 6, 7, 2, 7, 3, 3, 7, 4, 3, 4, 0, 4, 7, 6, 4, 6, 5},
      {0, 5, 4, 0, 1, 5, 1, 6, 5, 1, 2, 6, 2, 7, 6, 2, 3, 7, 3, 4, 7, 3, 0, 4, 4, 6, 7, 4, 5, 6}};
  auto base = static_cast<std::uint32_t>(vertices.size());
  AddCorners(world, size, textureCoords, edgeColor);
  AddCorners(world, size * edgeWidth, textureCoords, color);
  for (std::uint32_t i : order[flip]) triangles.push_back(base + i);
}

void MeshBuilder::TransformVertices(const Mat4& world) {
  for (Vec3& vertex : vertices) vertex = world.projected(vertex);
}

void MeshBuilder::Combine(const MeshBuilder& source) {
  auto base = static_cast<std::uint32_t>(vertices.size());
  auto append = [](auto& to, const auto& from) { to.insert(to.end(), from.begin(), from.end()); };
  append(vertices, source.vertices);
  append(uvs, source.uvs);
  append(colors, source.colors);
  // With 4 vertices already present, index 2 of the source becomes 6.
  for (std::uint32_t i : source.triangles) triangles.push_back(base + i);
}

void MeshBuilder::ApplyToMesh(Mesh& mesh) const {
  mesh.setVertices(vertices);
  mesh.setUv(uvs);
  mesh.setColors(colors);
  mesh.setTriangles(triangles);
}
