#include "engine/animation/SkeletalRenderer.h"

#include <algorithm>

#include "engine/canvas/Image.h"

namespace engine {

TYPE(SkeletalRenderer)
TYPE(SkeletalGraphic)

void SkeletalRenderer::draw(DrawList& list, const Camera& camera) {
  if (!skeleton() || color.a <= 0 || !camera.sees(*object())) return;
  DrawState state = stateFor(camera);
  const Mat4& world = place()->toWorld();
  std::size_t passes = std::max<std::size_t>(1, materials().size());
  for (std::size_t pass = 0; pass < passes; ++pass) {
    if (pass < materials().size()) state.material = materials()[pass];
    state.texture = nullptr;
    skeleton()->eachPicture([&](const Sprite& sprite, const Vec2(&c)[4], Color tint) {
      if (state.texture != sprite.texture) {
        state.texture = sprite.texture;
        list.begin(state);
      }
      list.quad({world.point(c[0]), world.point(c[1]), world.point(c[2]), world.point(c[3])}, sprite.uv(),
                toBytes(tint * color));
    });
  }
}

bool SkeletalRenderer::worldBox(Vec3& min, Vec3& max) const {
  bool any = false;
  Vec2 low, high;
  if (skeleton())
    skeleton()->eachPicture([&](const Sprite&, const Vec2(&corners)[4], Color) {
      for (Vec2 c : corners) {
        low = any ? Vec2{std::min(low.x, c.x), std::min(low.y, c.y)} : c;
        high = any ? Vec2{std::max(high.x, c.x), std::max(high.y, c.y)} : c;
        any = true;
      }
    });
  if (any) worldBoxOf(place()->toWorld(), low, high, min, max);
  return any;
}

void SkeletalGraphic::build(CanvasMesh& mesh) {
  if (!skeleton()) return;
  skeleton()->eachPicture([&](const Sprite& sprite, const Vec2(&c)[4], Color tint) {
    if (!mesh.texture) mesh.texture = sprite.texture;
    if (mesh.texture != sprite.texture) return;
    auto at = static_cast<std::uint32_t>(mesh.vertices.size());
    Rect uv = sprite.uv();
    const Vec2 places[4] = {uv.min(), {uv.x, uv.max().y}, uv.max(), {uv.max().x, uv.y}};
    for (int i = 0; i < 4; ++i)
      mesh.vertices.push_back({c[i] * canvasUnitsPerCell, places[i], toBytes(tint * color()), 0});
    for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) mesh.indices.push_back(at + i);
  });
}

}  // namespace engine
