#pragma once

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

class CappedHealthState final : public State<CappedHealthState>, public IHealthState {
 public:
  std::int32_t GetHitPoints() const override { return HitPoints; }
  void SetHitPoints(std::int32_t value) override;
  bool SameValues(const CappedHealthState& o) const { return HitPoints == o.HitPoints; }
  void fields(engine::Fields& f) override { f("hp", HitPoints); }
  std::int32_t HitPoints = 0;
};

// Boulder and trunk: lose only so much by one hit, however strong.
class CappedHealth final : public PieceComponentWith<CappedHealthState> {
 public:
  void SetInitialState(CappedHealthState& state) const override { state.SetHitPoints(hitPoints); }
  void PieceInitialized(Piece& piece) const override;
  void fields(engine::Fields& f) override {
    f("hitPoints", hitPoints), f("damageCap", damageCap),
        f("allowNonDeadlyDamageWhileBusy", allowNonDeadlyDamageWhileBusy);
  }
  std::int32_t hitPoints = 1, damageCap = 1;
  bool allowNonDeadlyDamageWhileBusy = false;  // kept in the definition; a busy piece is not hit

 private:
  void OnPieceWasHit(const HitInfo& hitInfo) const;
};

}  // namespace DunmereGameBoard
