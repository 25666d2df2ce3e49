/*
 * Keeps the states of a piece in a list, beside a mask with one bit for each state class present.
 * Adding, overwriting and removing keep the two in step, and a state learns its owner before it
 * enters the list.
 */
#include "board/engine/RuntimeState.h"

#include <algorithm>
#include <atomic>

namespace BoardEngine {

std::uint32_t nextKind() {
  static std::atomic<std::uint32_t> next = 0;
  return next++;
}

std::uint8_t nextStateClass() {
  static std::atomic<std::uint8_t> next = 0;
  std::uint8_t id = next++;
  // Ids 0 to 63 each have a bit in a 64-bit mask; 64 would shift past its end.
  if (id >= 64) throw engine::Error("There are more state classes than the piece's mask has bits");
  return id;
}

RuntimeState* PieceStateCollection::AddState(RuntimeState* state) {
  state->Initialized(owner_);
  states_.push_back(state);
  has_ |= 1ull << state->stateClass;
  return state;
}

void PieceStateCollection::OverwriteState(RuntimeState* state) {
  for (RuntimeState*& s : states_)
    if (s->stateClass == state->stateClass) {
      // The mask needs no change, as the old state had the same class bit.
      state->Initialized(owner_);
      s = state;
      return;
    }
  AddState(state);
}

RuntimeState* PieceStateCollection::Get(std::uint8_t stateClass) const {
  for (RuntimeState* s : states_)
    if (s->stateClass == stateClass) return s;
  return nullptr;
}

void PieceStateCollection::Remove(std::uint8_t stateClass) {
  auto is = [stateClass](RuntimeState* s) { return s->stateClass == stateClass; };
  states_.erase(std::find_if(states_.begin(), states_.end(), is));
  // AddState accepts a second state of a class, so the bit goes only with the last one.
  if (std::none_of(states_.begin(), states_.end(), is)) has_ &= ~(1ull << stateClass);
}

}  // namespace BoardEngine
