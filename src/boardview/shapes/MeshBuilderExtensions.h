#pragma once

#include "foundation/geometry/MeshBuilder.h"

// What meshes that change in every frame need of their builder.
namespace DunmereGameBoard::MeshBuilderExtensions {

// Into the mesh's own lists: once they are large enough, nothing is allocated.
void ApplyToMeshNoAlloc(const MeshBuilder& builder, engine::Mesh& mesh);
void ApplyToVerticesNoAlloc(const MeshBuilder& builder, engine::Mesh& mesh);
void ApplyToMeshFlipped(const MeshBuilder& builder, engine::Mesh& mesh);  // seen from behind
// Appends; the triangles keep their numbers, so the builder should be empty.
void CopyFrom(MeshBuilder& builder, const MeshBuilder& other);
void UpdateFromMesh(MeshBuilder& builder, const engine::Mesh& mesh);
void FlipTriangles(MeshBuilder& builder);
// Appends a moved copy with triangles of its own.
void CombineWithMatrix(MeshBuilder& builder, const MeshBuilder& source, const engine::Mat4& matrix);

}  // namespace DunmereGameBoard::MeshBuilderExtensions
