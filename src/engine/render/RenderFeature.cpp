/*
 * Fills the list of active render features from the project's asset before the first scene, and
 * empties it on a reset.
 */
#include "engine/render/RenderFeature.h"

#include "engine/core/App.h"
#include "engine/resources/Resources.h"

namespace engine {

TYPE(RenderPipeline)

std::vector<std::shared_ptr<RenderFeature>>& RenderPipeline::current() {
  static auto* features = new std::vector<std::shared_ptr<RenderFeature>>;
  return *features;
}

namespace {

void createFeatures() {
  RenderPipeline::current().clear();
  if (!resources::exists("RenderPipeline")) return;
  if (auto* pipeline = resources::load<RenderPipeline>("RenderPipeline"))
    for (const auto& feature : pipeline->features)
      if (feature) {
        // Listed before `Create` runs, so a feature finds itself among the current ones there.
        // Empty entries of the asset are skipped.
        RenderPipeline::current().push_back(feature);
        feature->Create();
      }
}
LOAD_HOOK(BeforeFirstScene, 0, createFeatures)

void forgetFeatures() {
  RenderPipeline::current().clear();
}
LOAD_HOOK(Reset, 0, forgetFeatures)

}  // namespace
}  // namespace engine
