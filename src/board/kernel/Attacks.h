#pragma once

#include <cstdint>
#include <vector>

#include "board/kernel/Coord.h"
#include "engine/types/Types.h"

namespace BoardEngine {

class AttackScope;
class Cells;
class Piece;

// The colours of pieces; values combine.
enum class MatchColors : std::int32_t { None = 0, Red = 1, Green = 2, Blue = 4, Yellow = 8, Pink = 16 };
ENUM_FLAGS(MatchColors, None, Red, Green, Blue, Yellow, Pink)
constexpr MatchColors operator|(MatchColors a, MatchColors b) {
  return static_cast<MatchColors>(static_cast<std::int32_t>(a) | static_cast<std::int32_t>(b));
}
constexpr MatchColors operator&(MatchColors a, MatchColors b) {
  return static_cast<MatchColors>(static_cast<std::int32_t>(a) & static_cast<std::int32_t>(b));
}

// Kinds of hits: a tap or swap, a power piece, a match beside it. Values combine.
enum class HitType : std::int32_t { None = 0, Click = 1, Power = 2, Neighbor = 4 };
ENUM_FLAGS(HitType, None, Click, Power, Neighbor)
constexpr bool Accepts(HitType accepted, HitType hit) {
  return (static_cast<std::int32_t>(hit) & ~static_cast<std::int32_t>(accepted)) == 0;
}

// Where the damage of an attack comes from.
class ICustomAttackDamage {
 public:
  virtual std::int32_t GetDamage(const Piece* piece) const = 0;

 protected:
  ~ICustomAttackDamage() = default;
};

struct SingleDamage final : ICustomAttackDamage {
  std::int32_t GetDamage(const Piece*) const override { return 1; }
};

// One attack on one cell.
struct CellAttackInfo {
  HitType hitType = HitType::None;
  Coord at;
  MatchColors matchColours = MatchColors::None;
  AttackScope* attackScope = nullptr;  // the action it belongs to, by identity
  Piece* attacker = nullptr;
  const ICustomAttackDamage* attackDamage = nullptr;
};

// One hit on one piece.
struct HitInfo {
  Piece* piece = nullptr;
  std::int32_t damage = 0;
  CellAttackInfo attackInfo;
};

class IAttackOrders {
 public:
  virtual void AttackCell(const CellAttackInfo& attack) = 0;     // resolved on the next board step
  virtual void DirectHitCell(const CellAttackInfo& attack) = 0;  // resolved at once
  virtual void DirectHit(const HitInfo& hit) = 0;                // applied at once

 protected:
  ~IAttackOrders() = default;
};

class IAttackResolver {
 public:
  // Turns one cell attack into at most one hit.
  virtual bool TryResolveAttack(const CellAttackInfo& attack, HitInfo& result) = 0;

 protected:
  ~IAttackResolver() = default;
};

// Contracts of piece components.
class IAttackHitFilter {
 public:
  virtual bool IsAttackAllowed(const Piece* piece, const CellAttackInfo& attack) const = 0;

 protected:
  ~IAttackHitFilter() = default;
};
class IAllowDamageWhileBusy {
 public:
  virtual bool IsBusyDamageAllowed(const HitInfo& info, std::int32_t& allowedDamage) const = 0;

 protected:
  ~IAllowDamageWhileBusy() = default;
};

// One attack action, such as one match or one rocket: a piece is hit at most once by it unless its definition
// says otherwise. Made in the board's region.
class AttackScope {
 public:
  AttackScope(IAttackOrders& attackOrders, const Cells& cells, MatchColors matchColors)
      : matchColors(matchColors), attackOrders_(attackOrders), cells_(cells) {}

  void AttackCell(Coord at, HitType hitType, Piece* attacker);
  void DirectHitCell(Coord at, HitType hitType, Piece* attacker);
  void DirectHit(Piece* piece, Coord at, HitType hitType, Piece* attacker);
  void DirectHit(Piece* piece);

  const MatchColors matchColors;

 private:
  CellAttackInfo Attack(Coord at, HitType hitType, Piece* attacker);

  IAttackOrders& attackOrders_;
  const Cells& cells_;
};

}  // namespace BoardEngine
