#pragma once

#include "engine/canvas/Graphic.h"
#include "engine/particles/ParticleSystem.h"

namespace QuellarModules::CanvasParticles {

// Draws a particle system as part of the canvas: its particles sort, clip and fade like any other element.
class CanvasParticleSystem final : public engine::Graphic {
 public:
  void fields(engine::Fields& f) override;
  void late() override;
  const engine::Texture* mainTexture() const { return currentTexture_; }

  Ref<engine::ParticleSystem> particleSystem;  // none: the one on the same object
  bool setShapeToRectSize = false;             // particles start all over the element

 protected:
  void build(engine::CanvasMesh& mesh) override;

 private:
  void EnsureReferences();
  const engine::Sprite* Picture() const;  // all of a system's pictures are of one texture
  const engine::Texture* currentTexture_ = nullptr;
  bool known_ = false;
};

}  // namespace QuellarModules::CanvasParticles

namespace QuellarModules::CanvasViews {

// Ordinary particles below a view fade with the canvas group above them. Their materials need a "_TintColor".
class ParticlesFader final : public engine::MeshEffect {
 public:
  void ModifyMesh(engine::CanvasMesh&) override {}
  void groupChanged() override;

 private:
  struct ParticleSystemReference {
    explicit ParticleSystemReference(engine::ParticleSystem* renderer);
    void SetAlpha(float alpha);
    Ref<engine::ParticleSystem> renderer;
    engine::Color initialColor;
  };
  std::vector<ParticleSystemReference> particles_;
  bool built_ = false;
};

}  // namespace QuellarModules::CanvasViews
