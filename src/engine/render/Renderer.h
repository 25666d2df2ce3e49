#pragma once

#include "engine/render/Camera.h"
#include "engine/resources/Asset.h"

namespace engine {

// Draws something at its object's place. Several materials draw it once each.
class Renderer : public Component, public Drawable {
 public:
  void enabledChanged(bool on) override { setDrawn(on); }
  void fields(Fields& f) override { f("sortingOrder", sortingOrder), f("material", material_); }

  const std::vector<Material*>& materials() const { return materials_; }
  void setMaterials(std::vector<Material*> materials) { materials_ = std::move(materials); }
  Material* material() const { return materials_.empty() ? material_.get() : materials_[0]; }
  // A copy of its own, made when first asked for.
  Material& ownMaterial();
  virtual bool worldBox(Vec3& min, Vec3& max) const = 0;  // false when there is nothing to see

  Properties properties;  // over those of whatever material draws it
  std::int32_t sortingOrder = 0;

 protected:
  DrawState stateFor(const Camera& camera) const;

 private:
  Asset<Material> material_;
  std::vector<Material*> materials_;
  std::unique_ptr<Material> own_;
};

class SpriteRenderer final : public Renderer {
 public:
  enum class Mode : std::int32_t { Simple = 0, Sliced = 1, Tiled = 2 };
  void fields(Fields& f) override {
    Renderer::fields(f);
    f("sprite", sprite), f("color", color), f("flat", flat), f("mode", mode), f("drawnSize", drawnSize);
  }
  void draw(DrawList& list, const Camera& camera) override;
  bool worldBox(Vec3& min, Vec3& max) const override;
  Rect box() const;  // local

  Asset<Sprite> sprite;
  Color color;
  float flat = 0;  // 1: only the picture's shape, in the colour
  Mode mode = Mode::Simple;
  Vec2 drawnSize{1, 1};  // of sliced and tiled ones
};
using SpriteRendererMode = SpriteRenderer::Mode;
ENUM(SpriteRendererMode, Simple, Sliced, Tiled)

// The pieces of a picture over a rectangle: whole, or with borders that keep their size, or repeated.
struct SpritePatch {
  Rect box, uv;
};
void slicePatches(const Sprite& sprite, const Rect& box, float borderScale, bool centre, std::vector<SpritePatch>& patches);
void tilePatches(const Sprite& sprite, const Rect& box, std::vector<SpritePatch>& patches);

// Triangles from a caller's lists. Lengths are checked when it is drawn.
class Mesh {
 public:
  void clear() { *this = Mesh(); }
  void setVertices(std::vector<Vec3> vertices);  // keeps everything else
  void setTriangles(std::vector<std::uint32_t> triangles);  // measures again
  void measure();

  std::vector<Vec3> vertices;
  std::vector<Color> colors;  // white where missing
  std::vector<Vec2> uv;
  std::vector<std::uint32_t> triangles;
  Vec3 min, max;
};

class MeshRenderer final : public Renderer {
 public:
  void fields(Fields& f) override {
    Renderer::fields(f);
    f("texture", texture), f("color", color);
  }
  void draw(DrawList& list, const Camera& camera) override;
  bool worldBox(Vec3& min, Vec3& max) const override;

  std::shared_ptr<Mesh> mesh;
  Asset<Texture> texture;
  Color color;

 private:
  std::vector<Vertex> vertices_;  // as they were drawn last
};

// Merged world boxes of all renderers below; false when nothing is to be seen.
bool boxBelow(const Object& object, Vec3& min, Vec3& max);

}  // namespace engine
