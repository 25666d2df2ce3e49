#include "engine/canvas/Graphic.h"

#include <algorithm>

namespace engine {

TYPE(Image)
TYPE(RawImage)

void Graphic::Built::quad(const Rect& b, const Rect& uv, std::uint32_t color) {
  auto at = static_cast<std::uint32_t>(vertices.size());
  vertices.push_back({{b.x, b.y}, {uv.x, uv.y}, color, 0});
  vertices.push_back({{b.x, b.y + b.height}, {uv.x, uv.y + uv.height}, color, 0});
  vertices.push_back({{b.x + b.width, b.y + b.height}, {uv.x + uv.width, uv.y + uv.height}, color, 0});
  vertices.push_back({{b.x + b.width, b.y}, {uv.x + uv.width, uv.y}, color, 0});
  for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(at + i);
}

void Graphic::lookAbove() const {
  if (lookedAt_ == Place::treeChanges) return;
  lookedAt_ = Place::treeChanges;
  canvas_ = nullptr, groups_.clear(), masks_.clear();
  for (const Place* p = place(); p; p = p->parent()) {
    if (auto* c = p->object()->get<Canvas>(); c && c->enabled() && !canvas_) canvas_ = c;
    if (auto* g = p->object()->get<CanvasGroup>(); g && g->enabled()) groups_.push_back(g);
    if (auto* m = p->object()->get<RectMask>(); m && m->enabled() && p != place()) masks_.push_back(m);
  }
}
const Canvas* Graphic::canvas() const {
  lookAbove();
  return canvas_;
}
const std::vector<CanvasGroup*>& Graphic::groups() const {
  lookAbove();
  return groups_;
}

Material& Graphic::ownMaterial() {
  if (!own_) own_ = material ? std::make_unique<Material>(*material) : std::make_unique<Material>();
  return *own_;
}

void Graphic::draw(DrawList& list, const Camera& camera) {
  lookAbove();
  if (!canvas_) return;
  const Canvas* root = canvas_->root();
  if (root->mode() == Canvas::Mode::Camera ? root->camera() != &camera : !camera.sees(*object())) return;
  float alpha = 1;
  for (const CanvasGroup* g : groups_) alpha *= g->alpha;
  if (alpha <= 0 || !rect()) return;
  Vec2 size = rect()->size();
  if (dirty_ || size.x != builtSize_.x || size.y != builtSize_.y) {
    built_.vertices.clear(), built_.indices.clear(), built_.texture = nullptr;
    dirty_ = false, builtSize_ = size;
    build(built_);
  }
  if (built_.indices.empty()) return;
  DrawState state;
  state.texture = built_.texture;
  state.material = own_ ? own_.get() : material.get();
  state.properties = &properties;
  const Canvas* ordered = canvas_->ownOrder ? canvas_ : root;
  state.order = ordered->order;
  state.depth = place()->worldPosition().z - camera.place()->worldPosition().z;
  state.sceneOrder = place()->sceneOrder();
  Rect clip;
  for (std::size_t i = 0; i < masks_.size(); ++i) {
    Rect r = masks_[i]->worldRect();
    if (i > 0) {
      Vec2 low{std::max(r.x, clip.x), std::max(r.y, clip.y)}, high{std::min(r.max().x, clip.max().x), std::min(r.max().y, clip.max().y)};
      r = {low.x, low.y, std::max(0.0f, high.x - low.x), std::max(0.0f, high.y - low.y)};
    }
    clip = r;
    state.clip = &clip;
  }
  list.begin(state);
  if (alpha >= 1) {
    list.triangles(built_.vertices.data(), built_.vertices.size(), built_.indices.data(), built_.indices.size(), &place()->toWorld());
  } else {
    std::vector<Vertex> faded = built_.vertices;
    for (Vertex& v : faded) v.color = (v.color & 0xFFFFFF) | static_cast<std::uint32_t>(static_cast<float>(v.color >> 24) * alpha + 0.5f) << 24;
    list.triangles(faded.data(), faded.size(), built_.indices.data(), built_.indices.size(), &place()->toWorld());
  }
}

bool Graphic::contains(Vec2 worldPoint) const {
  lookAbove();
  if (!rect()) return false;
  Vec3 at = place()->worldPosition();
  Vec2 local = rect()->pointFromWorld({worldPoint.x, worldPoint.y, at.z}).xy();
  if (!rect()->rect().contains(local)) return false;
  return std::all_of(masks_.begin(), masks_.end(), [&](const RectMask* m) { return m->worldRect().contains(worldPoint); });
}

// --- pictures -------------------------------------------------------------------------------------------

Rect Image::pictureBox() const {
  Rect r = rect()->rect();
  if (!sprite_ || fit == Fit::Stretch || mode != Mode::Simple) return r;
  Vec2 size = sprite_->size();
  if (size.x <= 0 || size.y <= 0) return r;
  float x = r.width / size.x, y = r.height / size.y, scale = fit == Fit::Inside ? std::min(x, y) : std::max(x, y);
  Vec2 drawn = size * scale, middle = r.center();
  return {middle.x - drawn.x / 2, middle.y - drawn.y / 2, drawn.x, drawn.y};
}

void Image::build(Built& mesh) {
  std::uint32_t tint = toBytes(color_);
  Rect box = rect()->rect();
  if (!sprite_) return mesh.quad(box, {0, 0, 1, 1}, tint);
  mesh.texture = sprite_->texture;
  std::vector<SpritePatch> patches;
  if (mode == Mode::Sliced) {
    slicePatches(*sprite_, box, canvasUnitsPerCell / sprite_->pixelsPerUnit, true, patches);
  } else if (mode == Mode::Tiled) {
    tilePatches(*sprite_, box, patches);
  } else {
    Rect uv = sprite_->uv(), whole = pictureBox();
    if (fit == Fit::Cover) {  // only the part that lies in the rectangle
      uv = {uv.x + (box.x - whole.x) / whole.width * uv.width, uv.y + (box.y - whole.y) / whole.height * uv.height,
            uv.width * box.width / whole.width, uv.height * box.height / whole.height};
      whole = box;
    }
    patches.push_back({whole, uv});
  }
  for (const SpritePatch& p : patches) mesh.quad(p.box, p.uv, tint);
  if (flat > 0)
    for (Vertex& v : mesh.vertices) v.effect = static_cast<std::uint32_t>(clamp01(flat) * 255);
}

void RawImage::build(Built& mesh) {
  mesh.texture = texture();
  mesh.quad(rect()->rect(), part, toBytes(color_));
}

}  // namespace engine
