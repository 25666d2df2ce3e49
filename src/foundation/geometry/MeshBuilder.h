#pragma once

#include <cstdint>
#include <vector>

#include "engine/render/MeshRenderer.h"

// Collects the triangles of a mesh that is made at run time. Kept between rebuilds, it allocates nothing.
class MeshBuilder {
 public:
  void Clear();
  // `size` is half the quad's.
  void AddQuad(const engine::Mat4& world, engine::Vec2 size, engine::Rect textureCoords, engine::Color color,
               bool flip = false);
  // With a band around an inner quad of `edgeWidth` times the size, so that its outline can be soft.
  void AddInsetQuad(const engine::Mat4& world, engine::Vec2 size, engine::Rect textureCoords,
                    engine::Color color, engine::Color edgeColor, float edgeWidth, bool flip = false);
  void TransformVertices(const engine::Mat4& world);
  void Combine(const MeshBuilder& source);
  void ApplyToMesh(engine::Mesh& mesh) const;

  std::vector<engine::Vec3> vertices;
  std::vector<engine::Vec2> uvs;
  std::vector<engine::Color> colors;
  std::vector<std::uint32_t> triangles;

 private:
  void AddCorners(const engine::Mat4& world, engine::Vec2 size, engine::Rect textureCoords,
                  engine::Color color);
};
