/*
 * Describes a piece whose health is the number of things it still carries. The component holds the
 * rules and changes only the State of the piece it is given, while the State announces each
 * removal through its events.
 */
#pragma once

#include "board/kernel/Health.h"

namespace DunmereGameBoard {

using namespace BoardEngine;

// Cabin: carries coloured items, perhaps behind a curtain; each hit takes one thing off until it breaks.
class RemovableWithColoredItems final : public PieceComponent, public IAllowDamageWhileBusy {
 public:
  class State final : public BoardEngine::State<RemovableWithColoredItems::State>, public IHealthState {
   public:
    bool SameValues(const State& o) const;
    void fields(engine::Fields& f) override { f("it", Items), f("c", HasCurtain); }

    std::int32_t GetHitPoints() const override {
      // There is no stored counter that could disagree with the contents: two items behind a
      // curtain make 3, and 0 means nothing is left.
      return static_cast<std::int32_t>(Items.size()) + (HasCurtain ? 1 : 0);
    }
    void SetHitPoints(std::int32_t) override {}  // they follow from what it carries
    void RemoveCurtain();
    void TryRemoveItemOfColor(MatchColors color);
    void TryRemovingAtIndex(std::int32_t index);

    // Order matters for colourless hits, which take the first entry.
    std::vector<MatchColors> Items;
    bool HasCurtain = false;
    engine::Event<MatchColors> ColoredItemRemoved;
    engine::Event<> CurtainRemoved;
  };

  void InitializeState(Piece& piece) const override { SetInitialState(*piece.States.AddState<State>()); }
  int RuntimeDataType() const override { return State::Class(); }
  void SetInitialState(State& state) const;
  void PieceInitialized(Piece& piece) const override;
  bool IsBusyDamageAllowed(const HitInfo& info, std::int32_t& allowedDamage) const override;
};

}  // namespace DunmereGameBoard
