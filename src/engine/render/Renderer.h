#pragma once

#include "engine/render/Drawing.h"
#include "engine/resources/Asset.h"

namespace engine {

// Draws something at its object's place. Several materials draw it once each.
class Renderer : public Component, public Drawable {
 public:
  void enabledChanged(bool on) override { setDrawn(on); }
  void fields(Fields& f) override;

  Material* material() const { return materials_.empty() ? material_.get() : materials_[0]; }
  const std::vector<Material*>& materials() const { return materials_; }
  void setMaterials(std::vector<Material*> materials) { materials_ = std::move(materials); }
  // A copy of the present one that belongs to this renderer, made when first asked for.
  Material& ownMaterial();
  virtual bool worldBox(Vec3& min, Vec3& max) const = 0;  // false when there is nothing to see

  Properties properties;  // over those of whatever material draws it
  std::int32_t sortingOrder = 0;

 protected:
  DrawState stateFor(const Camera& camera) const;
  // Calls `draw` once for each material, after list.begin.
  template <class F>
  void eachMaterial(DrawList& list, DrawState state, F draw) {
    std::size_t passes = materials_.empty() ? 1 : materials_.size();
    for (std::size_t i = 0; i < passes; ++i) {
      if (i < materials_.size()) state.material = materials_[i];
      list.begin(state);
      draw();
    }
  }

 private:
  Asset<Material> material_;
  std::vector<Material*> materials_;
  std::unique_ptr<Material> own_;
};

void worldBoxOf(const Mat4& world, Vec3 low, Vec3 high, Vec3& min, Vec3& max);

}  // namespace engine
