#pragma once

#include <cstdint>
#include <vector>

#include "engine/render/Material.h"

namespace engine {

struct Vertex {
  Vec3 position;
  Vec2 uv;
  std::uint32_t color = 0xFFFFFFFF;  // not premultiplied
  // Bytes from the lowest: how far the picture's own colours give way to the tint's; whether it adds; x and y
  // of a normal in the world, 128 for 0, both 0 without one.
  std::uint32_t effect = 0;
};

// Where and how the next triangles are drawn.
struct DrawState {
  const Texture* texture = nullptr;  // none: plain white
  const Material* material = nullptr;
  const Properties* properties = nullptr;  // over those of the material
  std::int32_t order = 0;
  float depth = 0;               // distance from the camera
  std::uint32_t sceneOrder = 0;  // later is nearer among equals
  const Rect* clip = nullptr;    // of the world, x and y: nothing is drawn outside
};

// Everything one camera sees, gathered anew each frame; sorted, then drawn in few calls: what has one texture
// and material goes together unless something between lies under it.
class DrawList {
 public:
  struct Batch {
    const Texture* texture;
    const Material* material;      // none: the ordinary one
    const Properties* properties;  // none when empty
    std::uint32_t first, count;    // of the indices
  };

  void clear();
  // The triangles that follow belong to this.
  void begin(const DrawState& state);
  // Corners: lower left, upper left, upper right, lower right.
  void quad(const Vec3 (&corners)[4], const Rect& uv, std::uint32_t color, std::uint32_t effect = 0);
  // `toWorld` may be null; `alpha` fades them.
  void triangles(const Vertex* vertices, std::size_t vertexCount, const std::uint32_t* indices,
                 std::size_t indexCount, const Mat4* toWorld, float alpha = 1);
  // `flat`: seen straight along z, so that what does not overlap in x and y may change places.
  void sort(bool flat);

  const Material* instead = nullptr;  // of all materials given

  const std::vector<Vertex>& vertices() const { return vertices_; }
  const std::vector<std::uint32_t>& indices() const { return sorted_; }  // once sorted
  const std::vector<Batch>& batches() const { return batches_; }

 private:
  struct Item {
    std::int32_t queue, order, depth;
    std::uint32_t sceneOrder;
    std::uint32_t state, first, count;
    Vec2 low, high;
    std::uint32_t next = 0;  // in its batch
  };
  struct Open {  // a batch that is still growing
    Vec2 low, high;
    std::uint32_t state, first, last;  // items
  };
  void finish();  // the last item
  void clip(Item& item);
  bool same(std::uint32_t a, std::uint32_t b) const;

  std::vector<Vertex> vertices_;
  std::vector<std::uint32_t> indices_, sorted_;
  std::vector<Item> items_;
  std::vector<Batch> states_, batches_;
  std::vector<Open> open_;
  Rect clip_;
  bool clipped_ = false, additive_ = false, unfinished_ = false;
};

}  // namespace engine
