#include "engine/render/DrawList.h"

#include <algorithm>
#include <cmath>

namespace engine {

void DrawList::clear() {
  vertices_.clear(), indices_.clear(), sorted_.clear(), items_.clear(), states_.clear(), batches_.clear();
}

namespace {

bool same(const DrawList::Batch& a, const DrawList::Batch& b) {
  if (a.texture != b.texture || a.material != b.material || a.clipped != b.clipped) return false;
  if (a.clipped && (a.clip.x != b.clip.x || a.clip.y != b.clip.y || a.clip.width != b.clip.width || a.clip.height != b.clip.height)) return false;
  return a.properties == b.properties || (a.properties && b.properties && *a.properties == *b.properties);
}

}  // namespace

void DrawList::begin(const DrawState& s) {
  Batch state{s.texture, s.material, s.properties && !s.properties->empty() ? s.properties : nullptr, s.clip ? *s.clip : Rect{}, s.clip != nullptr, 0, 0};
  if (states_.empty() || !same(states_.back(), state)) states_.push_back(state);
  // Rounded, so that noise does not reorder what lies in one plane.
  auto depth = static_cast<std::int32_t>(std::lround(clamp(s.depth, -400000, 400000) * 4096));
  items_.push_back({s.material ? s.material->queue : 3000, s.order, depth, s.sceneOrder, static_cast<std::uint32_t>(states_.size() - 1),
                    static_cast<std::uint32_t>(indices_.size()), 0});
}

void DrawList::quad(const Vec3 (&corners)[4], const Rect& uv, std::uint32_t color, std::uint32_t effect) {
  auto at = static_cast<std::uint32_t>(vertices_.size());
  vertices_.push_back({corners[0], {uv.x, uv.y}, color, effect});
  vertices_.push_back({corners[1], {uv.x, uv.y + uv.height}, color, effect});
  vertices_.push_back({corners[2], {uv.x + uv.width, uv.y + uv.height}, color, effect});
  vertices_.push_back({corners[3], {uv.x + uv.width, uv.y}, color, effect});
  for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices_.push_back(at + i);
  items_.back().count += 6;
}

void DrawList::triangles(const Vertex* vertices, std::size_t vertexCount, const std::uint32_t* indices, std::size_t indexCount, const Mat4* toWorld) {
  auto at = static_cast<std::uint32_t>(vertices_.size());
  vertices_.insert(vertices_.end(), vertices, vertices + vertexCount);
  if (toWorld)
    for (std::size_t i = at; i < vertices_.size(); ++i) vertices_[i].position = toWorld->point(vertices_[i].position);
  for (std::size_t i = 0; i < indexCount; ++i) indices_.push_back(at + indices[i]);
  items_.back().count += static_cast<std::uint32_t>(indexCount);
}

void DrawList::sort() {
  std::erase_if(items_, [](const Item& i) { return i.count == 0; });
  std::stable_sort(items_.begin(), items_.end(), [](const Item& a, const Item& b) {
    if (a.queue != b.queue) return a.queue < b.queue;
    if (a.order != b.order) return a.order < b.order;
    if (a.depth != b.depth) return a.depth > b.depth;
    return a.sceneOrder < b.sceneOrder;
  });
  sorted_.reserve(indices_.size());
  for (const Item& item : items_) {
    const Batch& state = states_[item.state];
    if (batches_.empty() || !same(batches_.back(), state)) {
      batches_.push_back(state);
      batches_.back().first = static_cast<std::uint32_t>(sorted_.size());
      batches_.back().count = 0;
    }
    sorted_.insert(sorted_.end(), indices_.begin() + item.first, indices_.begin() + item.first + item.count);
    batches_.back().count += item.count;
  }
}

}  // namespace engine
