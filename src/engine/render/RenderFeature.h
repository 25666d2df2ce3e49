#pragma once

#include <memory>
#include <vector>

#include "engine/render/Drawing.h"

namespace engine {

// Draws something into textures before a camera draws its own picture, which may read them.
class RenderPass {
 public:
  virtual ~RenderPass() = default;
  // `cmd` collects what is drawn; the cleanup comes after the camera's picture.
  virtual void Configure(DrawList* cmd, const Camera& camera) = 0;
  virtual void Execute(DrawList* cmd, const Camera& camera) = 0;
  virtual void FrameCleanup(DrawList* cmd) = 0;
  std::int32_t renderPassEvent = 200;  // lower ones run first
};

// Decides for each camera and frame which passes it needs.
class RenderFeature {
 public:
  virtual ~RenderFeature() = default;
  virtual void fields(Fields&) {}
  virtual void Create() = 0;
  virtual void AddRenderPasses(const Camera& camera, std::vector<RenderPass*>& passes) = 0;
};

// The features of the project, from its asset "RenderPipeline".
struct RenderPipeline {
  void fields(Fields& f) { f("features", features); }
  std::vector<std::shared_ptr<RenderFeature>> features;
  static std::vector<std::shared_ptr<RenderFeature>>& current();
};

}  // namespace engine
