#pragma once

#include "board/kernel/GameBoardBase.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

// How a bullet flies: in cells of the board, whose rows continue above it, and seconds.
class BulletState final : public State<BulletState> {
 public:
  bool SameValues(const BulletState& o) const;
  engine::Vec2 Position, Velocity, Acceleration;
  float MaxSpeed = 0;
};

class Bullet final : public PieceComponentWith<BulletState> {
 public:
  void SetInitialState(BulletState& state) const override;
  void fields(engine::Fields& f) override {
    f("initialVelocity", initialVelocity), f("acceleration", acceleration), f("maxSpeed", maxSpeed);
  }
  engine::Vec2 initialVelocity, acceleration;
  float maxSpeed = 0;
};

class IBulletCollider {
 public:
  virtual const engine::Rect& Bounds() const = 0;
  virtual bool CollidesWith(engine::Vec2 position) const = 0;

 protected:
  ~IBulletCollider() = default;
};

class BulletCollider final : public IBulletCollider {
 public:
  const engine::Rect& Bounds() const override { return bounds_; }
  void SetBounds(const engine::Rect& bounds) { bounds_ = bounds; }
  bool CollidesWith(engine::Vec2 position) const override { return bounds_.contains(position); }
  engine::Vec2 GetCenter() const { return bounds_.center(); }

 private:
  engine::Rect bounds_;
};

// Decides what a bullet hits.
class IBulletCollisionProvider {
 public:
  virtual bool DoesBulletCollide(const Piece* bullet, const BulletState& bulletState,
                                 const IBulletCollider& collider) const = 0;

 protected:
  ~IBulletCollisionProvider() = default;
};

class DefaultBulletCollision final : public IBulletCollisionProvider {
 public:
  bool DoesBulletCollide(const Piece*, const BulletState& bulletState,
                         const IBulletCollider& collider) const override {
    return collider.CollidesWith(bulletState.Position);
  }
};

class IBulletSimulationListener {
 public:
  virtual void BulletHit(Piece* bullet, BulletCollider* collider) = 0;
  virtual void BulletCreated(Piece* bullet) = 0;
  virtual void BulletKilled(Piece* bullet) = 0;

 protected:
  ~IBulletSimulationListener() = default;
};

// Moves the bullets over the board and tells what they hit. Has no clock: the targets' system steps it.
class BulletSimulation final {
 public:
  // Bullets end where they leave the band of heights from limits.x to limits.y.
  BulletSimulation(engine::Vec2 limits, const IBulletCollisionProvider& collisionProvider)
      : limits_(limits), collisionProvider_(collisionProvider) {}

  void AddBullet(Piece* bullet);
  void AddCollider(BulletCollider* collider) { colliders_.push_back(collider); }
  void AddListener(IBulletSimulationListener* listener) { listeners_.push_back(listener); }
  void RemoveListener(IBulletSimulationListener* listener) { std::erase(listeners_, listener); }
  // Both wait for the end of the step.
  void RemoveCollider(BulletCollider* collider) { deferred_.push_back({nullptr, collider}); }
  void ScheduleKillBullet(Piece* bullet) { deferred_.push_back({bullet, nullptr}); }

  void Tick(float dt);
  // The first that contains the coordinate.
  bool TryFindCollider(Coord coord, BulletCollider*& found) const;
  const std::vector<Piece*>& Bullets() const { return bullets_; }  // in order of creation

 private:
  struct Deferred {
    Piece* kill;
    BulletCollider* remove;
  };
  void CheckBullet(Piece* bullet);
  void KillBullet(Piece* bullet);

  std::vector<Piece*> bullets_;
  std::vector<BulletCollider*> colliders_;
  std::vector<IBulletSimulationListener*> listeners_;
  std::vector<Deferred> deferred_;
  engine::Vec2 limits_;
  const IBulletCollisionProvider& collisionProvider_;
};

}  // namespace DunmereGameBoard
