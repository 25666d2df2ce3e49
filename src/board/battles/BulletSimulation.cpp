/*
 * Steps the bullets and reports to the listeners what becomes of them. Tick moves all bullets
 * before it checks the first one, and carries out kills and collider removals last, so neither
 * list shrinks while the checks walk it.
 */
#include "board/battles/BulletSimulation.h"

#include <algorithm>

#include "engine/types/Types.h"

namespace DunmereGameBoard {

TYPE(BulletState, JsonId{"BulletState"})
TYPE(Bullet)

bool BulletState::SameValues(const BulletState& o) const {
  // Compares squared distances, so values closer than about 0.00001 count as the same.
  auto same = [](engine::Vec2 a, engine::Vec2 b) { return dot(a - b, a - b) < 9.99999944e-11f; };
  return MaxSpeed == o.MaxSpeed && same(Position, o.Position) && same(Velocity, o.Velocity) &&
         same(Acceleration, o.Acceleration);
}

void Bullet::SetInitialState(BulletState& state) const {
  state.Velocity = initialVelocity;
  state.Acceleration = acceleration;
  state.MaxSpeed = maxSpeed;
}

void BulletSimulation::AddBullet(Piece* bullet) {
  bullets_.push_back(bullet);
  for (auto* listener : listeners_) listener->BulletCreated(bullet);
}

void BulletSimulation::Tick(float dt) {
  for (Piece* bullet : bullets_) {
    auto& s = *bullet->States.GetState<BulletState>();
    s.Velocity += s.Acceleration * dt;
    // Shortens the velocity but keeps its direction.
    if (length(s.Velocity) > s.MaxSpeed) s.Velocity = normalized(s.Velocity) * s.MaxSpeed;
    s.Position += s.Velocity * dt;
  }
  // By index, because a listener may add a bullet and so move the vector's storage.
  for (std::size_t i = 0; i < bullets_.size(); ++i) CheckBullet(bullets_[i]);
  // Copied and walked by index too: what a listener schedules during a kill is still handled in
  // this loop.
  for (std::size_t i = 0; i < deferred_.size(); ++i) {
    const Deferred action = deferred_[i];
    if (action.kill)
      KillBullet(action.kill);
    else
      std::erase(colliders_, action.remove);
  }
  deferred_.clear();
}

void BulletSimulation::CheckBullet(Piece* bullet) {
  const auto& s = *bullet->States.GetState<BulletState>();
  for (std::size_t i = 0; i < colliders_.size(); ++i)
    if (collisionProvider_.DoesBulletCollide(bullet, s, *colliders_[i]))
      for (auto* listener : listeners_) listener->BulletHit(bullet, colliders_[i]);
  // Direction counts too: with limits 0 and 12, a bullet at height -1 that rises lives on, and one
  // that falls is killed.
  if ((s.Position.y > limits_.y && s.Velocity.y > 0) || (s.Position.y < limits_.x && s.Velocity.y < 0))
    ScheduleKillBullet(bullet);
}

void BulletSimulation::KillBullet(Piece* bullet) {
  if (std::erase(bullets_, bullet) == 0) return;  // it hit something and left the band at once
  for (auto* listener : listeners_) listener->BulletKilled(bullet);
}

bool BulletSimulation::TryFindCollider(Coord coord, BulletCollider*& found) const {
  auto at = std::ranges::find_if(colliders_, [&](auto* c) { return c->CollidesWith(coord.ToVector2()); });
  found = at == colliders_.end() ? nullptr : *at;
  return found != nullptr;
}

}  // namespace DunmereGameBoard
