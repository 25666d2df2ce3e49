/*
 * Builds the mesh of a canvas element when needed and draws it with what its ancestors impose.
 * `above` gathers canvases, groups and masks once per change of the tree, and both hit tests and
 * drawing read from it. `draw` checks the camera first, then rebuilds a dirty or resized mesh,
 * lets the effects rework it, and hands it over with order, clip and alpha. Alpha and clip stay
 * outside the mesh, so fading a group or moving a mask builds nothing.
 */
#include "engine/canvas/Graphic.h"

#include <algorithm>
#include <numeric>

#include "engine/scene/Scene.h"

namespace engine {

void Graphic::fields(Fields& f) {
  f("color", color_), f("hit", takesHits), f("material", material_);
}
namespace {
std::vector<Graphic*>& graphics() {
  static auto* all = new std::vector<Graphic*>;
  return *all;
}
}  // namespace

const std::vector<Graphic*>& Graphic::all() {
  return graphics();
}

void Graphic::enabledChanged(bool on) {
  setDrawn(on);
  // Switching on again puts the graphic at the end, so the list follows the order of enabling.
  std::erase(graphics(), this);
  if (on) graphics().push_back(this);
}

void CanvasMesh::quad(const Rect& b, const Rect& uv, std::uint32_t color) {
  auto at = static_cast<std::uint32_t>(vertices.size());
  vertices.push_back({{b.x, b.y}, {uv.x, uv.y}, color, 0});
  vertices.push_back({{b.x, b.y + b.height}, {uv.x, uv.y + uv.height}, color, 0});
  vertices.push_back({{b.x + b.width, b.y + b.height}, {uv.x + uv.width, uv.y + uv.height}, color, 0});
  vertices.push_back({{b.x + b.width, b.y}, {uv.x + uv.width, uv.y}, color, 0});
  // Two triangles sharing a diagonal, counted from the vertices already there: a second quad gets
  // 4, 5, 6 and 4, 6, 7.
  for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(at + i);
}

std::vector<Vertex> CanvasMesh::triangles() const {
  std::vector<Vertex> all;
  all.reserve(indices.size());
  // Shared corners are repeated: a quad's four vertices become six.
  for (std::uint32_t i : indices) all.push_back(vertices[i]);
  return all;
}
void CanvasMesh::setTriangles(std::vector<Vertex> triangles) {
  vertices = std::move(triangles);
  // Every vertex is now used once, in order; `layers` stays as it was.
  indices.resize(vertices.size());
  std::iota(indices.begin(), indices.end(), 0u);
}

void MeshEffect::refresh() const {
  if (auto* graphic = object()->get<Graphic>()) graphic->markDirty();
}

Material& Graphic::ownMaterial() {
  // Copied once: after that, `material` returns the copy, and changes to it leave the shared one
  // alone.
  if (!own_) own_ = material_ ? std::make_unique<Material>(*material_) : std::make_unique<Material>();
  return *own_;
}

// --- what is above --------------------------------------------------------------------------------------

const Graphic::Above& Graphic::above() const {
  // The pointers kept here hold only as long as the count stands still, so whatever changes
  // canvases, groups or masks has to raise it.
  if (above_.seen == Place::treeChanges) return above_;
  above_.seen = Place::treeChanges;
  above_.canvas = above_.root = nullptr;
  above_.groups.clear();
  above_.masks.clear();
  for (const Place* p = place(); p; p = p->parent())
    for (Component* c : p->object()->components()) {
      if (c == p || !c->enabled() || c->dying()) continue;
      if (auto* canvas = dynamic_cast<Canvas*>(c)) {
        // Walking upwards, the first canvas is the nearest, while the root is overwritten until
        // the topmost remains.
        if (!above_.canvas) above_.canvas = canvas;
        above_.root = canvas;
      } else if (auto* group = dynamic_cast<CanvasGroup*>(c)) {
        above_.groups.push_back(group);
      } else if (auto* mask = dynamic_cast<RectMask*>(c)) {
        // A mask cuts what lies below it, not a graphic on its own object.
        if (p != place()) above_.masks.push_back(mask);
      }
    }
  return above_;
}
const Canvas* Graphic::canvas() const {
  return above().canvas;
}
const std::vector<CanvasGroup*>& Graphic::groups() const {
  return above().groups;
}
bool Graphic::interactable() const {
  return std::all_of(groups().begin(), groups().end(),
                     [](const CanvasGroup* g) { return g->interactable(); });
}

bool Graphic::contains(Vec2 worldPoint) const {
  if (!rect()) return false;
  // The point is given the depth of the graphic before it is taken into its space.
  Vec2 local = place()->pointFromWorld({worldPoint.x, worldPoint.y, place()->worldPosition().z}).xy();
  const auto& masks = above().masks;
  return rect()->rect().contains(local) && std::all_of(masks.begin(), masks.end(), [&](const RectMask* m) {
           return m->worldRect().contains(worldPoint);
         });
}

// --- drawing --------------------------------------------------------------------------------------------

void Graphic::draw(DrawList& list, const Camera& camera) {
  const Above& up = above();
  if (!up.canvas || !rect()) return;
  if (up.root->mode() == Canvas::Mode::World) {
    if (!camera.sees(*object())) return;
  } else if (up.root->camera() != &camera || !camera.inPass(*object()) || object()->dying()) {
    return;
  }
  float alpha = 1;
  // Nested groups multiply: 0.5 inside 0.5 leaves 0.25.
  for (const CanvasGroup* g : up.groups) alpha *= clamp01(g->alpha());
  if (alpha <= 0) return;
  Vec2 size = rect()->size();
  if (dirty_ || size.x != builtSize_.x || size.y != builtSize_.y) {
    built_.vertices.clear();
    built_.indices.clear();
    built_.texture = nullptr;
    built_.layers = 1;
    // Cleared before building, so that a `markDirty` during the build or from an effect leads to
    // another build at the next draw.
    dirty_ = false;
    builtSize_ = size;
    build(built_);
    for (Component* c : object()->components())
      if (auto* effect = dynamic_cast<MeshEffect*>(c); effect && !effect->dying())
        Scene::guarded(effect, [&] { effect->ModifyMesh(built_); });
  }
  if (built_.indices.empty()) return;
  DrawState state;
  state.texture = built_.texture;
  state.material = material();
  state.properties = &properties;
  // A nested canvas without an order of its own is sorted with its root.
  state.order = up.canvas->ownOrder ? up.canvas->order : up.root->order;
  state.depth = camera.depthOf(place()->worldPosition());
  state.sceneOrder = place()->sceneOrder();
  Rect clip;
  for (const RectMask* mask : up.masks) {
    Rect r = mask->worldRect();
    if (state.clip) {
      // Masks intersect: 0 to 100 with 60 to 160 leaves 60 to 100. Masks that do not meet give a
      // negative width, which becomes 0 and leaves nothing visible.
      Vec2 low{std::max(r.x, clip.x), std::max(r.y, clip.y)},
          high{std::min(r.max().x, clip.max().x), std::min(r.max().y, clip.max().y)};
      r = {low.x, low.y, std::max(0.0f, high.x - low.x), std::max(0.0f, high.y - low.y)};
    }
    clip = r;
    // The state points at `clip`, which is why that is declared outside the loop.
    state.clip = &clip;
  }
  list.begin(state);
  list.triangles(built_.vertices.data(), built_.vertices.size(), built_.indices.data(), built_.indices.size(),
                 &place()->toWorld(), alpha);
}

}  // namespace engine
