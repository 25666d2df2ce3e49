/*
 * Takes one thing off a piece for each hit: first the curtain, then an item, until none are left
 * and it dies. The hit handler picks the State method by curtain and attack colour.
 */
#include "board/blockers/ColoredItems.h"

#include <algorithm>

namespace DunmereGameBoard {

TYPE(RemovableWithColoredItems::State, JsonId{"ColoredItemsState"})
TYPE(RemovableWithColoredItems)

bool RemovableWithColoredItems::State::SameValues(const State& o) const {
  // Order does not matter: Red, Blue equals Blue, Red.
  return Items.size() == o.Items.size() && std::all_of(Items.begin(), Items.end(), [&](MatchColors item) {
           return std::find(o.Items.begin(), o.Items.end(), item) != o.Items.end();
         });
}

void RemovableWithColoredItems::State::RemoveCurtain() {
  if (!HasCurtain) return;
  // Read before the change because hit points are computed from the contents: four items and a
  // curtain go from 5 to 4.
  std::int32_t previous = GetHitPoints();
  HasCurtain = false;
  CurtainRemoved();
  HitPointsChanged(previous, GetHitPoints());
}

void RemovableWithColoredItems::State::TryRemoveItemOfColor(MatchColors color) {
  auto item = std::find(Items.begin(), Items.end(), color);
  // No item of that colour means the hit changes nothing.
  if (item == Items.end()) return;
  std::int32_t previous = GetHitPoints();
  Items.erase(item);
  ColoredItemRemoved(color);
  HitPointsChanged(previous, GetHitPoints());
}

void RemovableWithColoredItems::State::TryRemovingAtIndex(std::int32_t index) {
  if (index < 0 || static_cast<std::size_t>(index) >= Items.size()) return;
  MatchColors item = Items[static_cast<std::size_t>(index)];
  Items.erase(Items.begin() + index);
  ColoredItemRemoved(item);
}

void RemovableWithColoredItems::SetInitialState(State& state) const {
  for (MatchColors c : {MatchColors::Blue, MatchColors::Red, MatchColors::Green, MatchColors::Yellow})
    state.Items.push_back(c);
}

void RemovableWithColoredItems::PieceInitialized(Piece& piece) const {
  piece.WasHit.add([](const HitInfo& hit) {
    auto* state = hit.piece->States.GetState<State>();
    // The curtain absorbs the whole hit, whatever its colour.
    if (state->HasCurtain)
      state->RemoveCurtain();
    else if (hit.attackInfo.matchColours != MatchColors::None)
      state->TryRemoveItemOfColor(hit.attackInfo.matchColours);
    else
      state->TryRemovingAtIndex(0);
    if (state->Items.empty()) hit.piece->Die();
  });
}

// A busy one may lose items but is never broken.
bool RemovableWithColoredItems::IsBusyDamageAllowed(const HitInfo& info, std::int32_t& allowedDamage) const {
  std::int32_t left = info.piece->States.GetState<State>()->GetHitPoints();
  // One point must remain: with 3 left, damage 5 becomes 2; with 1 left, nothing is allowed.
  allowedDamage = left < 2 ? 0 : std::min(info.damage, left - 1);
  return left >= 2;
}

}  // namespace DunmereGameBoard
