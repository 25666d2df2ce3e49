#pragma once

#include "engine/particles/ParticleSystem.h"

namespace DunmereGameBoard {

// A particle system as it is at scale 1.
struct ParticleSystemScalingInfo {
  ParticleSystemScalingInfo() = default;
  explicit ParticleSystemScalingInfo(engine::ParticleSystem& system)
      : particleSystem(&system), baseScale(system.place()->scale().x), baseGravity(system.gravity) {}
  void fields(engine::Fields& f) {
    f("particleSystem", particleSystem), f("baseScale", baseScale), f("baseGravity", baseGravity);
  }
  Ref<engine::ParticleSystem> particleSystem;
  float baseScale = 1;
  engine::ParticleValue baseGravity;
};

// Makes an effect of several particle systems larger or smaller: a larger one also falls faster.
class ParticleSystemScaler final : public Component {
 public:
  void fields(engine::Fields& f) override {
    f("scale", scale), f("particleSystemsScalingInfos", particleSystemsScalingInfos);
  }
  void frame() override;
  void SaveDefaultState();  // takes what is below as it is now for scale 1
  void ScaleParticleSystems();

  float scale = 1;
  std::vector<ParticleSystemScalingInfo> particleSystemsScalingInfos;

 private:
  float lastScale_ = 0;
};

}  // namespace DunmereGameBoard
