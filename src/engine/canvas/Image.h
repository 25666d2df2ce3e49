#pragma once

#include "engine/canvas/Graphic.h"

namespace engine {

// Sizes of sprites on a canvas: one cell of the game is this many units.
inline constexpr float canvasUnitsPerCell = 108;

// A sprite in its rectangle; without one a plain rectangle.
class Image final : public Graphic, public ILayoutSize {
 public:
  enum class Fit : std::int32_t {
    Stretch = 0,
    Inside = 1,
    Cover = 2
  };  // the picture's shape in the rectangle
  enum class Mode : std::int32_t { Simple = 0, Sliced = 1, Tiled = 2 };
  void fields(Fields& f) override {
    Graphic::fields(f);
    f("sprite", sprite_), f("mode", mode), f("fit", fit), f("flat", flat);
  }
  const Asset<Sprite>& sprite() const { return sprite_; }
  void setSprite(Asset<Sprite> sprite) {
    if (!(sprite == sprite_)) {
      sprite_ = std::move(sprite);
      markDirty();
    }
  }
  Vec2 preferredSize() const override { return sprite_ ? sprite_->size() * canvasUnitsPerCell : Vec2{}; }
  // Where the whole picture lies in the rectangle's own space, what is cropped included.
  Rect pictureBox() const;

  Mode mode = Mode::Simple;
  Fit fit = Fit::Stretch;
  float flat = 0;  // 1: only the picture's shape, in the colour

 protected:
  void build(CanvasMesh& mesh) override;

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
  void fields(Fields& f) override {
    Graphic::fields(f);
    f("texture", texture_), f("part", part);
  }
  void setTexture(std::shared_ptr<Texture> texture) {
    kept_ = std::move(texture);
    markDirty();
  }
  Texture* texture() const { return kept_ ? kept_.get() : texture_.get(); }
  Rect part{0, 0, 1, 1};

 protected:
  void build(CanvasMesh& mesh) override;

 private:
  Asset<Texture> texture_;
  std::shared_ptr<Texture> kept_;
};

}  // namespace engine
