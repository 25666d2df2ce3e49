#pragma once

#include "engine/render/Renderer.h"

namespace engine {

// Triangles from a caller's lists, moved or copied; copies go into the mesh's own memory, so one that changes
// in every frame allocates nothing. Lengths are checked when it is drawn. Triangles are drawn in order.
class Mesh {
 public:
  // Keeps all else.
  void setVertices(std::vector<Vec3>&& vertices) {
    vertices_ = std::move(vertices);
    ++version_;
  }
  void setVertices(const std::vector<Vec3>& vertices) {
    vertices_ = vertices;
    ++version_;
  }
  void setNormals(std::vector<Vec3>&& normals) {
    normals_ = std::move(normals);
    ++version_;
  }
  void setNormals(const std::vector<Vec3>& normals) {
    normals_ = normals;
    ++version_;
  }
  // White where missing.
  void setColors(std::vector<Color>&& colors) {
    colors_ = std::move(colors);
    ++version_;
  }
  void setColors(const std::vector<Color>& colors) {
    colors_ = colors;
    ++version_;
  }
  void setUv(std::vector<Vec2>&& uv) {
    uv_ = std::move(uv);
    ++version_;
  }
  void setUv(const std::vector<Vec2>& uv) {
    uv_ = uv;
    ++version_;
  }
  // Measures again.
  void setTriangles(std::vector<std::uint32_t>&& triangles);
  void setTriangles(const std::vector<std::uint32_t>& triangles);
  void setBounds(Vec3 min, Vec3 max) {
    min_ = min;
    max_ = max;
  }
  void recalculateBounds();
  void recalculateNormals();  // of the triangles around each vertex; equal places are not joined
  void clear();

  const std::vector<Vec3>& vertices() const { return vertices_; }
  const std::vector<Vec3>& normals() const { return normals_; }
  const std::vector<Color>& colors() const { return colors_; }
  const std::vector<Vec2>& uv() const { return uv_; }
  const std::vector<std::uint32_t>& triangles() const { return triangles_; }
  Vec3 min() const { return min_; }
  Vec3 max() const { return max_; }
  std::uint32_t version() const { return version_; }  // rises with every change

 private:
  std::vector<Vec3> vertices_, normals_;
  std::vector<Color> colors_;
  std::vector<Vec2> uv_;
  std::vector<std::uint32_t> triangles_;
  Vec3 min_, max_;
  std::uint32_t version_ = 1;
};

class MeshRenderer final : public Renderer {
 public:
  void fields(Fields& f) override {
    Renderer::fields(f);
    f("mesh", authored_), f("texture", texture), f("color", color);
  }
  void draw(DrawList& list, const Camera& camera) override;
  bool worldBox(Vec3& min, Vec3& max) const override;
  Mesh* mesh() const { return mesh_ ? mesh_.get() : authored_.get(); }
  void setMesh(std::shared_ptr<Mesh> mesh) {
    mesh_ = std::move(mesh);
    drawn_ = nullptr;
  }

  Asset<Texture> texture;
  Color color;

 private:
  bool convert(const Mesh& mesh);
  Asset<Mesh> authored_;
  std::shared_ptr<Mesh> mesh_;
  void turnNormals(const Mesh& mesh);
  std::vector<Vertex> vertices_;  // of the mesh as it was drawn last
  const Mesh* drawn_ = nullptr;
  std::uint32_t drawnVersion_ = 0, drawnColor_ = 0, drawnPlace_ = 0;
};

}  // namespace engine
