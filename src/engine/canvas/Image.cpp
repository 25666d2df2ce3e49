/*
 * Turns a sprite or a bare texture into textured quads in a CanvasMesh, tinted with the graphic's
 * colour. Sliced and tiled sprites are split into patches by helpers, while a simple one becomes a
 * single patch whose shape comes from pictureBox(). These paths then meet in one loop that emits
 * the quads.
 */
#include "engine/canvas/Image.h"

#include <algorithm>

#include "engine/render/SpriteRenderer.h"

namespace engine {

TYPE(Image)
TYPE(RawImage)

Rect Image::pictureBox() const {
  Rect r = rect()->rect();
  if (!sprite_ || fit == Fit::Stretch || mode != Mode::Simple) return r;
  Vec2 size = sprite_->size();
  if (size.x <= 0 || size.y <= 0) return r;
  // With a 200 by 100 rectangle and a 100 by 100 sprite, x is 2 and y is 1: Inside draws 100 by
  // 100, Cover 200 by 200, hanging over by 50 above and below.
  float x = r.width / size.x, y = r.height / size.y,
        scale = fit == Fit::Inside ? std::min(x, y) : std::max(x, y);
  Vec2 drawn = size * scale, middle = r.center();
  return {middle.x - drawn.x / 2, middle.y - drawn.y / 2, drawn.x, drawn.y};
}

void Image::build(CanvasMesh& mesh) {
  std::uint32_t tint = toBytes(color_);
  Rect box = rect()->rect();
  if (!sprite_) return mesh.quad(box, {0, 0, 1, 1}, tint);
  mesh.texture = sprite_->texture;
  float unitsPerPixel = canvasUnitsPerCell / sprite_->pixelsPerUnit;
  std::vector<SpritePatch> patches;
  if (mode == Mode::Sliced) {
    slicePatches(*sprite_, box, unitsPerPixel, patches);
  } else if (mode == Mode::Tiled) {
    tilePatches(*sprite_, box, unitsPerPixel, patches);
  } else {
    Rect uv = sprite_->uv(), whole = pictureBox();
    if (fit == Fit::Cover && whole.width > 0 &&
        whole.height > 0) {  // only the part that lies in the rectangle
      // In that Cover case whole starts 50 below box, so uv skips a quarter of its height and
      // keeps half.
      uv = {uv.x + (box.x - whole.x) / whole.width * uv.width,
            uv.y + (box.y - whole.y) / whole.height * uv.height, uv.width * box.width / whole.width,
            uv.height * box.height / whole.height};
      whole = box;
    }
    patches.push_back({whole, uv});
  }
  for (const SpritePatch& p : patches) mesh.quad(p.box, p.uv, tint);
  for (Vertex& v : mesh.vertices) v.effect = static_cast<std::uint32_t>(clamp01(flat) * 255);
}

void RawImage::build(CanvasMesh& mesh) {
  mesh.texture = texture();
  mesh.quad(rect()->rect(), part, toBytes(color_));
}

}  // namespace engine
