/*
 * Draws a sprite as quads: one for the whole picture, or several when the borders keep their size
 * or the picture repeats. draw() takes the local rectangle from box(), has slicePatches() or
 * tilePatches() cut it into pieces with their texture coordinates, and moves the corners into the
 * world only at the end. worldBox() starts from the same rectangle, so the bounds follow what is
 * drawn. box() reads the sprite, so both test for one first.
 */
#include "engine/render/SpriteRenderer.h"

#include <algorithm>

namespace engine {

TYPE(SpriteRenderer)

void slicePatches(const Sprite& sprite, const Rect& box, float unitsPerPixel,
                  std::vector<SpritePatch>& patches) {
  Rect uv = sprite.uv();
  float left = sprite.border.x * unitsPerPixel, bottom = sprite.border.y * unitsPerPixel;
  float right = sprite.border.z * unitsPerPixel, top = sprite.border.w * unitsPerPixel;
  // Borders that don't fit share what room there is.
  float across = left + right > box.width && left + right > 0 ? box.width / (left + right) : 1;
  float upwards = bottom + top > box.height && bottom + top > 0 ? box.height / (bottom + top) : 1;
  // Borders of 3 and 1 on a box 2 wide give a share of 0.5 and cuts at 0, 1.5, 1.5 and 2: the
  // middle column is empty and gets skipped.
  float x[4] = {0, left * across, box.width - right * across, box.width};
  float y[4] = {0, bottom * upwards, box.height - top * upwards, box.height};
  // These cuts ignore the shrinking above, so a border without room is squeezed, not cropped.
  float u[4] = {0, sprite.border.x / sprite.rect.width, 1 - sprite.border.z / sprite.rect.width, 1};
  float v[4] = {0, sprite.border.y / sprite.rect.height, 1 - sprite.border.w / sprite.rect.height, 1};
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      Rect part{box.x + x[column], box.y + y[row], x[column + 1] - x[column], y[row + 1] - y[row]};
      if (part.width <= 0 || part.height <= 0) continue;
      patches.push_back({part,
                         {uv.x + u[column] * uv.width, uv.y + v[row] * uv.height,
                          (u[column + 1] - u[column]) * uv.width, (v[row + 1] - v[row]) * uv.height}});
    }
}

void tilePatches(const Sprite& sprite, const Rect& box, float unitsPerPixel,
                 std::vector<SpritePatch>& patches) {
  constexpr float most = 20000;
  Rect uv = sprite.uv();
  Vec2 tile = sprite.rect.size() * unitsPerPixel;
  // A tile without size would keep the loops from ending. Tiles of 0.01 on a box of 2 by 2 would
  // be 40000, so nothing is drawn.
  if (tile.x <= 0 || tile.y <= 0 || box.width / tile.x * (box.height / tile.y) > most) return;
  for (float y = 0; y < box.height; y += tile.y)
    for (float x = 0; x < box.width; x += tile.x) {
      // The last tile is cut, not squeezed: on a box 2.5 wide with tiles of 1, the third is 0.5
      // wide and shows half the picture.
      float w = std::min(tile.x, box.width - x), h = std::min(tile.y, box.height - y);
      patches.push_back(
          {{box.x + x, box.y + y, w, h}, {uv.x, uv.y, uv.width * w / tile.x, uv.height * h / tile.y}});
    }
}

Rect SpriteRenderer::box() const {
  // The pivot lies at the local origin: with 0.5 and a width of 2 the box starts at -1.
  Vec2 size = mode == Mode::Simple ? sprite->size() : drawnSize;
  return {-sprite->pivot.x * size.x, -sprite->pivot.y * size.y, size.x, size.y};
}

void SpriteRenderer::draw(DrawList& list, const Camera& camera) {
  if (!sprite || color.a <= 0 || !camera.sees(*object())) return;
  DrawState state = stateFor(camera);
  state.texture = sprite->texture;
  const Mat4& world = place()->toWorld();
  std::uint32_t tint = toBytes(color), effect = static_cast<std::uint32_t>(clamp01(flat) * 255);
  auto quad = [&](const Rect& r, const Rect& uv) {
    list.quad({world.point({r.x, r.y}), world.point({r.x, r.y + r.height}),
               world.point({r.x + r.width, r.y + r.height}), world.point({r.x + r.width, r.y})},
              uv, tint, effect);
  };
  eachMaterial(list, state, [&] {
    if (mode == Mode::Simple) return quad(box(), sprite->uv());
    std::vector<SpritePatch> patches;
    (mode == Mode::Sliced ? slicePatches : tilePatches)(*sprite, box(), 1 / sprite->pixelsPerUnit, patches);
    for (const SpritePatch& p : patches) quad(p.box, p.uv);
  });
}

bool SpriteRenderer::worldBox(Vec3& min, Vec3& max) const {
  if (!sprite) return false;
  Rect b = box();
  worldBoxOf(place()->toWorld(), {b.x, b.y}, {b.x + b.width, b.y + b.height}, min, max);
  return true;
}

}  // namespace engine
