/*
 * Simulates particles joined by springs, in a flat version with masses and angle constraints and a
 * simpler one in space. Speed is not stored but follows from the current and the previous
 * position. Each step first moves the enabled particles, then runs the constraints several times
 * over, since correcting one disturbs its neighbours.
 */
#include "boardview/shapes/Verlet.h"

#include <cmath>

using engine::Vec2;
using engine::Vec3;

namespace DunmereGameBoard::Verlet2d {

void VerletSpring2d::Solve() {
  const Vec2 way = B->Position - A->Position;
  const float length = engine::length(way);
  if (length == 0) return;  // no direction to correct along
  const float correction = (length - RestLength) * Elasticity;
  Tension += correction;
  const Vec2 along = way / length;
  // The lighter particle moves more: with masses 1 and 3 and a correction of 4, A moves by 3 and B
  // by 1.
  const float share = A->Mass / (A->Mass + B->Mass);
  if (A->Enabled) A->Position += along * (correction * (1 - share));
  if (B->Enabled) B->Position -= along * (correction * share);
}

namespace {
void Rotate(VerletParticle2d& particle, Vec2 about, float sine, float cosine) {
  const Vec2 d = particle.Position - about;
  particle.Position = about + Vec2{d.x * cosine - d.y * sine, d.x * sine + d.y * cosine};
}
}  // namespace

void VerletAngleConstraint::SetParticles(VerletParticle2d& left, VerletParticle2d& center,
                                         VerletParticle2d& right) {
  Left = &left;
  Center = &center;
  Right = &right;
  // The current pose becomes the one at rest, so the particles must be in place before this call.
  RestingAngle = Angle();
}
float VerletAngleConstraint::Angle() const {
  const Vec2 l = Left->Position - Center->Position, r = Right->Position - Center->Position;
  // Signed angle from the left arm to the right one, between -pi and pi.
  return std::atan2(l.x * r.y - l.y * r.x, engine::dot(l, r));
}
void VerletAngleConstraint::Solve() {
  float off = Angle() - RestingAngle;
  // Takes the short way round: from -170 degrees at rest to 170 now is 340, which becomes -20.
  if (off <= -engine::pi)
    off += DOUBLE_PI;
  else if (off >= engine::pi)
    off -= DOUBLE_PI;
  off *= Stiffness;
  const float sine = std::sin(off), cosine = std::cos(off);
  // Turning the left arm forward and the right one back narrows a difference that is too large.
  // Each turn works on the positions the previous one left.
  Rotate(*Left, Center->Position, sine, cosine);
  Rotate(*Right, Center->Position, -sine, cosine);
  Rotate(*Center, Left->Position, sine, cosine);
  Rotate(*Center, Right->Position, -sine, cosine);
}

void VerletSimulation2d::Simulate(float dt, float gravity, int iterations, float damping) {
  for (VerletParticle2d* p : particles_) {
    if (!p->Enabled) continue;
    const Vec2 before = p->Position;
    p->Position += (before - p->OldPosition) * damping - Vec2{0, gravity * dt * dt};
    p->OldPosition = before;
  }
  for (VerletSpring2d& s : springs_) s.Reset();
  for (int i = 0; i < iterations; ++i) {
    for (VerletSpring2d& s : springs_) s.Solve();
    for (VerletAngleConstraint& a : angleConstraints_) a.Solve();
  }
}

}  // namespace DunmereGameBoard::Verlet2d

namespace DunmereGameBoard::Verlet {

void VerletSpring::Solve() {
  const Vec3 way = B->Position - A->Position;
  const float length = engine::length(way);
  if (length == 0) return;
  // Masses play no part here: each end takes half of the correction.
  const Vec3 correction = way / length * ((length - RestLength) * Elasticity * 0.5f);
  if (A->Enabled) A->Position += correction;
  if (B->Enabled) B->Position -= correction;
}

void VerletSimulation::Simulate(float dt, Vec3 force, int iterations, float damping) {
  for (VerletParticle* p : particles_) {
    if (!p->Enabled) continue;
    const Vec3 before = p->Position;
    // Damping is the share of the last movement that is kept: 0.9 turns a movement of 2 into 1.8.
    // The step length does not scale this part, so steps should be equally long.
    p->Position += (before - p->OldPosition) * damping - force * (dt * dt);
    // Stored before the springs pull, so their corrections count as speed in the next step.
    p->OldPosition = before;
  }
  for (VerletSpring& s : springs_) s.Reset();
  for (int i = 0; i < iterations; ++i)
    for (VerletSpring& s : springs_) s.Solve();
}

}  // namespace DunmereGameBoard::Verlet
