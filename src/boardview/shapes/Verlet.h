#pragma once

#include <vector>

#include "engine/math/Math.h"

// Soft bodies and ropes: particles whose speed is the way since the last step, held together by constraints.
// The owner keeps the particles; one that is disabled stays where it is and still pulls on others.
namespace DunmereGameBoard::Verlet2d {

struct VerletParticle2d {
  VerletParticle2d() = default;
  explicit VerletParticle2d(engine::Vec2 at) : Position(at), OldPosition(at) {}
  void Move(engine::Vec2 to) { Position = OldPosition = to; }  // there, at rest

  engine::Vec2 Position, OldPosition;
  float Mass = 1;
  bool Enabled = true;
};

struct VerletSpring2d {
  VerletSpring2d() = default;
  VerletSpring2d(VerletParticle2d& a, VerletParticle2d& b) { SetParticles(a, b); }
  void SetParticles(VerletParticle2d& a, VerletParticle2d& b) {
    A = &a;
    B = &b;
    CalculateRestLength();
  }
  void CalculateRestLength() { RestLength = engine::distance(A->Position, B->Position); }
  void Reset() { Tension = 0; }
  void Solve();

  VerletParticle2d *A = nullptr, *B = nullptr;
  float RestLength = 0;
  float Tension = 0;  // the sum of a step's corrections
  float Elasticity = 1;
};

// Keeps the angle between two particles, seen from a third. Moves disabled particles as well.
struct VerletAngleConstraint {
  static constexpr float DOUBLE_PI = 6.2831854820251465f;
  void SetParticles(VerletParticle2d& left, VerletParticle2d& center, VerletParticle2d& right);
  float Angle() const;
  void Solve();

  VerletParticle2d *Left = nullptr, *Center = nullptr, *Right = nullptr;
  float Stiffness = 0.01f;
  float RestingAngle = 0;  // radians
};

class VerletSimulation2d {
 public:
  std::vector<VerletParticle2d*>& Particles() { return particles_; }
  std::vector<VerletSpring2d>& Springs() { return springs_; }
  std::vector<VerletAngleConstraint>& AngleConstraints() { return angleConstraints_; }
  void Simulate(float dt, float gravity, int iterations, float damping);

 private:
  std::vector<VerletParticle2d*> particles_;
  std::vector<VerletSpring2d> springs_;
  std::vector<VerletAngleConstraint> angleConstraints_;
};

}  // namespace DunmereGameBoard::Verlet2d

namespace DunmereGameBoard::Verlet {

struct VerletParticle {
  VerletParticle() = default;
  explicit VerletParticle(engine::Vec3 at) : Position(at), OldPosition(at) {}
  void Move(engine::Vec3 to) { Position = OldPosition = to; }

  engine::Vec3 Position, OldPosition;
  float Mass = 1;
  bool Enabled = true;
};

// Moves both ends alike, whatever their masses.
struct VerletSpring {
  VerletSpring() = default;
  VerletSpring(VerletParticle& a, VerletParticle& b) { SetParticles(a, b); }
  void SetParticles(VerletParticle& a, VerletParticle& b) {
    A = &a;
    B = &b;
    CalculateRestLength();
  }
  void CalculateRestLength() { RestLength = engine::distance(A->Position, B->Position); }
  void Reset() { Tension = 0; }
  void Solve();

  VerletParticle *A = nullptr, *B = nullptr;
  float RestLength = 0, Tension = 0, Elasticity = 1;
};

class VerletSimulation {
 public:
  std::vector<VerletParticle*>& Particles() { return particles_; }
  std::vector<VerletSpring>& Springs() { return springs_; }
  void Simulate(float dt, engine::Vec3 force, int iterations, float damping);

 private:
  std::vector<VerletParticle*> particles_;
  std::vector<VerletSpring> springs_;
};

}  // namespace DunmereGameBoard::Verlet
