/*
 * Shows a piece's health through two skeletal animations: a main one that changes with the damage
 * level, and an overlay that flashes on hits. Initialization subscribes to hits, caches the hit
 * points and starts a fiber that plays the spawn animation after a delay. Each hit refreshes the
 * cache and compares the levels before and after it to decide whether the main animation changes.
 */
#include "boardview/battles/VisualCoinBox.h"

#include "board/kernel/Health.h"
#include "foundation/fibers/FiberCtrl.h"
#include "foundation/fibers/FiberHelper.h"

namespace DunmereGameBoard {

TYPE(VisualCoinBox)

using namespace SkeletalAnimationExtensions;

void VisualCoinBox::fields(engine::Fields& f) {
  f("spine", spine), f("hitSpine", hitSpine), f("onDeathEffectPrefab", onDeathEffectPrefab);
  f("effectPivot", effectPivot), f("scaleAnimationDuration", scaleAnimationDuration);
  // Bound by reference to elements 0, 1 and 2, in the order that GetDamageLevel counts: 11 hit
  // points or more give 0, 6 to 10 give 1, fewer give 2.
  auto& [low, medium, high] = animations_;
  f("hit_lowDamage", low.hit), f("hit_mediumDamage", medium.hit), f("hit_highDamage", high.hit);
  f("spawn_lowDamage", low.spawn), f("spawn_mediumDamage", medium.spawn), f("spawn_highDamage", high.spawn);
  f("idle_lowDamage", low.idle), f("idle_mediumDamage", medium.idle), f("idle_highDamage", high.idle);
  f("hitSpineHit", hitSpineHit_);
}

void VisualCoinBox::OnInitialized() {
  Piece().WasHit.add(engine::UntilGone<Component>(this), [this](const HitInfo&) { PieceOnWasHit(); });
  currentHitPoints_ = HitPoints();
  FiberCtrl::Pool().Run(Spawn());
}

std::int32_t VisualCoinBox::HitPoints() const {
  auto* health = Piece().States.GetState<HealthState>();
  // A piece without health counts as 0, which is the worst damage level.
  return health ? health->hitPoints : 0;
}

Step VisualCoinBox::Spawn() {
  // The component may be gone when the wait ends, so this is checked before its members are used
  // again.
  const Ref<VisualCoinBox> self = this;
  co_yield FiberHelper::Wait(scaleAnimationDuration);
  if (!self) co_return;
  // Chosen after the wait, so that earlier hits count: a box that falls from 12 to 8 meanwhile
  // spawns at level 1.
  const Animations& level = animations_[GetDamageLevel(currentHitPoints_)];
  PlayAnimation(*spine, 0, level.spawn, false, true);
  AddAnimationInQueue(*spine, 0, level.idle, true);
}

void VisualCoinBox::PieceOnWasHit() {
  const std::size_t before = GetDamageLevel(currentHitPoints_);
  currentHitPoints_ = HitPoints();
  const std::size_t now = GetDamageLevel(currentHitPoints_);
  const Animations& level = animations_[now];
  // From 12 to 10 the level goes from 0 to 1 and the hit animation plays; from 10 to 8 it stays at
  // 1 and the box only flashes. At 0 the main animation is left alone.
  if (currentHitPoints_ > 0 && now != before && spine->current(0)->name() != level.hit) {
    PlayAnimation(*spine, 0, level.hit, false, true);
    AddAnimationInQueue(*spine, 0, level.idle, true);
  }
  Flash();
  if (currentHitPoints_ == 0 && onDeathEffectPrefab) SpawnDeathEffect();
}

void VisualCoinBox::Flash() {
  // A hit during a flash does not restart it.
  if (hitSpine->current(0)->name() == hitSpineHit_) return;
  hitSpine->setEnabled(true);
  PlayAnimation(*hitSpine, 0, hitSpineHit_, false, true)->completed.add(hitSpine, [flash = hitSpine] {
    flash->clearTracks();
    flash->setEnabled(false);  // at rest it would be seen whole
  });
}

void VisualCoinBox::SpawnDeathEffect() {
  const Vec3 at = effectPivot->worldPosition();
  auto* effect = VisualBoard().Pool().SpawnEffectInstance(
      onDeathEffectPrefab.get(), {at.x, at.y, std::min(at.z - 1, -1.0f)}, object()->layer());
  if (effect) effect->place()->setWorldPosition(at);
}

}  // namespace DunmereGameBoard
