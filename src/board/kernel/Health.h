/*
 * Splits health in two: Health holds the starting points and the rules from the piece's
 * definition, while HealthState holds what one piece has left. Health's methods are const and
 * change only the state they are given or find on the hit piece.
 */
#pragma once

#include "board/kernel/Piece.h"

namespace BoardEngine {

class IHealthState {
 public:
  virtual std::int32_t GetHitPoints() const = 0;
  virtual void SetHitPoints(std::int32_t hitPoints) = 0;
  engine::Event<std::int32_t, std::int32_t> HitPointsChanged;  // previous, current

 protected:
  ~IHealthState() = default;
};

class HealthState final : public State<HealthState>, public IHealthState {
 public:
  std::int32_t GetHitPoints() const override { return hitPoints; }
  void SetHitPoints(std::int32_t value) override;
  bool SameValues(const HealthState& o) const { return hitPoints == o.hitPoints; }
  void fields(engine::Fields& f) override { f("hp", hitPoints); }
  // Stays 0 until SetInitialState or a document fills it.
  std::int32_t hitPoints = 0;
};

class IHealth {
 public:
  virtual std::int32_t HitPoints() const = 0;  // those it starts with

 protected:
  ~IHealth() = default;
};

// Crate, leaf, stone, bottle and most others: turns hits into lost hit points and death.
class Health final : public PieceComponentWith<HealthState>, public IAllowDamageWhileBusy, public IHealth {
 public:
  // Goes through the setter, so a start above 0 raises HitPointsChanged with a previous value of
  // 0.
  void SetInitialState(HealthState& state) const override { state.SetHitPoints(hitPoints); }
  void PieceInitialized(Piece& piece) const override;
  bool IsBusyDamageAllowed(const HitInfo& info, std::int32_t& allowedDamage) const override;
  std::int32_t HitPoints() const override { return hitPoints; }
  void fields(engine::Fields& f) override {
    f("allowNonDeadlyDamageWhileBusy", allowNonDeadlyDamageWhileBusy), f("hitPoints", hitPoints);
  }
  // While false, IsBusyDamageAllowed refuses every hit; while true, it still refuses one when a
  // single point is left.
  bool allowNonDeadlyDamageWhileBusy = false;
  std::int32_t hitPoints = 1;
};

}  // namespace BoardEngine
