#pragma once

#include "engine/render/Camera.h"
#include "engine/render/MeshRenderer.h"

// Holes in a darkness: a small picture of what a camera sees, grey, with a light shape for each hole.
namespace QuellarModules::CutoutSurfaces {

class ICutout {
 public:
  virtual engine::Vec3 Position() const = 0;  // in the world: of the hole's centre
  virtual engine::Vec2 Size() const = 0;      // half of it, in units of the world
  virtual bool Oval() const = 0;              // or a rectangle

 protected:
  ~ICutout() = default;
};

class ICutoutSurface {
 public:
  virtual ~ICutoutSurface() = default;
  std::vector<ICutout*> Cutouts;  // drawn in this order, anew in every frame
  virtual const std::shared_ptr<engine::Texture>& Texture() const = 0;
  virtual void Destroy() = 0;
};
class ICutoutSurfaceFactory {
 public:
  virtual ~ICutoutSurfaceFactory() = default;
  virtual std::shared_ptr<ICutoutSurface> Create(engine::Camera& camera) = 0;
};

class IAssetModel {
 public:
  virtual ~IAssetModel() = default;
  virtual engine::Material* GetCutout() = 0;
};

class IMeshFactory {
 public:
  virtual ~IMeshFactory() = default;
  virtual std::shared_ptr<engine::Mesh> GetBlobMesh() const = 0;  // shows the whole picture of its material
  virtual std::shared_ptr<engine::Mesh> GetRectMesh() const = 0;  // only its centre, with a soft rim
  virtual std::shared_ptr<engine::Texture> GetBlobTexture() const = 0;
};
class MeshFactory final : public IMeshFactory {
 public:
  std::shared_ptr<engine::Mesh> GetBlobMesh() const override;
  std::shared_ptr<engine::Mesh> GetRectMesh() const override;
  std::shared_ptr<engine::Texture> GetBlobTexture() const override;
};

}  // namespace QuellarModules::CutoutSurfaces
