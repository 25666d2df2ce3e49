#pragma once

#include "boardview/shapes/BezierSpline.h"
#include "boardview/shapes/Verlet.h"
#include "engine/math/Curve.h"

// The soft body of a jellyfish: a flat chain of particles along its profile, from rim over top to rim.
namespace DunmereGameBoard::JellyFishVisuals {

using engine::Curve;
using engine::Ref;
using engine::Vec2;
using engine::Vec3;
using Splines::BezierSpline;

struct JellyFishHitSimulationSetup {
  void fields(engine::Fields& f) {
    f("impulse", impulse), f("maxVelocity", maxVelocity), f("gravity", gravity), f("damping", damping),
        f("maxPosition", maxPosition);
  }
  float impulse = 5000;  // of a hit, a second
  float maxVelocity = 10;
  float gravity = -20;  // draws back to rest
  float damping = 0.99f;
  float maxPosition = 1;
};

struct JellyFishSetup {
  void fields(engine::Fields& f) {
    f("damping", damping), f("shapeCurve", shapeCurve), f("radialSegments", radialSegments),
        f("contractionCurve", contractionCurve), f("contractionWeightCurve", contractionWeightCurve),
        f("contractionOffset", contractionOffset), f("endParticleMass", endParticleMass), f("speed", speed),
        f("hitSetup", hitSetup), f("hitMultiplier", hitMultiplier);
  }
  float damping = 0;
  Ref<BezierSpline> shapeCurve;     // the profile at rest
  std::int32_t radialSegments = 0;  // particles along it, at least 2
  Curve contractionCurve;           // over time: 0 is relaxed, 1 drawn together
  Curve contractionWeightCurve;     // from rim (0) to top (1)
  float contractionOffset = 0;      // seconds by which the top is ahead of the rim
  float endParticleMass = 5;
  float speed = 1;
  JellyFishHitSimulationSetup hitSetup;
  float hitMultiplier = 0;  // what a hit adds to the contraction
};

// Rises with a hit and falls back to 0.
class JellyFishHitSimulation {
 public:
  explicit JellyFishHitSimulation(const JellyFishHitSimulationSetup& setup) : setup_(setup) {}
  void Hit(float dt);
  void Simulate(float dt);
  float Position() const { return position_; }

 private:
  const JellyFishHitSimulationSetup& setup_;
  float position_ = 0, velocity_ = 0;
};

// Springs and angles keep the shape; muscles across the bell draw it together and let go, again and again.
class JellyFishSimulation {
 public:
  explicit JellyFishSimulation(const JellyFishSetup& setup) : setup_(setup), hitSimulation_(setup.hitSetup) {}
  JellyFishSimulation(const JellyFishSimulation&) = delete;
  void CreateSimulation();
  void Simulate(float dt);
  void Hit();

  std::int32_t RadialSegments() const { return std::max(2, setup_.radialSegments); }
  const std::vector<Verlet2d::VerletParticle2d>& Particles() const { return particles_; }
  const Verlet2d::VerletParticle2d& HeadParticle() const { return particles_[particles_.size() / 2]; }
  // From the profile's space into that of the bell: the middle of its rim at 0, both ends level.
  engine::Mat4 GetLocalWorld() const;

 private:
  struct Muscle {
    float RestLength;
    Verlet2d::VerletSpring2d* Spring;
  };
  const JellyFishSetup& setup_;
  std::vector<Verlet2d::VerletParticle2d> particles_;
  Verlet2d::VerletSimulation2d simulation_;
  JellyFishHitSimulation hitSimulation_;
  std::vector<Muscle> muscles_;  // from the rim up
  float time_ = 0;
};

}  // namespace DunmereGameBoard::JellyFishVisuals
