#pragma once

#include "board/kernel/GameBoard.h"

namespace DunmereGameBoard {

class HitByColourState final : public State<HitByColourState>, public IStateWithAssignableColour {
 public:
  MatchColors GetColors() const override { return Colors; }
  void SetColors(MatchColors value) override {
    if (value == Colors) return;
    Colors = value;
    ColorChanged();
  }
  bool SameValues(const HitByColourState& o) const { return Colors == o.Colors; }
  void fields(engine::Fields& f) override { f("c", Colors); }
  MatchColors Colors = MatchColors::None;
  engine::Event<> ColorChanged;
};

// Urn: only matches of its own colour and power pieces hit it.
class HitByColour final : public PieceComponentWith<HitByColourState>, public IAttackHitFilter {
 public:
  bool IsAttackAllowed(const Piece* piece, const CellAttackInfo& attackInfo) const override;
};

// One type of piece can't hit it.
class ImmuneToPieceType final : public PieceComponent, public IAttackHitFilter {
 public:
  bool IsAttackAllowed(const Piece* piece, const CellAttackInfo& attackInfo) const override;
  void fields(engine::Fields& f) override { f("ignoredPieceType", ignoredPieceType); }
  std::string ignoredPieceType;
};

// One attack may hit it several times, but not the attack that first damages it.
class FirstHitNotMultiple final : public PieceComponent, public IAttackHitFilter {
 public:
  class State final : public BoardEngine::State<FirstHitNotMultiple::State> {
   public:
    bool SameValues(const State& o) const;
    void AddHit(const AttackScope* scope);
    bool NotYetHitByScopeId(const AttackScope* scope) const;
    std::vector<const AttackScope*> attackIds;  // those that found it in full health
  };
  void InitializeState(Piece& piece) const override { piece.States.AddState<State>(); }
  int RuntimeDataType() const override { return State::Class(); }
  bool IsAttackAllowed(const Piece* piece, const CellAttackInfo& attackInfo) const override;
};

// Nothing may be laid under it on that layer.
class LayerBlocker final : public PieceComponent {
 public:
  std::int32_t BlockLayer() const { return blockLayer; }
  void fields(engine::Fields& f) override { f("blockLayer", blockLayer); }
  std::int32_t blockLayer = 0;
};

// Keeps a dying piece on the board for a while.
class DelayedDeath final : public PieceComponent {
 public:
  class BusyState final : public IBusyState {
   public:
    float progress = 0;  // 0 to 1
  };
  void PieceInitialized(Piece& piece) const override;
  void fields(engine::Fields& f) override { f("deathDelay", deathDelay), f("blockGravity", blockGravity); }
  float deathDelay = 0, blockGravity = 0;  // seconds

 private:
  Step DeathSequence(Piece* piece) const;
};

}  // namespace DunmereGameBoard
