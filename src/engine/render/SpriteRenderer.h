#pragma once

#include "engine/render/Renderer.h"

namespace engine {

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

// The pieces of a picture over a rectangle: with borders that keep their size, or repeated.
struct SpritePatch {
  Rect box, uv;
};
// `unitsPerPixel`: how large the borders and tiles are.
void slicePatches(const Sprite& sprite, const Rect& box, float unitsPerPixel,
                  std::vector<SpritePatch>& patches);
void tilePatches(const Sprite& sprite, const Rect& box, float unitsPerPixel,
                 std::vector<SpritePatch>& patches);

}  // namespace engine
