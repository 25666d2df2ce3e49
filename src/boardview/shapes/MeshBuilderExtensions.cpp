/*
 * Passes a builder's lists to an engine mesh, appends lists from another builder or from a mesh,
 * and turns triangles over. Append and Flip do the list work; joining two shapes is left to the
 * builder's own Combine.
 */
#include "boardview/shapes/MeshBuilderExtensions.h"

#include <utility>

namespace DunmereGameBoard::MeshBuilderExtensions {
namespace {

template <class T>
void Append(std::vector<T>& to, const std::vector<T>& from) {
  to.insert(to.end(), from.begin(), from.end());
}
void Flip(std::vector<std::uint32_t>& triangles) {
  // Swapping two corners reverses the winding: (0, 1, 2) becomes (0, 2, 1). One or two numbers
  // left over at the end stay as they are.
  for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) std::swap(triangles[i + 1], triangles[i + 2]);
}

}  // namespace

void ApplyToMeshNoAlloc(const MeshBuilder& builder, engine::Mesh& mesh) {
  builder.ApplyToMesh(mesh);
}
void ApplyToVerticesNoAlloc(const MeshBuilder& builder, engine::Mesh& mesh) {
  mesh.setVertices(builder.vertices);
}
void ApplyToMeshFlipped(const MeshBuilder& builder, engine::Mesh& mesh) {
  builder.ApplyToMesh(mesh);
  // Turned in a copy, so the builder keeps its own winding.
  std::vector<std::uint32_t> turned = builder.triangles;
  Flip(turned);
  mesh.setTriangles(std::move(turned));
}

void CopyFrom(MeshBuilder& builder, const MeshBuilder& other) {
  Append(builder.vertices, other.vertices);
  Append(builder.uvs, other.uvs);
  Append(builder.colors, other.colors);
  Append(builder.triangles, other.triangles);
}
void UpdateFromMesh(MeshBuilder& builder, const engine::Mesh& mesh) {
  Append(builder.vertices, mesh.vertices());
  Append(builder.uvs, mesh.uv());
  Append(builder.colors, mesh.colors());
  Append(builder.triangles, mesh.triangles());
}
void FlipTriangles(MeshBuilder& builder) {
  Flip(builder.triangles);
}
void CombineWithMatrix(MeshBuilder& builder, const MeshBuilder& source, const engine::Mat4& matrix) {
  // Taken before Combine, so only the new vertices are moved: with 4 present and 3 added, those at
  // 4 to 6.
  const std::size_t first = builder.vertices.size();
  builder.Combine(source);
  for (std::size_t i = first; i < builder.vertices.size(); ++i)
    builder.vertices[i] = matrix.point(builder.vertices[i]);
}

}  // namespace DunmereGameBoard::MeshBuilderExtensions
