#pragma once

#include "engine/canvas/Canvas.h"
#include "engine/render/Drawing.h"
#include "engine/resources/Asset.h"

namespace engine {

// Says how large an element of a layout would like to be.
class ILayoutSize {
 public:
  virtual Vec2 preferredSize() const = 0;

 protected:
  ~ILayoutSize() = default;
};

// What a graphic shows: triangles in its own space.
struct CanvasMesh {
  std::vector<Vertex> vertices;
  std::vector<std::uint32_t> indices;
  const Texture* texture = nullptr;
  // A text lies over its shadow and its rim: as many vertices for each of these layers, the text's own last.
  std::uint32_t layers = 1;

  void quad(const Rect& box, const Rect& uv, std::uint32_t color);
  std::size_t perLayer() const { return vertices.size() / layers; }
  std::size_t topLayer() const { return vertices.size() - perLayer(); }  // its first vertex
  // Each triangle with three vertices of its own.
  std::vector<Vertex> triangles() const;
  void setTriangles(std::vector<Vertex> triangles);
};

// Reworks what the graphic beside it has built, each time it does. Effects act in the order of the
// components, and even when disabled: what shall hold only while enabled asks.
class MeshEffect : public Component {
 public:
  virtual void ModifyMesh(CanvasMesh& mesh) = 0;
  void enabledChanged(bool) override { refresh(); }
  void fieldsWritten() override { refresh(); }
  void refresh() const;  // has the graphic build its mesh again
};

// Something drawn in a rectangle of a canvas. It takes the pointer with its whole rectangle.
class Graphic : public Component, public Drawable {
 public:
  static const std::vector<Graphic*>& all();  // the enabled ones

  void fields(Fields& f) override;
  void enabledChanged(bool on) override;
  void loaded() override { markDirty(); }
  void fieldsWritten() override { markDirty(); }
  void draw(DrawList& list, const Camera& camera) override;

  Color color() const { return color_; }
  void setColor(Color c) {
    if (!(c == color_)) {
      color_ = c;
      markDirty();
    }
  }
  void setAlpha(float alpha) { setColor(color_.withAlpha(alpha)); }
  RectPlace* rect() const { return place()->isRect() ? static_cast<RectPlace*>(place()) : nullptr; }
  void markDirty() { dirty_ = true; }  // its mesh is built again
  Material* material() const { return own_ ? own_.get() : material_.get(); }
  Material& ownMaterial();  // a copy for this graphic alone, made when first asked for

  // What is above it: looked up again when the tree has changed.
  const Canvas* canvas() const;
  const std::vector<CanvasGroup*>& groups() const;
  bool interactable() const;             // in the eyes of the groups
  bool contains(Vec2 worldPoint) const;  // its rectangle, inside all masks

  bool takesHits = true;
  Properties properties;

 protected:
  virtual void build(CanvasMesh& mesh) = 0;

  Color color_;

 private:
  struct Above {
    std::uint32_t seen = 0;
    const Canvas *canvas = nullptr, *root = nullptr;
    std::vector<CanvasGroup*> groups;
    std::vector<RectMask*> masks;
  };
  const Above& above() const;
  Asset<Material> material_;
  std::unique_ptr<Material> own_;
  CanvasMesh built_;
  Vec2 builtSize_{-1, -1};
  bool dirty_ = true;
  mutable Above above_;
};

}  // namespace engine
