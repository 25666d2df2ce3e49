/*
 * Rescales a group of particle systems whenever scale changes. SaveDefaultState records each
 * system's size and gravity, and the frame update applies the current scale to those records.
 * Nothing happens until something has been recorded.
 */
#include "boardview/effects/ParticleSystemScaler.h"

#include <utility>

#include "engine/core/Errors.h"

namespace DunmereGameBoard {

TYPE(ParticleSystemScaler, method("SaveDefaultState", &ParticleSystemScaler::SaveDefaultState))

void ParticleSystemScaler::frame() {
  // Noted first, so that a system that can't be scaled is told once.
  if (!particleSystemsScalingInfos.empty() && std::exchange(lastScale_, scale) != scale)
    ScaleParticleSystems();
}

// Call it while the systems stand at scale 1. Recording them at scale 2 would make that the base,
// and a later scale of 3 would show them six times as large.
void ParticleSystemScaler::SaveDefaultState() {
  particleSystemsScalingInfos.clear();
  for (auto* system : object()->getAllBelow<engine::ParticleSystem>())
    particleSystemsScalingInfos.emplace_back(*system);
}

void ParticleSystemScaler::ScaleParticleSystems() {
  for (const ParticleSystemScalingInfo& info : particleSystemsScalingInfos) {
    if (!info.particleSystem) continue;
    info.particleSystem->place()->setScale(scale * info.baseScale);
    // Starts from the recorded value, so repeated changes don't add up: a base of 2 gives 3 at
    // scale 1.5, whatever the scale was before.
    engine::ParticleValue gravity = info.baseGravity;
    if (gravity.mode != engine::ParticleValue::Mode::Constant &&
        gravity.mode != engine::ParticleValue::Mode::TwoConstants)
      throw engine::NotImplementedError("The gravity of \"" + info.particleSystem->object()->path() +
                                        "\" is a curve, which can't be scaled");
    gravity.constants = {gravity.constants.min * scale, gravity.constants.max * scale};
    info.particleSystem->gravity = gravity;
  }
}

}  // namespace DunmereGameBoard
