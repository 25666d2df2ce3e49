/*
 * Collects the triangles of one picture as items and turns them into as few batches as the drawing
 * order permits. Each begin() opens an item, the quads and triangles that follow append to shared
 * vertex and index arrays, and finish() cuts the item at its clip rectangle and measures its box.
 * sort() orders the items, chains those that can share a batch and copies their indices into the
 * final order. It appends to its results, so clear() has to come before a list is filled again.
 */
#include "engine/render/DrawList.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace engine {
namespace {

constexpr std::uint32_t additiveBit =
    0xFF00;  // of Vertex::effect: adds to what is there instead of covering it

bool isOrdinary(const Material& m) {
  return m.shader.empty() && !m.opaque() && m.depth && m.stencil == Material::Stencil::None &&
         m.blend != Material::Blend::None;
}

}  // namespace

void DrawList::clear() {
  vertices_.clear();
  indices_.clear();
  sorted_.clear();
  items_.clear();
  states_.clear();
  batches_.clear();
  open_.clear();
  unfinished_ = false;
}

// Properties are compared by content when the pointers differ, so equal values in two objects
// still share a batch. begin() compares pointers only, and just with the newest state, which
// leaves duplicates in states_ to be matched here.
bool DrawList::same(std::uint32_t a, std::uint32_t b) const {
  if (a == b) return true;
  const Batch &x = states_[a], &y = states_[b];
  if (x.texture != y.texture || x.material != y.material) return false;
  return x.properties == y.properties || (x.properties && y.properties && *x.properties == *y.properties);
}

void DrawList::begin(const DrawState& s) {
  // Closes the previous item first, because finish() still needs the clip_ and clipped_ that are
  // overwritten below.
  finish();
  const Material* wanted = instead ? instead : s.material;
  additive_ = wanted && wanted->blend == Material::Blend::Additive;
  // Ordinary materials need no state of their own: particles that glow go together with those that don't.
  const Material* material = wanted && isOrdinary(*wanted) ? nullptr : wanted;
  const Properties* properties = material && s.properties && !s.properties->empty() ? s.properties : nullptr;
  if (states_.empty() || states_.back().texture != s.texture || states_.back().material != material ||
      states_.back().properties != properties)
    states_.push_back({s.texture, material, properties, 0, 0});
  // The rectangle is copied, whereas texture, material and properties stay pointers and have to
  // live until the batches are drawn.
  clipped_ = s.clip != nullptr;
  if (clipped_) clip_ = *s.clip;
  // Rounded, so that noise does not reorder what lies in one plane.
  auto depth = static_cast<std::int32_t>(std::lround(clamp(s.depth, -400000, 400000) * 4096));
  // The clamp keeps the depth within 400000 * 4096 = 1638400000, which fits a signed 32 bit
  // number. Count and box stay empty until finish().
  items_.push_back({wanted ? wanted->queue : 3000,
                    s.order,
                    depth,
                    s.sceneOrder,
                    static_cast<std::uint32_t>(states_.size() - 1),
                    static_cast<std::uint32_t>(indices_.size()),
                    0,
                    {},
                    {},
                    0});
  unfinished_ = true;
}

void DrawList::quad(const Vec3 (&corners)[4], const Rect& uv, std::uint32_t color, std::uint32_t effect) {
  auto at = static_cast<std::uint32_t>(vertices_.size());
  if (additive_) effect |= additiveBit;
  vertices_.push_back({corners[0], {uv.x, uv.y}, color, effect});
  vertices_.push_back({corners[1], {uv.x, uv.y + uv.height}, color, effect});
  vertices_.push_back({corners[2], {uv.x + uv.width, uv.y + uv.height}, color, effect});
  vertices_.push_back({corners[3], {uv.x + uv.width, uv.y}, color, effect});
  for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices_.push_back(at + i);
}

void DrawList::triangles(const Vertex* vertices, std::size_t vertexCount, const std::uint32_t* indices,
                         std::size_t indexCount, const Mat4* toWorld, float alpha) {
  auto at = static_cast<std::uint32_t>(vertices_.size());
  vertices_.insert(vertices_.end(), vertices, vertices + vertexCount);
  for (std::size_t i = at; i < vertices_.size(); ++i) {
    Vertex& v = vertices_[i];
    if (toWorld) v.position = toWorld->point(v.position);
    if (additive_) v.effect |= additiveBit;
    // Only the top byte fades, rounded to nearest: 255 at an alpha of 0.5 gives 127.5 + 0.5, so
    // 128.
    if (alpha < 1)
      v.color = (v.color & 0xFFFFFF) |
                static_cast<std::uint32_t>(static_cast<float>(v.color >> 24) * alpha + 0.5f) << 24;
  }
  const std::size_t first = indices_.size();
  indices_.resize(first + indexCount);
  for (std::size_t i = 0; i < indexCount; ++i) indices_[first + i] = at + indices[i];
}

// --- cutting at a rectangle -----------------------------------------------------------------------------

namespace {

std::uint32_t mixBytes(std::uint32_t a, std::uint32_t b, float t) {
  std::uint32_t mixed = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    auto x = static_cast<float>(a >> shift & 255), y = static_cast<float>(b >> shift & 255);
    mixed |= static_cast<std::uint32_t>(x + (y - x) * t + 0.5f) << shift;
  }
  return mixed;
}

Vertex between(const Vertex& a, const Vertex& b, float t) {
  return {lerpUnclamped(a.position, b.position, t), lerpUnclamped(a.uv, b.uv, t),
          mixBytes(a.color, b.color, t), a.effect};
}

// Keeps the part of a polygon for which `inside` is not negative.
template <class F>
std::size_t cut(const Vertex* from, std::size_t count, Vertex* to, F inside) {
  std::size_t kept = 0;
  for (std::size_t i = 0; i < count; ++i) {
    const Vertex &a = from[i], &b = from[(i + 1) % count];
    float x = inside(a.position), y = inside(b.position);
    if (x >= 0) to[kept++] = a;
    // An edge that crosses the border adds the crossing point: distances 3 and -1 give t = 3 / 4.
    // The signs differ here, so x - y can't be 0.
    if ((x < 0) != (y < 0)) to[kept++] = between(a, b, x / (x - y));
  }
  return kept;
}

}  // namespace

// Works only for the newest item, whose indices are the tail of indices_: they are taken off and
// the cut triangles appended in their place. The old vertices stay in vertices_ with no index
// pointing at them.
void DrawList::clip(Item& item) {
  std::vector<std::uint32_t> uncut(indices_.begin() + item.first, indices_.end());
  indices_.resize(item.first);
  Vec2 low = clip_.min(), high = clip_.max();
  for (std::size_t i = 0; i + 2 < uncut.size(); i += 3) {
    // Each of the four cuts adds at most one corner to a convex polygon, so a triangle ends with
    // at most 7.
    std::array<Vertex, 8> a, b;
    for (std::size_t k = 0; k < 3; ++k) a[k] = vertices_[uncut[i + k]];
    std::size_t n = cut(a.data(), 3, b.data(), [&](Vec3 p) { return p.x - low.x; });
    n = cut(b.data(), n, a.data(), [&](Vec3 p) { return high.x - p.x; });
    n = cut(a.data(), n, b.data(), [&](Vec3 p) { return p.y - low.y; });
    n = cut(b.data(), n, a.data(), [&](Vec3 p) { return high.y - p.y; });
    auto at = static_cast<std::uint32_t>(vertices_.size());
    vertices_.insert(vertices_.end(), a.begin(), a.begin() + static_cast<std::ptrdiff_t>(n));
    // A fan around the first corner: 5 corners give 3 triangles, fewer than 3 corners give none.
    for (std::uint32_t k = 2; k < n; ++k) indices_.insert(indices_.end(), {at, at + k - 1, at + k});
  }
}

void DrawList::finish() {
  if (!unfinished_) return;
  unfinished_ = false;
  Item& item = items_.back();
  auto measure = [&] {
    item.low = {1e30f, 1e30f};
    item.high = {-1e30f, -1e30f};
    for (std::size_t i = item.first; i < indices_.size(); ++i) {
      Vec3 p = vertices_[indices_[i]].position;
      item.low = {std::min(item.low.x, p.x), std::min(item.low.y, p.y)};
      item.high = {std::max(item.high.x, p.x), std::max(item.high.y, p.y)};
    }
  };
  measure();
  Vec2 low = clip_.min(), high = clip_.max();
  // Most of the cost is avoided for items wholly inside. An empty item keeps its inverted box,
  // which fails all four tests, and is dropped below.
  if (clipped_ &&
      (item.low.x < low.x || item.low.y < low.y || item.high.x > high.x || item.high.y > high.y)) {
    clip(item);
    measure();
  }
  item.count = static_cast<std::uint32_t>(indices_.size()) - item.first;
  if (item.count == 0) items_.pop_back();
}

// --- order ----------------------------------------------------------------------------------------------

void DrawList::sort(bool flat) {
  finish();
  std::stable_sort(items_.begin(), items_.end(), [](const Item& a, const Item& b) {
    if (a.queue != b.queue) return a.queue < b.queue;
    if (a.order != b.order) return a.order < b.order;
    if (a.depth != b.depth) return a.depth > b.depth;
    return a.sceneOrder < b.sceneOrder;
  });
  constexpr std::size_t lookBack = 12;
  open_.clear();
  for (std::uint32_t i = 0; i < items_.size(); ++i) {
    const Item& item = items_[i];
    Open* into = nullptr;
    // Looks back from the newest batch for one with the same state. Passing over another batch
    // draws this item before it, which is allowed only in a flat view and when the boxes don't
    // overlap. With boxes at x 0 to 1, 2 to 3 and 4 to 5 and states A, B, A, the third item joins
    // the first batch.
    for (std::size_t back = 1; back <= open_.size() && back <= lookBack && !into; ++back) {
      Open& o = open_[open_.size() - back];
      if (same(o.state, item.state))
        into = &o;
      else if (!flat || (item.low.x < o.high.x && o.low.x < item.high.x && item.low.y < o.high.y &&
                         o.low.y < item.high.y))
        break;
    }
    if (!into) {
      open_.push_back({item.low, item.high, item.state, i, i});
      continue;
    }
    items_[into->last].next = i;
    into->last = i;
    // The box has to grow with the batch, since later items are tested against it before they pass
    // over.
    into->low = {std::min(into->low.x, item.low.x), std::min(into->low.y, item.low.y)};
    into->high = {std::max(into->high.x, item.high.x), std::max(into->high.y, item.high.y)};
  }
  sorted_.reserve(indices_.size());
  for (const Open& o : open_) {
    Batch batch = states_[o.state];
    batch.first = static_cast<std::uint32_t>(sorted_.size());
    // The chain ends at `last`, not at a `next` of 0, because 0 is also the number of a real item.
    for (std::uint32_t i = o.first;; i = items_[i].next) {
      sorted_.insert(sorted_.end(), indices_.begin() + items_[i].first,
                     indices_.begin() + items_[i].first + items_[i].count);
      if (i == o.last) break;
    }
    batch.count = static_cast<std::uint32_t>(sorted_.size()) - batch.first;
    batches_.push_back(batch);
  }
}

}  // namespace engine
