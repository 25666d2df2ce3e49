/*
 * Drives a flat chain of particles whose cross springs tighten and relax. CreateSimulation must
 * run once before Simulate, which sets those springs from the curves and the current hit, lets the
 * solver move the chain, then advances the clock and the hit. GetLocalWorld takes the drift and
 * tilt of the whole chain out of the result.
 */
#include "boardview/shapes/JellyFishSimulation.h"

#include <algorithm>

#include "engine/core/Environment.h"

namespace DunmereGameBoard::JellyFishVisuals {

using Verlet2d::VerletParticle2d;
using Verlet2d::VerletSpring2d;

void JellyFishHitSimulation::Hit(float dt) {
  velocity_ = std::min(velocity_ + setup_.impulse * dt, setup_.maxVelocity);
}

void JellyFishHitSimulation::Simulate(float dt) {
  position_ += velocity_ * dt;
  // At rest gravity still leaves a small downward velocity after each step; clearing both values
  // here keeps the position at 0.
  if (position_ < 0) position_ = velocity_ = 0;
  if (position_ > setup_.maxPosition) {
    position_ = setup_.maxPosition;
    velocity_ = 0;
  }
  velocity_ = (velocity_ + setup_.gravity * engine::environment().delta) * setup_.damping;
}

void JellyFishSimulation::CreateSimulation() {
  const auto count = static_cast<std::size_t>(RadialSegments()), half = count / 2;
  for (std::size_t i = 0; i < count; ++i) {
    const float t = static_cast<float>(i) / static_cast<float>(count - 1);
    particles_.emplace_back(setup_.shapeCurve->GetLocalPoint(t).xy());
  }
  // Pointers are taken only once all particles exist, since growing the vector could move them;
  // nothing may be added to it later.
  for (VerletParticle2d& p : particles_) simulation_.Particles().push_back(&p);
  for (std::size_t i = 0; i + 2 < count; ++i)
    simulation_.AngleConstraints().emplace_back().SetParticles(particles_[i], particles_[i + 1],
                                                               particles_[i + 2]);
  std::vector<VerletSpring2d>& springs = simulation_.Springs();
  springs.reserve(count - 1 + half);  // muscles point into it
  for (std::size_t i = 0; i + 1 < count; ++i) springs.emplace_back(particles_[i], particles_[i + 1]);
  // Pairs run inwards from the rim: 9 particles give 0-8, 1-7, 2-6 and 3-5, and the top, 4, has no
  // partner.
  for (std::size_t i = 0; i < half; ++i) {
    VerletSpring2d& spring = springs.emplace_back(particles_[i], particles_[count - 1 - i]);
    muscles_.push_back({spring.RestLength, &spring});
  }
  particles_.front().Mass = particles_.back().Mass = setup_.endParticleMass;
}

void JellyFishSimulation::Simulate(float dt) {
  const float hit = hitSimulation_.Position() * setup_.hitMultiplier;
  for (std::size_t i = 0; i < muscles_.size(); ++i) {
    const float height = static_cast<float>(i) / static_cast<float>(muscles_.size());
    const float pulse = setup_.contractionCurve.evaluate(time_ + height * setup_.contractionOffset);
    // Pulse and hit together count for at most 1: 0.5 + 0.7 becomes 1, and a weight of 0.3 then
    // leaves 70% of the stored length. Starting from that stored length keeps contractions from
    // adding up.
    const float contraction = std::min(pulse + hit, 1.0f) * setup_.contractionWeightCurve.evaluate(height);
    muscles_[i].Spring->RestLength = muscles_[i].RestLength * (1 - contraction);
  }
  simulation_.Simulate(dt, 0, 10, setup_.damping);
  time_ += setup_.speed * dt;
  hitSimulation_.Simulate(dt);
}

void JellyFishSimulation::Hit() {
  hitSimulation_.Hit(engine::environment().delta);
}

engine::Mat4 JellyFishSimulation::GetLocalWorld() const {
  if (particles_.empty()) return {};
  // Ends at (0, 0) and (0, 2) give an angle of 90 and a middle of (0, 1); the inverse takes them
  // to (-1, 0) and (1, 0).
  const Vec2 first = particles_.front().Position, last = particles_.back().Position, across = last - first;
  const float angle = std::atan2(across.y, across.x) * (180 / engine::pi);
  return engine::Mat4::place((first + last) / 2, engine::Quat::axis(angle, {0, 0, 1}), {1, 1, 1}).inverse();
}

}  // namespace DunmereGameBoard::JellyFishVisuals
