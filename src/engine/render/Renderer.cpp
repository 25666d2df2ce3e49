/*
 * Gives renderers their common draw state, a material of their own on demand, and the box around a
 * transformed box.
 */
#include "engine/render/Renderer.h"

#include <algorithm>

namespace engine {

void Renderer::fields(Fields& f) {
  f("sortingOrder", sortingOrder), f("material", material_);
}

Material& Renderer::ownMaterial() {
  Material* now = material();
  // The copy is reused only while it is the present material. Once another has taken its place, a
  // new copy replaces it and references to the old one dangle.
  if (own_ && now == own_.get()) return *own_;
  own_ = now ? std::make_unique<Material>(*now) : std::make_unique<Material>();
  if (materials_.empty())
    materials_.push_back(own_.get());
  else
    materials_[0] = own_.get();
  return *own_;
}

DrawState Renderer::stateFor(const Camera& camera) const {
  DrawState state;
  state.material = material();
  state.properties = &properties;
  state.order = sortingOrder;
  state.depth = camera.depthOf(place()->worldPosition());
  state.sceneOrder = place()->sceneOrder();
  return state;
}

void worldBoxOf(const Mat4& world, Vec3 low, Vec3 high, Vec3& min, Vec3& max) {
  // The bits of `i` choose the corner: 5 is high x, low y, high z. All eight are needed, since a
  // rotation can make any of them the outermost.
  for (int i = 0; i < 8; ++i) {
    Vec3 p = world.point({i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z});
    if (i == 0) min = max = p;
    min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
  }
}

}  // namespace engine
