/*
 * Keeps a piece's list of states and the index by class over it in step.
 */
#include "board/kernel/RuntimeState.h"

namespace BoardEngine {

RuntimeState* PieceStateCollection::AddState(RuntimeState* state) {
  state->Initialized(owner_);
  states_.push_back(state);
  Index();
  return state;
}

void PieceStateCollection::OverwriteState(RuntimeState* state) {
  if (!(has_ >> state->stateClass & 1)) {
    AddState(state);
    return;
  }
  state->Initialized(owner_);
  states_[first_[state->stateClass]] = state;
}

void PieceStateCollection::Remove(std::uint8_t stateClass) {
  // The caller has checked that the class is present; otherwise first_ holds no usable position.
  states_.erase(states_.begin() + first_[stateClass]);
  Index();
}

void PieceStateCollection::Index() {
  has_ = 0;
  // Runs backwards so the lowest position is written last: for a class at 0 and 2, first_ ends as
  // 0.
  for (std::size_t i = states_.size(); i-- > 0;) {
    has_ |= 1ull << states_[i]->stateClass;
    first_[states_[i]->stateClass] = static_cast<std::uint16_t>(i);
  }
}

}  // namespace BoardEngine
