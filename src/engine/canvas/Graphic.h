#pragma once

#include "engine/canvas/Canvas.h"
#include "engine/render/Renderer.h"

namespace engine {

// Sizes of sprites on a canvas: one cell of the game is this many units.
inline constexpr float canvasUnitsPerCell = 108;

// Says how large an element of a layout would like to be.
class ILayoutSize {
 public:
  virtual Vec2 preferredSize() const = 0;

 protected:
  ~ILayoutSize() = default;
};

// Something drawn in a rectangle of a canvas. It takes the pointer with its whole rectangle.
class Graphic : public Component, public Drawable {
 public:
  void fields(Fields& f) override {
    f("color", color_), f("hit", takesHits), f("material", material);
  }
  void enabledChanged(bool on) override { setDrawn(on); }
  void loaded() override { markDirty(); }
  void fieldsWritten() override { markDirty(); }
  void sizeChanged() override { markDirty(); }
  void draw(DrawList& list, const Camera& camera) override;

  Color color() const { return color_; }
  void setColor(Color c) {
    if (!(c == color_)) color_ = c, markDirty();
  }
  void setAlpha(float alpha) { setColor(color_.withAlpha(alpha)); }
  RectPlace* rect() const { return object()->rect(); }
  const Canvas* canvas() const;
  void markDirty() { dirty_ = true; }
  Material& ownMaterial();
  bool contains(Vec2 worldPoint) const;  // its rectangle, inside all masks
  const std::vector<CanvasGroup*>& groups() const;

  bool takesHits = true;
  Asset<Material> material;
  Properties properties;

 protected:
  struct Built {
    std::vector<Vertex> vertices;  // local
    std::vector<std::uint32_t> indices;
    const Texture* texture = nullptr;
    void quad(const Rect& box, const Rect& uv, std::uint32_t color);
  };
  virtual void build(Built& mesh) = 0;

  Color color_;

 private:
  void lookAbove() const;
  Built built_;
  Vec2 builtSize_{-1, -1};
  std::unique_ptr<Material> own_;
  bool dirty_ = true;
  mutable std::uint32_t lookedAt_ = 0;
  mutable const Canvas* canvas_ = nullptr;
  mutable std::vector<CanvasGroup*> groups_;
  mutable std::vector<RectMask*> masks_;
};

class Image final : public Graphic, public ILayoutSize {
 public:
  enum class Fit : std::int32_t { Stretch = 0, Inside = 1, Cover = 2 };  // the picture's shape in the rectangle
  enum class Mode : std::int32_t { Simple = 0, Sliced = 1, Tiled = 2 };
  void fields(Fields& f) override {
    Graphic::fields(f);
    f("sprite", sprite_), f("mode", mode), f("fit", fit), f("flat", flat);
  }
  const Asset<Sprite>& sprite() const { return sprite_; }
  void setSprite(Asset<Sprite> sprite) { sprite_ = std::move(sprite), markDirty(); }
  Vec2 preferredSize() const override { return sprite_ ? sprite_->size() * canvasUnitsPerCell : Vec2{}; }
  // Where the whole picture lies in the rectangle's own space, what is cropped included.
  Rect pictureBox() const;

  Mode mode = Mode::Simple;
  Fit fit = Fit::Stretch;
  float flat = 0;

 protected:
  void build(Built& mesh) override;

 private:
  Asset<Sprite> sprite_;
};
using ImageFit = Image::Fit;
using ImageMode = Image::Mode;
ENUM(ImageFit, Stretch, Inside, Cover)
ENUM(ImageMode, Simple, Sliced, Tiled)

// Any texture over the whole rectangle.
class RawImage final : public Graphic {
 public:
  void fields(Fields& f) override { Graphic::fields(f), f("texture", texture_), f("part", part); }
  void setTexture(std::shared_ptr<Texture> texture) { kept_ = std::move(texture), markDirty(); }
  Texture* texture() const { return kept_ ? kept_.get() : texture_.get(); }
  Rect part{0, 0, 1, 1};

 protected:
  void build(Built& mesh) override;

 private:
  Asset<Texture> texture_;
  std::shared_ptr<Texture> kept_;
};

}  // namespace engine
