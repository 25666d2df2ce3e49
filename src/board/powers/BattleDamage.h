#pragma once

#include <memory>

#include "board/kernel/Piece.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

// What a piece deals to the targets of a battle, and at most in one attack.
class ICustomBattleAttackDamage {
 public:
  virtual std::int32_t BattleDamage() const = 0;
  virtual std::int32_t BattleDamageCap() const = 0;

 protected:
  ~ICustomBattleAttackDamage() = default;
};

class CustomBattleAttackDamage final : public PieceComponent, public ICustomBattleAttackDamage {
 public:
  std::int32_t BattleDamage() const override { return battleDamage; }
  std::int32_t BattleDamageCap() const override { return battleDamageCap; }
  void fields(engine::Fields& f) override {
    f("battleDamage", battleDamage), f("battleDamageCap", battleDamageCap);
  }
  std::int32_t battleDamage = 0, battleDamageCap = 0;
};

}  // namespace DunmereGameBoard
